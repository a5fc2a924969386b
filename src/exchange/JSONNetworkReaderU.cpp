// Reading a network from JSON into a document.
#include <QSet>
#include <algorithm>
#include <set>

#include "datastore/DataServerU.h"
#include "datastore/EngineeringRecordsU.h"
#include "datastore/FileStampU.h"
#include "dictionary/EditManagerU.h"
#include "document/DocumentObjectsU.h"
#include "document/ElementSettersU.h"
#include "document/NetworkDataU.h"
#include "exchange/JSONNetworkFileU.h"
#include "exchange/JSONRowsU.h"
#include "foundation/BlobFormsU.h"
#include "foundation/ExtVariantListU.h"
#include "foundation/JsonValueU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "network/FilePropertiesU.h"
#include "network/PipeDatabaseU.h"
#include "network/ToDoU.h"
#include "physprops/FluidPartsU.h"
#include "platform/FilesU.h"
#include "platform/TextCodecU.h"

namespace {

TError DamagedPart(const QString& place) {
  return TError("_ErrJsonPart", "\"%1\" holds something else than it should.", {place});
}

// --- Everything but the elements

void ReadHeader(const TJson& json, TDocument::TContent& content) {
  const TJson* header = JsonGetObject(json, "header");
  content.Version = CurrentVersion;
  TFileProperties properties;
  if (header) {
    const auto stamp = ReadFileStampFromJSON(*header);
    if (!stamp) throw DamagedPart("header.info");
    if (stamp->Version > 0) content.Version = stamp->Version;
    if (const TJson* stored = JsonGetObject(*header, "properties"))
      if (!properties.ReadFromJSON(*stored)) throw DamagedPart("header.properties");
  }
  // The blocks have today's form, also when an earlier version wrote the text.
  content.Network.SetFileProperties(fbStamp, WriteFileStampToVariant());
  content.Network.SetFileProperties(fbFileProperties, ExtObjectToVariant(properties));
}

void ReadSettings(const TJson& json, TDocument::TContent& content) {
  if (const TJson* settings = JsonGetObject(json, "settings")) {
    if (const TJson* calculation = JsonGetObject(*settings, "calculation"))
      if (!content.Calculation.ReadFromJSON(*calculation))
        throw DamagedPart("settings.calculation");
    if (const TJson* flowsheet = JsonGetObject(*settings, "flowsheet"))
      if (!content.Flowsheet.ReadFromJSON(*flowsheet)) throw DamagedPart("settings.flowsheet");
  }
  // Results are not read.
  content.Calculation.PrepareForSolve();
  content.Calculation.SetCalculationStatus(csRecalculationRequired);
}

template <class TList>
TJson RecordsOf(const TList& list) {
  TJson records = TJson::array();
  for (int i = 0; i < list.Count(); ++i) records.push_back(list.GetItem(i)->ToRecord());
  return records;
}

void ReadData(const TJson& json, TNetwork& network, TPPFluidList& fluids) {
  const TJson* data = JsonGetObject(json, "data");
  if (!data) return;
  if (!fluids.ReadFromJSON(*data)) throw DamagedPart("data.fluids");
  TPPSolidList solids;
  if (!solids.ReadFromJSON(*data)) throw DamagedPart("data.solids");
  StoreRecords(network, fbFluidData, RecordsOf(fluids));
  StoreRecords(network, fbSolidData, RecordsOf(solids));
}

void ReadToDoList(const TJson& json, TNetwork& network) {
  const TJson* stored = JsonGetObject(json, "toDoList");
  if (!stored) return;
  TToDoList list;
  if (const TJson* items = JsonGetArray(*stored, "items"))
    for (const TJson& item : *items) {
      if (!item.is_object()) throw DamagedPart("toDoList.items");
      TToDo& toDo = list.Add();
      toDo.FStatus = JsonReadBool(item, "isDone") ? TToDoStatus::tsDone : TToDoStatus::tsOpen;
      toDo.FPriority = JsonReadInt(item, "priority");
      toDo.FActionItem = JsonReadString(item, "actionItem");
      toDo.FOwner = JsonReadString(item, "owner");
      toDo.FCategory = JsonReadString(item, "category");
    }
  const auto readTexts = [&](const char* name, QStringList& texts) {
    if (const TJson* given = JsonGetArray(*stored, name))
      for (const TJson& text : *given) texts += JsonToString(text);
  };
  readTexts("owners", list.FOwners);
  readTexts("categories", list.FCategories);
  network.SetFileProperties(fbToDoList, ExtObjectToVariant(list));
}

// --- Elements

// Inputs that name an entry of a database, which brings other values with it.
constexpr int NamesOfEntries[] = {fmFluid,
                                  fmNNSolid,
                                  fmComponentDBName,
                                  fmKrDatabaseName,
                                  fmPipeDatabaseRoughnessName,
                                  fmPipeDatabaseScalingName,
                                  fmPipeInsulation};

// A pump has a range of them.
constexpr int BoosterSettings[] = {fmBoosterImpellerDiameter, fmBoosterOperatingSpeed};

// Choices that tell where an element has its data from, or whether the calculation finds it.
constexpr int ChoicesOfSource[] = {fmAutoSize,
                                   fmUseComponentDatabase,
                                   fmUseKrFromDatabase,
                                   fmUsePipeDatabaseRoughness,
                                   fmUsePipeDatabaseProperties,
                                   fmUsePipeDatabaseScaling,
                                   fmUsePipeInsulationDatabase,
                                   fmPipeFrictionModel,
                                   fmPipeGeometry,
                                   fmHeatExchangerPressureLossModel};

template <size_t Count>
bool IsOneOf(const int (&ids)[Count], int id) {
  return std::ranges::find(ids, id) != std::end(ids);
}

QVariant TypedDefault(const TRVInputRow& row) {
  if (row.DataType == dtFloat) return VarToFloatDef(row.Value, 0);
  if (row.DataType == dtInteger) return VarToIntDef(row.Value, 0);
  return row.Value;
}

class TElementsReader {
 public:
  // `data` is what the file brings along for those whose databases lack it; it may be null.
  TElementsReader(TDocument::TContent& content, const TPPFluidList& fluids, const TJson* data)
      : FNetwork(content.Network), FMessages(content.Messages), FFluids(fluids) {
    if (!data) return;
    FPipeSizes = JsonGetArray(*data, "pipeSizes");
    FEquipment = JsonGetArray(*data, "equipment");
    FMixtures = JsonGetArray(*data, "mixtures");
  }

