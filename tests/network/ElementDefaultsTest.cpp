// Elements as users place them: with the defaults of the property dictionary, and shown in its
// rows.
#include <gtest/gtest.h>

#include "dictionary/EditManagerU.h"
#include "foundation/UnitServerU.h"
#include "platform/NumberFormatU.h"
#include "support/NetworkBuilder.h"

namespace {

// Built at the first call and then shared by the tests, which only read from it.
TRVEnvironmentDataSet& Dictionary() {
  static const auto set = BuildEnvironmentSet(TUnitSystem::SI);
  return *set;
}

}  // namespace

TEST(ElementDefaults, EveryKindCanBePlaced) {
  TNetwork network;
  for (int kind : ElementKinds()) {
    const TPropertyValues defaults = GetDefaultElementValues(Dictionary(), kind);
    if (IsPipeKind(kind)) {
      network.AddNode(100, 100, 401);
      network.AddNode(900, 100, 401);
      // Nodes are numbered from 1 and none is deleted here, so the count is also the number of the
      // last node. The two new ones are nodes - 1 and nodes.
      const int nodes = network.NodeCount();
      const int pipe = network.AddPipe(nodes - 1, nodes, kind, defaults);
      // Pipes have negative numbers and nodes positive ones; a result of 0 or more means that no
      // pipe was made.
      EXPECT_LT(pipe, 0) << kind;
      EXPECT_GT(network.Row(pipe).Float(fmPipeSiDiameter), 0) << kind;
      continue;
    }
    const int id = network.AddNode(100, 100, kind, defaults);
    ASSERT_GT(id, 0) << kind;
    for (const auto& [property, value] : defaults) {
      // Only defaults that are floating-point numbers are compared; units, choices and texts are
      // passed over.
      if (value.typeId() != QMetaType::Double) continue;
      EXPECT_DOUBLE_EQ(network.Row(id).Float(property), value.toDouble())
          << "kind " << kind << ", property " << property;
    }
  }
}

TEST(ElementDefaults, ANewUserDefinedResistanceResistsNothing) {
  TNetwork network;
  const int id = network.AddNode(100, 100, 1301, GetDefaultElementValues(Dictionary(), 1301));
  const TElementRow element = network.Row(id);
  for (int constant : {fmUserDefinedK, fmUserDefinedA, fmUserDefinedC})
    EXPECT_EQ(element.Float(constant), 0) << constant;
}

// As the input editor does it, for a user who writes decimal commas.
TEST(ElementRows, EveryInputIsWrittenAndReadBack) {
  // Here 1234.5 is written as 1.234,5. Code that read it with a decimal point would store another
  // number.
  TNumberFormat comma = DotFormat();
  comma.DecimalSeparator = u',';
  comma.ThousandSeparator = u'.';
  const TUserFormatScope scope(comma);
  TNetwork network;
  for (int kind : ElementKinds()) {
    // A pipe needs nodes at both ends, so for pipe kinds this is only the first node, and the next
    // line replaces its number with that of the pipe.
    int id = network.AddNode(100, 100, IsPipeKind(kind) ? 401 : kind);
    if (IsPipeKind(kind)) id = network.AddPipe(id, network.AddNode(900, 100, 401), kind);
    const TElementRow element = network.EditRow(id);
    TRVInputRowList rows;
    TCDSInputRow(Dictionary()).FilterForInputEditor(rows, kind);
    for (int i = 0; i < rows.Count(); ++i) {
      TRVInputRow& row = *rows.GetRow(i);
      const auto where = ::testing::Message() << kind << " " << row.Name.toStdString();
      row.WriteToElement(element);
      // Emptied first, so that the value found below can only have come from the element.
      row.Value = NullVariant();
      row.ReadFromElement(element);
      EXPECT_TRUE(row.HasOriginalValue()) << where;
      if (row.EditorType == etPickList || row.EditorType == etUnitList) {
        // A value that is missing from its own list could not be shown as the chosen entry.
        EXPECT_GE(row.PickList.IndexOfId(VarToInt(row.Value)), 0) << where;
      }
    }
  }
}

TEST(ElementRows, ShowTheResultsInTheirUnits) {
  TNetworkBuilder net;
  net.Node("a", 301);
  net["a"].SetFloat(fmStagnationPressure, 201325);
  net["a"].SetFloat(fmCalculatedDensity, 1000);
  TRVResultRowList rows;
  TCDSResultRow(Dictionary()).FilterForResultsList(rows, 301);
  TRVResultRow* pressure = rows.FindRow(fmStagnationPressure);
  ASSERT_TRUE(pressure);
  // The row gets the pressure as the element stores it and has to convert it to the unit it shows.
  // The expected value comes from the unit server, with the density of 1000 set above.
  pressure->SetStoredValue(net["a"].Value(fmStagnationPressure));
  EXPECT_NEAR(pressure->Value.toDouble(),
              AppUnitServer().CrossConvert(31, 1151, pressure->ToUnitId, 201325, 1000, 101325),
              1e-6);
  EXPECT_FALSE(pressure->ToUnit.isEmpty());
}
