// Lists of the user's own programs and mail recipients, kept in the preferences file: a section
// with "Count" and the fields of each item, such as Title0, Path0, Title1 ...
#pragma once

#include <QString>
#include <QStringList>
#include <vector>

class TExtIniFile;
class TRVSettings;

struct TTool {
  QString Title, Path, WorkingDirectory, Parameters;
  bool operator==(const TTool&) const = default;
};
struct TEMail {
  QString Name, Address, Subject, Body;
  bool operator==(const TEMail&) const = default;
};

std::vector<TTool> ReadTools(const TExtIniFile& ini);
void WriteTools(TExtIniFile& ini, const std::vector<TTool>& tools);
std::vector<TEMail> ReadRecipients(const TExtIniFile& ini);
void WriteRecipients(TExtIniFile& ini, const std::vector<TEMail>& recipients);

// %DataFolder% and %PreferencesFolder%, each once and in any case.
QString ExpandToolPlaceholders(const TRVSettings& settings, QString text);
// As the desktop would open its file. False when there is no such file or it cannot be started.
bool RunTool(const TRVSettings& settings, const TTool& tool);
// A new message in the user's mail program. The address may be empty. False when there is no mail
// program. It reads the files when the user sends, so they have to stay.
struct TMailWithFiles {
  QStringList Files;
  QString Address;
  QString Subject;
  QString Body = {};
};
bool SendMail(const TMailWithFiles& mail);
// What support needs to see the same as the user: the network, the preferences and the data.
TMailWithFiles MailToSupport(const TRVSettings& settings, const QString& networkFile);