  void AddNode(const TJson& json) {
    const int kind = KindOf(json, IsNodeKind);
    const int wanted = JsonReadInt(json, "id");
    const auto place = PlaceOf(json);
    const QPoint corner = place ? QPoint(place->X1, place->Y1) : NextFreePlace();
    const int id = FNetwork.AddNode(corner.x(), corner.y(), kind, DefaultsOf(kind), wanted);
    if (id == 0) throw NumberRefused(wanted);
    if (place) SetPlace(id, *place, FNetwork.Layout().GetFlowsheetIconSize(kind));
    constexpr int steps = 12;  // of an isometric drawing; others have four
    if (const int rotation = JsonReadInt(json, "rotation"); 0 < rotation && rotation < steps)
      FNetwork.Row(id).SetInteger(fmndRotationIndex, rotation);
    if (JsonReadBool(json, "canChange")) FNetwork.Row(id).SetValue(fmCanChange, true);
    FNodes.emplace_back(id, &json);
  }

  void AddPipe(const TJson& json) {
    const int kind = KindOf(json, IsPipeKind);
    const int wanted = JsonReadInt(json, "id");
    const int from = JsonReadInt(json, "from");
    const int to = JsonReadInt(json, "to");
    for (const int node : {from, to})
      if (ClassifyElementId(node) != TElementClass::Node || !FNetwork.GetIsElementValidById(node))
        throw TError("_ErrJsonPipeEnd", "The pipe ends at node %1, which does not exist.",
                     {QString::number(node)});
    if (from == to)
      throw TError("_ErrJsonPipeLoop", "The pipe begins and ends at node %1.",
                   {QString::number(from)});
    if (FNetwork.PipeConnectionExists(from, to)) {
      Tell(from, fmPipeNode1,
           Text("_JsonPipeLeftOut",
                "Pipe %1 was left out: another one joins nodes %2 and %3 already. Put a node into "
                "one of them."),
           {QString::number(wanted), QString::number(from), QString::number(to)});
      return;
    }
    const int id = FNetwork.AddPipe(from, to, kind, DefaultsOf(kind), wanted);
    if (id == 0) throw NumberRefused(wanted);
    ApplyPipeDatabase(FNetwork.Row(id), AppDocumentObjects().DataServer);
    ReadInputs(id, json);
  }

