#include "foundation/FlowsheetSettingsU.h"

#include <algorithm>
#include <numeric>

#include "foundation/ElementKindsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/SettingFieldsU.h"
#include "foundation/TextUtilsU.h"
#include "foundation/UnitIdsU.h"
#include "platform/ErrorU.h"

namespace {

int Clamped(int size) {
  return std::clamp(size, 1000, 25000);
}

// Null for kinds that cannot be hidden.
bool TRVFlowsheetSettings::*SettingThatShows(int kind) {
  switch (kind) {
    case ekText:
      return &TRVFlowsheetSettings::ShowText;
    case ekImage:
      return &TRVFlowsheetSettings::ShowImages;
    case ekChart:
      return &TRVFlowsheetSettings::ShowCharts;
    case ekTable:
      return &TRVFlowsheetSettings::ShowTables;
    default:
      return IsGraphicKind(kind) ? &TRVFlowsheetSettings::ShowGraphicObjects : nullptr;
  }
}

}  // namespace

TColor TColorCoding::GetColor(TColor defaultColor, double value) const {
  for (int i = 0; i < std::min(Values.Count(), Colors.Count()); ++i)
    if (Values[i] > value) return Colors[i];
  return defaultColor;
}

void TColorCoding::Sort() {
  std::vector<int> order(static_cast<size_t>(std::min(Values.Count(), Colors.Count())));
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return Values[a] < Values[b]; });
  TSimpleDoubleArray values;
  TSimpleIntegerArray colors;
  for (const int i : order) {
    values.Add(Values[i]);
    colors.Add(Colors[i]);
  }
  Values = values;
  Colors = colors;
}

bool TColorCoding::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                                   const QString& prefix) {
  KindUnit = ini.ReadInteger(section, prefix + "_KindUnit", KindUnit);
  Values = CreateDoubleArrayFromDelimitedText(ini.ReadString(section, prefix + "_Values"), u';');
  Colors.SetFromDelimitedText(ini.ReadString(section, prefix + "_Colors"), false, u';');
  return true;
}

void TColorCoding::WriteToIniFile(TExtIniFile& ini, const QString& section,
                                  const QString& prefix) const {
  QStringList values;
  for (const double value : Values) values += FloatToStrDot(value);
  ini.WriteInteger(section, prefix + "_KindUnit", KindUnit);
  ini.WriteString(section, prefix + "_Values", values.join(u';'));
  ini.WriteString(section, prefix + "_Colors", Colors.GetDelimitedText(";"));
}

bool TColorCoding::ReadFromStream(TExtStream& stream, double verNo) {
  KindUnit = stream.ReadInteger();
  return Values.ReadFromStream(stream, verNo) && Colors.ReadFromStream(stream, verNo);
}

void TColorCoding::WriteToStream(TExtStream& stream) const {
  stream.WriteInteger(KindUnit);
  Values.WriteToStream(stream);
  Colors.WriteToStream(stream);
}

TColorCodingSettings::TColorCodingSettings() {
  Flow.KindUnit = utKilogramPerSecond;
  Pressure.KindUnit = utPascalAbsolute;
  Velocity.KindUnit = utMetrePerSecond;
}

const TColorCoding* TColorCodingSettings::GetColorCoding() const {
  return Kind == 1 ? &Flow : Kind == 2 ? &Pressure : Kind == 3 ? &Velocity : nullptr;
}

TColorCoding* TColorCodingSettings::GetColorCoding() {
  return const_cast<TColorCoding*>(std::as_const(*this).GetColorCoding());
}

bool TColorCodingSettings::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                                           const QString& /*postFix*/) {
  Kind = ini.ReadInteger(section, "ColorCodingKind", Kind);
  return Flow.ReadFromIniFile(ini, section, "ColorCodingFlow") &&
         Pressure.ReadFromIniFile(ini, section, "ColorCodingPressure") &&
         Velocity.ReadFromIniFile(ini, section, "ColorCodingVelocity");
}

void TColorCodingSettings::WriteToIniFile(TExtIniFile& ini, const QString& section,
                                          const QString& /*postFix*/) const {
  ini.WriteInteger(section, "ColorCodingKind", Kind);
  Flow.WriteToIniFile(ini, section, "ColorCodingFlow");
  Pressure.WriteToIniFile(ini, section, "ColorCodingPressure");
  Velocity.WriteToIniFile(ini, section, "ColorCodingVelocity");
}

bool TColorCodingSettings::ReadFromStream(TExtStream& stream, double verNo) {
  Kind = stream.ReadInteger();
  return Flow.ReadFromStream(stream, verNo) && Pressure.ReadFromStream(stream, verNo) &&
         Velocity.ReadFromStream(stream, verNo);
}

void TColorCodingSettings::WriteToStream(TExtStream& stream) const {
  stream.WriteInteger(Kind);
  Flow.WriteToStream(stream);
  Pressure.WriteToStream(stream);
  Velocity.WriteToStream(stream);
}

