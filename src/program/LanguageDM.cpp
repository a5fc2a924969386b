#include "program/LanguageDM.h"

#include <QFileInfo>

#include "foundation/ElementKindsU.h"
#include "foundation/FileUtilsU.h"
#include "foundation/PickListsU.h"
#include "foundation/TextUtilsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "program/RVSettingsU.h"

namespace {

constexpr int GroupOrder[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 14, 12};

// Where a file dialog starts.
enum TPlace { plLast, plDefaultFolder, plDataBackup, plKestrelBackup, plTemplates, plPrograms };

// Filter and title replace the caller's, unless `IfEmpty` leaves a caller's choice in force. Empty
// ones leave it in force anyway.
struct TKindOfFile {
  const char* Extension = "";
  const char* Filter = "";
  const char* Title = "";
  TPlace Place = plLast;
  int FilterIndex = 0;
  bool IfEmpty = false;
};

constexpr char ScriptFilter[] =
    "Pascal Script Files (*.psc)|*.PSC|Basic Script Files (*.bsc)|*.BSC|Text Files "
    "(*.txt)|*.TXT|All Files (*.*)|*.*";
constexpr char MultiCalcFilter[] = "Rivulet Multi Calc Files (*.rmc)|*.RMC|All Files (*.*)|*.*";
constexpr char BackCalcFilter[] = "Rivulet Back Calc Files (*.rbc)|*.RBC|All Files (*.*)|*.*";
constexpr char TemplateFilter[] = "Rivulet Template Files (*.rvt)|*.RVT|All Files (*.*)|*.*";
constexpr char BackupFilter[] = "Backup Files (*.zip)|*.ZIP";
constexpr char CsvFilter[] = "CSV Files (*.csv)|*.CSV|All Files (*.*)|*.*";
constexpr char IconFilter[] =
    "SVG Drawings (*.svg)|*.SVG|PNG Pictures (*.png)|*.PNG|Bitmaps (*.bmp)|*.BMP";

TKindOfFile Describe(TOpenFileKind kind) {
  switch (kind) {
    using enum TOpenFileKind;
    case ofkNone:
      return {};
    case ofkRV3:
      return {"RV3",
              "Rivulet Files (*.rv3;*.r3c)|*.RV3;*.R3C|Rivulet JSON Files (*.json)|*.JSON|Rivulet2 "
              "Liquid Files (*.rvl)|*.RVL|Rivulet2 Gas Files (*.rvg)|*.RVG|PCF Files "
              "(*.pcf)|*.PCF|All Files (*.*)|*.*",
              "Open Rivulet File", plDefaultFolder};
    case ofkRestoreData:
      return {"ZIP", BackupFilter, "Restore Data", plDataBackup};
    case ofkScript:
      return {"PSC", ScriptFilter, "Select Script File", plLast, 1};
    case ofkRunScript:
      return {"PSC",
              "Pascal Script Files (*.psc)|*.PSC|Pascal Compiled Files (*.pcu)|*.PCU|Basic Script "
              "Files (*.bsc)|*.BSC|Basic Compiled Files (*.bcu)|*.BCU|All Files (*.*)|*.*",
              "Select Script File", plLast, 1};
    case ofkCustomizeHelp:
      return {"", "", "Select Path"};
    case ofkImportDatabase:
      return {"RDB", "Rivulet Database (*.rdb)|*.RDB", "Import Rivulet Database"};
    case ofkTool:
      // Programs have no extension here.
      return {"",
              "All Files (*.*)|*.*|Excel Files (*.xls)|*.XLS|Word Files (*.doc; "
              "*.rtf)|*.DOC;*.RTF|HTML Files (*.htm; *.html; *.mht; "
              "*.mhtml)|*.HTM;*.HTML;*.MHT;*.MHTML|Works Files (*.wps;*.wpt)|*.WPS;*.WPT",
              "Select Path", plPrograms};
    case oftComponentIcon:
      return {"SVG", IconFilter, "Select Icon"};
    case oftOpenJson:
      return {"JSON", "Rivulet JSON Files (*.json)|*.JSON|All Files (*.*)|*.*",
              "Open Rivulet JSON File"};
    case ofkInsertTemplate:
      return {"RVT", TemplateFilter, "Insert Rivulet Template", plTemplates};
    case ofkRestoreKestrelData:
      return {"ZIP", BackupFilter, "Restore Data", plKestrelBackup};
    case ofkCSV:
      return {"CSV", CsvFilter, "Open CSV File"};
    case ofkSheet:
      return {"XLSX", "Excel Files (*.xls;*.xlsx)|*.XLS;*.XLSX|All Files (*.*)|*.*",
              "Select Excel File"};
    case ofkOpenMultiCalc:
      return {"RMC", MultiCalcFilter, "Open Rivulet Multi Calc File", plLast, 0, true};
    case ofkImportMultiCalc:
      return {"RMC",
              "Rivulet Multi Calc Files (*.rmc)|*.RMC|Rivulet Back Calc Files (*.rbc)|*.RBC|All "
              "Files (*.*)|*.*",
              "Import Multi Calc File",
              plLast,
              0,
              true};
    case ofkExcelFile:
      return {
          "XLSX", "Excel Files (*.xlsx)|*.XLSX|All Files (*.*)|*.*", "Select Excel File", plLast, 0,
          true};
    case ofkOpenBackCalc:
      return {"RBC", BackCalcFilter, "Open Rivulet Back Calc File", plLast, 0, true};
  }
  return {};
}

TKindOfFile Describe(TSaveFileKind kind) {
  switch (kind) {
    using enum TSaveFileKind;
    case sfkNone:
      return {};
    case sfkRV3:
      return {"RV3",
              "Rivulet Files (*.rv3)|*.RV3|Compressed Rivulet Files (*.r3c)|*.R3C|Rivulet JSON "
              "Files (*.json)|*.JSON",
              "Save Rivulet File", plDefaultFolder};
    case sfkR3D:
      return {"R3D", "Rivulet3 Database (*.r3d)|*.R3D", "Export Rivulet Database"};
    case sfkBackupData:
      return {"ZIP", BackupFilter, "Backup Data", plDataBackup};
    case sfkScript:
      return {"PSC", ScriptFilter, "Save Script File"};
    case sfkCompiledScript:
      return {"PCU",
              "Compiled Pascal Script Files (*.pcu)|*.PCU|Compiled Basic Script Files "
              "(*.bcu)|*.BCU",
              "Save Compiled Script File"};
    case sfkHytran:
      return {"DAT", "Hytran DAT Files (*.dat)|*.DAT", "Save Hytran DAT File"};
    case sfkComponentIcon:
      return {"SVG", IconFilter, "Export Icon"};
    case sftExportRV:
      return {"TXT", "Text Files (*.txt)|*.TXT|All Files (*.*)|*.*", "Export Rivulet Text File"};
    case sftExportHTML:
      return {"HTM", "HTM Files (*.htm)|*.HTM|All Files (*.*)|*.*", "Export to HTML"};
    case sftExportPDF:
      return {"PDF", "PDF Files (*.pdf)|*.PDF|All Files (*.*)|*.*", "Export to PDF"};
    case sftExportRTF:
      return {"RTF", "RTF Files (*.rtf)|*.RTF|All Files (*.*)|*.*", "Export to RTF"};
    case sfkSaveAsTemplate:
      return {"RVT", TemplateFilter, "Save As Rivulet Template File", plTemplates};
    case sfkBackupKestrelData:
      return {"ZIP", BackupFilter, "Backup Data", plKestrelBackup};
    case sfkSaveJson:
      return {"JSON", "JSON Files (*.json)|*.JSON|All Files (*.*)|*.*", "Save to JSON format"};
    case sfkCSV:
      return {"CSV", CsvFilter, "Save to CSV"};
    case sfkSaveMultiCalc:
      return {"RMC", MultiCalcFilter, "Save Rivulet Multi Calc File", plLast, 0, true};
    case sfkExportMultiCalc:
      return {"RMC", MultiCalcFilter, "Export Multi Calc File", plLast, 0, true};
    case sfkSaveBackCalc:
      return {"RBC", BackCalcFilter, "Save Rivulet Back Calc File", plLast, 0, true};
    case sfkPicture:
      return {"PNG", "PNG Pictures (*.png)|*.PNG", "Save Picture"};
  }
  return {};
}

// Names of which a language that lacks them keeps those of the language before.
bool StaysWhenMissing(const QString& textId) {
  return textId.startsWith("_Enum") || textId.startsWith("_UnitName_");
}

QString UnitTextId(int groupId, int unitId) {
  return "_UnitName_" + QString::number(groupId) + u'_' + QString::number(unitId);
}

}  // namespace

