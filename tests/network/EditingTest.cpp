// Edits networks at random, the way users do, and checks after every step that the elements still
// fit together. A failure names its step; the same seeds give the same steps again.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <random>

#include "network/Network.Clipboard.h"
#include "network/NetworkIntf.h"
#include "network/PipeGeometryU.h"

namespace {

// A kind that is listed twice is drawn twice as often: 303, 401 and 501 in 2 of 20 cases, the
// others in 1.
constexpr int Kinds[] = {301, 302, 303, 303, 401, 401, 402, 404, 405, 406,
                         407, 408, 501, 501, 502, 601, 615, 701, 801, 1206};
constexpr int Scales[] = {50, 75, 100, 150, 200};
constexpr int Grid = 38;

// A snapshot of the network to compare with after an undo. The zoom is kept beside the rows
// because ExpectState is less strict about places once the zoom has changed.
struct TState {
  std::map<int, QVector<QVariant>> Rows;  // without what is only seen or selected
  int Zooms = 0;                          // how often the zoom had changed
  int ScalePercent = 100;
};

// Keeps a network and, in FBefore, one snapshot for each step that the network can undo. Do adds
// to both and Undo takes from both, so the two must stay equally long; a difference means that the
// network recorded a step too many or too few.
class TRandomEditor {
 public:
  explicit TRandomEditor(unsigned seed, int size) : FRandom(seed), FSize(size) {}

  TNetwork Network;

  // Builds a network of FSize nodes and up to as many pipes, edits it at random, and in the end
  // undoes everything, the building included.
  void Run(int steps) {
    const TState first = State();
    // Nodes come first, as a pipe needs two of them to connect.
    for (int i = 0; i < FSize; ++i) Do(AddNode);
    for (int i = 0; i < FSize; ++i) Do(AddPipe);
    for (FStep = 0; FStep < steps; ++FStep) {
      // One number more than there are actions stands for an undo, so about one step in 19 goes
      // back.
      const int action = int(FRandom() % (Actions + 1));
      if (action == Actions)
        Undo();
      else
        Do(action);
      // With 300 steps this happens six times, first after step 49.
      if (FStep % 50 == 49) Reopen();
      // A failed ASSERT only leaves the function it stands in, so the loop has to ask for itself
      // whether to stop. Otherwise one broken step would be reported again by the steps after it.
      if (testing::Test::HasFatalFailure() || testing::Test::HasNonfatalFailure()) {
        ADD_FAILURE() << "at step " << FStep << ", action " << action;
        return;
      }
    }
    SetZoom(100);
    while (Network.CanUndo()) Undo();
    // When the network has nothing left to undo, no snapshot may be left either.
    EXPECT_TRUE(FBefore.empty());
    // The first state was taken from an empty network, so no element may remain.
    ExpectState(first);
  }

 private:
  // Actions comes last and so equals the number of the others; a new action belongs before it. Do
  // handles Zoom and Select itself, and Edit the rest.
  enum TAction {
    AddNode,
    AddPipe,
    Split,
    DeleteOne,
    DeleteSome,
    ChangeKind,
    ChangePipeKind,
    Move,
    Resize,
    Paste,
    AddText,
    Turn,
    SetBranches,
    EditValue,
    ExchangeProperties,
    Zoom,
    Select,
    DragConnect,
    Actions
  };

  // A number from 0 to limit - 1, so that Below(2) serves as the toss of a coin. A limit of 0
  // gives 0 without drawing a number.
  int Below(int limit) { return limit > 0 ? int(FRandom() % unsigned(limit)) : 0; }
  // Gives 0 for an empty list. Zero is no element's number, so the network's methods are also
  // called with an element that does not exist and have to bear it.
  template <class TList>
  int Any(const TList& list) {
    return std::size(list) == 0 ? 0 : list[Below(int(std::size(list)))];
  }
  int AnyNode() { return Any(Network.GetNodeNumbers()); }
  int AnyPipe() { return Any(Network.GetPipeNumbers()); }
  int AnyKind() { return Any(Kinds); }
  // Places are multiples of 38, from 38 up to 38 * FSize. With size 8 that leaves 64 places, so
  // nodes often lie on top of each other.
  QPoint AnyPlace() { return {Grid * (1 + Below(FSize)), Grid * (1 + Below(FSize))}; }
  // Diameters of 50, 100, 150 or 200 and lengths from 1 to 100, each with its unit.
  TPropertyValues PipeValues() {
    return {{fmPipeDiameterUnit, 402},
            {fmPipeDiameter, 50.0 * (1 + Below(4))},
            {fmPipeLengthUnit, 401},
            {fmPipeLength, 1.0 + Below(100)}};
  }

