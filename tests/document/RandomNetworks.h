// Random networks of many kinds of elements and fluids, and their drawings.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numeric>
#include <random>
#include <set>
#include <span>
#include <string_view>

#include "dictionary/EditManagerU.h"
#include "document/DocumentMessagesU.h"
#include "document/ElementSettersU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/PickListsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "foundation/UnitIdsU.h"
#include "losses/PipeLossU.h"
#include "support/DocumentFixture.h"

// What a network consists of, in no order.
struct TDraft {
  // Nodes and pipes are known by their position in the two vectors. ExitPipe and StraightPipe are
  // positions in Pipes, and -1 means that none is set.
  struct TNode {
    int Kind;
    TPropertyValues Values;
    int ExitPipe = -1;      // of what has a direction
    int StraightPipe = -1;  // the second outlet of what has two
    // Of an end where nobody has to enter what leaves there: that, for who does it all the same.
    TPropertyValues Leaving = {};
  };
  // From and To are positions in Nodes. They also give the sign of a result: TDrawn::Flows counts
  // a flow from From to To as positive, whichever way round the pipe was drawn.
  struct TPipe {
    int From, To;
    double Length, Bore;          // m, mm
    TPropertyValues Values = {};  // in place of the usual ones
  };
  // Elements are only appended while a draft is built, so a number once handed out stays valid. A
  // reference into either vector may not, since it can move as it grows.
  std::vector<TNode> Nodes;
  std::vector<TPipe> Pipes;
  bool IsAirWeighed = false;  // the air outside is thinner the higher it lies
};

struct TMedium {
  const char* Name;
  TPropertyValues Values;
  // Temperature() draws from this range for each boundary anew; where both are equal, as by
  // default, the temperature is fixed.
  double Coldest = 20, Warmest = 20;  // °C
  bool IsGas = false;
  const char* Injected = nullptr;  // another fluid that flows in at one place
  // With 8, as for carbon dioxide, a supply drawn from 4 to 12 bar becomes one of 32 to 96 bar.
  double PressureFactor = 1;       // of its pressures to those of the others
};

// The order counts: the constructor compares with < and stops early for what comes before Further.
// ElementsText has one text for each value, in the same order.
enum class TElements { None, Usual, Further, Relief, Any };
inline constexpr const char* ElementsText[] = {" ", " with elements ", " with further elements ",
                                               " with relief valves ", " with any elements "};

// The seed decides what is drawn, in the order in which the draws are made. An added, dropped or
// moved draw therefore changes what follows it, and a seed then stands for another network.
class TRandomDraft : public TDraft {
 public:
  // The medium is kept by reference and has to outlive this object. The one from Medium() does;
  // one out of AllMedia() lives only as long as the vector that was returned.
  TRandomDraft(unsigned seed, const TMedium& medium, TElements elements)
      : FRandom(seed), FMedium(medium), FElements(elements) {
    const double supply = medium.IsGas ? 8 : Between(4, 12);
    const int source = KnownPressure(supply);
    // An unset or unreadable variable counts as 0, which becomes 1. The number of joints is then 3
    // to 14 times the size.
    const int size = std::max(1, qEnvironmentVariableIntValue("RIVULET_SIZE"));
    const int count = size * (3 + Below(12));
    // About a third of the joints take a known flow out of the network; the others are plain nodes
    // of kind 401, some of which become junctions at the end.
    std::vector<int> joints;
    for (int i = 0; i < count; ++i)
      joints.push_back(Chance(0.35) ? KnownFlow(FMedium.Values, 1, FlowScale() * Between(0.1, 3))
                                    : Node(401));
    Join(source, joints[0]);
    // Holds each pair with the smaller number first, so that a-b and b-a count as the same.
    std::set<std::pair<int, int>> joined;
    // A joint is not joined to itself, nor a pair twice. Such a draw is dropped without another in
    // its place, so there can be fewer rings than the loops below ask for.
    const auto join = [&](int a, int b) {
      if (a != b && joined.insert(std::minmax(a, b)).second) Join(joints[a], joints[b]);
    };
    // The first loop joins each joint to an earlier one, which makes a tree that hangs together
    // from joints[0] and thus from the source. The second adds up to count / 2 further
    // connections, and these close rings.
    if (size == 1) {
      for (int i = 1; i < count; ++i) join(Below(i), i);
      for (int i = Below(count / 2 + 1); i > 0; --i) join(Below(count), Below(count));
    } else {
      // Each is near the others of its quarter.
      const auto joinNear = [&](int i) { join(i - 1 - Below(std::min(i, 15)), i); };
      // From 1 on, since joinNear(0) would ask for Below(0). Joint 1 can only go to 0, while joint
      // 20 goes to one of 5 to 19: 20 - 1 less 0 to 14.
      for (int i = 1; i < count; ++i) joinNear(i);
      for (int i = Below(count / 2 + 1); i > 0; --i) joinNear(1 + Below(count - 1));
    }
    // A small flow of 0.01 kg/s, with direction -1 since it enters, where the joints out of the
    // network have 1. It comes in at the first joint, right behind the source.
    if (medium.Injected) Join(KnownFlow({{fmFluid, medium.Injected}}, -1, 0.01), joints[0]);
    // Outlets, one or two for each unit of size. Their pressure is drawn no higher than that of
    // the source, and KnownPressure applies the same factor to both.
    for (int i = size * (1 + Below(2)); i > 0; --i)
      Join(joints[Below(count)], KnownPressure(Between(1.5, supply)));
    // Without elements, or with the usual ones, the network is complete here and its nodes of kind
    // 401 stay as they are.
    if (FElements < TElements::Further) return;
    const bool isAny = FElements == TElements::Any;
    for (int i = size * Below(3); i > 0; --i)
      Join(joints[Below(count)], isAny ? AnyEnd() : FurtherEnd());
    // Only once the last pipe has been added, since a later one would keep the usual values.
    if (isAny)
      for (TPipe& pipe : Pipes) pipe.Values = AnyPipe(pipe.Bore);
    // This has to come last as well: MakeJunction counts the pipes at a node, and one that was
    // joined afterwards would be missed.
    for (size_t i = 0; i < Nodes.size(); ++i)
      if (Nodes[i].Kind == 401) MakeJunction(int(i));
  }