TLanguageMgr::TLanguageMgr(TRVSettings& settings, TUserDialogs& dialogs)
    : FSettings(settings), FDialogs(dialogs) {
  SetTextLookup(
      [this](const QString& textId, const QString& english) { return Get(textId, english); });
  UpdateElementNames();
  Load(FSettings.GetByIndex(siLanguage), FProblems);
}

TLanguageMgr::~TLanguageMgr() {
  SetTextLookup({});
}

QString TLanguageMgr::Get(const QString& textId, const QString& english) const {
  const auto found = FTexts.constFind(textId);
  return found == FTexts.constEnd() || found->isEmpty() ? english : *found;
}

QString TLanguageMgr::Get1310(const QString& textId, const QString& english) const {
  return ExpandLineBreakMarkers(Get(textId, english));
}

QString TLanguageMgr::GetError(int messageId, const QString& english) const {
  return Get("_Error" + QString::number(messageId), english);
}

QString TLanguageMgr::GetError1310(int messageId, const QString& english) const {
  return Get1310("_Error" + QString::number(messageId), english);
}

QString TLanguageMgr::GetExcelError(int messageId, const QString& english) const {
  return Get("_ExcelError" + QString::number(messageId), english);
}

QString TLanguageMgr::GetChartingError(int messageId, const QString& english) const {
  return Get("_ChartingError" + QString::number(messageId), english);
}