  // FZooms counts real changes only, since a higher count makes ExpectState tolerate differences.
  void SetZoom(int percent) {
    if (percent == Network.Layout().ScalePercent()) return;
    ++FZooms;
    // Whole numbers cut the grid: 38 * 75 / 100 is 28, not 28.5. Places therefore need not return
    // exactly after zooming there and back.
    const int grid = Grid * percent / 100;
    Network.Layout().SetGridProperties(Network.Layout().FSnap, percent, grid, grid, INT_MAX,
                                       INT_MAX);
  }

  // One step of editing.
  void Do(int action) {
    // Zoom and selection are no undo steps, so they return before a snapshot is taken.
    if (action == Zoom) {
      SetZoom(Any(Scales));
      return Check();
    }
    if (action == Select) {
      Network.Selection().ClearSelections();
      // One to five toggles; an element that is drawn twice ends up as it was.
      for (int i = Below(5); i >= 0; --i)
        Network.Selection().UpdateElementSelectionStatus(Any(Network.GetElementNumbers()),
                                                         TSelectAction::Toggle);
      return Check();
    }
    // Actions that are not listed here, such as Turn or EditValue, are recorded as uoTrackChanges.
    static const std::map<int, TUndoOp> ops = {{AddNode, TUndoOp::uoAddNode},
                                               {AddPipe, TUndoOp::uoAddPipe},
                                               {Split, TUndoOp::uoInsertNodeInPipe},
                                               {DeleteOne, TUndoOp::uoDelete},
                                               {DeleteSome, TUndoOp::uoCut},
                                               {ChangeKind, TUndoOp::uoChangeComponent},
                                               {ChangePipeKind, TUndoOp::uoChangeComponent},
                                               {Move, TUndoOp::uoMove},
                                               {Resize, TUndoOp::uoResize},
                                               {Paste, TUndoOp::uoPaste},
                                               {AddText, TUndoOp::uoAddGraphicObject},
                                               {DragConnect, TUndoOp::uoDragConnect}};
    const auto op = ops.find(action);
    // Must come before the edit, as this is the state to which undoing the step has to return.
    FBefore.push_back(State());
    const TUndoOp step = op == ops.end() ? TUndoOp::uoTrackChanges : op->second;
    int number = 0;
    {
      // The step lasts until the end of this block. It has to be over before the line below can
      // ask whether it was kept.
      const TUndoStep recorded(Network, step);
      number = recorded.Number();
      Edit(action);
    }
    // One that changed nothing is gone again.
    if (TUndoStep(Network, step, number).Number() != number) FBefore.pop_back();
    Check();
  }

  // Drops the end of a pipe on another node, or on a pipe, into which it puts a bend.
  void ConnectOpenEnd() {
    const int pipe = AnyPipe();
    if (pipe == 0) return;
    const QVector<int> ends = Network.GetAttachedNodeNumbers(pipe);
    const int dropped = ends[Below(2)];
    // Only an open end can be dropped, because the node is deleted below and other pipes would
    // lose their end.
    if (Network.GetAttachedPipesCount(dropped) != 1) return;
    const bool onPipe = Below(2);
    int target = onPipe ? AnyPipe() : AnyNode();
    Network.Selection().ClearSelections();
    Network.Selection().UpdateElementSelectionStatus(dropped, TSelectAction::Select);
    // Moves the end a little first, as dragging does, so that the step holds a move as well as the
    // new connection.
    Network.Selection().MoveSelected(5, 5);
    Network.Selection().ResetDrag();
    if (onPipe) {
      const QPoint place = AnyPlace();
      target = Network.InsertNodeInPipeById(target, true, place.x(), place.y(), 402).Id;
    }
    // If the pipe cannot be moved to the target, it keeps its old end, which must then not be
    // deleted.
    if (!Network.MovePipeEnd(pipe, dropped, target)) return;
    Network.UpdateElementOrientation(target);
    Network.DeleteElement(dropped);
  }

