// The one place through which the program speaks to its user: texts by their id in the language in
// force, messages, and the file dialogs of every kind of file.
//
// While it exists, Text() of foundation/TextsU.h answers from it too.
#pragma once

#include <functional>
#include <vector>

#include "foundation/StringIdListU.h"
#include "platform/ErrorU.h"
#include "program/LanguageFileU.h"
#include "program/UserDialogsU.h"

class TRVSettings;

enum class TOpenFileKind {
  ofkNone,
  ofkRV3,
  ofkRestoreData,
  ofkScript,
  ofkRunScript,
  ofkCustomizeHelp,
  ofkImportDatabase,
  ofkTool,
  oftComponentIcon,
  oftOpenJson,
  ofkInsertTemplate,
  ofkRestoreKestrelData,
  ofkCSV,
  ofkSheet,
  ofkOpenMultiCalc,
  ofkImportMultiCalc,
  ofkExcelFile,
  ofkOpenBackCalc
};

enum class TSaveFileKind {
  sfkNone,
  sfkRV3,
  sfkR3D,
  sfkBackupData,
  sfkScript,
  sfkCompiledScript,
  sfkHytran,
  sfkComponentIcon,
  sftExportRV,
  sftExportHTML,
  sftExportPDF,
  sftExportRTF,
  sfkSaveAsTemplate,
  sfkBackupKestrelData,
  sfkSaveJson,
  sfkCSV,
  sfkSaveMultiCalc,
  sfkExportMultiCalc,
  sfkSaveBackCalc,
  sfkPicture
};

class TLanguageMgr {
 public:
  // Loads the language of the settings; without a usable file the texts of the code serve. Shows
  // nothing yet: files that are damaged are among the problems.
  TLanguageMgr(TRVSettings& settings, TUserDialogs& dialogs);
  ~TLanguageMgr();
  TLanguageMgr(const TLanguageMgr&) = delete;
  TLanguageMgr& operator=(const TLanguageMgr&) = delete;
  const std::vector<TError>& Problems() const { return FProblems; }

  // --- Texts; the English default serves where the language has none
  QString Get(const QString& textId, const QString& english) const;
  QString GetText(const QString& textId, const QString& english) const {
    return Get(textId, english);
  }
  QString Get1310(const QString& textId, const QString& english) const;  // of several lines
  QString GetError(int messageId, const QString& english) const;
  QString GetError1310(int messageId, const QString& english) const;
  QString GetExcelError(int messageId, const QString& english) const;
  QString GetChartingError(int messageId, const QString& english) const;
  QString GetEnum(int pickList, const QString& defaultText) const;
  QString GetGroupName(int groupId, const QString& english) const;
  QString GetKindName(int kind, const QString& english) const;
  QString GetPropertyName(int propertyId, const QString& english) const;
  QString GetMessage(const TError& error) const;

  // Names of element groups and kinds with their codes, in the order in which lists show them.
  const TStringIdList& ElementGroupNames() const { return FElementGroupNames; }
  const TStringIdList& ElementKindNames() const { return FElementKindNames; }

  // --- Messages
  void InfoMessage(const QString& message) const;
  void InfoMessage(int messageId, const QString& english) const;
  void WarningMessage(const QString& message) const;
  void WarningMessage(int messageId, const QString& english) const;
  void ErrorMessage(const QString& message) const;
  void ErrorMessage(int messageId, const QString& english) const;
  void ErrorMessage1310(int messageId, const QString& english) const;
  void ErrorMessage(const TError& error) const;
  bool ConfirmDialog(const QString& message) const;
  // With No in hand: what yes does cannot be taken back.
  bool ConfirmRisk(const QString& message) const;
  TAnswer ConfirmDialogEx(const QString& message, bool includeCancel) const;
  // A line of text; nothing when the user cancelled.
  std::optional<QString> InputText(const QString& question, const QString& text = {},
                                   bool isPassword = false) const;

  TUserDialogs& Dialogs() const { return FDialogs; }

  // --- File dialogs. An empty result means that the user cancelled. A filter and a title are used
  // by the kinds that have none of their own.
  QString GetOpenFilename(TOpenFileKind kind, const QString& fileName = {},
                          const QString& filter = {}, const QString& title = {});
  QStringList GetOpenFilenames(TOpenFileKind kind, const QString& filter = {},
                               const QString& title = {});
  QString GetSaveFilename(TSaveFileKind kind, const QString& fileName = {},
                          const QString& filter = {}, const QString& title = {});
  QString GetOpenPictureImageFilename(const QString& fileName = {});
  QString SelectFolder(const QString& startFolder);

  // --- Languages
  // By name, or by the path of a file of that name. A language without a file gives the default
  // one; false when that is missing or damaged too, and nothing changes then.
  bool ChangeLanguage(const QString& language);
  QStringList GetLanguages() const;  // names
  // Called after every change, so that windows renew their texts.
  std::function<void()> OnChangeLanguage;

 private:
  bool Load(const QString& language, std::vector<TError>& problems);
  void UpdateUnits();
  void UpdateElementNames();
  template <class TKind>
  TFileDialog Prepared(TKind kind, const QString& filter, const QString& title);
  QString StartFolder(int place);

  TRVSettings& FSettings;
  TUserDialogs& FDialogs;
  std::vector<TError> FProblems;  // of the first loading
  TLanguageTexts FTexts;
  TStringIdList FElementGroupNames;
  TStringIdList FElementKindNames;
  // As a start folder; later dialogs start where the last one ended.
  bool FTemplatesPathUsed = false;
};
