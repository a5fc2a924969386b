// Opening and saving a document.
#include <QDateTime>
#include <QFileInfo>
#include <QScopeGuard>

#include "document/BusyGuardU.h"
#include "document/DocumentObjectsU.h"
#include "document/DocumentU.h"
#include "document/FileProgressU.h"
#include "document/NetworkDataU.h"
#include "foundation/BlobFormsU.h"
#include "foundation/FileUtilsU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/TextsU.h"
#include "network/FilePropertiesU.h"
#include "platform/FilesU.h"
#include "program/RVSettingsU.h"

namespace {

QString ExtensionOf(const QString& fileName) {
  return QFileInfo(fileName).suffix().toUpper();
}

// Versions of the files in which a value got another meaning.
constexpr int VersionOfTeeChoice = 3340;

void ThrowIfFailed(const TOpenResult& result, const QString& fileName) {
  switch (result.Code) {
    case ocOpened:
      return;
    case ocNoNetwork:
      throw TError("_ErrNoNetworkFile", "%1 is no network of the previous version.", {fileName});
    case ocFileMissing:
      throw TError("_Error100", "Error: File does not exist: %1", {fileName});
    case ocMappingMissing:
      throw TError(
          "_ErrNoMappingFile",
          "Networks of the previous version cannot be read, because the file RV2RV3Map.ini "
          "is missing in the program's folder. Install the program again.");
    case ocPasswordWrong:
      throw TError("_ErrFileProtected",
                   "%1 is protected by a password. Open it from the File menu, where you can enter "
                   "the password.",
                   {fileName});
    default:
      throw TError("_ErrCannotOpenNetwork",
                   "%1 cannot be read as a network. It is damaged, or another program wrote it.",
                   {fileName});
  }
}

}  // namespace

bool TDocument::IsPreviousVersion() const {
  const QString extension = ExtensionOf(FileName());
  return extension == u"RVL" || extension == u"RVG";
}

bool TDocument::Open(const QString& fileName, const TOpenRequest& request) {
  {
    const TBusyGuard busy;
    const TDocumentObjects& shared = AppDocumentObjects();
    const QString path = FindPath(fileName);
    if (!QFileInfo(path).isFile())
      throw TError("_Error100", "Error: File does not exist: %1", {fileName});

    // Everything is read apart, so that a damaged part leaves the document as it is.
    TNetwork network({}, ProgressCallback(request.Progress));
    bool wasRefused = false;
    TOpenOptions options;
    options.MappingFile = FindPathIn(shared.Settings.ApplicationPath(), "RV2RV3Map.ini");
    if (request.MayOpen)
      options.MayOpen = [&](const TFileProperties& properties) {
        wasRefused = !request.MayOpen(properties);
        return !wasRefused;
      };
    const TOpenResult result = network.Open(path, options);
    if (wasRefused || result.Code == ocStopped) return false;
    ThrowIfFailed(result, fileName);

    TRVFlowsheetSettings flowsheet = shared.Settings.Flowsheet;
    TRVCalculationSettings calculation = shared.Settings.Calculation;
    TDocumentMessages messages;
    const bool isImported = result.Imported.GridSize > 0;
    if (isImported) {
      calculation.FlowConvergenceTolerance = result.Imported.ConvergenceToleranceIdx;
      calculation.TurbulentStart = result.Imported.TurbulentStart;
      calculation.IncludeViscosityCorrectionFactorForBoosters =
          result.Imported.IncViscosityCorrections;
      calculation.SetCalculationStatus(csRecalculationRequired);
      MatchPipeSizesToDatabase(network);
      RefreshFlowsheetData(network, {.KeepsBoosterSettings = false, .SkipsBoosters = true},
                           messages);
    } else {
      VariantToExtObject(network.GetFileProperties(fbFlowsheetSettings), flowsheet, result.Version);
      VariantToExtObject(network.GetFileProperties(fbCalculationSettings), calculation,
                         result.Version);
      network.DoBackCompatibility(result.Version, &shared.DataServer);
      if (result.Version < VersionOfTeeChoice) calculation.AutoIgnoreTees = 1;
    }
    if (calculation.LaminarEnd < 400 || calculation.LaminarEnd > 3500 ||
        calculation.TurbulentStart < 500 || calculation.TurbulentStart > 6000) {
      calculation.LaminarEnd = 2100;
      calculation.TurbulentStart = 3100;
    }
    flowsheet.ScalePercent = network.ScalePercent();

    network.FFilename = fileName;
    FNetwork.TakeOver(network);
    FFlowsheetSettings = flowsheet;
    FCalculationSettings = calculation;
    FCompositeChart = {};
    FMessages = messages;
    ListWarnings();
    FillStatusRows();
    FIsNewFile = false;
    FNetwork.SetFileModified(false);
  }
  Changed(TDocumentChange::Content);
  return true;
}

void TDocument::StoreBlocks() {
  try {
    StoreFluidsAndSolids(FNetwork);
  } catch (const TError&) {
    // A damaged database must not keep the user from saving; the file keeps the records it has.
  }
  TFileProperties properties;
  VariantToExtObject(FNetwork.GetFileProperties(fbFileProperties), properties, CurrentVersion);
  properties.FLastModified = QDateTime::currentDateTime();
  FNetwork.SetFileProperties(fbFileProperties, ExtObjectToVariant(properties));
  FNetwork.SetFileProperties(fbFlowsheetSettings, ExtObjectToVariant(FFlowsheetSettings));
  FNetwork.SetFileProperties(fbCalculationSettings, ExtObjectToVariant(FCalculationSettings));
}

void TDocument::Save(const QString& fileName) {
  const QString target = fileName.isEmpty() ? FileName() : fileName;
  {
    const TBusyGuard busy;
    if (FNetwork.NodeCount() == 0)
      throw TError("_Error253", "Unable to save file without any Nodes in it.");
    if (!IsFolderWriteable(QFileInfo(FindPath(target)).path()))
      throw TError("_ErrSaveFolder",
                   "%1\nPath does not exist.\nPlease check the path and try again, or use the "
                   "'File | Save As...' menu item.",
                   {target});
    if (const TDocument* other = FList ? FList->Find(target) : nullptr; other && other != this)
      throw TError("_ErrSaveOverOpen",
                   "%1 is open in another window. Close it there first, or choose another name.",
                   {target});
    const bool wasModified = IsModified();
    const QString oldName = FileName();
    auto onFailure = qScopeGuard([&] {
      FNetwork.FFilename = oldName;
      FNetwork.SetFileModified(wasModified);
    });
    StoreBlocks();
    FNetwork.SaveAs(target);
    onFailure.dismiss();
    FIsNewFile = false;
    FillStatusRows();
  }
  Changed(TDocumentChange::FileName);
}

void TDocument::SaveCopy(const QString& fileName) {
  const TBusyGuard busy;
  const bool wasModified = IsModified();
  const QString name = FileName();
  const auto atEnd = qScopeGuard([&] {
    FNetwork.FFilename = name;
    FNetwork.SetFileModified(wasModified);
  });
  StoreBlocks();
  FNetwork.SaveAs(fileName);
}
