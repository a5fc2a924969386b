// The fluid of a boundary matters only where it enters. So a plant has the same results whether its
// outlets are left as new elements have them or are told what comes to them, and how warm.
//
// RIVULET_SEEDS=0-3000 draws more of them than the tests do every day, of all classes, and lists
// those that differ; RIVULET_PLANT="gas main" those of one class; with RIVULET_SHRINK=1, too, what
// differs between both drawings stands beside each other.
#include <gtest/gtest.h>

#include <iostream>
#include <map>

#include "document/PipeLaws.h"
#include "document/TypicalPlants.h"

namespace {

enum class TJudgement {
  Same,
  Fed,  // by an end that was left alone: only who enters its fluid can tell what comes
  Result,
  Flow,
  Pressure,
  Temperature,
  CutOff,   // only what stands behind shut valves, where nothing was entered at all
  Law,      // the same, but against one of PipeLaws.h
  Unsolved  // neither has a solution
};
constexpr const char* JudgementText[] = {"same",     "fed by an outlet", "result",  "flow",
                                         "pressure", "temperature",      "cut off", "law",
                                         "unsolved"};

// A plant as it comes and with everything entered.
class TTwins {
 public:
  TTwins(const TPlant& plant, unsigned order)
      : FPlant(plant),
        FEverywhere(plant.EnteredEverywhere()),
        FAsItComes(plant, order),
        FEntered(FEverywhere, order) {
    FindWhatIsReached();
  }

  TJudgement Judge() {
    const bool isSolved = FEntered.Result() == crSolved;
    if (isSolved && IsFedByOutlet()) return TJudgement::Fed;
    if (FAsItComes.Result() != FEntered.Result()) return TJudgement::Result;
    if (!isSolved) return TJudgement::Unsolved;
    if (LargestDifference(FAsItComes.Flows(), FEntered.Flows()) > 1e-3) return TJudgement::Flow;
    if (Differ(true, HasOtherPressure)) return TJudgement::Pressure;
    if (Differ(true, HasOtherTemperature)) return TJudgement::Temperature;
    if (Differ(false, HasOtherPressure) || Differ(false, HasOtherTemperature))
      return TJudgement::CutOff;
    return BrokenLaw() ? TJudgement::Law : TJudgement::Same;
  }

  // Where they differ, first as it comes, and all where both are wrong.
  void Print() {
    std::printf("results %d and %d\n%s\n", FAsItComes.Result(), FEntered.Result(),
                FEntered.Result() == crSolved ? BrokenLaw().value_or("").c_str()
                                              : FEntered.Messages().c_str());
    const bool isAll = Judge() >= TJudgement::Law;
    const auto print = [&](const QString& name, const TElementRow& one, const TElementRow& other) {
      if (!isAll && !HasOtherPressure(one, other) && !HasOtherTemperature(one, other) &&
          !IsOther(one, other, fmInternalFlow, 1e-6, 1e-3))
        return;
      std::printf("%-30s", qPrintable(name));
      for (const TElementRow& row : {one, other})
        std::printf(" | %9.5g kg/s %8.6g %8.6g bar %6.1f C %7.4g kg/m3 %s",
                    row.Float(fmInternalFlow), row.Float(fmStagnationPressure) / 1e5,
                    row.Float(fmOutStagnationPressure) / 1e5, row.Float(fmTemperature),
                    row.Float(fmCalculatedDensity), qPrintable(row.Text(fmComponentWarnings)));
      std::printf("\n");
    };
    for (size_t i = 0; i < FPlant.Nodes.size(); ++i)
      print(
          QString::asprintf("node %zu, %d, %.1f m", i, FPlant.Nodes[i].Kind, FPlant.Height(int(i))),
          FAsItComes.Node(i), FEntered.Node(i));
    for (size_t i = 0; i < FPlant.Pipes.size(); ++i) {
      const TDraft::TPipe& pipe = FPlant.Pipes[i];
      print(QString::asprintf("pipe %d-%d, %.0f m of %.0f mm", pipe.From, pipe.To, pipe.Length,
                              pipe.Bore),
            FAsItComes.Pipe(i), FEntered.Pipe(i));
    }
  }

