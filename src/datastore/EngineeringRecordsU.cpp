/*
 * Describes the fields of the records to their common base TPackedRecord and converts pipes and
 * chart settings to and from JSON, variant lists and delimited text. Each Type() builds its
 * description once, on the first call, and returns the same object from then on. The functions for
 * attached pipes go through the array by position and leave the single pipe to the record's own
 * methods. The text form of chart settings instead follows a list of member pointers that writing
 * and reading share.
 */
#include "datastore/EngineeringRecordsU.h"

#include "foundation/ExtVariantListU.h"
#include "foundation/JsonValueU.h"
#include "platform/NumberFormatU.h"

namespace {
// Writing and reading share these keys. The writer can be given another name for the array, but
// the reader looks only for "items".
constexpr auto PipeKey = "pipe";
constexpr auto ItemsKey = "items";

// The fields of the text form, in its order.
constexpr int TGraphPropertiesRecord::*GraphTextFields[] = {
    &TGraphPropertiesRecord::XSiUnit,
    &TGraphPropertiesRecord::YSiUnit,
    &TGraphPropertiesRecord::DXUnit,
    &TGraphPropertiesRecord::DYUnit,
    &TGraphPropertiesRecord::XDP,
    &TGraphPropertiesRecord::YDP,
    &TGraphPropertiesRecord::XUnitGroup,
    &TGraphPropertiesRecord::YUnitGroup,
    &TGraphPropertiesRecord::DisplayDP,
    &TGraphPropertiesRecord::LineThickness,
    &TGraphPropertiesRecord::LineColor,
    &TGraphPropertiesRecord::ApplyDecimalPlaces,
    &TGraphPropertiesRecord::NonNewtonianViscosityGraph};
}  // namespace

const TPackedRecordType& TAddInfoPipeDisplay::Type() {
  using R = TAddInfoPipeDisplay;
  static const TPackedRecordType type{RV_FIELD(PressureFit),       RV_FIELD(VelocityFit),
                                      RV_FIELD(DensityFit),        RV_FIELD(TemperatureFit),
                                      RV_FIELD(LiquidHoldUpFit),   RV_FIELD(VaporQualityFit),
                                      RV_FIELD(HeatTransferredFit)};
  return type;
}

const TPackedRecordType& TAccumulatorAttachedPipe::Type() {
  using R = TAccumulatorAttachedPipe;
  // RDRatio is given its key "rdRatio" explicitly; the other fields here go without one.
  static const TPackedRecordType type{RV_FIELD(BranchHeight),           RV_FIELD(BranchHeightUnit),
                                      RV_FIELD(EntranceType),           RV_FIELD(PipeNumber),
                                      RV_FIELD(RDRatio).Key("rdRatio"), RV_FIELD(FixUpNode)};
  return type;
}

const TPackedRecordType& TGraphPropertiesRecord::Type() {
  using R = TGraphPropertiesRecord;
  // Reserved2 is hidden here and is also missing from GraphTextFields, so the text form has 13
  // values for 14 fields.
  static const TPackedRecordType type{RV_FIELD(XSiUnit),
                                      RV_FIELD(YSiUnit),
                                      RV_FIELD(DXUnit),
                                      RV_FIELD(DYUnit),
                                      RV_FIELD(XDP),
                                      RV_FIELD(YDP),
                                      RV_FIELD(XUnitGroup),
                                      RV_FIELD(YUnitGroup),
                                      RV_FIELD(DisplayDP),
                                      RV_FIELD(LineThickness),
                                      RV_FIELD(LineColor),
                                      RV_FIELD(ApplyDecimalPlaces),
                                      RV_FIELD(NonNewtonianViscosityGraph),
                                      RV_FIELD(Reserved2).Hidden()};
  return type;
}

const TPackedRecordType& TAddInfoResistanceDisplay::Type() {
  using R = TAddInfoResistanceDisplay;
  static const TPackedRecordType type{RV_FIELD(SystemResistanceCurve)};
  return type;
}

void WriteAccumulatorAttachedPipesToJSON(const TAccumulatorAttachedPipesArray& pipes, TJson& object,
                                         const std::string& name) {
  TJson items = TJson::array();
  // Every pipe of the array is written, also those that still hold defaults, so that the position
  // of an item is the index of its pipe: {"items": [{"pipe": {...}}, ...]}.
  for (const auto& pipe : pipes) {
    TJson item = TJson::object();
    pipe.WriteToJSON(item, PipeKey);
    items.push_back(std::move(item));
  }
  JsonWrite(object, name.empty() ? ItemsKey : name, std::move(items));
}

TAccumulatorAttachedPipesArray ReadAccumulatorAttachedPipesFromJSONText(const QString& text) {
  TAccumulatorAttachedPipesArray pipes;
  const TJson object = JsonParse(text.toUtf8());
  // Without the array all pipes keep their defaults. The smaller of the two sizes ends the loop:
  // items after the eighth are ignored, and with three items pipes 3 to 7 stay at their defaults.
  if (const TJson* items = JsonGetArray(object, ItemsKey))
    for (size_t i = 0; i < std::min(items->size(), pipes.size()); ++i)
      pipes[i].ReadFromJSON((*items)[i], PipeKey);
  return pipes;
}

void AccumulatorAttachedPipesToVariantList(const TAccumulatorAttachedPipesArray& pipes,
                                           TExtVariantList& list) {
  // The records are named "0" to "7", but reading goes by position and not by these names.
  for (size_t i = 0; i < pipes.size(); ++i)
    pipes[i].WriteToVariantList(list.AddRecord(QString::number(i)));
}

void AccumulatorAttachedPipesFromVariantList(const TExtVariantList& list,
                                             TAccumulatorAttachedPipesArray& pipes) {
  // An item that is skipped still uses up its position, so later pipes do not move forward. Pipes
  // beyond the end of a short list keep what they held, as the array comes from the caller.
  for (int i = 0; i < std::min<int>(list.Count(), pipes.size()); ++i)
    if (list.GetVariant(i)->IsObject)
      if (const auto* record = TExtVariantList::FromHandle(list.GetValue(i)))
        pipes[i].ReadFromVariantList(*record);
}

QString TGraphPropertiesRecord::ToString(QChar delimiter) const {
  QStringList items;
  // The values carry no names, so their position alone tells what they mean. A change to the order
  // in GraphTextFields would make texts already stored read into the wrong fields.
  for (auto field : GraphTextFields) items << QString::number(this->*field);
  return items.join(delimiter);
}

void TGraphPropertiesRecord::FromString(const QString& text, QChar delimiter) {
  const auto items = text.split(delimiter);
  // "4;x;7" sets XSiUnit to 4 and DXUnit to 7 and leaves YSiUnit as it was. Parts after the
  // thirteenth are ignored.
  for (qsizetype i = 0; i < std::min<qsizetype>(items.size(), std::size(GraphTextFields)); ++i)
    if (const auto value = TextToInt(items[i])) this->*GraphTextFields[i] = *value;
}
