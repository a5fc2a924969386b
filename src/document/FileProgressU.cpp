#include "document/FileProgressU.h"

#include <algorithm>

#include "foundation/TextsU.h"

namespace {

QString StageText(int event) {
  switch (event) {
    case neImportStarts:
      return Text("_StatusFileOpen", "File Open: ");
    case neImportNodes:
      return Text("_StatusLoadingV2Nodes", "Loading v2.x nodes.");
    case neImportPipes:
      return Text("_StatusLoadingV2Pipes", "Loading v2.x pipes.");
    case neImportConnections:
      return Text("_StatusFixingUpPipeConnections",
                  "Fixing up pipe connections and orientation...");
    case neConvertPipes:
      return Text("_StatusConvertingV2PipesToV3Pipes", "Converting v2 Pipes to v3 Pipes...");
    case neRefreshElements:
      return Text("_StatusCachingNetworkElements", "Caching Network Elements...");
    case neRefreshStarts:
      return Text("_StatusRefreshingEquipmentData", "Refreshing Equipment Data...");
    case neOpenEnds:
      return Text("_StatusFileLoadingComplete", "File Loading Complete");
    case neOpenStarts:
      return Text("_StatusFileLoadingInProgress", "File Loading in Progress...");
    case neOpened:
      return Text("_StatusOrganizingNetwork", "Organizing Network...");
    default:
      return {};
  }
}

}  // namespace

TRVCallbackProc ProgressCallback(const std::function<bool(const TFileProgress&)>& progress) {
  if (!progress) return {};
  return [progress, now = TFileProgress()](int, int event, const QVariant& payload,
                                           QVariant& reply) mutable {
    if (const QString text = StageText(event); !text.isEmpty()) {
      now = {event, text, 0, payload.toInt()};
    } else {
      now.Done = std::min(now.Done + 1, now.Total);
    }
    reply = progress(now);
  };
}
