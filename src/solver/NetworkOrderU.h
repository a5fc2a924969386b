// The order in which a solve takes the elements of a network: one after the other from where its
// fluid comes from, whatever was drawn first. Where an answer depends on which of two elements is
// asked first, as with two pumps of which either may shut, it is then the same however the network
// was drawn.
#pragma once

#include <vector>

class TNetwork;

struct TNetworkOrder {
  std::vector<int> Nodes;  // ids
  std::vector<int> Pipes;
};

// Each trial begins with others among those that stand side by side.
TNetworkOrder FindNetworkOrder(TNetwork& network, int trial);