  // Carries out one action with random arguments. Do has already opened the undo step and checks
  // the network afterwards, so nothing is checked here.
  void Edit(int action) {
    switch (action) {
      case AddNode: {
        const QPoint place = AnyPlace();
        Network.AddNode(place.x(), place.y(), AnyKind());
        break;
      }
      case AddPipe:
        // Both ends may be the same node, or 0 if there is none. Check accepts no such pipe, so
        // AddPipe must not make one. One pipe in four comes without values.
        Network.AddPipe(AnyNode(), AnyNode(), 201, Below(4) ? PipeValues() : TPropertyValues());
        break;
      case Split: {
        const QPoint place = AnyPlace();
        Network.InsertNodeInPipeById(AnyPipe(), Below(2), place.x(), place.y(), AnyKind());
        break;
      }
      case DeleteOne:
        Orient(Network.DeleteElement(Any(Network.GetElementNumbers())));
        break;
      case DeleteSome:
        // A selection of six or more is left alone, so that one step cannot clear away most of a
        // small network.
        if (Network.Selection().SelectedCount() < 6) Orient(Network.DeleteSelectedElements());
        break;
      case ChangeKind: {
        const int node = AnyNode();
        Network.ChangeNodeKindById(node, AnyKind(), Any(Network.GetAttachedPipeNumbers(node)),
                                   Below(2), {{fmStatus, 1}}, "Other");
        break;
      }
      case ChangePipeKind:
        Network.ChangePipeKindById(AnyPipe(), 201 + Below(5), PipeValues(), Below(2));
        break;
      case Move:
        // One to three moves of -30 to 69 each way before the drag ends, all within one undo step.
        // Check then wants no node left of or above 0.
        for (int i = Below(3); i >= 0; --i)
          Network.Selection().MoveSelected(Below(100) - 30, Below(100) - 30);
        Network.Selection().ResetDrag();
        break;
      case Resize: {
        const int id = Any(Network.GetElementNumbers());
        TElementRect bounds = Network.Layout().GetElementBoundsById(id);
        bounds.X2 += Below(20);
        bounds.Y2 += Below(20);
        Network.Layout().SetElementBoundsById(id, bounds, true);
        break;
      }
      case Paste: {
        // Pasting could otherwise let the network grow without end. With size 8 it stops once
        // there are more than 32 elements.
        if (Network.ElementCount() > 4 * FSize) break;
        // Without a new copy, the clipboard still has what an earlier step put there, whose
        // elements may be gone by now, or nothing at all.
        if (Below(2)) Network.InternalGetClipDataEx(FClipboard, true);
        const QVector<int> pasted = Network.InternalPasteClipDataEx(FClipboard, AnyPlace());
        if (Below(2)) Orient(pasted);
        break;
      }
      case AddText: {
        const QPoint place = AnyPlace();
        Network.AddGraphicObject(Below(2) ? 102 : 113, {place.x(), place.y(), 0, 0},
                                 "Verdana,9,clWindowText,[]", "a text");
        break;
      }
      case Turn: {
        const int node = AnyNode();
        Network.ChangeElementOrientationById(node);
        Network.ChangeCrossStraightOrientation(node);
        break;
      }
      case SetBranches: {
        // Without a node of kind 303 the number is 0, and both calls below have to cope with it.
        const int node = Any(Network.GetElementNumbers(303));
        TAccumulatorAttachedPipesArray branches;
        Network.FillAccumulatorPipeConnectionData(node, branches, true);
        branches[0].BranchHeight = Below(10);
        Network.UpdateAccumulatorPipeConnectionData(node, branches);
        break;
      }
      case EditValue:
        Network.EditRow(Any(Network.GetElementNumbers()))
            .SetProperty(fmUniqueName, QString::number(Below(1000)));
        break;
      case DragConnect:
        ConnectOpenEnd();
        break;
      case ExchangeProperties: {
        const int source = Any(Network.GetElementNumbers());
        // Source and target are of one kind and may even be the same element.
        Network.CopyElementPropertiesById(
            source, Any(Network.GetElementNumbers(Network.Row(source).Kind())));
        break;
      }
      default:
        break;
    }
  }