  void AddGraphic(const TJson& json) {
    const int kind = KindOf(json, IsGraphicKind);
    const auto place = PlaceOf(json);
    const QPoint corner = place ? QPoint(place->X1, place->Y1) : NextFreePlace();
    const int id = FNetwork.AddGraphicObject(kind, {corner.x(), corner.y(), 0, 0}, {}, {});
    const TElementRow element = FNetwork.Row(id);
    if (const int wanted = JsonReadInt(json, "id"); wanted != 0 && wanted != id)
      element.SetInteger(fmComponentNumber, wanted);
    const TJson* data = JsonGetObject(json, "data");
    for (const auto& [key, property] : JSONTextMembers)
      if (data && JsonHas(*data, key))
        element.SetValue(property, VarIsInteger(element.Value(property))
                                       ? QVariant(JsonReadInt(*data, key))
                                       : QVariant(JsonReadString(*data, key)));
    if (place) SetPlace(element.Id(), *place, {element.Rect().Width(), element.Rect().Height()});
    ReadInputs(element.Id(), json);
    if (const TJson* bytes = data ? FKeys.Find(*data, fmGraphicObjectEmbedded) : nullptr) {
      element.SetBytes(fmGraphicObjectEmbedded,
                       QByteArray::fromBase64(JsonToString(*bytes).toLatin1()));
    } else if (kind == ekImage && element.Integer(fmGraphicObjectSource) == 0) {
      // The file is shown, not embedded: opening a network must not copy files into it that
      // somebody else has named.
      element.SetInteger(fmGraphicObjectSource, 1);
    }
  }

  // Some inputs of nodes name their pipes, so these come before them.
  void ReadNodes() {
    for (size_t i = 0; i < FNodes.size(); ++i)
      NamingElement("nodes", i, *FNodes[i].second, [&] {
        const int id = FNodes[i].first;
        ReadInputs(id, *FNodes[i].second);
        // What is sized names no component here, but has one, as a new element does.
        if (!FNetwork.GetEquipmentData(id)) ApplyOwnEquipmentData(FNetwork, id);
        FNetwork.UpdateElementOrientation(id);
      });
  }

  void Finish() {
    FNetwork.UpdateNodePipeTextIdsFromData();
    FNetwork.Selection().ClearSelections();
    ListMissingData(FNetwork, FNetwork.GetNodeNumbers() + FPipesOfUnknownSize, FMessages);
  }

  // What goes wrong names the element and its place.
  template <class TRead>
  static void NamingElement(const char* list, size_t index, const TJson& json, const TRead& read) {
    try {
      read();
    } catch (const TError& error) {
      const TJson* id = json.is_object() && json.contains("id") ? &json["id"] : nullptr;
      throw TError("_ErrJsonElement", "Element %1 (%2): %3",
                   {id ? JsonToString(*id) : QStringLiteral("?"),
                    QStringLiteral("network.%1[%2]").arg(list).arg(index), ErrorText(error)});
    }
  }

