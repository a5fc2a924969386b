#include <gtest/gtest.h>

#include "network/Network.Clipboard.h"
#include "support/NetworkBuilder.h"

namespace {

// All that a network holds but for what is only seen or selected.
QVector<QVariantList> Snapshot(TNetwork& network) {
  QVector<QVariantList> rows;
  for (int id : network.GetElementNumbers()) {
    QVariantList row;
    for (int property = 0; property < fmEndOfPropertyIds; ++property)
      if (property != fmSelected && property != fmVisibility)
        row.append(network.Row(id).Value(property));
    rows.append(row);
  }
  return rows;
}

struct TUndoTest : testing::Test {
  TNetworkBuilder Net;

  TUndoTest() {
    Net.Node("a", 301).Node("middle", 401).Node("pump", 501).Node("b", 301);
    Net.Pipe("a", "middle").Pipe("middle", "pump", {{fmPipeDiameter, 200.0}}).Pipe("pump", "b");
  }

  void ExpectUndone(TUndoOp op, const std::function<void(TNetwork&)>& edit) {
    const auto before = Snapshot(Net.Network);
    Net.Network.StartRecordingUndo(op);
    edit(Net.Network);
    Net.Network.StopRecordingUndo();
    EXPECT_NE(Snapshot(Net.Network), before);
    EXPECT_TRUE(Net.Network.Undo());
    EXPECT_EQ(Snapshot(Net.Network), before) << "operation " << int(op);
    EXPECT_EQ(Net.Network.GetAttachedPipeNumbers(Net.Id("middle")).size(), 2);
  }
};

}  // namespace

TEST_F(TUndoTest, EveryEditIsTakenBackWhole) {
  ExpectUndone(TUndoOp::uoDelete, [&](TNetwork& n) { n.DeleteElement(Net.Id("middle")); });
  ExpectUndone(TUndoOp::uoDelete, [&](TNetwork& n) {
    n.SelectAllElements();
    n.DeleteSelectedElements();
  });
  ExpectUndone(TUndoOp::uoMove, [](TNetwork& n) {
    n.SelectAllNodes();
    n.MoveSelected(5, 5);
    n.MoveSelected(30, 5);
    n.ResetDrag();
  });
  ExpectUndone(TUndoOp::uoAddNode, [](TNetwork& n) { n.AddNode(500, 500, 301); });
  ExpectUndone(TUndoOp::uoChangeComponent, [&](TNetwork& n) {
    n.ChangeNodeKindById(Net.Id("middle"), 601, 0, true, {{fmManualValveOpening, 50.0}}, "V");
    n.ChangeNodeKindById(Net.Id("pump"), 801, 0, true, {}, "N");
  });
  ExpectUndone(TUndoOp::uoInsertNodeInPipe, [&](TNetwork& n) {
    n.InsertNodeInPipeById(Net.Id("a-middle"), true, 171, 114, 601);
  });
  ExpectUndone(TUndoOp::uoAddNode, [&](TNetwork& n) {
    const int id = n.AddNode(500, 500, 301);
    n.AddPipe(Net.Id("b"), id, 201);
    n.EditRow(id).SetInteger(fmComponentNumber, 70);
    n.EditRow(70).SetInteger(fmStatus, 2);
  });
  ExpectUndone(TUndoOp::uoPaste, [](TNetwork& n) {
    TNetworkClipboard clipboard;
    n.InternalGetClipDataEx(clipboard, false);
    n.InternalPasteClipDataEx(clipboard, {400, 400});
    n.InternalPasteClipDataEx(clipboard, {800, 400});
  });
  ExpectUndone(TUndoOp::uoTrackChanges, [&](TNetwork& n) {
    const TElementRow element = n.EditRow(Net.Id("a-middle"));
    element.SetProperty(fmPipeDiameter, 50.0);
    element.SetProperty(fmPipeDiameter, 60.0);
  });
}

