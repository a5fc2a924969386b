// The stamp that every saved table and network carries: which program wrote it, in which version,
// and when. Readers accept a file only with the stamp and learn from its version what to bring up
// to date.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <QVariant>
#include <nlohmann/json_fwd.hpp>
#include <optional>

struct TFileStamp {
  QString ProductName;
  int Version = 0;
  QDateTime Date;  // local time
  QString User;
};

// A stamp of now; version -1 is the current one.
TFileStamp WriteFileStamp(const QString& user = {}, int version = -1);
bool CheckFileStamp(const TFileStamp& stamp);  // whether this program or an earlier one wrote it

// --- As 119 bytes in tables: the parameter "RV"
QByteArray WriteFileStampToVariant(int version = -1);
// The version; nothing when the value is no stamp of this program.
std::optional<int> ReadFileStampFromVariant(const QVariant& value);
// The version of any program's stamp.
int GetFileStampVersion(const QVariant& value, int defaultVersion);

// --- As the member "info" of documents in JSON
void WriteFileStampToJSON(const TFileStamp& stamp, nlohmann::ordered_json& root);
// What the document lacks is empty. Nothing when there is no document or a member is wrong.
std::optional<TFileStamp> ReadFileStampFromJSON(const nlohmann::ordered_json& root);