struct TRVFlowsheetSettings::TFields {
  using S = TRVFlowsheetSettings;
  // In the order of the JSON form. Places count through all stored records; what is stored between
  // them is not counted.
  static constexpr TSettingField Table[] = {
      Field<&S::FWidth>("Width").At(0),
      Field<&S::FHeight>("Height").At(4),
      Field<&S::BackgroundColor>("BackgroundColor").AsColor().At(8),
      Field<&S::Snap>("Snap").At(12),
      Field<&S::SplitPipeOnInsertion>("SplitPipeOnInsertion").IniKey("SplitPipe").At(16),
      Field<&S::ShowText>("ShowText").At(17),
      Field<&S::TextFont>("TextFont").At(18),
      Field<&S::HighlightColor>("HighlightColor").AsColor().At(274),
      Field<&S::WarningColor>("WarningColor").AsColor().At(278),
      Field<&S::ShowUniqueName>("ShowUniqueName").At(282),
      Field<&S::ShowNodeNumbers>("ShowNodeNumbers").At(283),
      Field<&S::ShowPipeNumbers>("ShowPipeNumbers").At(284),
      Field<&S::ShowProperties>("ShowProperties").At(285),
      Field<&S::ComponentTextFont>("ComponentTextFont").At(286),
      Field<&S::ScalePercent>("ScalePercent").At(542),
      Field<&S::ShowFlyBy>("ShowFlyBy").At(546),
      Field<&S::SnapGranularity>("SnapGranularity").At(547),
      Field<&S::GridThickness>("GridThickness").At(551),
      Field<&S::FPackedAlignment>("FlyByWindowAlignment").At(555),
      Field<&S::AutoScrollOnListClick>("AutoScrollOnListClick").At(559),
      Field<&S::AlwaysCreateBackup>("AlwaysCreateBackup").At(560),
      Field<&S::UniqueNameAlignment>("UniqueNameAlignment").ByteAt(561),
      Field<&S::MakeFlyByTransparent>("MakeFlyByTransparent").At(562),
      Field<&S::ShowWarningsHighlight>("ShowWarningsHighlight").At(563),
      Field<&S::FlyByBackgroundColor>("FlyByBackgroundColor").AsColor().At(564),
      Field<&S::CrosshairsColor>("CrosshairsColor").AsColor().At(568),
      Field<&S::ShowFlyByInputPropertyNames>("ShowFlyByInputPropertyNames")
          .OldKey("ShowInputPropertyNames")
          .At(572),
      Field<&S::ShowFlyByResultPropertyNames>("ShowFlyByResultPropertyNames")
          .OldKey("ShowResultPropertyNames")
          .At(573),
      Field<&S::ElementInputPropertiesBackgroundColor>("ElementInputPropertiesBackgroundColor")
          .IniKey("ElementPropertiesBackgroundColor")
          .AsColor()
          .At(574),
      Field<&S::ElementResultPropertiesBackgroundColor>("ElementResultPropertiesBackgroundColor")
          .AsColor()
          .At(579),
      Field<&S::IncludeResultsInJSONFiles>("IncludeResultsInJSONFiles").At(587),
      Field<&S::UseResultPropertyNamesInJSONFiles>("UseResultPropertyNamesInJSONFiles").At(588),
      Field<&S::MakeElementPropertiesTransparent>("MakeElementPropertiesTransparent").At(578),
      Field<&S::BasicScripting>("BasicScripting").IniKey(""),
      Field<&S::AutoRectangularSelect>("AutoRectangularSelect").At(589),
      Field<&S::ShowElementInputPropertyNames>("ShowElementInputPropertyNames")
          .OldKey("ShowInputPropertyNames")
          .At(591),
      Field<&S::ShowElementResultPropertyNames>("ShowElementResultPropertyNames")
          .OldKey("ShowResultPropertyNames")
          .At(592),
      Field<&S::UseMinimizedNodeIcons>("UseMinimizedNodeIcons").At(593),
      Field<&S::MinimizedKindIds>("MinimizedKindIds"),
      Field<&S::ScalePipeEnds>("ScalePipeEnds").At(594),
      Field<&S::ShowImages>("ShowImages").At(595),
      Field<&S::ShowCharts>("ShowCharts").At(596),
      Field<&S::ShowTables>("ShowTables").At(597),
      Field<&S::ShowGraphicObjects>("ShowGraphicObjects").At(598),
      // Only in network files and, by hand, in the user's preferences.
      Field<&S::GridSize100Percent>("").At(583),
  };
  static constexpr TSettingFields All = std::span<const TSettingField>(Table);
  static constexpr int UpToColorCoding = 589;
  static constexpr int UpToMinimizedKinds = 599;
};

void TRVFlowsheetSettings::Pack() {
  FPackedAlignment = (FlyByWindowAlignment & 0xFFFF) | (BasicScripting ? 0x10000 : 0);
}

void TRVFlowsheetSettings::Unpack() {
  FlyByWindowAlignment = static_cast<qint16>(FPackedAlignment & 0xFFFF);
  BasicScripting = (FPackedAlignment >> 16) != 0;
}

bool TRVFlowsheetSettings::IsShown(int kind) const {
  const auto setting = SettingThatShows(kind);
  return !setting || this->*setting;
}

