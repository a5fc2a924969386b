// Networks of many kinds of elements and fluids, each drawn twice. In another order, and with its
// pipes the other way round, it is the same network and has the same results, which keep the laws
// of NetworkLaws.h.
//
// RIVULET_SEEDS=1000-9000 walks further than the tests do every day, with RIVULET_MEDIUM="wet
// steam" through that alone and with RIVULET_SIZE=10 through networks ten times as large. With
// RIVULET_SHRINK=1, too, each network that fails is printed as small as it still does.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "document/ElementTextsU.h"
#include "document/LargeNetworks.h"
#include "document/NetworkLaws.h"
#include "document/RandomNetworks.h"
#include "document/SmallestNetwork.h"

namespace {

class TRandomDocuments : public ::testing::Test, protected TDocumentFixture {
 protected:
  // Whether both drawings have the same results.
  static bool DrawTwice(const TDraft& draft, unsigned order) {
    TDrawn one(draft, order);
    TDrawn other(draft, order + 1);
    EXPECT_EQ(one.Result(), other.Result());
    EXPECT_NE(one.Result(), ceNotConverged);
    EXPECT_FALSE(one.IsRefused()) << one.Messages();
    if (one.Result() != other.Result() || one.Result() == ceNotConverged || one.IsRefused())
      return false;
    if (one.Result() != crSolved) return true;
    const std::optional<std::string> broken = TNetworkLaws(draft, one).Broken();
    EXPECT_FALSE(broken) << *broken;
    if (broken) return false;
    const double difference = LargestDifference(one.Flows(), other.Flows());
    const bool areAlike = difference < 1e-3 || one.IsBlocked() || other.IsBlocked();
    EXPECT_TRUE(areAlike) << difference;
    return areAlike;
  }

