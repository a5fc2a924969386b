// How a flowsheet is drawn: size and colours, fonts, snapping, zoom, what is shown, and the colour
// coding of pipes by flow, pressure or velocity. The program keeps the user's defaults; every
// document has a copy, stored in its network file.
#pragma once

#include "foundation/ExtObjectU.h"
#include "foundation/SimpleDoubleArrayU.h"
#include "foundation/SimpleIntegerArrayU.h"

// Bands of colours: a value takes the colour of the first band whose limit lies above it.
class TColorCoding : public TExtObject {
 public:
  int KindUnit = 0;  // of the limits
  TSimpleDoubleArray Values;
  TSimpleIntegerArray Colors;

  TColor GetColor(TColor defaultColor, double value) const;
  void Sort();  // by limit, each with its colour

  void Initialise() override { *this = {}; }
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& prefix) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& prefix) const override;
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;
};

class TColorCodingSettings : public TExtObject {
 public:
  TColorCodingSettings();

  int Kind = 0;  // 0 none, 1 flow, 2 pressure, 3 velocity
  TColorCoding Flow;
  TColorCoding Pressure;
  TColorCoding Velocity;

  TColorCoding* GetColorCoding();  // of the present kind; nullptr for none
  const TColorCoding* GetColorCoding() const;

  void Initialise() override { *this = {}; }
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& postFix) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& postFix) const override;
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;
};

class TRVFlowsheetSettings : public TExtObject {
 public:
  int BackgroundColor = ColorWhite;
  int Snap = 1;  // 0 none, 1 orthogonal, 2 isometric
  int SnapGranularity = 4;
  int GridThickness = 1;
  int GridSize100Percent = 38;
  bool SplitPipeOnInsertion = true;
  bool AutoRectangularSelect = true;
  bool AutoScrollOnListClick = true;
  bool AlwaysCreateBackup = false;

  QString TextFont = "Verdana,9,clWindowText,[]";
  QString ComponentTextFont = "Verdana,9,clBlack,[]";
  int HighlightColor = MakeColor(174, 255, 255);
  int WarningColor = MakeColor(255, 117, 117);
  int CrosshairsColor = MakeColor(174, 255, 255);

  bool ShowText = true;
  bool ShowUniqueName = false;
  int UniqueNameAlignment = 1;  // 1 top, 2 bottom, 3 left, 4 right
  bool ShowNodeNumbers = true;
  bool ShowPipeNumbers = true;
  bool ShowProperties = true;
  bool ShowWarningsHighlight = true;
  bool ShowImages = true;
  bool ShowCharts = true;
  bool ShowTables = true;
  bool ShowGraphicObjects = true;
  bool ScalePipeEnds = true;
  bool UseMinimizedNodeIcons = false;
  TSimpleIntegerArray MinimizedKindIds;

  // --- Properties beside elements
  int ElementInputPropertiesBackgroundColor = MakeColor(255, 255, 225);
  int ElementResultPropertiesBackgroundColor = MakeColor(255, 255, 225);
  bool MakeElementPropertiesTransparent = false;
  bool ShowElementInputPropertyNames = true;
  bool ShowElementResultPropertyNames = true;

  // --- The panel under the mouse
  bool ShowFlyBy = false;
  int FlyByWindowAlignment = 3;  // 0 top left, 1 top right, 2 bottom left, 3 bottom right
  int FlyByBackgroundColor = MakeColor(255, 255, 225);
  bool MakeFlyByTransparent = true;
  bool ShowFlyByInputPropertyNames = true;
  bool ShowFlyByResultPropertyNames = true;

  bool BasicScripting = false;  // the syntax of the network's script; else Pascal
  bool IncludeResultsInJSONFiles = false;
  bool UseResultPropertyNamesInJSONFiles = false;

  int ScalePercent = 80;
  TSimpleIntegerArray ScalePercents = {400, 300, 200, 150, 125, 100, 90, 80,
                                       70,  60,  50,  35,  25,  15,  10};
  TColorCodingSettings ColorCoding;

  // Texts and graphic objects can be hidden.
  bool IsShown(int kind) const;
  void Show(int kind);

  int Width() const { return FWidth; }
  int Height() const { return FHeight; }
  void SetWidth(int value);  // kept within 1000 and 25000
  void SetHeight(int value);

  int NextScalePercent(int from, bool larger) const;  // of the list; the same at its end
  int GetGridSize() const;                            // at the present zoom

  // By the key of the JSON form, as text. Setting leaves everything else as it is.
  QVariant GetPropertyByName(const QString& key, const QVariant& defaultValue) const;
  bool SetPropertyByName(const QString& key, const QVariant& value);

  // The member "flowsheet" of the object. Colour coding, zoom list and grid size are not part of
  // it.
  void WriteToJSON(nlohmann::ordered_json& object) const;
  // From that member itself. What it lacks stays. False when it is damaged.
  bool ReadFromJSON(const nlohmann::ordered_json& flowsheet);

  void Initialise() override { *this = {}; }
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& postFix) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& postFix) const override;
  bool ReadFromStream(TExtStream& stream, double verNo) override;
  void WriteToStream(TExtStream& stream) const override;

 private:
  struct TFields;
  // Files hold the alignment in the low half of a number and the script syntax in the high half.
  void Pack();
  void Unpack();
  int FPackedAlignment = 3;
  int FWidth = 12000;
  int FHeight = 6000;
};