 private:
  double Between(double low, double high) {
    return std::uniform_real_distribution<double>(low, high)(FRandom);
  }
  // From 0 to count - 1. The count has to be positive, since it is what the random number is
  // divided by.
  int Below(int count) { return int(FRandom() % unsigned(count)); }
  bool Chance(double share) { return Between(0, 1) < share; }
  // Gases flow at a fiftieth of the mass flow of liquids: a joint takes 0.1 to 3 kg/s of water,
  // but 0.002 to 0.06 kg/s of air.
  double FlowScale() const { return FMedium.IsGas ? 0.02 : 1; }

  // Returns the number of the new node. Heights differ only for liquids; with a gas everything
  // lies at 0, and no random number is used up for it. In sums of values like this one, those on
  // the right replace those on the left.
  int Node(int kind, const TPropertyValues& values = {}) {
    const TPropertyValues place{{fmElevationUnit, utMetre},
                                {fmElevation, FMedium.IsGas ? 0 : Between(0, 8)}};
    Nodes.push_back({kind, place + values});
    return int(Nodes.size()) - 1;
  }
  TPropertyValues Temperature() {
    return {{fmBoundaryTemperatureUnit, utCelsius},
            {fmBoundaryTemperature, Between(FMedium.Coldest, FMedium.Warmest)}};
  }
  int KnownPressure(double pressure) {
    return Node(301, Temperature() + FMedium.Values +
                         TPropertyValues{{fmBoundaryPressureUnit, utBarAbsolute},
                                         {fmBoundaryPressure, FMedium.PressureFactor * pressure}});
  }
  // The fluid is a parameter because what is injected differs from the medium of the network. The
  // temperature is drawn from the range of the medium all the same.
  int KnownFlow(const TPropertyValues& fluid, int direction, double flow) {
    return Node(302, Temperature() + fluid +
                         TPropertyValues{{fmBoundaryFlowUnit, utKilogramPerSecond},
                                         {fmBoundaryFlow, flow},
                                         {fmBoundaryFlowDirection, direction}});
  }

  int Pipe(int from, int to, double length, double bore) {
    Pipes.push_back({from, to, length, bore});
    return int(Pipes.size()) - 1;
  }
  // Joins two nodes by a plain pipe or by two halves with an element between them, so that the
  // length stays as drawn. About 60 of 100 are plain, and without elements all are. The first pipe
  // it adds starts at from in both cases, which AnyEnd relies on.
  void Join(int from, int to) {
    const double length = Between(2, 100);
    const double bore = Between(50, 150);
    if (FElements == TElements::None || Chance(0.6)) {
      Pipe(from, to, length, bore);
      return;
    }
    const int element = FElements == TElements::Any       ? AnyElement()
                        : FElements == TElements::Relief  ? ReliefElement()
                        : FElements == TElements::Further ? FurtherElement()
                                                          : Element();
    // What changes the size of a pipe may also stand between equal ones.
    const bool isEven = FElements == TElements::Usual || Chance(0.3);
    // The half that leads to the element comes first, and the one that leaves it becomes its exit.
    // ExitPipe is set for elements without a direction, too; Draw leaves it out for those.
    Pipe(from, element, length / 2, bore);
    Nodes[element].ExitPipe = Pipe(element, to, length / 2, isEven ? bore : Between(50, 150));
    // This kind has two outlets, and the second leads to a pressure of its own. KnownPressure can
    // move Nodes as it grows, but the right side of an assignment is evaluated first, so
    // Nodes[element] is looked up afterwards.
    if (Nodes[element].Kind == 615)
      Nodes[element].StraightPipe =
          Pipe(element, KnownPressure(Between(1, 3)), Between(2, 50), Between(50, 150));
  }

