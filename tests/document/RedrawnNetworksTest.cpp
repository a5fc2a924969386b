// How a network came about does not matter: after any edits, the same one drawn afresh, with what
// its elements show typed into new ones, has the same results.
//
// RIVULET_SEEDS=1000-9000 tries others than every day.
#include <gtest/gtest.h>

#include <QDir>
#include <cmath>

#include "datastore/PaletteU.h"
#include "document/ElementEditingU.h"
#include "document/ElementSettersU.h"
#include "document/ElementTextsU.h"
#include "document/FlowsheetEditsU.h"
#include "document/NetworkDataU.h"
#include "document/RandomNetworks.h"

namespace {

// What the user sees of an element and could have typed.
class TShownInputs {
 public:
  explicit TShownInputs(TDocument& document) : FDocument(document), FReader(document) {}

  TRVInputRowList& Rows(int id) {
    TRVInputRowList& rows = FReader.Inputs(id);
    const TElementRow element = FDocument.Network().Row(id);
    rows.EvaluateConditions(&element);
    return rows;
  }
  QVector<TRVInputRow> Shown(int id) {
    QVector<TRVInputRow> shown;
    TRVInputRowList& rows = Rows(id);
    for (int i = 0; i < rows.Count(); ++i)
      if (rows.GetRow(i)->Visible) shown += *rows.GetRow(i);
    return shown;
  }
  // As the input editor writes it.
  void Write(const QVector<int>& ids, TRVInputRow row) {
    TRVInputRowList& rows = Rows(ids.last());
    const TRVInputRow* unit = rows.UnitOf(row);
    WriteInputRow(FDocument.Network(), ids, row, unit);
  }

 private:
  TDocument& FDocument;
  TElementReader FReader;
};

bool IsExit(int property) {
  return property == fmDirectionalExitPipeNumber || property == fmCrossStraightPipeExitNumber;
}

class TRedrawn {
 public:
  explicit TRedrawn(TDocument& document) : FOriginal(document) {
    TNetwork& drawn = document.Network();
    TNetwork& network = Document.Network();
    Document.SetCalculationOptions(document.CalculationSettings());
    for (const int id : drawn.GetNodeNumbers()) {
      const TElementRow node = drawn.Row(id);
      const QPoint centre = drawn.Layout().GetElementBoundsById(id).Center();
      FIds[id] = PlaceElement(network, node.Kind(), centre);
      // What it began with is meant to count, though nobody sees it.
      for (const int whenNew : {fmFluidWhenNew, fmTemperatureWhenNew})
        network.Row(FIds[id]).SetValue(whenNew, node.Value(whenNew));
    }
    for (const int id : drawn.GetPipeNumbers()) {
      const TElementRow pipe = drawn.Row(id);
      const int kind = pipe.Kind();
      // Where nothing flows, its ends are as it was drawn.
      int from = pipe.Integer(fmPipeNode1), to = pipe.Integer(fmPipeNode2);
      if (pipe.Integer(fmCalculatedExitNodeNumber) == from) std::swap(from, to);
      FIds[id] = network.AddPipe(FIds[from], FIds[to], kind,
                                 GetDefaultElementValues(AppEnvironmentSet(), kind));
      TakeDataOfEntries(network, FIds[id]);
    }
    TShownInputs there(document), here(Document);
    for (const auto& [old, now] : FIds.asKeyValueRange()) Type(there, old, here, now);
  }

  TDocument Document;

  // Empty when both say the same.
  std::string Difference() {
    const int before = FOriginal.Calculate(), after = Document.Calculate();
    if (before != after) return "another outcome";
    if (before != crSolved) return {};
    const auto messages = [](TDocument& document) {
      QStringList texts;
      for (const TMessageItem& message : document.Messages().Items()) texts += message.Text;
      texts.sort();
      return texts.join("; ");
    };
    if (messages(FOriginal) != messages(Document))
      return (messages(FOriginal) + " / " + messages(Document)).toStdString();
    TElementReader there(FOriginal), here(Document);
    for (const auto& [old, now] : FIds.asKeyValueRange()) {
      // Where nothing flows, either end may be the inlet.
      if (FOriginal.Network().Row(old).Float(fmInternalFlow) == 0) continue;
      const TRVResultRowList& expected = there.Results(old);
      const TRVResultRowList& found = here.Results(now);
      for (int i = 0; i < expected.Count(); ++i) {
        const TRVResultRow &a = *expected.GetRow(i), &b = *found.GetRow(i);
        if (a.Visible != b.Visible || (a.Visible && !AreAlike(a, b)))
          return QString("%1 %2: %3, %4")
              .arg(QString::number(old), a.Name, a.ValueAsStr(), b.ValueAsStr())
              .toStdString();
      }
    }
    return {};
  }

