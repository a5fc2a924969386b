#include "document/DocumentMessagesU.h"

#include <gtest/gtest.h>

#include "foundation/JsonValueU.h"
#include "foundation/SolverWarningIdsU.h"
#include "solver/SolverWarningsU.h"
#include "support/DocumentFixture.h"

namespace {

class TMessages : public ::testing::Test, protected TDocumentFixture {
 protected:
  TDocumentMessages Messages;
};

TEST_F(TMessages, EveryWarningHasATextAndANote) {
  ASSERT_EQ(SolverWarnings().size(), size_t(swLast));
  for (const TSolverWarning& warning : SolverWarnings()) {
    const TMessageItem item = SolverWarningMessage(warning.Number, 3);
    EXPECT_NE(item.Text, QString::number(warning.Number));
    EXPECT_GT(MessageNote(item).size(), 60) << warning.Number;
  }
  const QString unknown = MessageNote(CalculationErrorMessage(14));
  for (const int error :
       {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 15, 21, 22, 23, 24, 25, 26, 27, 31, 32, 41, 42, 43})
    EXPECT_NE(MessageNote(CalculationErrorMessage(error)), unknown) << error;
  EXPECT_TRUE(unknown.contains(Settings.SupportEMailAddress));
}

TEST_F(TMessages, AreHeldOnceInOrder) {
  const TMessageItem script{0, TMessageKind::mkUser, "Done", 0};
  Messages.Add(script);
  Messages.Add({0, TMessageKind::mkUser, "Look here", 3});
  Messages.Add({0, TMessageKind::mkUser, "And here", 3});
  Messages.Add({0, TMessageKind::mkHint, "One thing", 0});
  Messages.Add({0, TMessageKind::mkHint, "Another", 0});
  Messages.Add(SolverWarningMessage(1, -12));
  Messages.Add(SolverWarningMessage(1, -2));
  Messages.Add(SolverWarningMessage(1, 9));
  Messages.Add(SolverWarningMessage(1, 9));
  Messages.Add(SolverWarningMessage(2, 9));
  Messages.Add(CalculationErrorMessage(4, 17));
  Messages.Add(MissingFluidMessage(3, "brine"));
  Messages.Add(MissingComponentMessage(3, 501, "P-101"));
  Messages.Add(script);
  QStringList captions;
  for (const TMessageItem& item : Messages.Items()) captions += MessageCaption(item);
  EXPECT_EQ(captions.join('\n').toStdString(),
            "Cannot find Centrifugal Pump P-101 [3]\n"
            "Cannot find Fluid brine [3]\n"
            "Unable to decompose element 17 correctly\n"
            "High Pipe Velocity [9]\n"
            "Low Pipe Velocity [9]\n"
            "Low Pipe Velocity [-2]\n"
            "Low Pipe Velocity [-12]\n"
            "Another\n"
            "One thing\n"
            "Done\n"
            "Look here [3]\n"
            "And here [3]");
  EXPECT_FALSE(Messages.HasElementMessage(17));
  Messages.RemoveElementMessages(3);
  EXPECT_FALSE(Messages.HasLinkErrors());
  EXPECT_TRUE(Messages.HasElementMessage(9));
  Messages.Clear({TMessageKind::mkWarning});
  EXPECT_FALSE(Messages.HasElementMessage(9));
  EXPECT_EQ(Messages.Count(), 4);
  Messages.Add(SolverWarningMessage(1, 9));
  const TJson json = Messages.ToJson({9});
  ASSERT_EQ(json["messages"].size(), 1u);
  EXPECT_EQ(JsonReadString(json["messages"][0], "name"), "Low Pipe Velocity [9]");
}

// What keeps a network from being calculated goes as soon as it is mended.
TEST_F(TMessages, OfMissingDataFollowTheEdits) {
  TDocument document;
  TPipeline line(document.Network());
  document.Network().EditRow(line.Tank).SetProperty(fmFluid, "elixir");
  document.RefreshFromDatabases();
  EXPECT_EQ(document.Calculate(), crLinkErrors);
  document.Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
    network.EditRow(line.Tank).SetProperty(fmFluid, "water");
  });
  EXPECT_EQ(document.Calculate(), crSolved);
  document.Undo();
  document.RefreshFromDatabases();
  EXPECT_TRUE(document.Messages().HasLinkErrors());
}