  int Element() {
    const TPropertyValues valve{{fmComponentDBName, "Butterfly Swing-Through 60° DN 80"}};
    // With a gas only 0 to 7 can come, which leaves out the pump of the last case.
    switch (Below(FMedium.IsGas ? 8 : 9)) {
      case 0:
        return Node(604, {{fmComponentDBName, "Gate Valve Full Bore (L/D)"}});
      case 1:
        return Node(801, {{fmComponentDBName, "Swing Check K = 2"}});
      case 2:
        return Node(901, {{fmEnteredKorKfValue, Between(0, 20)}});
      case 3:
        return Node(402, {{fmJunctionRD, 1.5}});
      case 4:
        return Node(1001, {{fmOrificeSize, Between(25, 45)}, {fmOrificeSizeUnit, utMillimetre}});
      case 5:
        return Node(707,
                    valve + TPropertyValues{{fmSelectionDesignFlow, FlowScale() * Between(0.5, 5)},
                                            {fmSelectionDesignFlowUnit, utKilogramPerSecond}});
      case 6:
        return Node(702, valve + TPropertyValues{{fmComponentDesignPressure, Between(2, 7)},
                                                 {fmComponentDesignPressureUnit, utBarAbsolute}});
      case 7:
        return Node(605, {{fmComponentDBName, "Globe Valve Full Bore (L/D)"}});
      default:
        return Node(501, {{fmComponentDBName, "End Suction 65-50-125 2900 rpm"}});
    }
  }

  // With all else that a new element of its kind has.
  int NewNode(int kind, const TPropertyValues& values = {}) {
    const int node = Node(kind, values);
    // The defaults go beneath what is there already, so the values given and the elevation from
    // Node remain.
    TakeDefaults(Nodes[node]);
    return node;
  }
  // MakeJunction uses this, too, after it has given a node another kind; the kind has to be set
  // before, since it decides which defaults are taken.
  static void TakeDefaults(TNode& node) {
    node.Values = GetDefaultElementValues(AppEnvironmentSet(), node.Kind) + node.Values;
  }
  int OneOf(std::initializer_list<int> choices) {
    return choices.begin()[Below(int(choices.size()))];
  }
  TPropertyValues Size(double leastMillimetres, double mostMillimetres) {
    return {{fmOrificeSize, Between(leastMillimetres, mostMillimetres)},
            {fmOrificeSizeUnit, utMillimetre}};
  }
  // For absolute pressures, which rise with those of the medium: 2 to 7 becomes 16 to 56 bar with
  // a factor of 8. Differences of pressure are written without the factor.
  TPropertyValues SetPressure(double least, double most) {
    return {{fmComponentDesignPressure, FMedium.PressureFactor * Between(least, most)},
            {fmComponentDesignPressureUnit, utBarAbsolute}};
  }
  // The element is to find its size from a design flow and pressure loss, where Size() gives it
  // one.
  TPropertyValues Sized() {
    return {{fmAutoSize, 1},
            {fmAutoSizeType, Below(2)},
            {fmSelectionDesignFlow, FlowScale() * Between(0.5, 5)},
            {fmSelectionDesignFlowUnit, utKilogramPerSecond},
            {fmSelectionDesignPressureLoss, Between(0.1, 1)},
            {fmSelectionDesignPressureLossUnit, utBar}};
  }
  TPropertyValues ConstantLoss() {
    return {{fmConstantHeadLoss, Between(0.02, 0.5)}, {fmConstantHeadLossUnit, utBar}};
  }
  // A flow and the pressure loss that goes with it, at a reference density of 8 for gases and 1000
  // for liquids.
  TPropertyValues MeasuredLoss() {
    return {{fmKvFlow, FlowScale() * Between(1, 5)},
            {fmKvFlowUnit, utKilogramPerSecond},
            {fmKvPressureLoss, Between(0.02, 0.5)},
            {fmKvPressureLossUnit, utBar},
            {fmKvRefDensity, FMedium.IsGas ? 8.0 : 1000.0}};
  }
  // The size is given by one of eight orifice letters, so automatic sizing is switched off. The
  // set pressure can lie below or above that of the network, so a valve may have to lift or not.
  TPropertyValues ReliefData() {
    return SetPressure(2, 8) + TPropertyValues{{fmAutoSize, 0},
                                               {fmReliefValveRole, Below(3)},
                                               {fmReliefValveOrificeLetter, Below(8)}};
  }