 private:
  static int KindOf(const TJson& json, bool (*isOfClass)(int)) {
    const int kind = JsonReadInt(json, "kind");
    if (!isOfClass(kind) || ElementKindName(kind).isEmpty())
      throw TError("_ErrJsonKindOfElement", "There is no such kind of element here: %1.",
                   {QString::number(kind)});
    return kind;
  }

  static TError NumberRefused(int id) {
    return TError("_ErrJsonNumber", "The number %1 is out of range, or another element has it.",
                  {QString::number(id)});
  }

  // Nothing when the element says nothing of it.
  static std::optional<TElementRect> PlaceOf(const TJson& json) {
    if (!JsonHas(json, "x1") && !JsonHas(json, "y1")) return std::nullopt;
    constexpr int farthest = 1'000'000;
    const auto read = [&](const char* key) {
      return std::clamp(JsonReadInt(json, key), -farthest, farthest);
    };
    return TElementRect{read("x1"), read("y1"), read("x2"), read("y2")};
  }

  // In rows below each other.
  QPoint NextFreePlace() {
    constexpr int distance = 150, perRow = 8;
    const int number = FPlaced++;
    return {distance * (1 + number % perRow), distance * (1 + number / perRow)};
  }

  void SetPlace(int id, TElementRect place, QSize defaultSize) {
    if (place.Width() <= 0) place.X2 = place.X1 + defaultSize.width();
    if (place.Height() <= 0) place.Y2 = place.Y1 + defaultSize.height();
    FNetwork.Layout().SetElementBoundsById(id, place, true);
  }

  const TPropertyValues& DefaultsOf(int kind) {
    const auto [place, isNew] = FDefaults.try_emplace(kind);
    if (isNew) place->second = GetDefaultElementValues(AppEnvironmentSet(), kind);
    return place->second;
  }

  void Tell(int id, int propertyId, const QString& text, const QStringList& arguments) {
    FMessages.Add({propertyId, TMessageKind::mkHint, TError::Format(text, arguments), id});
  }

  void ReadInputs(int id, const TJson& json) {
    const TJson* data = JsonGetObject(json, "data");
    const TJson none = TJson::object();
    if (!data) data = &none;
    const TElementRow element = FNetwork.Row(id);
    TRVInputRowList& rows = FRows.Inputs(element.Kind());
    rows.ResetValues();
    QSet<int> given = ReadValues(id, *data, rows);
    TellUnknownInputs(element, *data, rows);
    ChooseForGiven(element, rows, given);

    // What the file gives holds over what entries of databases bring, and this over the defaults.
    TPropertyValues defaults, values;
    QVector<const TRVInputRow*> names, boosterSettings;
    for (int i = 0; i < rows.Count(); ++i) {
      const TRVInputRow& row = *rows.GetRow(i);
      const int property = row.PropertyId;
      if (!IsKeptInJSON(row) || property <= 0 || property == fmPipeClass ||
          property == fmPipeDescription || property == fmVesselConnections)
        continue;
      if (IsOneOf(NamesOfEntries, property))
        names.append(&row);
      else if (given.contains(property) && IsOneOf(BoosterSettings, property))
        boosterSettings.append(&row);
      else if (given.contains(property))
        values.append({property, row.Value});
      else if (!IsOneOf(ExitPipeProperties, property))
        defaults.append({property, TypedDefault(row)});
    }
    element.SetProperties(defaults);
    // A new valve has the port for its usual duty. Where it mixes, that is the last one to be shut.
    if (given.contains(fm3WayValveDuty))
      SetElementPropertyValue(FNetwork, id, fm3WayValveDuty, rows.FindRow(fm3WayValveDuty)->Value);
    element.SetProperties(values);  // the role of a relief device tells which of its names counts
    ApplyPipeSize(element, rows);
    for (const TRVInputRow* row : names) ApplyName(element, *row, given.contains(row->PropertyId));
    element.SetProperties(values);
    for (const TRVInputRow* row : boosterSettings) ApplyBoosterSetting(element, *row);
    for (const int exit : ExitPipeProperties)
      if (const TJson* pipe = FKeys.Find(*data, exit)) element.SetInteger(exit, JsonToInt(*pipe));
    // What new elements have here says nothing about the inputs of a file.
    if (given.contains(fmFluid)) {
      const TJson* fluid = FKeys.Find(*data, fmFluidWhenNew);
      element.SetText(fmFluidWhenNew, fluid ? JsonToString(*fluid) : QString());
    }
    if (given.contains(fmBoundaryTemperature)) {
      const TJson* celsius = FKeys.Find(*data, fmTemperatureWhenNew);
      element.SetValue(fmTemperatureWhenNew, celsius ? JsonToFloat(*celsius) : QVariant());
    }
    if (const TJson* connections = FKeys.Find(*data, fmVesselConnections))
      ReadVesselConnections(id, *connections);
  }