  static void DrawTwice(const TMedium& medium, TElements elements, unsigned first, unsigned end) {
    if (!IsAskedFor(medium)) return;
    for (unsigned seed = first; seed < end; ++seed) {
      SCOPED_TRACE(medium.Name + std::string(ElementsText[int(elements)]) + std::to_string(seed));
      const TRandomDraft draft(seed, medium, elements);
      if (!DrawTwice(draft, 2 * seed) && qEnvironmentVariableIsSet("RIVULET_SHRINK"))
        PrintSmallest(draft, 2 * seed);
    }
  }
};

TEST_F(TRandomDocuments, AreTheSameInWhateverOrderTheyAreDrawn) {
  const auto drawAgain = [&](const char* name, bool hasElements, unsigned seed) {
    DrawTwice(Medium(name), hasElements ? TElements::Usual : TElements::None, seed, seed + 1);
  };
  // An orifice that seems to choke for a flow which it passes easily.
  drawAgain("air", true, 50);
  drawAgain("steam", true, 2095);
  // Pipes that all but choke.
  drawAgain("air", true, 1942);
  drawAgain("natural gas", false, 1072);
  // A bend at the flow where one law for it ends and another begins.
  drawAgain("water", true, 2184);
  drawAgain("natural gas", false, 2417);
  for (const unsigned seed : {1072, 1428, 4835}) drawAgain("steam", false, seed);
  for (const unsigned seed : {907, 1411, 4785}) drawAgain("steam", true, seed);
  // A reducer that seemed to choke for a flow which its only user decides.
  drawAgain("natural gas", true, 12651);
  // A ring in which nothing but rounding flows, through a valve from behind.
  drawAgain("water with air", true, 40);
  // Air that reaches a user before the water does, and seems to choke there.
  for (const unsigned seed : {374, 385, 463, 550}) drawAgain("water with air", true, seed);
  // Pipes between water and water with air, which turned round until they were shut for good.
  for (const unsigned seed : {1130, 1709}) drawAgain("water with air", true, seed);
  // Water that rises from a tank to where air joins it.
  drawAgain("water with air", false, 633);
  // Check valves between columns of water with air that stand still.
  for (const unsigned seed : {712, 2856}) drawAgain("water with air", true, seed);
  // Air that may leave a ring either way, or fill one branch or another and stay there.
  for (const unsigned seed : {365, 796, 2156, 2428}) drawAgain("water with air", true, seed);
  // Air that comes round a ring and, in one of two branches an iteration late, shut a check valve.
  for (const unsigned seed : {1292, 1709}) drawAgain("water with air", true, seed);
  // A shut valve, through which rounding brought air.
  drawAgain("water with air", true, 2686);
  // Valves that went on opening and shutting each other until one was shut for good.
  for (const unsigned seed : {1097, 1487, 1747}) drawAgain("cold and warm water", true, seed);
  // A pump that sucks too hard, and a reducer that others hold up.
  for (const unsigned seed : {2339, 5290}) drawAgain("water", true, seed);
  // Rings of water with air, which the weight of their columns seemed to drive.
  for (const unsigned seed : {60941, 61133, 61668}) drawAgain("water with air", true, seed);
  // Users of water with air who ask for more than a vacuum would bring.
  drawAgain("water with air", false, 60976);
  // A ring in which a pump drives much more round than the air that joins it.
  drawAgain("water with air", true, 63228);
  // Pumps that get more air as soon as they lift less water.
  for (const unsigned seed : {60675, 60705, 61249}) drawAgain("water with air", true, seed);
  // Water of two temperatures that stands on both sides of a shut valve, or turns behind one.
  for (const unsigned seed : {4107, 8030}) drawAgain("cold and warm water", true, seed);
  // Users whom nobody feeds once the valve before them lets too little through.
  drawAgain("air", true, 60806);
  // A user who choked while his pipe was all but empty, and then took a hundred times his flow.
  drawAgain("wet steam", true, 155);
  // A reducer that stays shut before the air in its own water.
  drawAgain("water with air", true, 200291);
  // Two ways for a slurry, of which only one keeps moving.
  for (const unsigned seed : {2609, 9828}) drawAgain("slurry", false, seed);
  drawAgain("slurry", true, 1712);
  // Sludge at rest in a ring with a bend, which lost as much as it takes to move it.
  drawAgain("sludge", true, 810189);

  const auto [first, end] = Seeds();
  for (const TMedium& medium : Media())
    for (const TElements elements : {TElements::None, TElements::Usual})
      DrawTwice(medium, elements, first, end);
}

TEST_F(TRandomDocuments, DoSoWithFurtherElements) {
  const auto drawAgain = [](const char* name, unsigned seed) {
    DrawTwice(Medium(name), TElements::Further, seed, seed + 1);
  };
  // A bursting disk that only seemed to choke.
  drawAgain("air", 260);
  // A relief valve that ran backwards once another one had lifted, and two of which either might.
  drawAgain("air", 417);
  drawAgain("air", 511);
  // Users who asked for the same shut way, which was then opened twice: one got twice his flow.
  drawAgain("air", 710348);
  // A bursting disk through which a fan blew up the pressure.
  drawAgain("air", 710626);
  // One beside a pipe, with the same pressure on either side until another one lifts.
  drawAgain("air", 20699);
  // Users whose only way is through a relief device or between two of them, and one with equal
  // pressures on either side.
  drawAgain("air", 1083);
  drawAgain("air", 735);
  drawAgain("air", 20174);
  drawAgain("steam", 21784);
  // A compressor that works against a shut relief valve.
  drawAgain("air", 889);
  // Relief devices behind one that has lifted, and between a compressor and a higher pressure.
  drawAgain("air", 12700);
  drawAgain("air", 12474);
  for (const unsigned seed : {13213, 13820}) drawAgain("natural gas", seed);
  // Two relief valves in a line, between which no pressure is known.
  drawAgain("water", 909);
  drawAgain("air", 20535);
  // Pumps sized for flows that are not to be had.
  drawAgain("water", 606);
  drawAgain("water", 997);
  // Restrictions sized for flows that others decide, too.
  for (const unsigned seed : {605, 627}) drawAgain("water", seed);
  // Pumps that stopped each other in turn, or worked against a check valve.
  drawAgain("air", 251);
  drawAgain("water", 1090);
  // Restrictions sized for a flow before a relief device.
  drawAgain("air", 12480);
  for (const unsigned seed : {12480, 12959}) drawAgain("natural gas", seed);
  // The shell of an exchanger, in which fast gas seemed to gain pressure.
  drawAgain("air", 12199);
  // Displacement pumps whose flow goes back through a relief valve that would pass much more.
  for (const unsigned seed : {12063, 12381}) drawAgain("water", seed);
  // One that raises the pressure before a relief valve for its user.
  drawAgain("water", 22077);
  // Two relief valves in a line of water, which have to begin together.
  drawAgain("cold and warm water", 22133);
  // Tees that stand still until a relief valve lifts.
  for (const unsigned seed : {21280, 24177}) drawAgain("cold and warm water", seed);
  // Lines to shut relief valves, in which rounding carried warm and cold water to and fro.
  for (const unsigned seed : {31, 80, 371}) drawAgain("cold and warm water", seed);
  // Lifted relief valves through which a controller or another valve lets less than they could
  // pass.
  for (const unsigned seed : {12372, 12619, 12656}) drawAgain("steam", seed);
  // Restrictions that find no pressure to be sized for, which stood shut or open.
  for (const unsigned seed : {12147, 12689}) drawAgain("steam", seed);
  // Tees with a leg in which nothing flows: a check valve that stayed shut before a lower pressure,
  // and an exchanger that opened and shut by turns.
  drawAgain("cold and warm water", 20129);
  drawAgain("air", 22791);
  // One that opened again while nothing flowed in the whole tee.
  drawAgain("cold and warm water", 24629);
  // A step between pipes of nearly one size, which seemed to choke.
  drawAgain("air", 22879);

  // A nozzle sized for a flow behind an orifice that would choke without it.
  drawAgain("natural gas", 23248);
  // Restrictions sized for less than the users behind them take, beside an open end.
  drawAgain("steam", 22994);
  drawAgain("water", 22209);
  // A user behind a reducer, who had to wait until the others were at rest.
  drawAgain("air", 66310);
  // Compressors that stopped each other by turns, until none was left for their user.
  drawAgain("air", 64139);
  // Users who take more than the flow controllers before them let through.
  drawAgain("air", 68300);
  drawAgain("steam", 68274);
  // One such user behind a relief valve, which has to lift all the same.
  drawAgain("air", 81501);
  // A tee that drove a ring of pipes, since next to nothing flows in one of its legs.
  drawAgain("air", 71078);

  // A lifted relief valve that gained pressure from water which passed it the wrong way.
  drawAgain("cold and warm water", 65757);
  // Lines to shut relief valves that had not come to rest when one of them lifted.
  drawAgain("cold and warm water", 71199);
  drawAgain("water", 62598);
  // Displacement pumps that suck at a shut relief valve, or send too little against one to lift it.
  drawAgain("cold and warm water", 64749);
  drawAgain("cold and warm water", 34128);
  // A tee that gave up its losses before a way to it opened again.
  drawAgain("cold and warm water", 71065);
  // Pumps in a ring with a shut relief device, beside a vessel that takes what they send.
  drawAgain("water", 80647);
  drawAgain("air", 81226);
  // Users who were closed with their surroundings and forgot their flow until a valve lifted.
  drawAgain("natural gas", 100525);
  // A choked pipe that went on bringing steam to a node with a hundred times its pressure.
  drawAgain("steam", 65052);
  // Rings behind shut valves, in which warmth drove next to nothing past pipes at rest.
  for (const unsigned seed : {82216, 101442}) drawAgain("cold and warm water", seed);
  // A centrifuge between warm and cold water, which opens as long as it is warm before it.
  drawAgain("cold and warm water", 85578);
  // Set flows that took all pressure at first, and came back from there by a little in each step.
  drawAgain("cold and warm water", 60165);
  // A tee beside a restriction that is sized for a flow, whose last losses moved nothing any more.
  drawAgain("cold and warm water", 61952);
  // Fans behind a relief valve, which stood still until it had lifted and never began again.
  drawAgain("air", 142348);
  drawAgain("steam", 142690);
  // A tee that took other losses for the results than the flows had settled with.
  drawAgain("natural gas", 160087);
  // One that gained a little from steam of two temperatures.
  drawAgain("steam", 300088);
  // One whose leg loses so much with little flow that a sized restriction had to add pressure.
  drawAgain("natural gas", 160820);
  // A flow controller and a restriction sized for nearly the same flow, which let each other pass.
  drawAgain("air", 144772);
  drawAgain("steam", 302454);
  // A line that a pressure controller shuts, in which the rest of a flow went on until it opened.
  drawAgain("air", 318281);
  // A user behind a relief valve and a pipe of water with air in which nothing flowed before: it
  // seemed to let next to nothing through.
  drawAgain("water with air", 930216);
  // A pipe that all but chokes, whose pressure at the end jumped as soon as it did.
  drawAgain("wet steam", 930246);
  // Users behind a lifted relief valve, who together take more than it passes.
  drawAgain("wet steam", 146);
  // A pump that sucked water through a shut relief valve, since it sends it to a vessel.
  drawAgain("water", 860475);
  // Warm and cold oil, which changes its temperature with the flow that a pump makes up.
  drawAgain("oil", 58);
  // A valve that shut before a relief valve had lifted, and behind it had enough pressure to open.
  drawAgain("cold and warm water", 863482);
  // One before a tee, which draws more from its leg while that stands still.
  drawAgain("cold and warm water", 863025);

  const auto [first, end] = Seeds();
  for (const char* medium :
       {"water", "cold and warm water", "air", "natural gas", "steam", "oil", "sludge"})
    DrawTwice(Medium(medium), TElements::Further, first, end);
}

TEST_F(TRandomDocuments, AreRelievedOfTheSame) {
  // A device behind a shut valve and a fan, where nobody can tell a pressure that might lift it.
  DrawTwice(Medium("natural gas"), TElements::Relief, 830010, 830011);
  // A valve that seemed to pass less of water with air the more pressure it had.
  DrawTwice(Medium("water with air"), TElements::Relief, 820090, 820091);
  // Valves between two points of one network, whose higher pressure changes its side as others
  // lift.
  DrawTwice(Medium("air"), TElements::Relief, 32, 33);
  DrawTwice(Medium("water"), TElements::Relief, 123, 124);
  DrawTwice(Medium("cold and warm water"), TElements::Relief, 287, 288);
  // Fans sized for a flow that a shut valve keeps from them, or an open one passes only in part.
  DrawTwice(Medium("air"), TElements::Relief, 94, 95);
  DrawTwice(Medium("steam"), TElements::Relief, 1036, 1037);
  // A valve that shuts again as its line silts up ended the program.
  const TRandomDraft silted(9, Medium("slurry"), TElements::Relief);
  EXPECT_EQ(TDrawn(silted, 18).Result(), TDrawn(silted, 0).Result());
  // Another one that lifts while a pipe is closed on trial, which then carried half its flow twice.
  DrawTwice(Medium("slurry"), TElements::Relief, 1632, 1633);

  const auto [first, end] = Seeds(0, 20);
  for (const char* medium :
       {"water", "cold and warm water", "air", "natural gas", "steam", "oil", "sludge"})
    DrawTwice(Medium(medium), TElements::Relief, first, end);
}

TEST_F(TRandomDocuments, FindTheSameWithAnyElement) {
  const auto drawAgain = [](const char* name, unsigned seed) {
    DrawTwice(Medium(name), TElements::Any, seed, seed + 1);
  };
  // Warm water whose flows were set back, and with them the pressure that a pot had found since.
  for (const unsigned seed : {53, 69}) drawAgain("cold and warm water", seed);
  // Air that cannot leave a pot by its own outlet, nor come out of the water above some pressure.
  for (const unsigned seed : {140, 190}) drawAgain("water with air", seed);
  // One whose outlet has to pass a loss of a million bar.
  drawAgain("air", 700367);
  // Another one, to which nothing comes any more long before that.
  drawAgain("water with air", 218);
  // A line between two waters that turned for ever at the first pressure of a pot.
  drawAgain("water with air", 84);
  // A pot from which a user draws by its feed.
  drawAgain("air", 35);
  // One behind which all of the steam has to pass an orifice.
  drawAgain("steam", 235);
  // Gas behind a shut valve, which came to rest before a pot beside it did.
  drawAgain("natural gas", 301218);
  // Gas that stands still, and grew hotter without end.
  drawAgain("natural gas", 66);
  // A user who asks for twice as much gas as an orifice passes.
  drawAgain("air", 94);
  // A ring beside a pot, in which warmth drives nothing for long.
  drawAgain("water", 58);
  // A way whose heat drove any flow in it back.
  drawAgain("water", 139);
  // Pipes that opened again once a pot had stood aside, and went on in a part that was no more.
  drawAgain("slurry", 166);
  // A pot that went on delivering once its feed had been closed.
  drawAgain("slurry", 330);
  // Warm flows through a centrifuge, which got other tangents than its own flow was found with.
  drawAgain("water", 228);
  // An expansion bend that heats its water, so that it drives any flow back.
  drawAgain("water", 300005);
  // Rings that are cooled by more than their own warmth can bring there.
  for (const unsigned seed : {300012, 300181}) drawAgain("cold and warm water", seed);
  // A valve that is, in a line with next to no flow.
  drawAgain("water", 303569);
  // A branch that solids have all but blocked, between warm and cold slurry.
  drawAgain("slurry", 301792);
  // Heat in a branch that solids have all but blocked, which made steam of slurry and back.
  drawAgain("slurry", 0);
  // Heat and cold in a blocked ring, which drove each other to and fro.
  drawAgain("slurry", 66);
  // A user's loss that grows with the pressure, and became a gain below a vacuum.
  drawAgain("slurry", 29);
  // Some that nothing reaches at a pressure at which it could leave them, while other flows swing.
  for (const unsigned seed : {81, 201717, 202055, 252268}) drawAgain("water with air", seed);
  // A pump that got a little water with its air by turns.
  drawAgain("water with air", 201740);
  // A tee that gained what little air joins its water there.
  drawAgain("water with air", 201661);
  // A boiling line that heat shut for good.
  drawAgain("water with air", 200361);
  // Water with air that froze and thawed by turns, and air that lost more heat than it had.
  for (const unsigned seed : {202323, 210520}) drawAgain("water with air", seed);
  // Heated water whose flow went to and fro by a little.
  drawAgain("water with air", 201362);
  // A user who asks for more than a vacuum would bring.
  drawAgain("water with air", 201116);
  // A heated line at rest, which a gas regulator in it kept open.
  drawAgain("water with air", 220762);
  // Heat that boils what little flows past it, and drives it on until it boils no more.
  for (const unsigned seed : {211928, 220351}) drawAgain("water with air", seed);
  drawAgain("water", 228);
  // Water to which air came while it was asked how much of it boils.
  drawAgain("water with air", 232654);
  // A line for the liquid of a pot whose pressure took smaller and smaller steps.
  drawAgain("water with air", 400145);
  // Pots that feed each other.
  drawAgain("water with air", 220067);
  // Wet steam cooled by some degrees, which condensed and boiled again by turns.
  for (const unsigned seed : {2, 102}) drawAgain("wet steam", seed);
  // Pots that found no pressure, since their outlets ask for another one as soon as more comes.
  for (const unsigned seed : {400037, 400101, 400229, 400328, 400461}) drawAgain("wet steam", seed);
  // The same that arrived warmer and colder by turns than it boils there.
  drawAgain("wet steam", 401901);
  // One that took the sum of its outlets for settled while its vapour still changed.
  drawAgain("wet steam", 731154);
  // One that remembered the liquid of its first iterations when nothing but steam came any more.
  drawAgain("wet steam", 930004);
  // A tee that was off by just as much as it may be until its losses were calculated in the end.
  drawAgain("wet steam", 733841);
  // Its liquid, which seemed to gain too much from the steam that it joins in a tee.
  drawAgain("wet steam", 207);
  // Cold water from a pot, which an element behind its outlet took for boiling.
  drawAgain("water", 820181);
  // Oil in a branch whose cooling makes it too thick to be driven on.
  drawAgain("oil", 810050);

  const auto [first, end] = Seeds(7, 12);
  for (const TMedium& medium : Media()) DrawTwice(medium, TElements::Any, first, end);
}

TEST_F(TRandomDocuments, FindTheSameWhereTheyBoil) {
  const auto drawAgain = [](const char* name, TElements elements, unsigned seed) {
    const auto& media = BoilingMedia();
    DrawTwice(*std::ranges::find(media, std::string_view(name), &TMedium::Name), elements, seed,
              seed + 1);
  };
  // A liquid that boils only where it leaves its pipe, which weighed as much as its vapour by
  // turns.
  drawAgain("propane", TElements::Usual, 5042);
  // One at its boiling point, whose last digit told whether it chokes.
  drawAgain("ammonia", TElements::Usual, 5012);
  // Vapour that condenses in a cold liquid, which ran back to where it came from.
  drawAgain("R134a", TElements::None, 28);
  // A relief valve that lifts far above its set pressure for a small pump, and boils what it
  // passes.
  drawAgain("propane", TElements::Relief, 5050);
  // Users who take more through a relief valve or a reducer than gets past its seat as it boils.
  drawAgain("propane", TElements::Relief, 5035);
  drawAgain("propane", TElements::Relief, 5057);
  // A pump that works against a shut one. Its pressure may be any until that lifts, and was far
  // beyond all for which the fluid has properties.
  drawAgain("propane", TElements::Relief, 930008);
  // Gas that meets cold liquid: what they bring decides how much boils behind them, and that what
  // they bring.
  drawAgain("R134a", TElements::Usual, 840094);
  // A liquid that seemed to need more pressure behind it as soon as it boils where it leaves.
  drawAgain("ammonia", TElements::None, 910019);
  // One whose vapour all but chokes on its way.
  drawAgain("carbon dioxide", TElements::None, 910172);
  // One that choked by the formulas for two phases, and not by those for gas.
  drawAgain("carbon dioxide", TElements::None, 1019);
  // One that loses just a tenth of its pressure while it is cooled, which was followed in more
  // steps from there on.
  drawAgain("ammonia", TElements::Any, 910031);
  // A valve whose loss follows the pressure before it by more than the last digits tell.
  drawAgain("propane", TElements::Relief, 998042);
  // Dense liquids nearly as warm as where they meet.
  drawAgain("carbon dioxide", TElements::None, 910109);
  // A pipe beside a shut valve, which weighed as it had boiled there long before.
  drawAgain("propane", TElements::Usual, 999038);
  // A tee past a leg in which something else stands.
  drawAgain("R134a", TElements::Relief, 999059);
  // An exchanger that is run through against its direction, and drove the flow on.
  drawAgain("carbon dioxide", TElements::Any, 999088);
  // A mixture that boils above the pressure at which its parts would on their own.
  drawAgain("solvents", TElements::Further, 999037);
  // Vapour that falls to where it condenses, and weighed what that does by turns.
  drawAgain("R134a", TElements::Usual, 1000024);
  drawAgain("ammonia", TElements::None, 999002);

  const auto [first, end] = Seeds(9, 14);
  for (const TMedium& medium : BoilingMedia())
    for (const TElements elements :
         {TElements::None, TElements::Usual, TElements::Further, TElements::Any})
      DrawTwice(medium, elements, first, end);
}

// What was found before must not lead elsewhere, not even in the last digit.
TEST_F(TRandomDocuments, AreTheSameWhenTheyAreCalculatedAgain) {
  const auto calculateTwice = [](const TMedium& medium, unsigned seed) {
    const TRandomDraft draft(seed, medium, TElements::Any);
    TDrawn drawn(draft, seed);
    const int result = drawn.Result();
    const std::vector<double> flows = drawn.Flows();
    drawn.CalculateAgain();
    EXPECT_EQ(drawn.Result(), result) << medium.Name << ' ' << seed;
    EXPECT_EQ(drawn.Flows(), flows) << medium.Name << ' ' << seed;
  };
  // The flows of one differed by a third the second time, the other had another error.
  for (const unsigned seed : {35, 37}) calculateTwice(Medium("slurry"), seed);
  const auto [first, end] = Seeds(0, 5);
  for (const TMedium& medium : Media())
    for (unsigned seed = first; seed < end; ++seed) calculateTwice(medium, seed);
}

// From a vessel of warm hexane into a vacuum, where it boils.
void AddBoilingLine(TPlan& plan, int vessel) {
  const int valve = plan.Behind(vessel, ekGlobeValve, 50,
                                TPlan::Named("Generic Globe Valve - Miller Data") +
                                    TPropertyValues{{fmManualValveOpening, 20.0}},
                                5);
  plan.Leave(valve, plan.Pressure(0.2, 20), 5, 50);
}

// Lines that take long to settle, since something boils, lifts, traps, chokes or joins there.
std::vector<TDraft> Strangers() {
  TPlan boiling({{fmFluid, "n-hexane"}});
  AddBoilingLine(boiling, boiling.Pressure(1.1, 60));
  TPlan choking({{fmFluid, "air"}});
  choking.Pipe(choking.Pressure(12, 20), choking.Pressure(1.013, 20), 2, 25);
  return {boiling, choking, ReliefHeader(1, 2, 1), Steam(1, 2, true),
          Sprinklers(1, 3, false, true)};
}

TEST_F(TRandomDocuments, AreNotChangedByWhatIsNotJoinedToThem) {
  const auto expectNoChange = [](const TDraft& draft, unsigned order,
                                 const std::vector<TDraft>& strangers) {
    TDrawn alone(draft, order), among(draft, order, strangers);
    EXPECT_EQ(alone.Result(), among.Result());
    EXPECT_EQ(alone.Results(), among.Results());
  };
  const std::vector<TDraft> strangers = Strangers();
  for (size_t i = 0; i < strangers.size(); ++i) {
    SCOPED_TRACE(i);
    std::vector<TDraft> others = strangers;
    others.erase(others.begin() + i);
    expectNoChange(strangers[i], 1, others);
  }
  const auto [first, end] = Seeds(0, 5);
  for (const TMedium& medium : Media())
    for (unsigned seed = first; seed < end && IsAskedFor(medium); ++seed) {
      SCOPED_TRACE(medium.Name + std::string(" ") + std::to_string(seed));
      expectNoChange(TRandomDraft(seed, medium, TElements::Any), seed, strangers);
    }
}

// From the first vessel of a network into a lower pressure, through a relief valve.
TDraft WithFurtherLine(const TDraft& draft) {
  TDraft more = draft;
  const auto vessel = std::ranges::find(more.Nodes, ekKnownPressure, &TDraft::TNode::Kind);
  const int start = int(vessel - more.Nodes.begin());
  const int end = int(more.Nodes.size());
  TDraft::TNode lower = *vessel;
  double pressure = 0;
  for (const auto& [property, value] : vessel->Values)
    if (property == fmBoundaryPressure) pressure = value.toDouble();
  lower.Values = lower.Values + TPropertyValues{{fmBoundaryPressure, 0.8 * pressure}};
  more.Nodes.push_back(lower);
  more.Nodes.push_back({ekReliefValve, TPlan::Holds(0.9 * pressure) +
                                           TPlan::Named("Spring Loaded, gas and steam") +
                                           TPropertyValues{{fmReliefValveOrificeLetter, 4}}});
  more.Pipes.push_back({start, end + 1, 30, 60});
  more.Pipes.push_back({end + 1, end, 30, 60});
  return more;
}

TEST_F(TRandomDocuments, FlowAlikeWithAnotherLineAtTheirVessel) {
  const auto [first, end] = Seeds(0, 20);
  for (const char* medium : {"water", "air", "steam"})
    for (unsigned seed = first; seed < end; ++seed) {
      SCOPED_TRACE(medium + std::string(" ") + std::to_string(seed));
      const TRandomDraft draft(seed, Medium(medium), TElements::Relief);
      const TDraft more = WithFurtherLine(draft);
      TDrawn alone(draft, seed), joined(more, seed);
      EXPECT_EQ(alone.Result(), joined.Result());
      std::vector<double> flows = joined.Flows();
      flows.resize(draft.Pipes.size());
      if (alone.Result() == crSolved) {
        EXPECT_LT(LargestDifference(alone.Flows(), flows), 1e-3);
      }
    }
}

// Each time something lifts, the calculation begins anew, and so does the line that boils.
TEST_F(TRandomDocuments, BoilAsMuchWhenAReliefValveLiftsAtTheSameVessel) {
  const auto flowOf = [](bool hasReliefValve) {
    TPlan plan({{fmFluid, "n-hexane"}});
    const int vessel = plan.Pressure(1.1, 60);
    AddBoilingLine(plan, vessel);
    if (hasReliefValve) {
      const int device = plan.Behind(
          vessel, ekReliefValve, 80,
          TPlan::Holds(1.05) + TPlan::Named("Spring Loaded, gas and steam") +
              TPropertyValues{
                  {fmAutoSize, 0}, {fmReliefValveRole, 0}, {fmReliefValveOrificeLetter, 5}},
          1);
      plan.Leave(device, plan.Pressure(1.013, 20), 10, 150);
    }
    TDrawn drawn(plan, 1);
    EXPECT_EQ(drawn.Result(), crSolved);
    return drawn.Flows().front();
  };
  EXPECT_NEAR(flowOf(true), flowOf(false), 1e-3 * flowOf(false));
}

// Of an element in which nothing flows: all that it shows besides zeros, by property.
std::set<int> ShownAtRest(TElementReader& reader, const TElementRow& element) {
  std::set<int> shown;
  if (element.Float(fmInternalFlow) != 0) return shown;
  TRVResultRowList& rows = reader.Results(element.Id());
  for (int i = 0; i < rows.Count(); ++i) {
    const TRVResultRow& row = *rows.GetRow(i);
    const QString text = row.ValueAsStr();
    bool isNumber = false;
    const bool isZero = text.toDouble(&isNumber) == 0 && isNumber;
    if (row.Visible && !text.isEmpty() && !isZero) shown.insert(row.PropertyId);
  }
  return shown;
}

TEST_F(TRandomDocuments, ForgetWhatFlowedBeforeAPipeWasShut) {
  for (const char* name : {"air", "wet steam", "slurry"})
    for (unsigned seed = 0; seed < 10; ++seed) {
      const TRandomDraft draft(seed, Medium(name), TElements::Any);
      const size_t pipe = seed % draft.Pipes.size();
      TDraft shutDraft = draft;
      shutDraft.Pipes[pipe].Values = draft.Pipes[pipe].Values + TPropertyValues{{fmStatus, 0}};
      TDrawn shutLater(draft, seed);
      if (shutLater.Result() != crSolved) continue;
      shutLater.Shut(pipe);
      shutLater.CalculateAgain();
      TDrawn neverOpen(shutDraft, seed);
      ASSERT_EQ(shutLater.Result(), neverOpen.Result());
      TElementReader later(shutLater.Document()), never(neverOpen.Document());
      const auto compare = [&](const TElementRow& one, const TElementRow& other) {
        const std::set<int> shown = ShownAtRest(later, one);
        const std::set<int> expected = ShownAtRest(never, other);
        EXPECT_TRUE(std::ranges::includes(expected, shown))
            << name << ' ' << seed << ", kind " << one.Kind() << ": "
            << ::testing::PrintToString(shown) << " in place of "
            << ::testing::PrintToString(expected);
      };
      for (size_t i = 0; i < draft.Nodes.size(); ++i) compare(shutLater.Node(i), neverOpen.Node(i));
      for (size_t i = 0; i < draft.Pipes.size(); ++i) compare(shutLater.Pipe(i), neverOpen.Pipe(i));
    }
}

}  // namespace