  // Each case is equally likely, and the default stands for the thirteenth. Cases that need a
  // fluid of one sort choose their kind by IsGas.
  int FurtherElement() {
    switch (Below(13)) {
      case 0:
        // Both sets of loss data are given, whichever of the three models is drawn.
        return NewNode(OneOf({1201, 1202}),
                       ConstantLoss() + MeasuredLoss() +
                           TPropertyValues{{fmHeatExchangerPressureLossModel, Below(3)},
                                           {fmExchangerFluidSide, Below(2)}});
      case 1:
        return NewNode(913, ConstantLoss());
      case 2:
        return NewNode(OneOf({1005, 1006}));
      case 3:
        return NewNode(OneOf({1002, 1003, 1004}), Size(20, 45));
      // These kinds appear in the case before as well, there with a given size and here with one
      // to be calculated.
      case 4:
        return NewNode(OneOf({1001, 1002, 1003, 1004}), Sized());
      case 5:
        return NewNode(1101, ReliefData());
      case 6: {
        // A difference and not a level, hence in bar instead of bar absolute and without the
        // pressure factor.
        const TPropertyValues difference{{fmComponentDesignPressure, Between(0.1, 1)},
                                         {fmComponentDesignPressureUnit, utBar}};
        return NewNode(704, difference + TPropertyValues{{fmAutoSize, Below(2)}});
      }
      case 7:
        return NewNode(OneOf({702, 703, 708}),
                       SetPressure(2, 7) + TPropertyValues{{fmAutoSize, Below(2)},
                                                           {fmControlMeasurementLocation, Below(2)},
                                                           {fmControlMeasurementType, Below(2)}});
      case 8:
        return NewNode(707, Sized());
      case 9:
        return NewNode(FMedium.IsGas ? 503 : 501, Sized());
      case 10:
        return NewNode(FMedium.IsGas ? OneOf({503, 505}) : 502);
      case 11:
        return NewNode(OneOf({802, 803, 804, 805}));
      default: {
        // From 902 to 912; 913 has a case of its own, and 901 is among the usual elements. Only
        // 903 needs the measured loss.
        const int kind = 902 + Below(11);
        return NewNode(kind, kind == 903 ? MeasuredLoss() : TPropertyValues{});
      }
    }
  }

  // Relief devices, and machines against which they may have to lift.
  int ReliefElement() {
    // Half are relief valves and a quarter machines. The remaining quarter is drawn from the
    // further elements, where a relief valve can come up again.
    switch (Below(4)) {
      case 0:
      case 1:
        return NewNode(1101, ReliefData());
      case 2:
        return NewNode(FMedium.IsGas ? OneOf({503, 505}) : OneOf({501, 502}));
      default:
        return FurtherElement();
    }
  }

  int FurtherEnd() {
    // With relief valves the end is always the last case, a relief valve that discharges through a
    // pipe.
    switch (FElements == TElements::Relief ? 4 : Below(5)) {
      case 0:
        return NewNode(304);
      case 1:
        return NewNode(305);
      case 2:
        return NewNode(306, {{fmEnteredKorKfValue, Between(1, 1000)}});
      case 3:
        return NewNode(303, Temperature() + FMedium.Values +
                                TPropertyValues{{fmBoundaryPressureUnit, utBarAbsolute},
                                                {fmBoundaryPressure,
                                                 FMedium.PressureFactor * Between(1.5, 8)}});
      default: {
        // The caller joins the inlet to what is returned. The device is kept as a number because
        // NewNode for its outlet can move Nodes.
        const int device = NewNode(1101, ReliefData());
        Pipe(device, NewNode(304), Between(1, 10), Between(80, 200));
        return device;
      }
    }
  }

  // --- The rest of the palette: pots, vessels, ducts, heat, and what is switched off