 private:
  static bool AreAlike(const TRVResultRow& a, const TRVResultRow& b) {
    // Texts name elements by their numbers.
    if (a.DataType != dtFloat && a.DataType != dtPickListValue) return true;
    if (a.DataType != dtFloat || a.ValueAsStr() == b.ValueAsStr())
      return a.ValueAsStr() == b.ValueAsStr();
    const double first = VarToFloatDef(a.Value, 0), second = VarToFloatDef(b.Value, 0);
    return std::abs(first - second) <= 1e-4 * std::max({std::abs(first), std::abs(second), 1e-2});
  }

  void Type(TShownInputs& there, int old, TShownInputs& here, int now) {
    constexpr int mostRounds = 8;  // one input shows another
    QString different;
    for (int round = 0; round < mostRounds; ++round) {
      different.clear();
      const QVector<TRVInputRow> wanted = there.Shown(old);
      for (const TRVInputRow& row : wanted) {
        if (row.EditorType == etInformation) continue;
        const QVariant value =
            IsExit(row.PropertyId) ? QVariant(FIds.value(VarToIntDef(row.Value, 0))) : row.Value;
        const TRVInputRowList& rows = here.Rows(now);
        const TRVInputRow* present = rows.FindRow(row.PropertyId, true);
        if (present && VarToText(present->Value) == VarToText(value)) continue;
        different += QString(" %1 %2").arg(row.PropertyId).arg(VarToText(value));
        if (!present) continue;
        if (IsExit(row.PropertyId)) {
          Document.Network().Row(now).SetProperty(row.PropertyId, value);
          continue;
        }
        TRVInputRow typed = *present;
        typed.Value = value;
        if (row.PropertyId == fmPipeDescription)  // the dialog sets both
          typed.Value = VarToText(value) + u';' + FOriginal.Network().Row(old).Text(fmPipeClass);
        here.Write({now}, typed);
      }
      if (different.isEmpty()) return;
    }
    ADD_FAILURE() << old << " of kind " << Document.Network().Row(now).Kind()
                  << " cannot be drawn:" << different.toStdString();
  }

  TDocument& FOriginal;
  QMap<int, int> FIds;
};

// A user who draws a line of random elements and goes on changing it.
class TEditor {
 public:
  explicit TEditor(unsigned seed) : FRandom(seed) {
    if (Below(3) == 0) {
      const QDir examples(SourcePath("data/default/examples"));
      const QStringList names = examples.entryList({"*.RV3"});
      FDocument.Open(examples.filePath(names[Below(int(names.size()))]));
      return;
    }
    TNetwork& network = FDocument.Network();
    const int from = PlaceElement(network, ekKnownPressure, {200, 380});
    const int to =
        PlaceElement(network, OneOf({ekKnownPressure, ekKnownFlow, ekOpenPipe}), {3800, 380});
    network.Row(from).SetProperties(
        {{fmBoundaryPressure, 6.0}, {fmBoundaryPressureUnit, utBarAbsolute}});
    AddPipeBetween(network, from, to, ekSteelPipe);
    for (int i = 1 + Below(3); i > 0; --i) Insert();
  }

  TDocument& Document() { return FDocument; }

  // Says what it did.
  QString Edit() {
    switch (Below(18)) {
      case 0:
        return Insert();
      case 1:
        return ChangeKind();
      case 2:
        FDocument.Undo();
        return "undo";
      case 3:
        return SaveAndOpen();
      case 4:
        FDocument.RefreshFromDatabases();
        return "refresh";
      case 5:
        FDocument.Calculate();
        return "calculate";
      case 6:
        return CopyInputs();
      case 7:
        return AddBranch();
      case 8:
        return DeleteBranch();
      default:
        return Type();
    }
  }

 private:
  int Below(int count) { return int(FRandom() % unsigned(count)); }
  int OneOf(std::initializer_list<int> values) { return values.begin()[Below(int(values.size()))]; }
  int OneOf(const QVector<int>& values) { return values[Below(int(values.size()))]; }