  // Which properties the data has. The rows of a property take its value; one that none of them can
  // have is told.
  QSet<int> ReadValues(int id, const TJson& data, TRVInputRowList& rows) {
    QSet<int> given;
    QMap<int, const TJson*> refused;
    for (int i = 0; i < rows.Count(); ++i) {
      TRVInputRow& row = *rows.GetRow(i);
      if (row.PropertyId == fmVesselConnections) continue;
      const TJson* member = FKeys.Find(data, row.PropertyId);
      if (!member) continue;
      const auto value = ValueFromJSON(row, *member);
      // Files of earlier versions have 0 where no number of tubes or valves was entered.
      const bool isNone = row.DataType == dtInteger && row.MinValue > 0 && value == QVariant(0);
      if (value && !isNone) {
        rows.SetRowValue(row, *value);
        given.insert(row.PropertyId);
      } else {
        refused.insert(row.PropertyId, member);
      }
    }
    for (const auto& [property, value] : refused.asKeyValueRange()) {
      if (given.contains(property)) continue;
      TRVInputRow& row = *rows.FindRow(property);
      const QStringList said{row.Name, JsonToString(*value)};
      if (row.EditorType == etUnitList) {
        // Another unit would make another value of the number beside it.
        rows.SetRowValue(row, UnknownUnit);
        given.insert(property);
        Tell(id, property,
             Text("_JsonUnitUnknown", "%1: \"%2\" is no unit here; choose one to calculate."),
             said);
      } else {
        Tell(id, property,
             Text("_JsonValueRefused", "%1: \"%2\" is not known here; the default was taken."),
             said);
      }
    }
    return given;
  }

  // What the file gives and its choices hide, by property.
  static QMap<int, const TRVInputRow*> FindHidden(const TRVInputRowList& rows,
                                                  const QSet<int>& given) {
    QMap<int, const TRVInputRow*> hidden;
    for (int i = 0; i < rows.Count(); ++i)
      if (const TRVInputRow* row = rows.GetRow(i);
          given.contains(row->PropertyId) && row->EditorType != etUnitList)
        hidden.insert(row->PropertyId, row);
    for (int i = 0; i < rows.Count(); ++i)
      if (IsKeptInJSON(*rows.GetRow(i))) hidden.remove(rows.GetRow(i)->PropertyId);
    return hidden;
  }

