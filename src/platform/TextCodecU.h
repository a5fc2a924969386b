// Old files hold single-byte texts in Windows-1252, which Qt 6 does not know.
#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

QString FromWindows1252(QByteArrayView bytes);
// Characters that the code page lacks become "?".
QByteArray ToWindows1252(QStringView text);
bool FitsWindows1252(QStringView text);

// Text of a file: by its byte-order mark, else UTF-8 when it is valid as such, else Windows-1252.
QString DecodeText(const QByteArray& bytes);