void TRVFlowsheetSettings::Show(int kind) {
  if (const auto setting = SettingThatShows(kind)) this->*setting = true;
}

void TRVFlowsheetSettings::SetWidth(int value) {
  FWidth = Clamped(value);
}

void TRVFlowsheetSettings::SetHeight(int value) {
  FHeight = Clamped(value);
}

int TRVFlowsheetSettings::NextScalePercent(int from, bool larger) const {
  int next = from;
  for (const int percent : ScalePercents.Values()) {
    const bool isBeyond = larger ? percent > from : percent < from;
    const bool isNearer = larger ? percent < next : percent > next;
    if (isBeyond && (next == from || isNearer)) next = percent;
  }
  return next;
}

int TRVFlowsheetSettings::GetGridSize() const {
  constexpr double largest = 10000;  // pixels; a damaged file may hold any number
  const double size = double(GridSize100Percent) * ScalePercent / 100;
  return 2 * static_cast<int>(RoundEven(std::clamp(size, 0.0, largest) / 2));
}

QVariant TRVFlowsheetSettings::GetPropertyByName(const QString& key,
                                                 const QVariant& defaultValue) const {
  if (key == "VersionNo") return QString::number(CurrentVersion);
  TRVFlowsheetSettings packed = *this;
  packed.Pack();
  return TFields::All.GetByKey(&packed, key, defaultValue);
}

bool TRVFlowsheetSettings::SetPropertyByName(const QString& key, const QVariant& value) {
  Pack();
  if (!TFields::All.SetByKey(this, key, value)) return false;
  if (key == "FlyByWindowAlignment") {
    const bool basic = BasicScripting;
    Unpack();
    BasicScripting = basic;
  }
  return true;
}

void TRVFlowsheetSettings::WriteToJSON(TJson& object) const {
  TRVFlowsheetSettings packed = *this;
  packed.Pack();
  TJson flowsheet = TJson::object();
  JsonWrite(flowsheet, "VersionNo", CurrentVersion);
  TFields::All.WriteJson(&packed, flowsheet);
  JsonWrite(object, "flowsheet", std::move(flowsheet));
}

bool TRVFlowsheetSettings::ReadFromJSON(const TJson& flowsheet) {
  if (!flowsheet.is_object()) return false;
  try {
    Pack();
    TFields::All.ReadJson(this, flowsheet, TSettingFields::TMissing::IsKept);
    const bool basic = BasicScripting;
    Unpack();
    BasicScripting = basic;
    SetWidth(FWidth);
    SetHeight(FHeight);
    return true;
  } catch (const TError&) {
    return false;
  }
}

bool TRVFlowsheetSettings::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                                           const QString& postFix) {
  Pack();
  TFields::All.ReadIni(this, ini, section);
  Unpack();
  SetWidth(FWidth);
  SetHeight(FHeight);
  if (!ini.ValueExists(section, "CrosshairsColor")) CrosshairsColor = HighlightColor;
  // These two are changed by editing the file only.
  ScalePercents.SetFromDelimitedText(
      ini.ReadString(section, "ScalePercents", ScalePercents.GetDelimitedText(";")), false, u';');
  GridSize100Percent = ini.ReadInteger(section, "GridSize100Percent", GridSize100Percent);
  return ColorCoding.ReadFromIniFile(ini, section, postFix);
}

void TRVFlowsheetSettings::WriteToIniFile(TExtIniFile& ini, const QString& section,
                                          const QString& postFix) const {
  TRVFlowsheetSettings packed = *this;
  packed.Pack();
  ini.WriteInteger(section, "VersionNo", CurrentVersion);
  TFields::All.WriteIni(&packed, ini, section);
  ColorCoding.WriteToIniFile(ini, section, postFix);
}

bool TRVFlowsheetSettings::ReadFromStream(TExtStream& stream, double verNo) {
  Pack();
  const int first = verNo < 3226 ? 568 : verNo < 3320 ? 572 : verNo < 3450 ? 579 : 589;
  QByteArray bytes = stream.ReadBytes(first);
  if (verNo >= 3450 && !ColorCoding.ReadFromStream(stream, verNo)) return false;
  if (verNo >= 3530) bytes += stream.ReadBytes(2);
  if (verNo >= 3540) {
    bytes += stream.ReadBytes(8);
    if (!MinimizedKindIds.ReadFromStream(stream, verNo)) return false;
  }
  TFields::All.ReadBytes(this, bytes);
  Unpack();
  return true;
}

void TRVFlowsheetSettings::WriteToStream(TExtStream& stream) const {
  TRVFlowsheetSettings packed = *this;
  packed.Pack();
  QByteArray bytes(TFields::UpToMinimizedKinds, '\0');
  TFields::All.WriteBytes(&packed, bytes);
  stream.WriteBytes(bytes.left(TFields::UpToColorCoding));
  ColorCoding.WriteToStream(stream);
  stream.WriteBytes(bytes.mid(TFields::UpToColorCoding));
  MinimizedKindIds.WriteToStream(stream);
}