  // Shows the rows by their conditions. Where the file leaves a choice open, most of what it gives
  // shall count: a relief valve with a component is not to be sized, though a new one is.
  void ChooseForGiven(const TElementRow& element, TRVInputRowList& rows, QSet<int>& given) {
    rows.EvaluateConditions(&element);
    auto hidden = FindHidden(rows, given);
    if (hidden.isEmpty()) return;
    // Only these tell which choice is best, and there are many to try.
    const auto showGiven = [&] {
      for (int i = 0; i < rows.Count(); ++i)
        if (given.contains(rows.GetRow(i)->PropertyId)) rows.EvaluateCondition(i, &element);
    };
    QSet<int> refused;
    for (const int choice : ChoicesOfSource) {
      TRVInputRow* row = rows.FindRow(choice);
      if (!row) continue;
      const bool isOpen = !given.contains(choice);
      QVariant chosen = row->Value;
      for (const TStringItem& other : row->PickList) {
        rows.SetRowValue(*row, other.Id);
        showGiven();
        const auto left = FindHidden(rows, given);
        for (const int property : hidden.keys())
          if (!left.contains(property)) refused.insert(property);
        if (!isOpen || left.size() >= hidden.size()) continue;
        hidden = left;
        chosen = other.Id;
        given.insert(choice);
      }
      rows.SetRowValue(*row, chosen);
    }
    rows.EvaluateConditions(&element);
    for (const TRVInputRow* row : FindHidden(rows, given))
      if (refused.contains(row->PropertyId) && !row->HasOriginalValue())
        Tell(element.Id(), row->PropertyId,
             Text("_JsonInputHidden",
                  "%1: it does not count beside the other inputs and was left out."),
             {row->Name});
  }

  // A misspelt input would leave its default in force without a word. Each is told once a kind.
  void TellUnknownInputs(const TElementRow& element, const TJson& data,
                         const TRVInputRowList& rows) {
    const auto [place, isNew] = FKnownInputs.try_emplace(element.Kind());
    std::set<std::string>& known = place->second;
    if (isNew) {
      const auto add = [&](int property) {
        for (const std::string& key : FKeys.KeysToRead(property)) known.insert(key);
      };
      for (int i = 0; i < rows.Count(); ++i) add(rows.GetRow(i)->PropertyId);
      for (const int exit : ExitPipeProperties) add(exit);
      for (const auto& [input, whenNew] : ValuesWhenNew) add(whenNew);
      add(fmGraphicObjectEmbedded);
      for (const auto& [key, property] : JSONTextMembers) known.insert(key);
    }
    for (const auto& [key, value] : data.items())
      if (known.insert(key).second)
        Tell(element.Id(), 0,
             Text("_JsonInputUnknown", "\"%1\" is no input here and was left out."),
             {QString::fromStdString(key)});
  }

  // The class of a size may have the nominal size before it: "4 inch;Schedule 40".
  void ApplyPipeSize(const TElementRow& pipe, const TRVInputRowList& rows) {
    const TRVInputRow* classRow = rows.FindRow(fmPipeClass, true);
    const TRVInputRow* sizeRow = rows.FindRow(fmPipeDescription, true);
    if (!classRow && !sizeRow) return;
    QString className = classRow ? VarToText(classRow->Value) : pipe.Text(fmPipeClass);
    QString size = sizeRow ? VarToText(sizeRow->Value) : pipe.Text(fmPipeDescription);
    if (const qsizetype separator = className.indexOf(u';'); separator >= 0) {
      size = className.left(separator);
      className = className.mid(separator + 1);
    }
    // A size that neither the databases nor the file have leaves the pipe without a diameter, so
    // that it cannot be calculated until the user has chosen one.
    pipe.SetProperties({{fmPipeNominalSize, 0},
                        {fmPipeDiameter, 0.0},
                        {fmPipeClass, className},
                        {fmPipeDescription, size}});
    SetPipeSizeByName(FNetwork, pipe.Id(), className);
    if (pipe.Float(fmPipeDiameter) > 0 || TakeSizeOfFile(pipe)) return;
    FPipesOfUnknownSize.append(pipe.Id());
  }

  bool TakeSizeOfFile(const TElementRow& pipe) {
    if (!FPipeSizes) return false;
    for (const TJson& size : *FPipeSizes) {
      if (JsonReadInt(size, "kind") != pipe.Kind() ||
          JsonReadString(size, "name") != pipe.Text(fmPipeDescription) ||
          JsonReadString(size, "class") != pipe.Text(fmPipeClass))
        continue;
      SetPipeSize(pipe,
                  {JsonReadFloat(size, "insideDiameter"), JsonReadFloat(size, "outsideDiameter"),
                   JsonReadInt(size, "diameterUnit"), JsonReadFloat(size, "maxOpPressure"),
                   JsonReadInt(size, "maxOpPressureUnit")});
      return pipe.Float(fmPipeDiameter) > 0;
    }
    return false;
  }