 private:
  std::optional<std::string> BrokenLaw() {
    return TPipeLaws(FPlant, FEntered, FIsReached).Broken();
  }
  static bool IsOther(const TElementRow& one, const TElementRow& other, int property,
                      double tolerance, double share) {
    const double a = one.Float(property), b = other.Float(property);
    return std::abs(a - b) > tolerance + share * std::abs(b);
  }
  static bool HasOtherPressure(const TElementRow& one, const TElementRow& other) {
    return IsOther(one, other, fmStagnationPressure, 2, 1e-4) ||
           IsOther(one, other, fmOutStagnationPressure, 2, 1e-4);
  }
  static bool HasOtherTemperature(const TElementRow& one, const TElementRow& other) {
    return IsOther(one, other, fmTemperature, 0.1, 0);
  }

  // From where a fluid was entered, along all that is open.
  void FindWhatIsReached() {
    const auto isOpen = [&](int node) { return FEntered.Node(node).Integer(fmStatus) != 0; };
    FIsReached.assign(FPlant.Nodes.size(), false);
    for (const int node : FPlant.Supplies()) FIsReached[node] = true;
    for (bool hasChanged = true; std::exchange(hasChanged, false);)
      for (const TDraft::TPipe& pipe : FPlant.Pipes)
        if (FIsReached[pipe.From] != FIsReached[pipe.To] && isOpen(pipe.From) && isOpen(pipe.To))
          FIsReached[pipe.From] = FIsReached[pipe.To] = hasChanged = true;
  }
  template <typename TIsOther>
  bool Differ(bool isReached, const TIsOther& isOther) {
    for (size_t i = 0; i < FPlant.Nodes.size(); ++i)
      if (FIsReached[i] == isReached && isOther(FAsItComes.Node(i), FEntered.Node(i))) return true;
    for (size_t i = 0; i < FPlant.Pipes.size(); ++i) {
      const TDraft::TPipe& pipe = FPlant.Pipes[i];
      if ((FIsReached[pipe.From] || FIsReached[pipe.To]) == isReached &&
          isOther(FAsItComes.Pipe(i), FEntered.Pipe(i)))
        return true;
    }
    return false;
  }

  bool IsFedByOutlet() {
    constexpr double rounding = 1e-6;  // kg/s
    const std::vector<double> flows = FEntered.Flows();
    const auto feeds = [&](int node) {
      for (size_t i = 0; i < flows.size(); ++i)
        if ((FPlant.Pipes[i].From == node && flows[i] > rounding) ||
            (FPlant.Pipes[i].To == node && flows[i] < -rounding))
          return true;
      return false;
    };
    return std::ranges::any_of(FPlant.Outlets(), feeds);
  }

  const TPlant& FPlant;
  const TDraft FEverywhere;
  TDrawn FAsItComes, FEntered;
  std::vector<char> FIsReached;  // by node
};

class TTypicalPlants : public ::testing::Test, protected TDocumentFixture {
 protected:
  static void Compare(const TPlantClass& plants, unsigned first, unsigned end) {
    std::map<TJudgement, std::vector<unsigned>> seeds;
    for (unsigned seed = first; seed < end; ++seed) {
      const TPlant plant = plants.Draw(seed);
      TTwins twins(plant, seed);
      seeds[twins.Judge()].push_back(seed);
      if (qEnvironmentVariableIsSet("RIVULET_SHRINK")) twins.Print();
    }
    const size_t right = seeds[TJudgement::Same].size() + seeds[TJudgement::Fed].size();
    std::cout << plants.Name << ": " << end - first - right << " of " << end - first << " differ\n";
    for (const auto& [judgement, list] : seeds) {
      if (judgement == TJudgement::Same || list.empty()) continue;
      std::cout << "  " << JudgementText[int(judgement)] << " (" << list.size() << "):";
      for (const unsigned seed : list) std::cout << ' ' << seed;
      std::cout << '\n';
    }
    EXPECT_EQ(right, end - first) << plants.Name;
  }
};

TEST_F(TTypicalPlants, HaveTheSameResultsWhenTheirOutletsAreLeftAlone) {
  const QString asked = qEnvironmentVariable("RIVULET_PLANT");
  const bool isEveryDay = asked.isEmpty() && !qEnvironmentVariableIsSet("RIVULET_SEEDS");
  const auto [first, end] = Seeds();
  for (const TPlantClass& plants : PlantClasses)
    if (isEveryDay ? plants.IsRight : asked.isEmpty() || asked == plants.Name)
      Compare(plants, first, end);
}

}  // namespace