QString TLanguageMgr::GetEnum(int pickList, const QString& defaultText) const {
  return IsElementPickListIndex(pickList) ? GetElementPickList(pickList)
                                          : Get("_Enum" + QString::number(pickList), defaultText);
}

QString TLanguageMgr::GetGroupName(int groupId, const QString& english) const {
  const QString name = Get("strGroup" + QString::number(groupId), english);
  return name.isEmpty() && groupId == 999 ? Get("_SelectClearAll", "Select/Clear All") : name;
}

QString TLanguageMgr::GetKindName(int kind, const QString& english) const {
  return Get("strKind" + QString::number(kind), english);
}

QString TLanguageMgr::GetPropertyName(int propertyId, const QString& english) const {
  return Get("strEDSPropertyNameId_" + QString::number(propertyId), english);
}

QString TLanguageMgr::GetMessage(const TError& error) const {
  return TError::Format(Get1310(error.TextId(), error.English()), error.Arguments());
}

void TLanguageMgr::InfoMessage(const QString& message) const {
  FDialogs.ShowMessage(TMessageBoxKind::Info, message, false);
}

void TLanguageMgr::InfoMessage(int messageId, const QString& english) const {
  InfoMessage(Get("_Info" + QString::number(messageId), english));
}

void TLanguageMgr::WarningMessage(const QString& message) const {
  FDialogs.ShowMessage(TMessageBoxKind::Warning, message, false);
}

