// Networks as JSON text, for other programs and for people who write one by hand: one object with
// "header", "settings", "data", "script" and "network". The values of an element are called by the
// names of RV3-JSON.INI and carry their units and choices as English text.
//
//   {"network": {"nodes": [{"id": 1, "kind": 301, "data": {"fluid": "water"}}, …],
//                "pipes": [{"id": -1, "kind": 201, "from": 1, "to": 2, "data": {…}}]}}
//
// is enough to open; what it lacks has the defaults of its kind.
#pragma once

#include "document/DocumentU.h"
#include "document/FileProgressU.h"
#include "foundation/JsonU.h"

struct TJSONFileOptions {
  bool AddResults = false;
  bool UseResultNames = false;  // else results are called by their property ids
};

TJson BuildNetworkJSON(TDocument& document, const TJSONFileOptions& options);
// With the options of the document's flowsheet settings.
void SaveNetworkToJSONFile(TDocument& document, const QString& fileName);

// Told what is read now; true stops it.
using TJSONProgress = std::function<bool(const TFileProgress&)>;

// Reads into an empty network. False when it was stopped. Throws, naming the place, when the text
// is no network, an element cannot be, or a pipe lacks a node. What is only unknown, such as a
// unit, a choice or a component, becomes a message; so does a pipe between nodes that are joined
// already, which is left out.
bool ReadNetworkJSON(const TJson& json, TDocument::TContent& content,
                     const TJSONProgress& progress = {});
bool LoadNetworkFromJSONFile(const QString& fileName, TDocument::TContent& content,
                             const TJSONProgress& progress = {});