TEST_F(TUndoTest, LaterResultsAndZoomStay) {
  TNetwork& network = Net.Network;
  network.FSnap = TSnapMode::None;
  const TElementRect before = Net["pump"].Rect();
  network.ClearSelections();
  network.UpdateElementSelectionStatus(Net.Id("pump"), TSelectAction::Select);
  network.StartRecordingUndo(TUndoOp::uoMove);
  network.MoveSelected(0, 100);
  network.StopRecordingUndo();
  Net["pump"].SetFloat(fmInternalFlow, 3.5);
  network.SetScalePercent(200);
  EXPECT_TRUE(network.Undo());
  EXPECT_EQ(Net["pump"].Float(fmInternalFlow), 3.5);
  EXPECT_EQ(Net["pump"].Rect(),
            (TElementRect{before.X1 * 2, before.Y1 * 2, before.X2 * 2, before.Y2 * 2}));
  EXPECT_EQ(Net["pump-b"].Integer(fmX1), before.X2 * 2) << "its pipe follows";
}

TEST_F(TUndoTest, NestsStepsAndStops) {
  TNetwork& network = Net.Network;
  network.StartRecordingUndo(TUndoOp::uoPaste);
  network.StartRecordingUndo(TUndoOp::uoMove);
  network.AddNode(500, 500, 301);
  network.StopRecordingUndo();
  EXPECT_EQ(network.UndoManager().GetLastOp(), TUndoOp::uoPaste);
  EXPECT_TRUE(network.Undo());
  EXPECT_FALSE(network.CanUndo());
  EXPECT_FALSE(network.Undo());

  network.UndoManager().SetAvailable(false);
  network.StartRecordingUndo(TUndoOp::uoAddNode);
  network.AddNode(500, 500, 301);
  network.StopRecordingUndo();
  network.UndoManager().SetAvailable(true);
  EXPECT_FALSE(network.CanUndo());
}

TEST_F(TUndoTest, ADragConnectTakesItsStepsAlong) {
  TNetwork& network = Net.Network;
  const auto step = [&](TUndoOp op) {
    network.StartRecordingUndo(op);
    network.StopRecordingUndo();
  };
  using enum TUndoOp;
  for (TUndoOp op : {uoAddNode, uoMove, uoTrackChanges, uoDelete, uoDragConnect}) step(op);
  network.Undo();
  EXPECT_EQ(network.UndoManager().GetLastOp(), uoAddNode);
  for (TUndoOp op : {uoMove, uoInsertNodeInPipe, uoTrackChanges, uoDelete, uoTrackChanges,
                     uoDragConnectWithInsertNodeInPipe})
    step(op);
  network.Undo();
  EXPECT_EQ(network.UndoManager().GetLastOp(), uoAddNode);
}

TEST_F(TUndoTest, IdsAreUsedAgainWhenTheyRunOut) {
  TNetwork& network = Net.Network;
  network.DeleteElement(Net.Id("pump"));  // for good: nothing records it
  network.StartRecordingUndo(TUndoOp::uoDelete);
  network.DeleteElement(Net.Id("b"));
  network.StopRecordingUndo();
  ASSERT_EQ(network.AddNode(500, 500, 301, {}, MaxNodeId), MaxNodeId);
  network.UpdateNodePipeTextIdsFromData();
  EXPECT_EQ(network.AddNode(600, 500, 301), Net.Id("pump"));
  EXPECT_EQ(network.AddNode(700, 500, 301), 5) << "the deleted element may come back";
  EXPECT_TRUE(network.Undo());
  EXPECT_EQ(Net["b"].Text(fmUniqueName), "b");
}

TEST_F(TUndoTest, AClearedNetworkHasNoHistory) {
  Net.Network.StartRecordingUndo(TUndoOp::uoDelete);
  Net.Network.DeleteElement(Net.Id("a"));
  Net.Network.Clear();
  EXPECT_FALSE(Net.Network.CanUndo());
}