TEST_F(TMessages, OfBuildErrorsFollowTheEdits) {
  TDocument document;
  TPipeline line(document.Network());
  const auto setDiameter = [&](double diameter) {
    document.Edit(TUndoOp::uoTrackChanges, [&](TNetwork& network) {
      network.EditRow(line.Pipe).SetProperty(fmPipeDiameter, diameter);
    });
  };
  setDiameter(0);
  EXPECT_EQ(document.Calculate(), crCannotPrepare);
  EXPECT_TRUE(document.Messages().HasElementMessage(line.Pipe));
  setDiameter(100);
  EXPECT_FALSE(document.Messages().HasElementMessage(line.Pipe));
  setDiameter(0);
  const QString fileName = Path("Unfinished.RV3");
  document.Save(fileName);
  TDocument copy;
  ASSERT_TRUE(copy.Open(fileName));
  EXPECT_TRUE(copy.Messages().Has(TMessageKind::mkBuildError));
}

TEST_F(TMessages, NameElementsAsTheUserDoes) {
  TDocument document("Plant.RV3");
  const TPipeline line(document.Network());
  const auto caption = [&](const TMessageItem& item) {
    return NamedMessageCaption(item, document.Network()).toStdString();
  };
  EXPECT_EQ(caption(SolverWarningMessage(1, line.Tank)), "Low Pipe Velocity - tank [1]");
  EXPECT_EQ(caption(SolverWarningMessage(1, line.Pipe)), "Low Pipe Velocity [-1]");
  EXPECT_EQ(caption(CalculationErrorMessage(4, line.Tank)),
            "Unable to decompose element 1 correctly - tank");
  EXPECT_EQ(caption(SolverWarningMessage(1, 99)), "Low Pipe Velocity [99]");  // deleted
}

TEST_F(TMessages, MixturesAreKnownByTheirComponents) {
  TDocument document;
  const TPipeline line(document.Network());
  const auto lacksFluid = [&](const char* composition) {
    document.Network().Row(line.Tank).SetProperties(
        {{fmFluid, "mixture of a colleague"}, {fmFluidMixtureFractions, composition}});
    document.RefreshFromDatabases();
    return document.Messages().HasLinkErrors();
  };
  EXPECT_FALSE(lacksFluid("water;0.5;air;0.5;"));
  EXPECT_TRUE(lacksFluid("water;0.5;nectar;0.5;"));
  EXPECT_TRUE(lacksFluid(""));
}

TEST_F(TMessages, ListOnlyWarningsThatTheUserWants) {
  TDocument document;
  TPipeline line(document.Network());
  document.Network().Row(line.Pipe).SetProperty(fmComponentWarnings, "1;1;88;2");
  Settings.Environment.WarningIds = {1, 88};
  document.RefreshMessages();
  const auto reported = [&] { return GetReportMessages(document.Messages(), document.Network()); };
  EXPECT_EQ(document.Messages().Count(), 2);
  EXPECT_EQ(reported().Items(), document.Messages().Items());
  Settings.Environment.WarningIds = {3};
  document.RefreshMessages();
  EXPECT_EQ(document.Messages().Count(), 0);
  ASSERT_EQ(reported().Count(), 1);
  EXPECT_TRUE(reported().Items()[0].Text.contains("cleared"));
  EXPECT_EQ(GetReportMessages(document.Messages(), document.Network(), false, true).Count(), 3);
  Settings.Environment.WarningIds = {1, 88};
  document.RefreshMessages();
  document.SelectOnly({line.End});
  document.Edit(TUndoOp::uoDelete, [&](TNetwork& network) { network.DeleteElement(line.End); });
  EXPECT_EQ(document.Messages().Count(), 0);
}

}  // namespace
