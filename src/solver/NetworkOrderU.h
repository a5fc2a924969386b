// The order in which a solve takes the elements of a network: one after the other from where its
// fluid comes from, the highest pressure first, whatever was drawn first. Where an answer depends
// on which of two elements is asked first, as with two pumps of which either may shut, it is then
// the same however the network was drawn, in whatever units.
//
// What no pipe joins is a network of its own, and is solved as if the others were not there. What
// only has a vessel in common, that is a known pressure, is solved together, since fluids may pass
// there, but each in an order that does not depend on the others.
#pragma once

#include <vector>

class TNetwork;

struct TNetworkOrder {
  std::vector<int> Nodes;  // ids
  std::vector<int> Pipes;
};

// One for each joined part. What is joined to nothing comes last, all in one.
std::vector<TNetworkOrder> FindNetworkOrders(TNetwork& network);

// The same part for another trial, which begins with others among those that stand side by side.
TNetworkOrder FindNetworkOrder(TNetwork& network, const TNetworkOrder& part, int trial);