  void ApplyName(const TElementRow& element, const TRVInputRow& row, bool isGiven) {
    const QString name = VarToText(row.Value);
    if (name.isEmpty()) {
      element.SetProperty(row.PropertyId, name);
      return;
    }
    // The settings of a default model are defaults, too.
    const bool isDefaultModel = !isGiven && row.PropertyId == fmComponentDBName;
    if (!isDefaultModel && SetElementPropertyValue(FNetwork, element.Id(), row.PropertyId, name))
      return;
    element.SetProperty(row.PropertyId, name);
    if (isDefaultModel && ApplyOwnEquipmentData(FNetwork, element.Id())) return;
    const bool isComponent =
        row.PropertyId == fmComponentDBName || row.PropertyId == fmKrDatabaseName;
    if (isComponent && FEquipment &&
        SetEquipmentFromAddInfoJson(FNetwork, element.Id(), *FEquipment))
      return;
    if (row.PropertyId == fmFluid) {
      if (const TPPFluid* own = FFluids.FindByName(name))
        element.SetProperties(
            {{fmPPFluidType, own->FluidType}, {fmFluidMixtureType, own->MixType}});
      else
        TakeMixtureOfFile(element, name);
    } else if (isGiven && element.Id() < 0) {
      Tell(element.Id(), row.PropertyId,
           Text("_JsonEntryUnknown", "%1: the databases do not know \"%2\"."), {row.Name, name});
    }
  }

  void TakeMixtureOfFile(const TElementRow& element, const QString& name) {
    if (!FMixtures) return;
    const auto mixture = std::ranges::find_if(*FMixtures, [&](const TJson& item) {
      return JsonReadString(item, "name").compare(name, Qt::CaseInsensitive) == 0;
    });
    const TJson* components =
        mixture == FMixtures->end() ? nullptr : JsonGetArray(*mixture, "components");
    if (!components) return;
    std::vector<TFluidPart> parts;
    for (const TJson& component : *components)
      parts.push_back({JsonReadString(component, "name"), JsonReadFloat(component, "fraction")});
    element.SetProperties({{fmPPFluidType, JsonReadInt(*mixture, "fluidType")},
                           {fmFluidMixtureType, JsonReadInt(*mixture, "mixtureType")},
                           {fmFluidMixtureFractions, FluidPartsText(parts)}});
    TakeFluidAndSolid(FNetwork, element.Id());
  }

  void ApplyBoosterSetting(const TElementRow& element, const TRVInputRow& row) {
    // Displacement machines may be entered as too fast, which the calculation warns of.
    if (row.IsTypedNumber() || !FNetwork.GetEquipmentData(element.Id())) {
      element.SetProperty(row.PropertyId, row.Value);
    } else if (!SetElementPropertyValue(FNetwork, element.Id(), row.PropertyId, row.Value)) {
      Tell(element.Id(), row.PropertyId,
           Text("_JsonBoosterSetting", "%1: the booster cannot have %2 and keeps %3."),
           {row.Name, VarToText(row.Value), VarToText(element.Value(row.PropertyId))});
    }
  }

  // An array of eight pipes, or an object that calls them "#0", "#1" …
  void ReadVesselConnections(int id, const TJson& connections) {
    TJson items = TJson::array();
    for (TJson item : connections) {
      if (!JsonHas(item, "branchHeightUnit") && !JsonHas(item, "BranchHeightUnit"))
        JsonWrite(item, "branchHeightUnit", TAccumulatorAttachedPipe().BranchHeightUnit);
      items.push_back(std::move(item));
    }
    TJson holder = TJson::object();
    holder["pipes"] = std::move(items);
    TExtVariantList list;
    list.ReadFromJSON(holder, "pipes");
    TAccumulatorAttachedPipesArray pipes;
    AccumulatorAttachedPipesFromVariantList(list, pipes);
    FNetwork.UpdateAccumulatorPipeConnectionData(id, pipes);
  }