void TLanguageMgr::WarningMessage(int messageId, const QString& english) const {
  WarningMessage(Get("_Warning" + QString::number(messageId), english));
}

void TLanguageMgr::ErrorMessage(const QString& message) const {
  FDialogs.ShowMessage(TMessageBoxKind::Error, message, false);
}

void TLanguageMgr::ErrorMessage(int messageId, const QString& english) const {
  ErrorMessage(GetError(messageId, english));
}

void TLanguageMgr::ErrorMessage1310(int messageId, const QString& english) const {
  ErrorMessage(GetError1310(messageId, english));
}

void TLanguageMgr::ErrorMessage(const TError& error) const {
  ErrorMessage(GetMessage(error));
}

bool TLanguageMgr::ConfirmDialog(const QString& message) const {
  return ConfirmDialogEx(message, false) == TAnswer::Yes;
}

bool TLanguageMgr::ConfirmRisk(const QString& message) const {
  return FDialogs.ShowMessage(TMessageBoxKind::ConfirmRisk, message, false) == TAnswer::Yes;
}

TAnswer TLanguageMgr::ConfirmDialogEx(const QString& message, bool includeCancel) const {
  return FDialogs.ShowMessage(TMessageBoxKind::Confirm, message, includeCancel);
}

std::optional<QString> TLanguageMgr::InputText(const QString& question, const QString& text,
                                               bool isPassword) const {
  return FDialogs.AskText(question, text, isPassword);
}

QString TLanguageMgr::StartFolder(int place) {
  switch (place) {
    case plDefaultFolder:
      return FSettings.DefaultOpenSaveFolder;
    case plDataBackup:
      return FindPathIn(FSettings.GetByIndex(siDataPath), "BACKUP");
    case plKestrelBackup:
      return FindPathIn(FSettings.KestrelDataFolder, "BACKUP");
    case plTemplates:
      if (FTemplatesPathUsed) return {};
      FTemplatesPathUsed = true;
      return FSettings.GetTemplatesPath();
    default:
      return {};
  }
}

static TFileDialog Fill(const TKindOfFile& kind, const QString& textId, const QString& filter,
                        const QString& title) {
  const auto choose = [&](const QString& callers, const char* own, const char* part) {
    return !*own || (kind.IfEmpty && !callers.isEmpty()) ? callers : Text(textId + part, own);
  };
  TFileDialog dialog;
  dialog.Extension = kind.Extension;
  dialog.Filter = choose(filter, kind.Filter, "_Filter");
  dialog.Title = choose(title, kind.Title, "_Title");
  dialog.FilterIndex = kind.FilterIndex;
  return dialog;
}

template <class TKind>
TFileDialog TLanguageMgr::Prepared(TKind kind, const QString& filter, const QString& title) {
  const TKindOfFile described = Describe(kind);
  const QString textId = std::is_same_v<TKind, TOpenFileKind> ? "_OpenFile" : "_SaveFile";
  TFileDialog dialog =
      Fill(described, textId + QString::number(static_cast<int>(kind)), filter, title);
  dialog.StartFolder = StartFolder(described.Place);
  // What users make lies beside their networks. Templates, backups and programs do not.
  if (described.Place != plDefaultFolder) dialog.Place = described.Place;
  return dialog;
}

QString TLanguageMgr::GetOpenFilename(TOpenFileKind kind, const QString& fileName,
                                      const QString& filter, const QString& title) {
  TFileDialog dialog = Prepared(kind, filter, title);
  dialog.FileName = fileName;
  return FDialogs.OpenFiles(dialog).value(0);
}

QStringList TLanguageMgr::GetOpenFilenames(TOpenFileKind kind, const QString& filter,
                                           const QString& title) {
  TFileDialog dialog = Prepared(kind, filter, title);
  dialog.Multiple = true;
  return FDialogs.OpenFiles(dialog);
}

