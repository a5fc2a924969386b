// Whatever an unfinished iteration hands them, the routines that march or iterate must come to an
// end. Run with -timeout=1.
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>
#include <span>

#include "../../tests/losses/IdealGasFluid.h"
#include "losses/GasPipeLossU.h"
#include "losses/RestrictionSizingU.h"
#include "losses/SlurryLossU.h"
#include "losses/TwoPhaseLossU.h"

namespace {

// Zeros once the data have come to their end.
class TInputs {
 public:
  TInputs(const uint8_t* data, size_t size) : FData(data, size) {}

  int Choice(int last) { return Take<uint8_t>() % (last + 1); }
  bool Flag() { return Choice(1) == 1; }

  // Mostly near the usual value, at times anything
  double Near(double usual) {
    switch (Choice(15)) {
      case 0:
        return std::numeric_limits<double>::quiet_NaN();
      case 1:
        return 0;
      case 2:
        return -usual;
      case 3:
        return HUGE_VAL;
      case 4:
        return Take<double>();
      default:
        return usual * std::pow(1000, Take<int16_t>() / 32768.0);
    }
  }

 private:
  template <typename T>
  T Take() {
    T value{};
    const size_t size = std::min(sizeof value, FData.size());
    if (size > 0) std::memcpy(&value, FData.data(), size);
    FData = FData.subspan(size);
    return value;
  }

