// Files as the program needs them: names that were stored on a system without regard to case and
// with "\" are found, a file is replaced as a whole or not at all, and errors name the file and say
// what to do.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

// The path of the existing file or folder that `path` means, in any case and with "\" for "/".
// Whatever part does not exist stays as given, so the result also serves for a new file.
QString FindPath(const QString& path);
// FindPath of a file or folder below another.
QString FindPathIn(const QString& folder, const QString& name);

// The whole content. Throws for a file that is missing or cannot be read.
QByteArray ReadWholeFile(const QString& fileName);
// Writes beside the file and renames, so that a failure leaves the old content. Creates the folder
// when it is missing.
void ReplaceFile(const QString& fileName, const QByteArray& content);

// Makes the folder that `folder` means, with all missing parents, and returns its path. Throws when
// it cannot be created.
QString CreateFolder(const QString& folder);

// A new, empty file with a name of its own, in the folder for temporary files when none is given.
// Throws when it cannot be created.
QString CreateTempFile(const QString& folder = {}, const QString& extension = {});

// Names (no folder) of the files that match a mask such as "*.rdb", in any case, sorted.
QStringList ListFiles(const QString& folder, const QString& mask);