QString TLanguageMgr::GetSaveFilename(TSaveFileKind kind, const QString& fileName,
                                      const QString& filter, const QString& title) {
  TFileDialog dialog = Prepared(kind, filter, title);
  dialog.FileName = fileName;
  return FDialogs.SaveFile(dialog);
}

QString TLanguageMgr::GetOpenPictureImageFilename(const QString& fileName) {
  TFileDialog dialog;
  dialog.Title = Get("_OpenPicture_Title", "Select Picture");
  dialog.Filter = Get("_OpenPicture_Filter",
                      "All (*.svg;*.jpg;*.jpeg;*.png;*.bmp;*.ico)|"
                      "*.svg;*.jpg;*.jpeg;*.png;*.bmp;*.ico|"
                      "Scalable Vector Graphics (*.svg)|*.svg|JPEG Image File (*.jpg)|*.jpg|"
                      "JPEG Image File (*.jpeg)|*.jpeg|Portable Network Graphics (*.png)|*.png|"
                      "Bitmaps (*.bmp)|*.bmp|Icons (*.ico)|*.ico");
  dialog.FilterIndex = 1;
  dialog.FileName = fileName;
  return FDialogs.OpenFiles(dialog).value(0);
}

QString TLanguageMgr::SelectFolder(const QString& startFolder) {
  return FDialogs.SelectFolder(Get("_SelectFolder", "Select Folder"), startFolder);
}

bool TLanguageMgr::ChangeLanguage(const QString& language) {
  std::vector<TError> problems;
  const bool loaded = Load(language, problems);
  // The user learns why the language does not change.
  for (const TError& problem : problems) ErrorMessage(problem);
  return loaded;
}

bool TLanguageMgr::Load(const QString& language, std::vector<TError>& problems) {
  const QString name = ExtractFileNameWithoutExt(language);
  TLanguageTexts texts;
  bool loaded = false;
  for (const QString& fileName : {FindPathIn(FSettings.GetLanguagesPath(), name + ".SIB"),
                                  FSettings.GetDefaultLanguageFilename()}) {
    try {
      if (loaded || !QFileInfo::exists(fileName)) continue;
      texts = LoadLanguageFile(fileName);
      loaded = true;
    } catch (const TError& error) {
      problems.push_back(error);
    }
  }
  if (!loaded) return false;
  for (auto text = FTexts.cbegin(); text != FTexts.cend(); ++text)
    if (StaysWhenMissing(text.key()) && texts.value(text.key()).isEmpty())
      texts.insert(text.key(), text.value());
  FTexts = std::move(texts);
  UpdateUnits();
  UpdateElementNames();
  if (FSettings.GetByIndex(siLanguage) != name) FSettings.SetByIndex(siLanguage, name);
  if (OnChangeLanguage) OnChangeLanguage();
  return true;
}

QStringList TLanguageMgr::GetLanguages() const {
  QStringList names;
  const QStringList files = ListFiles(FSettings.GetLanguagesPath(), "*.SIB");
  for (const QString& file : files) names += ExtractFileNameWithoutExt(file);
  return names;
}

void TLanguageMgr::UpdateUnits() {
  TUnitServer& server = AppUnitServer();
  for (TRVUnitGroup& group : server.UnitGroups())
    for (TRVUnit& unit : group.Units) {
      // A combined group shows the units under the names that they have in their own.
      const QString own = Get(UnitTextId(server.GetUnitGroup(unit.Id), unit.Id), unit.Name);
      unit.Name = Get(UnitTextId(group.Id, unit.Id), own);
    }
}

void TLanguageMgr::UpdateElementNames() {
  FElementGroupNames.clear();
  for (const int group : GroupOrder)
    FElementGroupNames.Add(GetGroupName(group, ElementGroupName(group)), group);
  FElementKindNames.clear();
  for (const int kind : ElementKinds())
    FElementKindNames.Add(GetKindName(kind, ElementKindName(kind)), kind);
}