  std::span<const uint8_t> FData;
};

TPipeSurroundings Surroundings(TInputs& in) {
  TPipeSurroundings s;
  s.HeatLossModel = in.Choice(5);
  s.TemperatureChange = in.Near(10);
  s.FixedHeatTransferred = in.Near(1000);
  s.UseFixedCoefficient = in.Flag();
  s.OverallHeatTransferCoefficient = in.Near(10);
  s.InsideDiameter = in.Near(0.1);
  s.OutsideDiameter = in.Near(0.11);
  s.OutsideAreaPerLength = in.Near(0.3);
  s.AmbientTemperature = in.Near(20);
  s.Insulation.Thickness = in.Near(0.05);
  s.WindSpeed = in.Near(2);
  s.SurfaceEmissivity = in.Near(0.9);
  s.UseCombinedConvection = in.Flag();
  s.BuriedDepth = in.Near(1);
  s.Coating.Thickness = in.Near(0.01);
  return s;
}

void March(TInputs& in, const TPipeFluid& fluid) {
  const TPipeSurroundings around = Surroundings(in);
  TGasPipeInput gas;
  gas.MassFlow = in.Near(1);
  gas.Diameter = in.Near(0.1);
  gas.Area = in.Near(0.008);
  gas.Length = in.Near(100);
  gas.StagnationPressure = in.Near(500000);
  gas.Temperature = in.Near(100);
  gas.Density = in.Near(5);
  gas.Viscosity = in.Near(2e-5);
  gas.SpecificHeat = in.Near(1000);
  gas.ThermalConductivity = in.Near(0.03);
  gas.JouleThomsonCoefficient = in.Near(5e-6);
  gas.Surroundings = in.Flag() ? &around : nullptr;
  TPipeProfile profile;
  CalculateDuxburyGasPressureLoss(gas, fluid, &profile);
  CalculateGasPipeFlow(gas, fluid, in.Near(300000), in.Near(1));
}

void StepTwoPhase(TInputs& in, const TPipeFluid& fluid) {
  TTwoPhaseInput pipe;
  pipe.MassFlow = in.Near(1);
  pipe.Quality = in.Near(0.1);
  pipe.Fluid = {in.Near(950),  in.Near(2),    in.Near(0.0003), in.Near(1.5e-5),
                in.Near(4200), in.Near(2000), in.Near(0.06)};
  pipe.Diameter = in.Near(0.1);
  pipe.Area = in.Near(0.008);
  pipe.Length = in.Near(100);
  pipe.Theta = in.Near(30);
  pipe.ElevationChange = in.Near(10);
  pipe.Correlation = in.Choice(12);
  pipe.StagnationPressure = in.Near(300000);
  pipe.EndPressure = in.Near(300000);
  pipe.Temperature = in.Near(130);
  pipe.Density = in.Near(20);
  pipe.Heat = in.Near(1e5);
  pipe.PhaseState = in.Flag() ? 9 : 8;
  CalculateTwoPhasePressureLoss(pipe, fluid);
}

void LoseSlurry(TInputs& in) {
  TSlurrySettings settings;
  settings.Correlation = in.Choice(8);
  settings.VsmCorrelation = in.Choice(2);
  settings.TreatAsSpheres = in.Flag();
  settings.IncludeInclinedPipeCorrections = in.Flag();
  settings.VerticalPipeCorrelation = in.Choice(2);
  TSlurrySolid solid;
  solid.Density = in.Near(2650);
  solid.Cv = in.Near(0.15);
  solid.D50 = in.Near(0.0002);
  solid.D85 = in.Near(0.0004);
  solid.BedVoidage = in.Near(0.6);
  solid.UseSizeDistribution = in.Flag();
  solid.Sieves = {in.Near(1),  in.Near(13), in.Near(38), in.Near(64),
                  in.Near(85), in.Near(93), in.Near(98)};
  TSlurryInput pipe;
  pipe.MassFlow = in.Near(50);
  pipe.Velocity = in.Near(2);
  pipe.Density = in.Near(1250);
  pipe.Viscosity = in.Near(0.0015);
  pipe.CarrierDensity = in.Near(1000);
  pipe.CarrierViscosity = in.Near(0.001);
  pipe.Diameter = in.Near(0.2);
  pipe.Area = in.Near(0.03);
  pipe.Length = in.Near(100);
  pipe.Theta = in.Near(20);
  CalculateSlurryPressureLoss(pipe, solid, settings);
}

void ExchangeHeat(TInputs& in, const TPipeFluid& fluid) {
  const TPipeSurroundings around = Surroundings(in);
  THeatInput heat;
  heat.InletTemperature = in.Near(80);
  heat.MassFlow = in.Near(1);
  heat.Length = in.Near(100);
  heat.InletPressure = heat.OutletPressure = in.Near(200000);
  heat.Fluid = {in.Near(0.001), in.Near(4200), in.Near(0.6)};
  heat.Properties = in.Flag() ? &fluid : nullptr;
  CalculateAboveGroundPipeHeatTransfer(heat, around);
  CalculateBuriedPipeHeatTransfer(heat, around);
  heat.PhaseState = in.Flag() ? psGas : psTwoPhasePure;
  CalculateHeatThroughBoiling(heat, in.Near(0.5), fluid, around);
}

void Size(TInputs& in) {
  TRestrictionInput input;
  input.PhaseState = in.Flag() ? psLiquid : psGas;
  input.MassFlow = in.Near(5);
  input.Density = in.Near(100);
  input.Viscosity = in.Near(0.001);
  input.SpecificHeatRatio = in.Near(1.4);
  input.StaticPressure = input.StagnationPressure = in.Near(1e6);
  input.PressureDrop = in.Near(1e5);
  input.PipeDiameter = in.Near(0.1);
  SizeOrificeBore(input);
  SizeNozzleThroat(input, TNozzle::Isa1932);
  SizeVenturiThroat(input, {in.Near(21), in.Near(7), in.Near(0.03)});
  SizeThickOrificeBore(input, in.Near(0.01));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  TInputs in(data, size);
  const TIdealGasFluid fluid = in.Flag() ? Steam() : TIdealGasFluid();
  switch (in.Choice(4)) {
    case 0:
      March(in, fluid);
      break;
    case 1:
      StepTwoPhase(in, fluid);
      break;
    case 2:
      LoseSlurry(in);
      break;
    case 3:
      ExchangeHeat(in, fluid);
      break;
    default:
      Size(in);
  }
  return 0;
}
