// Opens anything as a network file, native or of the previous major version. Whatever opens must
// bear being edited, drawn and saved.
#include <QFile>
#include <QTemporaryDir>

#include "network/Network.Clipboard.h"
#include "network/NetworkIntf.h"
#include "platform/ErrorU.h"

namespace {

void Use(TNetwork& network) {
  network.Layout().UpdateElementVisibility({0, 0, 1000, 1000});
  network.Layout().GetVisibleNodes();
  network.Layout().GetVisiblePipes();
  network.Layout().GetFlowsheetExtents();
  network.PrepareForSolve();
  network.Layout().SetScalePercent(150);
  TUndoStep step(network, TUndoOp::uoPaste);
  TNetworkClipboard clipboard;
  network.InternalGetClipDataEx(clipboard, false);
  network.InternalPasteClipDataEx(clipboard, {10, 10});
  for (int id : network.GetElementNumbers()) network.UpdateElementOrientation(id);
  network.Selection().MoveSelected(5, 5);
  network.Selection().ResetDrag();
  network.DeleteSelectedElements();
  step.TakeBack();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const QTemporaryDir folder;
  static const TOpenOptions options{[](const TFileProperties&) { return true; },
                                    QStringLiteral(RV_SOURCE_DIR "/data/RV2RV3Map.ini")};
  if (size == 0) return 0;
  const char* const names[] = {"n.rv3", "n.rvl", "n.rvg"};
  const QString fileName = folder.filePath(names[data[0] % 3]);
  QFile file(fileName);
  if (!file.open(QIODevice::WriteOnly)) return 0;
  file.write(reinterpret_cast<const char*>(data) + 1, qint64(size) - 1);
  file.close();
  TNetwork network;
  try {
    if (!network.Open(fileName, options)) return 0;
    Use(network);
    network.SaveAs(folder.filePath("saved.rv3"));
  } catch (const TError&) {
  }
  return 0;
}