  // With its choices and numbers at random.
  int VariedNode(int kind) {
    // Starts from the defaults and changes only what is an input: choices from a list, and numbers
    // that have a unit. Other inputs keep their defaults.
    const TRVEnvironmentDataSet& set = AppEnvironmentSet();
    TPropertyValues values = GetDefaultElementValues(set, kind);
    for (const auto row : set.RowsOfKind(kind)) {
      const TPropertyDefinition input = set.Definition(row);
      if (!input.IsInput()) continue;
      if (input.EditorType == etPickList) {
        // Lists differ in length, so a choice from 0 to 5 counts only if the list has a label for
        // it. Otherwise the default stays.
        const int choice = Below(6);
        if (!GetElementPickListLabel(input.PickListId, choice).isEmpty())
          values = values + TPropertyValues{{input.PropertyId, choice}};
      } else if (input.DataType == dtFloat && input.UnitPropertyId >= 0) {
        // Half to one and a half times the default, which keeps it in a plausible range. A default
        // of 0 stays 0.
        const double number = input.PropertyValue.toDouble() * Between(0.5, 1.5);
        values = values + TPropertyValues{{input.PropertyId, number}};
      }
    }
    const int node = Node(kind);
    // Later values win: heat, status and opening replace the defaults, and the elevation from Node
    // comes last so that a default cannot replace it. The status is 1 in nine of ten cases,
    // otherwise 0 or 2.
    Nodes[node].Values = values + Heat() +
                         TPropertyValues{{fmStatus, Chance(0.9) ? 1 : 2 * Below(2)},
                                         {fmManualValveOpening, Between(10, 100)}} +
                         Nodes[node].Values;
    // It shares its column with other things of other elements.
    if (ElementGroup(kind) != egValves)
      Nodes[node].Values.removeIf(
          [](const auto& value) { return value.first == fmManualValveOpening; });
    return node;
  }
  // Model 0 comes in 70 of 100 cases, otherwise 1 or 2. The numbers for the models are given
  // whichever is drawn. Elements and pipes both use this.
  TPropertyValues Heat() {
    return {{fmHeatLossModel, Chance(0.7) ? 0 : 1 + Below(2)},
            {fmHeatDirection, OneOf({1, -1})},
            {fmTemperatureChange, Between(0, 5)},
            {fmTemperatureChangeUnit, utCelsius},
            {fmHeatTransferred, FlowScale() * Between(0, 2e4)},
            {fmHeatTransferredUnit, utWatt}};
  }

  // Of 100 elements about 20 are usual ones, 16 come from kinds 601 to 614 (a fifth of the other
  // 80), and 64 from the list, which is made only once.
  int AnyElement() {
    if (Chance(0.2)) return Element();
    if (Chance(0.2)) return VariedNode(601 + Below(14));
    static const std::vector<int> kinds = KindsInLine();
    return VariedNode(kinds[Below(int(kinds.size()))]);
  }
  // All that stands in a line, but for what is drawn above. A new kind comes by itself, and with it
  // each seed draws another network: those that are kept for what they once showed lose it then,
  // and finned tubes can come, too.
  static std::vector<int> KindsInLine() {
    std::vector<int> kinds;
    std::ranges::copy_if(ElementKinds(), std::back_inserter(kinds), [](int kind) {
      // Leaves out what is no node and kinds that have flags set; the groups below narrow down the
      // rest. By default a kind has to need exactly two pipes, as Join gives it one on each side.
      if (!IsNodeKind(kind) || ElementKind(kind).Flags) return false;
      switch (ElementGroup(kind)) {
        case egBoundaries:
        case egBoosters:
        case egControllers:
        case egCheckValves:
        case egReliefDevices:
          return false;
        case egValves:
          return kind == ekThreeWayValve || kind == ekFireHydrant;
        case egUserDefined:
          return kind == ekUserDefined;  // the others are controllers
        default:
          return ElementKind(kind).Pipes.Needed == 2 && kind != ekFinnedTubeExchanger;
      }
    });
    return kinds;
  }

  // Half of these are a single boundary, the others a pot with two outlets to different pressures.
  // The inlet of the pot is the pipe by which the constructor joins it to the network.
  int AnyEnd() {
    const int end = KnownPressure(Between(1, 6));
    if (Chance(0.5)) {
      // Only the kind changes; pressure, temperature and fluid stay as KnownPressure has set them.
      Nodes[end].Kind = 303;
      return end;
    }
    const int pot = Node(1206);
    const auto addOutlet = [&](int to) {
      // Read before Join, which may add two or more pipes. If there are 10 pipes so far, number 10
      // is the one that leaves the pot, even if an element follows and 11 leads on from there.
      const int first = int(Pipes.size());
      Join(pot, to);
      return first;
    };
    // Here, too, the right side comes first, so the pot is looked up after Join has added to
    // Nodes.
    Nodes[pot].StraightPipe = addOutlet(end);
    Nodes[pot].ExitPipe = addOutlet(KnownPressure(Between(1, 4)));
    return pot;
  }

  // A duct or an annulus, too.
  TPropertyValues AnyPipe(double bore) {
    // The dimensions of each geometry are given whichever is drawn, in proportion to the bore. At
    // 100 mm an annulus is 20 to 70 mm inside and 100 mm outside, so the inner diameter stays the
    // smaller one.
    return Heat() + TPropertyValues{{fmStatus, Chance(0.97) ? 1 : 0},
                                    {fmPipeGeometry, Chance(0.7) ? 0 : 1 + Below(2)},
                                    {fmPipeRectangularWidth, bore * Between(0.5, 2)},
                                    {fmPipeRectangularHeight, bore * Between(0.5, 2)},
                                    {fmPipeRectangularUnit, utMillimetre},
                                    {fmPipeAnnulusID, bore * Between(0.2, 0.7)},
                                    {fmPipeAnnulusOD, bore},
                                    {fmPipeAnnulusUnit, utMillimetre}};
  }

