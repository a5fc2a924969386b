/*
 * Moves lists of property numbers between memory and two stored forms: ini keys for an element
 * group, and one short text for a single element. Both forms use comma-separated numbers, and the
 * caller's postfix ends each ini key, so several groups can share a section.
 */
#include "foundation/FlyByOptionsU.h"

void TFlyByOptions::Initialise() {
  InputProperties.Clear();
  ResultProperties.Clear();
  ShowWarnings = true;
}

bool TFlyByOptions::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                                    const QString& postFix) {
  // The present number is handed over as the default.
  GroupId = ini.ReadInteger(section, "GroupId" + postFix, GroupId);
  InputProperties.SetFromDelimitedText(ini.ReadString(section, "InputProperties" + postFix), false,
                                       u',');
  ResultProperties.SetFromDelimitedText(ini.ReadString(section, "ResultProperties" + postFix),
                                        false, u',');
  // A list of numbers, of which 1 stands for the warnings.
  TSimpleIntegerArray general;
  general.SetFromDelimitedText(ini.ReadString(section, "General" + postFix), false, u',');
  // The flag follows the list alone: an empty list turns the warnings off, whatever was set
  // before.
  ShowWarnings = general.ValueExists(1);
  return true;
}

void TFlyByOptions::WriteToIniFile(TExtIniFile& ini, const QString& section,
                                   const QString& postFix) const {
  ini.WriteInteger(section, "GroupId" + postFix, GroupId);
  ini.WriteString(section, "InputProperties" + postFix, InputProperties.GetDelimitedText(","));
  ini.WriteString(section, "ResultProperties" + postFix, ResultProperties.GetDelimitedText(","));
  ini.WriteString(section, "General" + postFix, ShowWarnings ? "1" : "");
}

TFlyByOptions* TFlyByOptionsList::FindByGroupId(int groupId) {
  for (const auto& item : Items())
    if (item->GroupId == groupId) return item.get();
  return nullptr;
}

TFlyByOptions& TFlyByOptionsList::AddFlyByOptions(int groupId) {
  // Searching first keeps one entry per group, so the first match found is the right one.
  if (TFlyByOptions* found = FindByGroupId(groupId)) return *found;
  TFlyByOptions& added = Add();
  added.GroupId = groupId;
  return added;
}

QString TElementPropertyIds::SaveToString() const {
  // Without this, two empty lists would give ";" instead of an empty text.
  if (InputProperties.IsEmpty() && ResultProperties.IsEmpty()) return {};
  return InputProperties.GetDelimitedText(",") + u';' + ResultProperties.GetDelimitedText(",");
}

void TElementPropertyIds::LoadFromString(const QString& text) {
  // "1,2;7" splits at 3 into "1,2" and "7". Without a semicolon the position is -1, for which
  // left() returns the whole text: it becomes the inputs, and the results are emptied.
  const qsizetype split = text.indexOf(u';');
  InputProperties.SetFromDelimitedText(text.left(split), false, u',');
  ResultProperties.SetFromDelimitedText(split < 0 ? QString() : text.mid(split + 1), false, u',');
}