  QString Insert() {
    QVector<int> kinds;
    for (const int kind : ElementKinds())
      if (IsNodeKind(kind) && AppRDBDatabase().Palette().Find(kind) && CanStandInPipe(kind) &&
          !IsDeprecatedElementKind(kind) && !IsUnlistedElementKind(kind) &&
          ElementKind(kind).Pipes.Needed == 2)
        kinds += kind;
    const int kind = OneOf(kinds);
    const int pipe = OneOf(FDocument.Network().GetPipeNumbers());
    const TElementRect line = FDocument.Network().Layout().GetElementBoundsById(pipe);
    FDocument.Edit(TUndoOp::uoInsertNodeInPipe, [&](TNetwork& network) {
      PlaceElementInPipe(network, pipe, kind, line.Center(), Below(2) == 0);
    });
    return QString("insert %1 into %2").arg(kind).arg(pipe);
  }

  QString ChangeKind() {
    FDocument.SelectOnly({AnyElement()});
    const QVector<int> kinds = GetChangeableKinds(FDocument.Network(), false);
    if (kinds.isEmpty()) return {};
    const int kind = OneOf(kinds);
    const bool keeps = Below(3) > 0;
    const int id = FDocument.Network().Selection().GetSelected().first().Id;
    ChangeComponent(FDocument, kind, keeps);
    return QString("%1 becomes %2%3").arg(id).arg(kind).arg(keeps ? "" : ", all new");
  }

  QString AddBranch() {
    const int pipe = OneOf(FDocument.Network().GetPipeNumbers());
    const int kind = OneOf({ekKnownPressure, ekKnownFlow, ekOpenPipe, ekOpenResistance});
    const QPoint centre = FDocument.Network().Layout().GetElementBoundsById(pipe).Center();
    FDocument.Edit(TUndoOp::uoAddPipe, [&](TNetwork& network) {
      const int tee = PlaceElementInPipe(network, pipe, ekBend, centre, Below(2) == 0);
      const int end = PlaceElement(network, kind, {centre.x(), centre.y() + 190 + 38 * Below(20)});
      AddPipeBetween(network, tee, end, ekSteelPipe);
    });
    return QString("branch to %1 from %2").arg(kind).arg(pipe);
  }

  QString DeleteBranch() {
    TNetwork& network = FDocument.Network();
    const QVector<int> ends = network.GetElementNumbers([&](const TElementRow& element) {
      return element.Id() > 0 && ElementGroup(element.Kind()) == egBoundaries &&
             element.Integer(fmConnections) == 1;
    });
    if (ends.size() < 3) return {};
    const int end = OneOf(ends);
    FDocument.SelectOnly({end});
    DeleteSelection(FDocument);
    return QString("delete %1").arg(end);
  }

  QString CopyInputs() {
    const int from = AnyElement(), to = AnyElement();
    TPropertiesClipboard clipboard;
    ::CopyInputs(TShownInputs(FDocument).Rows(from), clipboard);
    FDocument.SelectOnly({to});
    PasteInputs(FDocument, clipboard);
    return QString("inputs of %1 into %2").arg(from).arg(to);
  }

  QString SaveAndOpen() {
    const QString file = FFolder.filePath("network.RV3");
    FDocument.Save(file);
    FDocument.Open(file);
    return "save and open";
  }

  int AnyElement() {
    TNetwork& network = FDocument.Network();
    return OneOf(Below(2) ? network.GetPipeNumbers() : network.GetNodeNumbers());
  }

  QStringList EntriesFor(int id, int property) {
    const int kind = FDocument.Network().Row(id).Kind();
    TRDBDatabase& database = AppDocumentObjects().Database;
    QStringList names;
    const auto addAll = [&](TRDBFileKind table, auto fits) {
      const auto data = database.Get(table);
      for (int i = 0; data && i < data->Count(); ++i)
        if (fits(data->GetItem(i))) names += data->GetName(i);
    };
    if (property == fmComponentDBName)
      addAll(ComponentKindToRDBFileKind(ComponentKindOf(kind)),
             [&](const TJson& item) { return JsonReadInt(item, "kind") == ComponentKindOf(kind); });
    if (property == fmPipeDescription)
      addAll(fkPipeRDB, [&](const TJson& item) { return JsonReadInt(item, "kind") == kind; });
    if (property == fmFluid) names = {"water", "air", "diesel fuel"};
    return names;
  }

