#include "exchange/PCFSettingsU.h"

#include <QFileInfo>

#include "exchange/PCFNetworkU.h"
#include "foundation/ElementKindsU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"

namespace {

constexpr char SettingsSection[] = "Settings";
constexpr char MappingsSection[] = "MAPPINGS";

QString KeyOf(const QString& line) {
  return line.section(u'=', 0, 0);
}

}  // namespace

void TPCFSettings::LoadFromIni(const TIniFile& ini) {
  MaxOverlapProcessing =
      ini.ReadInteger(SettingsSection, "MaxOverlapProcessing", MaxOverlapProcessing);
  PostProcessScriptFilename =
      ini.ReadString(SettingsSection, "PostProcessScriptFilename", PostProcessScriptFilename);
}

void TPCFSettings::SaveToIni(TIniFile& ini) const {
  ini.WriteInteger(SettingsSection, "MaxOverlapProcessing", MaxOverlapProcessing);
  ini.WriteString(SettingsSection, "PostProcessScriptFilename", PostProcessScriptFilename);
}

bool TPCFSettings::CanRunPostProcessScriptFile() const {
  return !PostProcessScriptFilename.isEmpty() &&
         QFileInfo(FindPath(PostProcessScriptFilename)).isFile();
}

TNumberFormat ReadPCFNumberFormat(const TIniFile& ini) {
  TNumberFormat format = DotFormat();
  const auto read = [&](const char* key, QChar& separator) {
    const QString text = ini.ReadString("Options", key);
    if (!text.isEmpty()) separator = text[0];
  };
  read("DecimalSeparator", format.DecimalSeparator);
  read("ThousandSeparator", format.ThousandSeparator);
  return format;
}

void TPCFMappings::LoadFromIni(const TIniFile& ini) {
  FLines = ini.ReadSectionValues(MappingsSection);
}

void TPCFMappings::AddFromIni(const TIniFile& ini) {
  for (const QString& line : ini.ReadSectionValues(MappingsSection)) Put(line);
}

void TPCFMappings::SaveToIni(TIniFile& ini) const {
  for (const QString& line : FLines)
    ini.WriteString(MappingsSection, KeyOf(line), line.section(u'=', 1));
}

int TPCFMappings::IndexOf(const QString& key) const {
  for (int i = 0; i < FLines.size(); ++i)
    if (KeyOf(FLines[i]).compare(key, Qt::CaseInsensitive) == 0) return i;
  return -1;
}

int TPCFMappings::FindKind(const QString& pcfKind, const QString& skey, int defaultKind) const {
  const QString part = pcfKind + u'-';
  int index = IndexOf(part + skey);
  for (int i = 0; index < 0 && !pcfKind.isEmpty() && i < FLines.size(); ++i)
    if (KeyOf(FLines[i]).contains(part)) index = i;
  // A part of a special form, TEE-STUB, is one of its kind.
  for (QString name = pcfKind; index < 0 && name.contains(u'-');) {
    name.truncate(name.lastIndexOf(u'-'));
    index = IndexOf(name + u'-' + skey);
    if (index < 0) index = IndexOf(name + u'-');
  }
  return index < 0 ? defaultKind : TextToInt(FLines[index].section(u'=', 1)).value_or(defaultKind);
}

void TPCFMappings::Put(const QString& line) {
  if (const int index = IndexOf(KeyOf(line)); index >= 0)
    FLines[index] = line;
  else
    FLines += line;
}

void TPCFMappings::AddKind(const QString& pcfKind, const QString& skey, int kind) {
  Put(pcfKind + u'-' + skey + u'=' + QString::number(kind));
}

int TPCFMappings::MappedKind(const TPCFElement& element) const {
  const int kind = FindKind(element.PCFKind, element.SKEY, element.Kind);
  const bool isUsable = *ElementKind(kind).Name && IsPipeKind(kind) == IsPipeKind(element.Kind);
  return isUsable ? kind : element.Kind;
}

void TPCFMappings::MapKinds(TPCFNetwork& network) const {
  for (TPCFPipe& pipe : network.Pipes) pipe.Kind = MappedKind(pipe);
  for (TPCFNode& node : network.Nodes) {
    const int kind = MappedKind(node);
    const auto& [needed, most] = ElementKind(kind).Pipes;
    // A valve of three ways is none that two pipes join.
    if (int(node.Ports.size()) <= std::max(needed, most)) node.Kind = kind;
  }
}
