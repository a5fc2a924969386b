// Builds a network as JSON, element by element, for imports that have no document yet:
//
//   TJSONNetwork network;
//   TJson& tank = network.AddNode(301);
//   TJson& end = network.AddNode(302);
//   TJson& pipe = network.AddPipe(201, 1, 2);  // numbers count up from 1, those of pipes down
//   SetElementData(pipe, "pipeLength", 20.0);
//   ReadNetworkJSON(network.Document(), content);
#pragma once

#include <deque>

#include "foundation/JsonValueU.h"
#include "network/Network.Types.h"

enum class TElementField { Id, Kind, X1, Y1, X2, Y2, From, To, Width, Height };

// Only pipes have the ends "from" and "to". Width and height are only read.
void SetElementField(TJson& element, TElementField field, int value);
int GetElementField(const TJson& element, TElementField field);  // 0 for a missing one
TElementRect ElementBounds(const TJson& element);
// Inputs by their names in RV3-JSON.INI.
void SetElementData(TJson& element, const std::string& key, const QVariant& value);

class TJSONNetwork {
 public:
  TJSONNetwork();

  // Elements stay where they are while others are added.
  TJson& AddNode(int kind);
  TJson& AddPipe(int kind, int from, int to);
  int NodeCount() const { return static_cast<int>(FNodes.size()); }
  int PipeCount() const { return static_cast<int>(FPipes.size()); }
  // By their place; throws outside the list.
  TJson& GetNode(int index) { return FNodes.at(size_t(index)); }
  TJson& GetPipe(int index) { return FPipes.at(size_t(index)); }
  // The first with this number; null when there is none.
  TJson* FindNode(int id) { return Find(FNodes, id); }
  TJson* FindPipe(int id) { return Find(FPipes, id); }
  TElementRect GetExtents() const;  // of all nodes

  TJson Document() const;  // as ReadNetworkJSON takes it
  QString AsText() const;
  void SaveToFile(const QString& fileName) const;
  // False when there is no such file; throws when it is damaged.
  bool LoadFromFile(const QString& fileName);

 private:
  using TElements = std::deque<TJson>;
  static TJson* Find(TElements& elements, int id);

  TJson FDocument;  // all but nodes and pipes
  TElements FNodes;
  TElements FPipes;
  int FNextNodeId = 1;
  int FNextPipeId = -1;
};