  // Turns a plain node into a junction if three or four pipes meet there. With fewer or more it
  // stays as it is.
  void MakeJunction(int node) {
    std::vector<int> pipes;
    for (size_t i = 0; i < Pipes.size(); ++i)
      if (Pipes[i].From == node || Pipes[i].To == node) pipes.push_back(int(i));
    if (pipes.size() < 3 || pipes.size() > 4) return;
    Nodes[node].Kind = pipes.size() == 4 ? 408 : OneOf({405, 407});
    TakeDefaults(Nodes[node]);
    // One of the pipes that meet here, at random, so it need not be one into which the flow really
    // leaves.
    Nodes[node].ExitPipe = pipes[Below(int(pipes.size()))];
  }

  std::mt19937 FRandom;
  const TMedium& FMedium;
  TElements FElements;
};

// A draft as a calculated document, drawn in an order of its own. The solver does not mind that, so
// with RIVULET_SHAKE=1 the lengths differ by up to a millionth, too, and the elements are taken in
// another order: that shows what a result owes to it.
class TDrawn {
 public:
  // Besides it, others may stand on the flowsheet that are joined to nothing of it.
  TDrawn(const TDraft& draft, unsigned order, std::span<const TDraft> strangers = {})
      : FDraft(draft) {
    // The draft itself comes first and its ids are kept. Those of the strangers are dropped, so
    // Flows, Results, Node and Pipe speak only of the draft, while Messages covers the whole
    // document.
    Draw(draft, order, FNodes, FPipes);
    for (const TDraft& stranger : strangers) {
      std::vector<int> nodes, pipes;
      Draw(stranger, order, nodes, pipes);
    }
    // Has to be set before the calculation that follows.
    FDocument.CalculationSettings().DoAtmosphericPressureAdjustment = draft.IsAirWeighed;
    FResult = FDocument.Calculate();
  }

  int Result() const { return FResult; }
  // Nothing was calculated, since something is wrong with the drawing itself.
  bool IsRefused() const {
    return FResult < 0 || FResult == crCannotPrepare || FResult == crMissingEquipment;
  }
  std::string Messages() {
    QStringList texts;
    for (const TMessageItem& message : FDocument.Messages().Items())
      texts += MessageCaption(message);
    return texts.join("; ").toStdString();
  }
  // The results stay those of the last calculation until CalculateAgain is called.
  void Shut(size_t pipe) { Pipe(pipe).SetInteger(fmStatus, 0); }
  void CalculateAgain() { FResult = FDocument.Calculate(); }
  TDocument& Document() { return FDocument; }
  // Whether solids have blocked a pipe, or may block a level one. Of two ways in a ring either may
  // be the one that they do.
  bool IsBlocked() {
    TNetwork& network = FDocument.Network();
    return std::ranges::any_of(FPipes, [&](int id) {
      const TElementRow pipe = network.Row(id);
      const auto elevation = [&](int end) {
        return network.Row(pipe.Integer(end)).Float(fmElevation);
      };
      // The warning alone is not enough: it counts in a level pipe, whose ends differ by less than
      // 0.1 in height, or in one where the flow only creeps. The list is split so that whole
      // numbers are compared, since 12 would also be found within 112.
      const bool isLevel = std::abs(elevation(fmPipeNode1) - elevation(fmPipeNode2)) < 0.1;
      return (isLevel || pipe.Float(fmVelocity) < CreepVelocity) &&
             pipe.Text(fmComponentWarnings)
                 .split(';')
                 .contains(QString::number(swSaltationOrBlockage));
    });
  }
  // In the order of the draft's pipes, so two drawings of one draft can be compared place by
  // place. The sign comes from the node where the flow leaves: if that is To, it is positive, even
  // if the pipe was drawn the other way round.
  std::vector<double> Flows() {
    std::vector<double> flows;
    for (size_t i = 0; i < FPipes.size(); ++i) {
      const TElementRow pipe = FDocument.Network().Row(FPipes[i]);
      const bool isForwards =
          pipe.Integer(fmCalculatedExitNodeNumber) == FNodes[FDraft.Pipes[i].To];
      flows.push_back((isForwards ? 1 : -1) * pipe.Float(fmInternalFlow));
    }
    return flows;
  }

  // Of every node and pipe, to the last digit.
  std::vector<double> Results() {
    // Nodes first, then pipes, each in the order of the draft and with six numbers: 10 nodes and
    // 12 pipes give 132.
    std::vector<double> results;
    for (const std::vector<int>& ids : {FNodes, FPipes})
      for (const int id : ids)
        for (const int property : {fmInternalFlow, fmStagnationPressure, fmOutStagnationPressure,
                                   fmTemperature, fmOutTemperature, fmCalculatedOutDensity})
          results.push_back(FDocument.Network().Row(id).Float(property));
    return results;
  }

