// Which input and result properties are shown for the elements of a group when the mouse rests on
// one, and beside one element on the flowsheet.
#pragma once

#include "foundation/ExtObjectU.h"
#include "foundation/SimpleIntegerArrayU.h"

class TFlyByOptions : public TExtObject {
 public:
  int GroupId = -1;
  TSimpleIntegerArray InputProperties;
  TSimpleIntegerArray ResultProperties;
  bool ShowWarnings = true;

  void Initialise() override;  // keeps the group
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& postFix) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& postFix) const override;
};

class TFlyByOptionsList : public TExtObjectList<TFlyByOptions> {
 public:
  TFlyByOptions* FindByGroupId(int groupId);    // nullptr when there is none
  TFlyByOptions& AddFlyByOptions(int groupId);  // the present one, or a new one
};

// The properties beside one element, as a text such as "1,2;7": inputs, then results. It is empty
// when nothing is chosen.
class TElementPropertyIds : public TFlyByOptions {
 public:
  QString SaveToString() const;
  void LoadFromString(const QString& text);
};