  TNetwork& FNetwork;
  TDocumentMessages& FMessages;
  const TPPFluidList& FFluids;
  const TJson* FPipeSizes = nullptr;
  const TJson* FEquipment = nullptr;
  const TJson* FMixtures = nullptr;
  const TJSONPropertyKeys FKeys;
  TJSONRows FRows;
  std::map<int, TPropertyValues> FDefaults;
  std::map<int, std::set<std::string>> FKnownInputs;  // of each kind
  std::vector<std::pair<int, const TJson*>> FNodes;
  QVector<int> FPipesOfUnknownSize;
  int FPlaced = 0;
};

}  // namespace

bool ReadNetworkJSON(const TJson& json, TDocument::TContent& content,
                     const TJSONProgress& progress) {
  const TJson* elements = JsonGetObject(json, "network");
  if (!elements) throw TError("_ErrJsonNoNetwork", "It holds no member \"network\".");
  const auto isStopped = [&](const QString& stage) {
    return progress && progress({.Stage = stage});
  };

  if (isStopped(Text("_JsonReadingHeader", "Reading Header..."))) return false;
  ReadHeader(json, content);
  if (isStopped(Text("_JsonReadingSettings", "Reading Settings..."))) return false;
  ReadSettings(json, content);
  if (isStopped(Text("_JsonReadingData", "Reading Data..."))) return false;
  TPPFluidList fluids;
  ReadData(json, content.Network, fluids);
  ReadToDoList(json, content.Network);
  if (isStopped(Text("_JsonReadingScript", "Reading Script..."))) return false;
  if (const TJson* script = JsonGetObject(json, "script"))
    if (!content.Script.ReadFromJSON(*script)) throw DamagedPart("script");

  // Places are meant at the file's zoom, and pipes meet nodes as the grid has it.
  const TRVFlowsheetSettings& flowsheet = content.Flowsheet;
  const int grid = flowsheet.GetGridSize();
  content.Network.Layout().SetGridProperties(TSnapMode(flowsheet.Snap), flowsheet.ScalePercent,
                                             grid, grid, flowsheet.Width(), flowsheet.Height());
  const TSettingsInForce settings(content.Calculation);
  TElementsReader reader(content, fluids, JsonGetObject(json, "data"));
  const auto readAll = [&](const char* list, void (TElementsReader::*add)(const TJson&)) {
    if (const TJson* items = JsonGetArray(*elements, list))
      for (size_t i = 0; i < items->size(); ++i)
        reader.NamingElement(list, i, (*items)[i], [&] { (reader.*add)((*items)[i]); });
  };
  if (isStopped(Text("_JsonUpdatingNodes", "Updating Nodes..."))) return false;
  readAll("nodes", &TElementsReader::AddNode);
  if (isStopped(Text("_JsonReadingPipes", "Reading Pipes..."))) return false;
  readAll("pipes", &TElementsReader::AddPipe);
  if (isStopped(Text("_JsonReadingShapes", "Reading Shapes..."))) return false;
  readAll("shapes", &TElementsReader::AddGraphic);
  if (isStopped(Text("_JsonReadingNodes", "Reading Nodes..."))) return false;
  reader.ReadNodes();
  reader.Finish();
  return true;
}

bool LoadNetworkFromJSONFile(const QString& fileName, TDocument::TContent& content,
                             const TJSONProgress& progress) {
  const TJson json = JsonParse(DecodeText(ReadWholeFile(fileName)).toUtf8(), fileName);
  try {
    return ReadNetworkJSON(json, content, progress);
  } catch (const TError& error) {
    throw TError("_ErrJsonNetwork",
                 "%1 cannot be opened.\n%2\nCorrect this place, or take a copy from a backup.",
                 {fileName, ErrorText(error)});
  }
}
