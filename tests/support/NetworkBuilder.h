// Networks for tests, readable at a glance:
//
//   TNetworkBuilder net;
//   net.Node("tank", 301, {{fmBoundaryPressure, 2.0}})
//      .Node("pump", 501)
//      .Node("end", 302)
//      .Pipe("tank", "pump")
//      .Pipe("pump", "end", {{fmPipeLength, 50.0}});
//   net["pump"].Integer(fmConnections);  // 2
//
// Nodes stand in a row, 114 units apart, unless At() places the next one. Pipes are steel, 100 mm
// wide and 10 m long unless told otherwise.
#pragma once

#include <map>
#include <string>

#include "network/NetworkIntf.h"

class TNetworkBuilder {
 public:
  TNetwork Network;

  TNetworkBuilder& At(int x, int y) {
    FNext = {x, y};
    return *this;
  }

  TNetworkBuilder& Node(const std::string& name, int kind, const TPropertyValues& values = {}) {
    TPropertyValues all = {{fmUniqueName, QString::fromStdString(name)},
                           {fmStatus, 1},
                           {fmElevation, 0.0},
                           {fmElevationUnit, 401}};
    all += values;
    FIds[name] = Network.AddNode(FNext.x(), FNext.y(), kind, all);
    FNext.rx() += 114;
    return *this;
  }

  TNetworkBuilder& Pipe(const std::string& from, const std::string& to,
                        const TPropertyValues& values = {}) {
    TPropertyValues all = {{fmUniqueName, QString::fromStdString(from + "-" + to)},
                           {fmStatus, 1},
                           {fmPipeGeometry, 0},
                           {fmPipeDiameterUnit, 402},
                           {fmPipeDiameter, 100.0},
                           {fmPipeLengthUnit, 401},
                           {fmPipeLength, 10.0},
                           {fmPipeRoughnessUnit, 402},
                           {fmPipeRoughness, 0.05}};
    all += values;
    FIds[from + "-" + to] = Network.AddPipe(Id(from), Id(to), 201, all);
    return *this;
  }

  // The id of a node by its name, of a pipe by "from-to".
  int Id(const std::string& name) const { return FIds.at(name); }
  TElementRow operator[](const std::string& name) { return Network.Row(Id(name)); }

 private:
  std::map<std::string, int> FIds;
  QPoint FNext = {114, 114};
};
