#include "app/shell/MenusU.h"

#include "app/shell/ComponentPaletteU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/TextsU.h"

namespace {

QStringList Ids(const char* text) {
  return QString::fromLatin1(text).split(' ', Qt::SkipEmptyParts);
}

// A button for each kind, groups apart. User-defined resistances and gas regulators stand with
// their likes.
QStringList AllKinds() {
  QStringList ids;
  for (int group = 2; group <= 12; ++group) {
    ids += "-";
    for (const int kind : ElementKinds()) {
      const int own = ElementGroup(kind);
      if (group == (own == 13 ? 9 : own == 14 ? 7 : own)) ids += PlacingCommandId(kind);
    }
  }
  return ids.mid(1);
}

}  // namespace

std::vector<TCommandGroup> MainMenus() {
  return {
      {"mFile", Text("_mFile", "&File"),
       Ids("mFileNew mFileOpen mFileReopenMRUFilesList - mFileClose mFileCloseAll "
           "- mFileSave mFileSaveAs mFileSaveAll - mFileInsertTemplate mFileTemplatesList "
           "mFileSaveAsTemplate mFileSaveSelectedAsTemplate - mFileImport mFileExport "
           "mExcelWriteToExcel mExcelReadFromExcel mExcelContent mExportHytran mHytranOptions - "
           "mFileProjectDescription mFileToDoList "
           "mFileBillOfMaterials - mFilePrintPreview mFilePrint mFilePrintContent "
           "mFileExportToHTML mFileExportToWord - mFileSendToMailRecipient mFileSendToRecipients "
           "mFileSendToRivuletOnline mFileKestrel - "
           "mFileExit")},
      {"mEdit", Text("_mEdit", "&Edit"),
       Ids("mEditUndo - mEditCut mEditCopy mEditPaste mEditDelete - mEditCopyInputs "
           "mEditPasteInputs - mEditSelectAll mEditSelectNodes mEditSelectPipes mEditSelectText "
           "mEditFind - mEditChangeComponent mRotateIcon - mGraphicObjectBringToFront "
           "mGraphicObjectSendToBack - mEditClearNetwork")},
      {"mView", Text("_mView", "&View"),
       Ids("mViewInputEditor mViewDataPalette mViewDataReport mViewScripting - mViewMessages "
           "mViewResults mViewGraph mViewComponentsList mViewCalculationWatch - "
           "mViewComponentsPalette mViewComponentsBar - mViewStyle - "
           "mOptionsFlowsheetZoomIn mOptionsFlowsheetZoomOut - mViewCustomize mViewResetMenus "
           "mViewResetLayout mViewResetFormPositions")},
      {"mDatabase", Text("_mDatabase", "&Database"),
       Ids("mDatabaseFluids mDatabaseSolids - mDatabasePipes mDatabaseBoundaries "
           "mDatabaseBoosters mDatabaseValves mDatabaseControllers mDatabaseCheckValves "
           "mDatabaseGeneralResistances mDatabaseSizeChange mDatabaseReliefDevices "
           "mDatabaseGasRegulators - mPipeDBRoughness mPipeDBScaling "
           "mDatabaseInsulationMaterials mDatabasePipeThermalConductivity - "
           "mDatabaseManufacturers mDatabaseMaterials mDatabaseApplications - "
           "mDatabaseRefreshFlowsheetData - mDatabaseBackupData mDatabaseRestoreData "
           "mDatabaseConnections")},
      {"mComponents", Text("_mComponents", "&Components"),
       Ids("mComponentsSelector - mComponents2 mComponents3 mComponents4 mComponents5 mComponents6 "
           "mComponents7 mComponents8 mComponents9 mComponents10 mComponents11 mComponents12 - "
           "mToolText mToolImage mToolChart mToolTable mToolRectangle mToolRoundRectangle "
           "mToolEllipse")},
      {"mOptions", Text("_mOptions", "&Options"),
       Ids("mOptionsCalculation mOptionsFlowsheet mOptionsWarnings mOptionsPipeSizerProperties - "
           "mOptionsComponentDefaults mOptionsResultUnits mOptionsVisibleUnits "
           "mOptionsVisibleResults mOptionsFlyByOptions - mCurrentEnvironment "
           "mOptionsOpenEnvironment mOptionsSaveEnvironment - mOptionsPrint mOptionsExport - "
           "mLanguages")},
      {"mTools", Text("_mTools", "&Tools"),
       Ids("mToolsCalculate mToolsCalculateStop - mToolsColorCoding mColorCoding mFlyByAlignment - "
           "mSetUpCompositePlot mShowEGLPlot mShowBoosterPlot mToolsPumpPerformance - "
           "mToolsMultiCalc mToolsBackCalculateInput - mToolsRunScript mScriptListList - "
           "mToolsList "
           "mToolsConfigure")},
      {"mWindow", Text("_mWindow", "&Window"),
       Ids("mWindowTileHorizontally mWindowTileVertically mWindowCascade - mWindowsList")},
      {"mHelp", Text("_mHelp", "&Help"),
       Ids("mHelpHelp mHelpGuidedTour mHelpExamplesList mHelpDesignExamples "
           "mHelpQualityAssurance mHelpResources mHelpFolder - "
           "mHelpCheckForUpdates mHelpRivuletOnline mHelpEMailSupport mHelpEMailBugReport - "
           "mHelpAbout")},
      {"mShare", Text("_mShare", "Share"), Ids("mShareColleagues mShareFeedback")},
  };
}

std::vector<TCommandGroup> MainBars() {
  return {
      {"dxBarManagerStandard", Text("_BarStandard", "Standard"),
       Ids("mFileNew mFileOpen mFileSave - mEditUndo mEditCopy mEditPaste mEditDelete - mEditFind "
           "- "
           "mToolsCalculate mToolsCalculateStop")},
      {"dxBarManagerFlowsheetTools", Text("_BarFlowsheetTools", "Flowsheet Tools"),
       Ids("mToolSelector mToolMarkRectangle mToolMarkAnyArea mToolResize - mToolText mToolImage "
           "mToolChart mToolTable "
           "mToolRectangle mToolRoundRectangle mToolEllipse - mRotateIcon - mSetUpCompositePlot")},
      {"dxBarManagerFlowsheetSettings", Text("_BarFlowsheetSettings", "Flowsheet Settings"),
       Ids("mOptionsFlowsheetZoomOut dxBarScaleCombo mOptionsFlowsheetZoomIn - dxBarComboGrid "
           "mOptionsFlowsheetOrthogonalCrossHairs mOptionsFlowsheetIsometricCrossHairs - "
           "mOptionsFlowsheetShowUniqueName mOptionsFlowsheetShowNodeNumbers "
           "mOptionsFlowsheetShowPipeNumbers mOptionsFlowsheetShowAttachedText "
           "mOptionsFlowsheetShowText mOptionsFlowsheetShowWarningsHighlight "
           "mOptionsFlowsheetShowFlyBy mOptionsFlowsheetUseMinimizedNodeIcons")},
      {"dxBarManagerOptions", Text("_BarOptions", "Options"),
       Ids("mOptionsCalculation mOptionsFlowsheet mOptionsResultUnits mOptionsWarnings")},
      {"dxBarManagerComponents", Text("_BarComponents", "Components"), AllKinds()},
  };
}

QStringList FlowsheetMenu() {
  return Ids(
      "mEditCut mEditCopy mEditPaste mEditDelete - mEditCopyInputs mEditPasteInputs - "
      "mEditChangeComponent mRotateIcon mGraphicObjectBringToFront mGraphicObjectSendToBack - "
      "mEditSelectAll mEditFind - mToolsCalculate");
}