  // Some other value for an input that the element shows.
  QString Type() {
    TShownInputs inputs(FDocument);
    const int id = AnyElement();
    QVector<TRVInputRow> rows = inputs.Shown(id);
    TRVInputRow row = rows[Below(int(rows.size()))];
    if (row.EditorType == etFloat) {
      const TNumberLimits limits = row.Limits();
      const double value = VarToFloatDef(row.Value, 0) * OneOf({8, 9, 11, 12}) / 10.0;
      row.Value = limits.HasRange() ? limits.Limited(value) : value;
    } else if (row.PropertyId == fmPipeFrictionModel) {
      return {};  // some hide the roughness, which fittings beside the pipe go by all the same
    } else if (row.IsChosen() && row.PropertyId != fmStatus && !row.PickList.isEmpty()) {
      row.Value = row.PickList[Below(int(row.PickList.size()))].Id;
    } else if (row.EditorType == etModelDialog || row.EditorType == etFluidDialog) {
      const QStringList names = EntriesFor(id, row.PropertyId);
      if (names.isEmpty()) return {};
      row.Value = names[Below(int(names.size()))];
    } else {
      return {};
    }
    QVector<int> ids{id};
    if (const int other = AnyElement(); (other < 0) == (id < 0) && other != id && !row.IsChosen() &&
                                        inputs.Rows(other).FindRow(row.PropertyId))
      ids.prepend(other);
    FDocument.Edit(StepForInput(row.ComponentId, row.PropertyId),
                   [&](TNetwork&) { inputs.Write(ids, row); });
    return QString("%1 %2 = %3").arg(id).arg(row.Name, VarToText(row.Value)) +
           (ids.size() > 1 ? QString(", also of %1").arg(ids.first()) : QString());
  }

  std::mt19937 FRandom;
  QTemporaryDir FFolder;
  TDocument FDocument;
};

class TRedrawnNetworks : public ::testing::Test, protected TDocumentFixture {};

// With numbers of the user's own in it, as far as it shows any.
TEST_F(TRedrawnNetworks, AreAsTheyWereOnceAChoiceIsTakenBack) {
  for (const int kind : ElementKinds()) {
    const bool isPipe = kind == ekSteelPipe;
    if (!isPipe && (!IsNodeKind(kind) || !AppRDBDatabase().Palette().Find(kind))) continue;
    TDocument document;
    TNetwork& network = document.Network();
    const int node = PlaceElement(network, isPipe ? int(ekConnector) : kind, {200, 200});
    const int other = PlaceElement(network, ekConnector, {600, 200});
    const int id = isPipe ? AddPipeBetween(network, node, other, kind) : node;
    TShownInputs inputs(document);
    const auto shown = [&] {
      QStringList texts;
      for (const TRVInputRow& row : inputs.Shown(id)) texts += row.Name + '=' + row.ValueAsStr();
      return texts.join("; ").toStdString();
    };
    const auto choose = [&](TRVInputRow row, int choice) {
      row.Value = choice;
      inputs.Write({id}, row);
    };
    for (const TRVInputRow& choice : inputs.Shown(id)) {
      if (choice.EditorType != etPickList && choice.EditorType != etBoolean) continue;
      for (const TStringItem& first : choice.PickList) {
        choose(choice, first.Id);
        for (TRVInputRow row : inputs.Shown(id))
          if (row.EditorType == etFloat) {
            row.Value = row.Limits().Limited(0.9 * VarToFloatDef(row.Value, 0) + 0.1);
            inputs.Write({id}, row);
          }
        const std::string before = shown();
        for (const TStringItem& second : choice.PickList) {
          choose(choice, second.Id);
          choose(choice, first.Id);
          EXPECT_EQ(shown(), before)
              << kind << ", " << choice.Name.toStdString() << " was " << second.Text.toStdString();
        }
      }
    }
  }
}

TEST_F(TRedrawnNetworks, HaveTheResultsOfTheEditedOnes) {
  const auto [first, end] = Seeds(0, 30);
  for (unsigned seed = first; seed < end; ++seed) {
    TEditor editor(seed);
    QStringList edits;
    for (int i = 5 + int(seed % 30); i > 0; --i)
      if (const QString edit = editor.Edit(); !edit.isEmpty()) edits += edit;
    SCOPED_TRACE(std::to_string(seed) + ": " + edits.join("; ").toStdString());
    EXPECT_EQ(TRedrawn(editor.Document()).Difference(), "");
  }
}

}  // namespace
