#include "exchange/FileFormatsU.h"

#include "document/DocumentFormatU.h"
#include "document/DocumentObjectsU.h"
#include "exchange/JSONNetworkFileU.h"

void RegisterFileFormats(TDocumentObjects& objects) {
  objects.AddFileFormat({"JSON",
                         [](TDocument::TContent& content, const QString& fileName,
                            const TDocument::TOpenRequest& request) {
                           return LoadNetworkFromJSONFile(fileName, content, request.Progress);
                         },
                         SaveNetworkToJSONFile});
}