  TElementRow Node(size_t number) { return FDocument.Network().Row(FNodes[number]); }
  TElementRow Pipe(size_t number) { return FDocument.Network().Row(FPipes[number]); }

 private:
  static std::set<QString> MixedFluids(const TDraft& draft) {
    std::set<QString> fluids;
    for (const TDraft::TNode& node : draft.Nodes)
      for (const auto& [property, value] : node.Values) {
        if (property != fmFluidMixtureFractions) continue;
        const QStringList parts = value.toString().split(u';');  // names and shares in turn
        // "toluene;0.7;n-hexane;0.3;" splits into five parts, the last one empty. The loop takes
        // parts 0 and 2 and stops at 4, which has no share after it. The set keeps a name once if
        // several nodes have it.
        for (qsizetype i = 0; i + 1 < parts.size(); i += 2) fluids.insert(parts[i]);
      }
    return fluids;
  }

  // Nodes come first since a pipe needs their ids, and outlets last since they need the ids of
  // pipes. The same order gives the same drawing of a draft.
  void Draw(const TDraft& draft, unsigned order, std::vector<int>& nodes, std::vector<int>& pipes) {
    TNetwork& network = FDocument.Network();
    std::mt19937 random(order);
    const auto shuffled = [&](size_t count) {
      std::vector<int> numbers(count);
      std::iota(numbers.begin(), numbers.end(), 0);
      std::ranges::shuffle(numbers, random);
      return numbers;
    };
    // Filled by draft number, not in the order of drawing, so nodes[i] belongs to draft.Nodes[i]
    // however they were shuffled. The place depends on the number alone, ten to a row: node 23
    // lies at 400, 300.
    nodes.resize(draft.Nodes.size());
    for (const int i : shuffled(nodes.size()))
      nodes[i] = network.AddNode(100 * (i % 10 + 1), 100 * (i / 10 + 1), draft.Nodes[i].Kind,
                                 TPropertyValues{{fmStatus, 1}} + draft.Nodes[i].Values);
    // Nodes bring the parts of a mixture into the network.
    for (const QString& part : MixedFluids(draft))
      network.AddNode(50, 50, ekKnownFlow, {{fmStatus, 1}, {fmFluid, part}});
    // Its forms share their places, as in which unit a flow is.
    for (const int id : nodes)
      if (const TElementRow node = network.Row(id); node.Kind() == ekUserDefined)
        SetElementPropertyValue(network, id, fmUserDefinedEquation,
                                node.Integer(fmUserDefinedEquation));
    // Without the variable this is 0, so each share is 0 and the lengths stay exact.
    const double shake = 1e-6 * qEnvironmentVariable("RIVULET_SHAKE").toDouble();
    std::uniform_real_distribution<double> share(0, shake);
    pipes.resize(draft.Pipes.size());
    for (const int i : shuffled(pipes.size())) {
      const TDraft::TPipe& pipe = draft.Pipes[i];
      // About half of the pipes are drawn from To to From. Flows undoes this by comparing node
      // ids.
      const bool isTurned = random() % 2 == 0;
      pipes[i] = network.AddPipe(nodes[isTurned ? pipe.To : pipe.From],
                                 nodes[isTurned ? pipe.From : pipe.To], 201,
                                 TPropertyValues{{fmStatus, 1},
                                                 {fmPipeGeometry, 0},
                                                 {fmPipeDiameterUnit, utMillimetre},
                                                 {fmPipeDiameter, pipe.Bore},
                                                 {fmPipeLengthUnit, utMetre},
                                                 {fmPipeLength, pipe.Length},
                                                 {fmPipeRoughnessUnit, utMillimetre},
                                                 {fmPipeRoughness, 0.05}} +
                                     pipe.Values);
      // Done after the pipe is added, so that it also applies to a length from the pipe's own
      // values. The factor is never below 1.
      const TElementRow row = network.Row(pipes[i]);
      row.SetFloat(fmPipeLength, row.Float(fmPipeLength) * (1 + share(random)));
    }
    for (size_t i = 0; i < nodes.size(); ++i)
      if (draft.Nodes[i].StraightPipe >= 0)
        network.Row(nodes[i]).SetInteger(fmCrossStraightPipeExitNumber,
                                         pipes[draft.Nodes[i].StraightPipe]);
    // Join and MakeJunction note an exit without asking whether the kind has one, so that is
    // checked here. The draft's pipe number is translated into the id in the network.
    for (size_t i = 0; i < nodes.size(); ++i)
      if (draft.Nodes[i].ExitPipe >= 0 && HasExitPipe(draft.Nodes[i].Kind))
        network.Row(nodes[i]).SetInteger(fmDirectionalExitPipeNumber,
                                         pipes[draft.Nodes[i].ExitPipe]);
  }