  // Orients only half the time, so that networks have to hold together with and without it.
  void Orient(const QVector<int>& nodes) {
    if (Below(2))
      for (int node : nodes) Network.UpdateElementOrientation(node);
  }

  void Undo() {
    // Compared before undoing, as Undo changes the network's side of it.
    ASSERT_EQ(Network.CanUndo(), !FBefore.empty());
    EXPECT_EQ(Network.Undo(), !FBefore.empty());
    Check();
    if (FBefore.empty()) return;
    // The snapshot is removed only after the comparison, since it is the expected state.
    ExpectState(FBefore.back());
    FBefore.pop_back();
  }

  TState State() {
    TState state{{}, FZooms, Network.Layout().ScalePercent()};
    for (int id : Network.GetElementNumbers()) {
      // A reference into the map, so that blanking the values below changes the snapshot itself.
      auto& values = state.Rows[id] = Network.Data().RowValues(Network.Data().RowOf(id));
      for (int property : {fmSelected, fmVisibility, fmInternallySelected})
        values[PropertyColumn(property)] = {};
      // Rows that a step left alone share their memory.
      if (FBefore.empty()) continue;
      const auto before = FBefore.back().Rows.find(id);
      // The values are equal, so this changes nothing but the memory: the copy of a QVector shares
      // its data. Otherwise hundreds of snapshots would each hold all rows.
      if (before != FBefore.back().Rows.end() && before->second == values) values = before->second;
    }
    return state;
  }

  // Since a change of the zoom, places may differ by its rounding.
  void ExpectState(const TState& expected) {
    const TState actual = State();
    // With equal counts, finding each expected element below also proves that there are no others.
    ASSERT_EQ(actual.Rows.size(), expected.Rows.size());
    for (const auto& [id, values] : expected.Rows) {
      const auto row = actual.Rows.find(id);
      ASSERT_NE(row, actual.Rows.end()) << id;
      for (int column = 0; column < values.size(); ++column) {
        const QVariant& value = row->second[column];
        if (value == values[column]) continue;
        // Relies on the columns from fmX1 to fmY2 lying next to each other.
        const bool isPlace = column >= PropertyColumn(fmX1) && column <= PropertyColumn(fmY2);
        // A font is stored with its size, as in "Verdana,9", so it may change with the zoom as
        // places do.
        const bool scales = isPlace || column == PropertyColumn(fmTextFontName) ||
                            (id < 0 && column >= PropertyColumn(fmPipeNode1) &&
                             column <= PropertyColumn(fmPipeSlope));
        EXPECT_TRUE(scales && expected.Zooms != FZooms)
            << "element " << id << " column " << column << ": "
            << values[column].toString().toStdString() << " came back as "
            << value.toString().toStdString();
        // Nodes and graphic objects may be off by one grid cell at most, 28 at 75 percent. At
        // different scales the places cannot be compared.
        if (isPlace && id > 0 && expected.ScalePercent == actual.ScalePercent) {
          EXPECT_NEAR(value.toInt(), values[column].toInt(), Grid * actual.ScalePercent / 100)
              << "element " << id << " column " << column;
        }
      }
    }
  }

