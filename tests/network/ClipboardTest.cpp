/*
 * Copies elements into a TNetworkClipboard and pastes them, first within one network and then
 * through a file into another. InternalGetClipDataEx gets true where the selection is copied and
 * false where the whole network is. Pasted elements get new numbers, so what they say of each
 * other has to lead to the copies, or become 0 where the other element was not copied.
 */
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "network/Network.Clipboard.h"
#include "support/NetworkBuilder.h"

TEST(Clipboard, PastesAGroupThatKeepsTogether) {
  TNetworkBuilder net;
  net.Node("a", 301).Node("pump", 501).Node("b", 301).Node("c", 301);
  net.Pipe("a", "pump").Pipe("pump", "b").Pipe("b", "c");
  // The node b is an end of the selected pump-b and is copied with it, while c touches no selected
  // pipe. After pasting, the first exit must name the new b and the second must be 0.
  net["pump-b"].SetInteger(fmCalculatedExitNodeNumber, net.Id("b"));
  net["a-pump"].SetInteger(fmCalculatedExitNodeNumber, net.Id("c"));
  TNetwork& network = net.Network;
  network.Selection().ClearSelections();
  for (const char* name : {"pump", "pump-b", "a-pump"})
    network.Selection().UpdateElementSelectionStatus(net.Id(name), TSelectAction::Select);
  TNetworkClipboard clipboard;
  network.InternalGetClipDataEx(clipboard, true);
  EXPECT_EQ(clipboard.Data().Rows().size(), 5) << "the pipes bring their nodes";

  for (int round = 1; round <= 2; ++round) {
    const QVector<int> pasted = network.InternalPasteClipDataEx(clipboard, {500, 300 * round});
    ASSERT_EQ(pasted.size(), 5);
    EXPECT_EQ(network.Selection().GetSelectedElementNumbers().size(), 5);
    // A paste brings three nodes, so the count goes from 4 to 7 and then to 10.
    EXPECT_EQ(network.NodeCount(), 4 + 3 * round);
    QVector<int> pumps = network.GetElementNumbers(501);
    const TElementRow pump = network.Row(pumps.last());
    EXPECT_EQ(pump.Integer(fmConnections), 2);
    EXPECT_EQ(pump.Rect().Center(), QPoint(646, 300 * round / 38 * 38 + 38)) << "on the grid";
    const int exit = pump.Integer(fmDirectionalExitPipeNumber);
    EXPECT_TRUE(pasted.contains(exit));
    EXPECT_TRUE(pasted.contains(network.Row(exit).Integer(fmCalculatedExitNodeNumber)));
    for (int id : pasted) {
      if (id < 0 && id != exit) {
        EXPECT_EQ(network.Row(id).Integer(fmCalculatedExitNodeNumber), 0) << "c stayed behind";
        // Pipe numbers count down: a-pump was made before pump-b, so its copy must have the
        // greater number.
        EXPECT_GT(id, exit) << "in the order in which they were numbered";
      }
    }
  }
  clipboard.Clear();
  EXPECT_TRUE(network.InternalPasteClipDataEx(clipboard, {0, 0}).isEmpty());
  // The last paste left five elements selected; even an empty one has to clear that.
  EXPECT_FALSE(network.Selection().isElementSelected());
}

TEST(Clipboard, TemplatesTravelAsFilesAndFitAnyZoom) {
  QTemporaryDir folder;
  TNetworkBuilder net;
  net.Network.Layout().FSnap = TSnapMode::None;
  net.Node("a", 301).Node("b", 301).Pipe("a", "b");
  TNetworkClipboard clipboard;
  net.Network.Layout().SetScalePercent(200);
  net.Network.InternalGetClipDataEx(clipboard, false);
  clipboard.SaveToFile(folder.filePath("t.rvt"));

  TNetwork other;
  TNetworkClipboard loaded;
  loaded.LoadFromFile(folder.filePath("t.rvt"));
  other.Layout().FSnap = TSnapMode::None;
  other.InternalPasteClipDataEx(loaded, {50, 60});
  // Copied at 200 percent, the node must again be 40 wide: 50 + 40 = 90.
  EXPECT_EQ(other.Layout().GetElementBoundsById(1), (TElementRect{50, 60, 90, 100}));
  EXPECT_EQ(other.Layout().GetElementBoundsById(2).X1, 164);
  EXPECT_EQ(other.Row(-1).Integer(fmX1), 90);
  EXPECT_ANY_THROW(loaded.LoadFromFile(folder.filePath("none.rvt")));
  TCDSRivuletFile& data = clipboard.Data();
  // Two rows now share the value of column 0, which loading has to refuse.
  data.SetRowInteger(data.Rows()[0], 0, data.RowInteger(data.Rows()[1], 0));
  clipboard.SaveToFile(folder.filePath("twice.rvt"));
  EXPECT_ANY_THROW(loaded.LoadFromFile(folder.filePath("twice.rvt")));
  // Failed loads must not empty the clipboard.
  EXPECT_FALSE(loaded.IsEmpty());
}