  // Not a copy: Flows still reads it after the constructor, so the draft has to outlive this
  // object. The strangers are needed only while drawing.
  const TDraft& FDraft;
  TDocument FDocument;
  std::vector<int> FNodes, FPipes;  // ids
  int FResult = 0;
};

// Of the largest flow.
inline double LargestDifference(const std::vector<double>& a, const std::vector<double>& b) {
  // The floor also keeps the division from being by 0 when nothing flows. Flows of 2 and -1
  // against 2.02 and -1 give 0.02 / 2 = 0.01. The scale comes from a alone, and b must have at
  // least as many flows.
  double largest = 1e-4, difference = 0;  // kg/s; less is rounding
  for (size_t i = 0; i < a.size(); ++i) {
    largest = std::max(largest, std::abs(a[i]));
    difference = std::max(difference, std::abs(a[i] - b[i]));
  }
  return difference / largest;
}

inline const std::vector<TMedium>& Media() {
  static const TPropertyValues water{{fmFluid, "water"}};
  // Made once and kept until the program ends, so references to its media stay valid. Steam
  // differs from water only by its temperatures and by counting as a gas, which changes flows,
  // heights and the choice of machines.
  static const std::vector<TMedium> media = {
      {"water", water},
      {"cold and warm water", water, 5, 85},
      {"air", {{fmFluid, "air"}}, 20, 20, true},
      {"natural gas", {{fmFluid, "methane"}}, 20, 20, true},
      {"steam", water, 180, 250, true},
      {"wet steam", water + TPropertyValues{{fmFluidType, 9}, {fmTwoPhaseFlowInputQuality, 0.9}},
       20, 20, true},
      {"pulp", water + TPropertyValues{{fmFluidType, 14}, {fmPPSolidPercent, 3.0}}},
      {"slurry", water + TPropertyValues{{fmFluidType, 4},
                                         {fmNNSolid, "sand"},
                                         {fmNNSolidPercent, 15.0},
                                         {fmNNSizeD50, 0.2},
                                         {fmNNSizeD85, 0.4},
                                         {fmNNSizeUnit, utMillimetre}}},
      {"water with air", water, 20, 20, false, "air"},
      {"oil", {{fmFluid, "lubricating oil ISO VG 46"}}, 20, 60},
      {"sludge", {{fmFluid, "sewage sludge 4 wt%"}}},
  };
  return media;
}

// They boil on their way, or arrive boiling.
inline const std::vector<TMedium>& BoilingMedia() {
  // Carbon dioxide names its members because it sets the last one and leaves those before it at
  // their defaults. Its pressures are eight times those of the others.
  static const std::vector<TMedium> media = {
      {"hot water", {{fmFluid, "water"}}, 110, 160},
      {"ammonia", {{fmFluid, "ammonia"}}, -20, 10},
      {"propane", {{fmFluid, "propane"}}, -30, 10},
      {"R134a", {{fmFluid, "R134a"}}, -15, 20},
      {.Name = "carbon dioxide",
       .Values = {{fmFluid, "carbon dioxide"}},
       .Coldest = -20,
       .Warmest = 20,
       .PressureFactor = 8},
      {"solvents",
       {{fmFluid, "solvents"},
        {fmFluidMixtureType, 1},
        {fmFluidMixtureFractions, "toluene;0.7;n-hexane;0.3;"}},
       80,
       130},
  };
  return media;
}

// A new vector with each call, so it has to be held as long as a draft refers to one of its media.
inline std::vector<TMedium> AllMedia() {
  std::vector<TMedium> media = Media();
  media.insert(media.end(), BoilingMedia().begin(), BoilingMedia().end());
  return media;
}

// The name has to be one from Media(), as the result of the search is dereferenced unchecked; the
// boiling ones are not searched. The view makes it compare the text and not the pointers.
inline const TMedium& Medium(const char* name) {
  return *std::ranges::find(Media(), std::string_view(name), &TMedium::Name);
}

// Of the seeds that everybody tries, or those that are asked for.
inline std::pair<unsigned, unsigned> Seeds(unsigned first = 0, unsigned end = 20) {
  // "5-9" gives 5 and 9. With "7" only the first is read, and the end stays as the caller gave it.
  const QByteArray seeds = qgetenv("RIVULET_SEEDS");
  if (!seeds.isEmpty()) std::sscanf(seeds.constData(), "%u-%u", &first, &end);
  return {first, end};
}

inline bool IsAskedFor(const TMedium& medium) {
  // If the variable is unset, the medium's own name stands in for it, so each medium is asked for.
  // Otherwise only the one with exactly that name is.
  return qEnvironmentVariable("RIVULET_MEDIUM", medium.Name) == medium.Name;
}