  // Whether everything that elements say of each other is true.
  void Check() {
    // Collects the pipes of each node from the pipes' own rows. The second loop compares this with
    // what the nodes say, so a mistake on either side shows.
    std::map<int, std::vector<int>> attached;
    for (int id : Network.GetPipeNumbers()) {
      const TElementRow pipe = Network.Row(id);
      const int node1 = pipe.Integer(fmPipeNode1), node2 = pipe.Integer(fmPipeNode2);
      // Fatal, because the rows of both nodes are read below.
      ASSERT_TRUE(Network.GetIsElementValidById(node1)) << "pipe " << id << " node " << node1;
      ASSERT_TRUE(Network.GetIsElementValidById(node2)) << "pipe " << id << " node " << node2;
      EXPECT_NE(node1, node2);
      attached[node1].push_back(id);
      attached[node2].push_back(id);
      // Computes the line afresh from the nodes; a node that moved without its pipes is found
      // here.
      const TPipeLine line = ConnectNodes(Network.Row(node1).Rect(), Network.Row(node2).Rect(),
                                          Network.Layout().FSnap);
      EXPECT_EQ(pipe.Rect(), (TElementRect{line.P1.x(), line.P1.y(), line.P2.x(), line.P2.y()}))
          << "pipe " << id << " is drawn beside its nodes";
      const int exit = pipe.Integer(fmCalculatedExitNodeNumber);
      EXPECT_TRUE(exit == 0 || exit == node1 || exit == node2) << "pipe " << id;
    }
    for (int id : Network.GetNodeNumbers()) {
      const std::vector<int>& pipes = attached[id];
      const TElementRow node = Network.Row(id);
      const int kind = node.Kind();
      EXPECT_GE(std::min(node.Rect().X1, node.Rect().Y1), 0) << "node " << id;
      // Zero means that no pipe is named. Otherwise the pipe must be attached exactly once, so a
      // pipe listed twice fails as well.
      const auto isAttached = [&](int pipe) {
        return pipe == 0 || std::count(pipes.begin(), pipes.end(), pipe) == 1;
      };
      // The order counts too: pipes have to come in the order of GetPipeNumbers.
      EXPECT_THAT(Network.GetAttachedPipeNumbers(id), testing::ElementsAreArray(pipes))
          << "node " << id;
      EXPECT_EQ(node.Integer(fmConnections), pipes.size()) << "node " << id << " of kind " << kind;
      if (HasExitPipe(kind)) {
        EXPECT_TRUE(isAttached(node.Integer(fmDirectionalExitPipeNumber)))
            << "exit " << node.Integer(fmDirectionalExitPipeNumber) << " of node " << id
            << " of kind " << kind;
      }
      if (HasStraightExit(kind)) {
        EXPECT_TRUE(isAttached(node.Integer(fmCrossStraightPipeExitNumber)))
            << "straight exit of node " << id << " of kind " << kind;
      }
      TAccumulatorAttachedPipesArray branches;
      // The call returns false while no branches have been stored, and then there is nothing to
      // compare.
      if (kind != 303 || !Network.FillAccumulatorPipeConnectionData(id, branches, false)) continue;
      for (const TAccumulatorAttachedPipe& branch : branches)
        EXPECT_TRUE(isAttached(branch.PipeNumber))
            << "branch " << branch.PipeNumber << " of node " << id;
    }
    EXPECT_EQ(Network.Selection().GetSelected().size(), Network.Selection().SelectedCount());
  }

  // What is saved opens the same.
  void Reopen() {
    const QString fileName = FDir.filePath(Below(2) ? "edited.RV3" : "edited.R3C");
    Network.SaveAs(fileName);
    TNetwork opened;
    ASSERT_TRUE(opened.Open(fileName));
    EXPECT_EQ(opened.Layout().Zoom(), Network.Layout().Zoom());
    ASSERT_EQ(opened.GetElementNumbers(), Network.GetElementNumbers());
    // The loop refers to a member of a temporary state, which keeps the whole state alive until
    // the loop ends.
    for (const auto& [id, values] : State().Rows) {
      // State blanks the same three properties, so they have to be blanked here before comparing.
      auto read = opened.Data().RowValues(opened.Data().RowOf(id));
      for (int property : {fmSelected, fmVisibility, fmInternallySelected})
        read[PropertyColumn(property)] = {};
      EXPECT_EQ(read, values) << "element " << id;
    }
  }

  std::mt19937 FRandom;
  int FSize;
  int FStep = 0;
  // Goes up only, also when the zoom returns to an earlier value, as the rounding has happened by
  // then.
  int FZooms = 0;
  std::vector<TState> FBefore;  // the state before each step that can be undone
  // Outlives the steps, so a paste may bring back elements that have been deleted since.
  TNetworkClipboard FClipboard;
  QTemporaryDir FDir;
};

}  // namespace

TEST(Editing, KeepsTheNetworkWhole) {
  // Six runs, each with a new editor. The size is also the seed, so the snap modes start from the
  // same random numbers.
  for (const TSnapMode snap : {TSnapMode::None, TSnapMode::Grid, TSnapMode::Isometric})
    for (const int size : {8, 60}) {
      SCOPED_TRACE(testing::Message() << "snap mode " << int(snap) << ", size " << size);
      TRandomEditor editor(unsigned(size), size);
      // Must be set before Run, which takes its first snapshot and places nodes at once.
      editor.Network.Layout().FSnap = snap;
      editor.Run(300);
    }
}
