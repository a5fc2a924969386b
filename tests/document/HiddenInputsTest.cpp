// What an element does not show must not change what it does: nobody would find out why.
#include <gtest/gtest.h>

#include <set>

#include "document/ElementEditingU.h"
#include "document/ElementSettersU.h"
#include "document/ElementTextsU.h"
#include "document/FlowsheetEditsU.h"
#include "foundation/ElementKindsU.h"
#include "support/DocumentFixture.h"

namespace {

struct TInput {
  int Property = 0;
  QVariant Value;
};

// A line from a vessel into one with far less pressure, and an element in it.
class TElementInLine {
 public:
  explicit TElementInLine(int kind) {
    TNetwork& network = FDocument.Network();
    const auto vessel = [&](int x, double bar) {
      const int id = PlaceElement(network, ekKnownPressure, {x, 380});
      SetNodeFluidByName(network, id, "air");
      network.Row(id).SetProperties(
          {{fmBoundaryPressure, bar}, {fmBoundaryPressureUnit, utBarAbsolute}});
      return id;
    };
    const int from = vessel(380, 12);
    const int pipe = AddPipeBetween(network, from, vessel(1140, 1.1), ekSteelPipe);
    FId = PlaceElementInPipe(network, pipe, kind, {760, 380}, true);
  }

  TElementRow Element() { return FDocument.Network().Row(FId); }
  void Set(const TInput& input) {
    SetElementPropertyValue(FDocument.Network(), FId, input.Property, input.Value);
  }

  // Other choices that its lists offer.
  QVector<TInput> Choices() {
    QVector<TInput> choices;
    for (const TRVInputRow* row : Inputs(true))
      if (row->EditorType == etPickList || row->EditorType == etBoolean)
        for (const TStringItem& item : row->PickList)
          if (item.Id != VarToIntDef(row->Value, 0)) choices += {row->PropertyId, item.Id};
    return choices;
  }

  // Gives everything that is hidden another value, and names what no database has.
  void ChangeHidden() {
    std::set<int> shown;  // columns: some inputs that are never seen together share one
    for (const TRVInputRow* row : Inputs(true)) shown.insert(PropertyColumn(row->PropertyId));
    QVector<TInput> others;
    for (const TRVInputRow* row : Inputs(false)) {
      if (shown.contains(PropertyColumn(row->PropertyId))) continue;
      if (row->IsTypedNumber()) {
        const double value = VarToFloatDef(row->Value, 0);
        const TNumberLimits limits = row->Limits();
        others += {row->PropertyId,
                   limits.HasRange() ? limits.Limited(0.6 * value + 0.1) : 0.6 * value + 0.1};
      } else if (row->IsChosen() && !row->PickList.isEmpty()) {
        others += {row->PropertyId, row->PickList.last().Id};
      } else if (row->DataType == dtString) {
        others += {row->PropertyId, "None"};
        if (row->PropertyId == fmComponentDBName)
          FDocument.Network().SetEquipmentData(FId, std::nullopt);
      }
    }
    for (const TInput& other : others) Element().SetProperty(other.Property, other.Value);
  }

  void ChangeKind(int kind) { ChangeElementKind(FDocument, FId, kind); }

  std::string Shown() {
    QStringList lines;
    for (const TRVInputRow* row : Inputs(true))
      lines += QString("%1 %2").arg(row->PropertyId).arg(row->Value.toString());
    return lines.join('\n').toStdString();
  }

  std::string Results() {
    QStringList lines{QString::number(FDocument.Calculate())};
    for (const TMessageItem& message : FDocument.Messages().Items()) lines += message.Text;
    for (const int id : {fmInternalFlow, fmPressureLoss, fmCalculatedSize, fmOutTemperature,
                         fmReliefDeviceCalculatedSize})
      lines += QString::number(Element().Float(id), 'g', 5);
    return lines.join('\n').toStdString();
  }

 private:
  QVector<const TRVInputRow*> Inputs(bool areShown) {
    TRVInputRowList& rows = FReader.Inputs(FId);
    const TElementRow element = Element();
    rows.EvaluateConditions(&element);
    QVector<const TRVInputRow*> inputs;
    for (int i = 0; i < rows.Count(); ++i)
      if (rows.GetRow(i)->Visible == areShown) inputs += rows.GetRow(i);
    return inputs;
  }

  TDocument FDocument;
  TElementReader FReader{FDocument};
  int FId = 0;
};

QVector<int> KindsInLine() {
  QVector<int> kinds;
  for (const int kind : ElementKinds())
    if (IsNodeKind(kind) && !IsDeprecatedElementKind(kind) && !IsUnlistedElementKind(kind) &&
        ElementKind(kind).Pipes.Needed == 2)
      kinds += kind;
  return kinds;
}

class THiddenInputs : public ::testing::Test, protected TDocumentFixture {};

TEST_F(THiddenInputs, DoNotMatter) {
  for (const int kind : KindsInLine()) {
    QVector<TInput> choices = TElementInLine(kind).Choices();
    choices.prepend({fmStatus, 1});
    for (const TInput& choice : choices) {
      TElementInLine line(kind);
      line.Set(choice);
      const std::string before = line.Results();
      line.ChangeHidden();
      EXPECT_EQ(line.Results(), before)
          << kind << " with property " << choice.Property << " = " << VarToIntDef(choice.Value, 0);
    }
  }
}

// What nobody saw in the old kind must not come to light in the new one.
TEST_F(THiddenInputs, StayBehindWhenTheKindChanges) {
  for (const int kind : KindsInLine()) {
    for (const int newKind : {ekFlowControlValve, ekGenericK, ekGenericKv}) {
      if (newKind == kind) continue;
      TElementInLine line(kind), other(kind);
      other.ChangeHidden();
      line.ChangeKind(newKind);
      other.ChangeKind(newKind);
      EXPECT_EQ(other.Shown(), line.Shown()) << kind << " to " << newKind;
    }
  }
}

}  // namespace
