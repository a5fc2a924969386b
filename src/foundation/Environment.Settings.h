// The user's workspace: which panels are shown, which warnings of the solver and at what limits,
// the last choice in each database editor, scripting and display switches.
#pragma once

#include <nlohmann/json_fwd.hpp>

#include "foundation/ExtObjectU.h"
#include "foundation/SimpleIntegerArrayU.h"

enum TEnvironmentView : int {
  evMessages = 0,
  evResults,
  evGraph,
  evComponentsList,
  evCalculationWatch,
  evDataPalette,
  evScripting,
  evInputEditor
};

enum TEnvironmentViewStyle : int { evsOffice = 0, evsXP, evsFlat };
enum TComponentsListSortType : int { stNameDes = 0, stNameAsc, stIdDes, stIdAsc };

class TRVEnvironmentSettings : public TExtObject {
 public:
  TRVEnvironmentSettings();

  // --- Panels
  bool ViewMessages = true;
  bool ViewResults = true;
  bool ViewGraph = true;
  bool ViewComponentsList = true;
  bool ViewCalculationWatch = false;
  bool ViewDataPalette = true;
  bool ViewScripting = false;
  bool ViewInputEditor = true;
  bool ViewResources = false;
  bool ViewComponentsPalette = true;
  bool ViewComponentsBar = false;
  bool ViewDataReport = false;
  int ViewStyle = evsOffice;

  // --- The list of components
  bool ShowComponentsListInternalName = true;
  int ComponentsListSortOrder = stNameDes;
  TSimpleIntegerArray ComponentsListGroups;  // ascending

  // --- What the database editors and dialogs showed last
  QString DBEditorLastPipe;
  QString DBEditorLastPipeMaterial;
  QString DBEditorLastBoundary;
  int DBEditorLastBoundaryOrganizedBy = 0;
  QString DBEditorLastJunction;
  int DBEditorLastJunctionOrganizedBy = 0;
  QString DBEditorLastBooster;
  int DBEditorLastBoosterOrganizedBy = 0;
  QString DBEditorLastValve;
  int DBEditorLastValveOrganizedBy = 0;
  QString DBEditorLastController;
  int DBEditorLastControllerOrganizedBy = 0;
  QString DBEditorLastCheckValve;
  int DBEditorLastCheckValveOrganizedBy = 0;
  QString DBEditorLastResistance;
  int DBEditorLastResistanceOrganizedBy = 0;
  QString DBEditorLastSizeChange;
  int DBEditorLastSizeChangeOrganizedBy = 0;
  QString DBEditorLastRelief;
  int DBEditorLastReliefOrganizedBy = 0;
  QString DBEditorLastGasRegulator;
  int DBEditorLastGasRegulatorOrganizedBy = 0;
  int SetComponentLastOrganizedBy = 0;
  QString EnvironmentSetName;
  int EnvironmentSetUnitSystem = -1;  // 0 SI, 1 US; for when the set cannot be read any more
  QString MultiCalcFilename;

  // --- Display
  bool ShortFilenameCaption = false;
  bool CustomisableMenus = true;
  bool SortResultPropertiesByRowNo = true;
  bool StoreWindowPos = true;

  // --- Scripting
  bool PascalScripting = true;
  int ScriptingWindowHeight = 0;
  bool ScriptingAlsoSaveToFile = false;
  bool ScriptingDataPalettePropertyIds = false;

  // --- Warnings of the solver: the numbers shown, and limits by number
  TSimpleIntegerArray WarningIds;
  QString WarningLimits =
      "1=0.2;2=4;7=901;8=20;9=75;3=0.5;4=200;14=901;10=30;11=85;5=0.5;6=15;15=901;12=20;13=75;"
      "999=End";

  // --- Kept for files only: nothing reads them
  int ResultGasVolumeFlowUnit = 2;
  int PrintXPadding = 0;
  int PrintYPadding = 0;
  bool ShowBCIClosestMatchDataLabel = true;

  bool ShowWarningMessages() const { return !WarningIds.IsEmpty(); }

  // Panels by TEnvironmentView; false and nothing for any other number.
  bool GetByIndex(int view) const;
  void SetByIndex(int view, bool on);

  // By the name of a field, in any case; null and false when there is none.
  QVariant GetRttiProperty(const QString& name) const;
  bool SetRttiProperty(const QString& name, const QVariant& value);
  QVariant GetPropertyByName(const QString& name, const QVariant& defaultValue) const;
  bool SetPropertyByName(const QString& name, const QVariant& value) {
    return SetRttiProperty(name, value);
  }

  // The member "Environment" of the object; reading takes that member itself.
  void WriteToJSON(nlohmann::ordered_json& object) const;
  bool ReadFromJSON(const nlohmann::ordered_json& environment);

  void Initialise() override { *this = {}; }
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& postFix) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& postFix) const override;

 private:
  void CompleteLists();
};
