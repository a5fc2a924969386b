// What scripts do to the document of "Network": calculating, opening, saving, and drawing. Each
// edit is one step of undo.
#include <QFileInfo>

#include "document/BillOfMaterialsU.h"
#include "document/BusyGuardU.h"
#include "document/ElementEditingU.h"
#include "document/FlowsheetEditsU.h"
#include "document/NetworkDataU.h"
#include "foundation/FileUtilsU.h"
#include "foundation/TextsU.h"
#include "network/Network.Clipboard.h"
#include "platform/FilesU.h"
#include "scripting/ScriptNetworkU.h"
#include "scripting/ScriptRecordU.h"

// --- Calculating and files

namespace {

// Lets the user stop the script, and the program paint, while a network is calculated.
class TScriptCalculation : public TCalculationObserver {
 public:
  explicit TScriptCalculation(TScripter& scripter) : FScripter(scripter) {}
  bool OnIteration(int) override {
    FScripter.GiveWay();
    return false;
  }
  bool OnScriptRuns() override { return OnIteration(0); }

 private:
  TScripter& FScripter;
};

bool IsTrue(const TScriptCall& call, int index) {
  return call.Count() > index && call.Boolean(index);
}

void CalculateNetwork(TScriptContext& context, TDocument& document, TScriptCall& call) {
  TScriptCalculation observer(context.Scripter);
  const int result = document.Calculate(&observer);
  call.SetResult(result);
  // Few scripts ask, and would take what they read then for results.
  if (result != crSolved)
    context.Scripter.Hint(Text("_ScriptNotSolved", "The network was not solved: %1")
                              .arg(GetErrorOfResult(document, result).simplified()));
  if (IsTrue(call, 0)) context.Windows.Refresh(document, false);
}

void Load(TScriptContext& context, TDocument& document, TScriptCall& call) {
  try {
    call.SetResult(document.Open(call.Text(0)));
  } catch (const TError& error) {
    call.SetResult(false);
    context.Output.Add(error.what());
  }
}

void Save(TScriptContext& context, TDocument& document, TScriptCall& call) {
  for (const TError& problem : document.Save(call.Text(0))) context.Output.Add(problem.what());
}

void SavePicture(TScriptContext& context, TDocument& document, TScriptCall& call) {
  const QString fileName = FindPath(call.Text(0));
  call.SetResult(HasFolder(fileName) && context.Windows.SaveFlowsheetPicture(document, fileName));
}

void GetFlowsheetExtents(TDocument& document, TScriptCall& call) {
  const TElementRect extents = document.Network().Layout().GetFlowsheetExtents().Elements;
  int index = 0;
  for (const int value : {extents.X1, extents.Y1, extents.X2, extents.Y2})
    call.SetArgument(index++, TScriptValue(value));
}

void GetBillOfMaterials(TDocument& document, TScriptCall& call) {
  const TRVBillOfMaterials bill(document.Network());
  TExtVariantList& list = RecordToFill(call, 0);
  const auto add = [&](const auto& item, const QVariant& quantity) {
    TExtVariantList& record = AddItem(list);
    record.AddVariant("Kind", item.Kind);
    record.AddVariant("Description", item.Description);
    record.AddVariant("Quantity", quantity);
  };
  for (const auto& node : bill.Nodes) add(node, node.Quantity);
  for (const auto& pipe : bill.Pipes) add(pipe, bill.GetPipeLengthAsStr(pipe));
  call.SetResult(bill.Nodes.size() + bill.Pipes.size());
}

}  // namespace

void TRVNetworkWrapperLibrary::AddDocument(TScriptClass& type) {
  type.Method("Calculate(Refresh?): Integer", [this](TScriptCall& call) {
    if (TDocument* document = FContext.Document())
      CalculateNetwork(FContext, *document, call);
    else
      call.SetResult(int(crNoDocument));
  });
  type.Method("Load(Filename): Boolean", On(Load));
  type.Method("Save(Filename)", On(Save));
  type.Method("Refresh(Repaint?)",
              On([](TScriptContext& context, TDocument& document, TScriptCall& call) {
                context.Windows.Refresh(document, IsTrue(call, 0));
              }));
  type.Property("Filename: String", On([](TDocument& document, TScriptCall& call) {
                  call.SetResult(document.FileName());
                }),
                On([](TDocument& document, TScriptCall& call) {
                  document.Network().FFilename = call.Value().ToText();
                }));
  type.Property(
      "AutoRefresh: Boolean", [this](TScriptCall& call) { call.SetResult(FContext.AutoRefresh); },
      [this](TScriptCall& call) { FContext.AutoRefresh = call.Value().ToBoolean(); });
  type.Method("SaveFlowsheetToMetafile(Filename): Boolean", On(SavePicture));
  type.Method("SaveFlowsheetToImageFile(Filename): Boolean", On(SavePicture));
  type.Method("GetFlowsheetExtents(var X1, var Y1, var X2, var Y2)", On(GetFlowsheetExtents));
  type.Method("GetBillOfMaterials(var BOMItems): Integer", On(GetBillOfMaterials));
}

// --- Drawing

