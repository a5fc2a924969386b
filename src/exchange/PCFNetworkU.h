// The piping of a component file: pipes with their places in space, and the parts between them.
//
// Parts of a plant touch each other: a pipe ends at a flange, this at a gasket, a valve and another
// flange. In a network everything stands between pipes, so flanges, gaskets and welds become one
// with the fitting beside them, and fittings that touch are joined by a short pipe.
#pragma once

#include <QPoint>
#include <QSize>
#include <QStringList>
#include <compare>
#include <optional>
#include <vector>

#include "platform/NumberFormatU.h"

class TPCFOwners;

enum class TPCFUnit { upcfMM, upcfInch };

struct TDoubleEndPoint {
  double X = 0, Y = 0, Z = 0;
  auto operator<=>(const TDoubleEndPoint&) const = default;
};
double DistanceOf(const TDoubleEndPoint& a, const TDoubleEndPoint& b);

struct TPCFElement {
  int Id = 0;       // as in a network: pipes have negative ones
  int Kind = 0;     // of the element that it becomes; MapKinds in PCFSettingsU.h chooses it
  QString PCFKind;  // "PIPE", "VALVE"
  QString SKEY;     // tells the parts of a kind apart
  QString Name;
  int Angle = 0;             // in hundredths of a degree; 0 when not given
  QStringList UDFs;          // all that the file says of it, as user-defined fields
  bool AddToNetwork = true;  // what the user wants
};

struct TPCFPipe : TPCFElement {
  struct TEnd {
    TDoubleEndPoint Point;
    int Node = 0;
    bool IsBranch = false;  // of that node
  };
  TEnd From, To;
  double Diameter = 0;  // 0 when not given

  double Length() const { return DistanceOf(From.Point, To.Point); }
};

struct TPCFNode : TPCFElement {
  struct TPort {
    TDoubleEndPoint Point;
    double Bore = 0;
    bool IsBranch = false;
  };
  std::vector<TPort> Ports;  // where something can be joined to it
  std::optional<TDoubleEndPoint> Centre;

  TDoubleEndPoint Position() const;  // of its middle; it needs a port
  double Elevation() const { return Position().Z; }
  // Of the axis of an elbow, in the unit of its points; 0 where they do not tell it.
  double BendRadius() const;
  bool HasBranch() const;
  bool IsJoint() const;  // without a resistance of its own, such as flanges
};

class TPCFNetwork {
 public:
  TPCFUnit UnitsBore = TPCFUnit::upcfMM;
  TPCFUnit UnitsCoords = TPCFUnit::upcfMM;
  std::vector<TPCFNode> Nodes;
  std::vector<TPCFPipe> Pipes;
  QStringList Gaps;  // what stays apart although it nearly touches, in words for the user

  // Throws what is wrong with the file, and in which line.
  void LoadFromPCF(const QString& fileName, const TNumberFormat& format = DotFormat());
  // Joins all of it, and leaves out what no pipe reaches.
  void UpdateConnections();
  // The places of the nodes in an isometric view that fits into a window.
  std::vector<QPoint> PlacesWithin(QSize window) const;

 private:
  double Millimetres(double length) const;  // in the unit of the co-ordinates
  void JoinNearPoints();
  void NameGaps();
  void SplitPipesAtBranches();
  void AddOpenEnds();
  double DiameterBeside(const TPCFPipe& pipe) const;
  void JoinFittings(const TPCFOwners& owners);
  void RemoveUnreached(size_t firstShortPipe);
};