namespace {

bool IsKnownNode(int kind) {
  return IsNodeKind(kind) && !ElementKindName(kind).isEmpty();
}

// Scripts select nothing.
void Deselect(TNetwork& network, int id) {
  network.Selection().UpdateElementSelectionStatus(id, TSelectAction::Deselect);
}

void AddNode(TDocument& document, TScriptCall& call) {
  const int kind = call.Integer(2);
  int id = 0;
  if (IsKnownNode(kind))
    document.Edit(TUndoOp::uoAddNode, [&](TNetwork& network) {
      id = PlaceElement(network, kind, {call.Integer(0), call.Integer(1)});
      Deselect(network, id);
    });
  call.SetResult(id);
}

// A valve with three pipes could not be calculated. Boundaries take as many as a script wants.
void RequireFreeConnection(TNetwork& network, int node, int from) {
  const TElementRow row = network.Row(node);
  if (row && ElementGroup(row.Kind()) != egBoundaries &&
      CanJoin(network, from, node) == TJoining::NoFreeConnection)
    FailScript("_ErrScriptNoConnection",
               "No more pipes fit element %1. Join the new one to a pipe beside it.",
               {QString::number(node)});
}

void AddPipe(TDocument& document, TScriptCall& call) {
  const int from = call.Integer(0), to = call.Integer(1), kind = call.Integer(2);
  int id = 0;
  if (IsPipeKind(kind) && !ElementKindName(kind).isEmpty()) {
    RequireFreeConnection(document.Network(), from, to);
    RequireFreeConnection(document.Network(), to, from);
    document.Edit(TUndoOp::uoAddPipe,
                  [&](TNetwork& network) { id = AddPipeBetween(network, from, to, kind); });
  }
  call.SetResult(id);
}

int AddGraphic(TDocument& document, int kind, const TElementRect& bounds, const QString& text) {
  int id = 0;
  if (IsGraphicKind(kind) && !ElementKindName(kind).isEmpty())
    document.Edit(TUndoOp::uoAddGraphicObject, [&](TNetwork& network) {
      id = network.AddGraphicObject(kind, bounds, document.FlowsheetSettings().TextFont, text);
      Deselect(network, id);
    });
  return id;
}

void InsertNodeInPipe(TDocument& document, TScriptCall& call) {
  const int pipe = call.Integer(0), kind = call.Integer(1);
  const bool splits =
      call.Count() > 2 ? call.Boolean(2) : bool(document.FlowsheetSettings().SplitPipeOnInsertion);
  int id = 0;
  if (pipe < 0 && document.Network().GetIsElementValidById(pipe) && CanStandInPipe(kind))
    document.Edit(TUndoOp::uoInsertNodeInPipe, [&](TNetwork& network) {
      id = PlaceElementInPipe(network, pipe, kind, network.Row(pipe).Rect().Center(), splits);
      Deselect(network, id);
    });
  call.SetResult(id);
}

void DeleteElement(TDocument& document, TScriptCall& call) {
  document.Edit(TUndoOp::uoDelete, [&](TNetwork& network) {
    FitNodesToPipes(network, network.DeleteElement(call.Integer(0)));
  });
}

void InsertTemplate(TDocument& document, TScriptCall& call) {
  const QString fileName = FindPath(call.Text(2));
  call.SetResult(false);
  if (!QFileInfo(fileName).isFile()) return;
  TNetworkClipboard content;
  content.LoadFromFile(fileName);
  Paste(document, content, {call.Integer(0), call.Integer(1)}, TUndoOp::uoInsertTemplate);
  call.SetResult(true);
}

void AddText(TDocument& document, TScriptCall& call) {
  call.SetResult(
      AddGraphic(document, ekText, {call.Integer(0), call.Integer(1), 0, 0}, call.Text(2)));
}

void AddGraphicObject(TDocument& document, TScriptCall& call) {
  const TElementRect bounds{call.Integer(1), call.Integer(2), call.Integer(3), call.Integer(4)};
  call.SetResult(AddGraphic(document, call.Integer(0), bounds, {}));
}

void ChangeElement(TDocument& document, TScriptCall& call) {
  ChangeElementKind(document, call.Integer(0), call.Integer(1));
}

void Clear(TDocument& document, TScriptCall&) {
  ClearNetwork(document);
}

}  // namespace

void TRVNetworkWrapperLibrary::AddEdits(TScriptClass& type) {
  const struct {
    const char* Signature;
    void (*Handler)(TDocument&, TScriptCall&);
  } edits[] = {
      {"Clear()", Clear},
      {"AddNode(X, Y, Kind): Integer", AddNode},
      {"AddPipe(StartNode, EndNode, Kind): Integer", AddPipe},
      {"AddText(X, Y, Text): Integer", AddText},
      {"AddGraphicObject(Kind, X1, Y1, X2, Y2): Integer", AddGraphicObject},
      {"InsertNodeInPipe(PipeId, Kind, SplitPipeOnInsertion?): Integer", InsertNodeInPipe},
      {"ChangeElement(ElementId, Kind)", ChangeElement},
      {"DeleteElement(ElementId)", DeleteElement},
      {"InsertTemplate(X, Y, TemplateFilename): Boolean", InsertTemplate},
  };
  for (const auto& [signature, handler] : edits)
    type.Method(signature, [change = On(handler)](TScriptCall& call) {
      // Scripts of elements run while their network is calculated, which must keep its elements.
      { const TBusyGuard isIdle; }
      change(call);
    });
}
