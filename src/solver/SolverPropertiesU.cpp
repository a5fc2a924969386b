#include "solver/SolverPropertiesU.h"

#include <QHash>
#include <cmath>

#include "losses/PipeMathU.h"
#include "solver/PassageResultsU.h"
#include "solver/PhysicalPipeU.h"
#include "solver/SolverMixtureU.h"

namespace {

// An object with the nodes at which its fluid enters and leaves: itself for a node.
struct TSubject {
  const TSolverAbstractBase& Object;
  const TResistancePipe* Link = nullptr;
  const TPhysicalPipe* Pipe = nullptr;
  const TBaseNode* In = nullptr;
  const TBaseNode* Out = nullptr;

  explicit TSubject(const TSolverAbstractBase& object)
      : Object(object), Link(dynamic_cast<const TResistancePipe*>(&object)) {
    if (Link) {
      Pipe = Link->IsPhysicalPipe() ? static_cast<const TPhysicalPipe*>(Link) : nullptr;
      In = Link->FSupplyNode;
      Out = Link->FDemandNode;
    } else {
      In = Out = dynamic_cast<const TBaseNode*>(&object);
    }
  }
  const TFluidState& InState() const { return Object.Inlet(); }
  const TFluidState& OutState() const { return Object.Outlet(); }
  const TSolidState& Solid() const {
    static const TSolidState none;
    return In->FSolid ? *In->FSolid : none;
  }
  // Only pipes keep what the speed makes of a gas, so it is worked out as for the results.
  TPassageEnd InEnd() const {
    return EndOf(InState(), Link ? Link->InletDensity() : 0, Link ? Link->FCSA : 0);
  }
  TPassageEnd OutEnd() const {
    return EndOf(OutState(), Link ? Link->OutletDensity() : 0, Link ? Link->FOutCSA : 0);
  }
  double SonicVelocity(const TPassageEnd& end) const {
    const bool isGas = Link && In->FFluid && IsGasPhase(end.Fluid.PhaseState);
    return isGas ? Link->SonicVelocityOf(end) : end.Fluid.SonicVelocity;
  }
  double Enthalpy(int phase, double temperature, double pressure) const {
    return In->FFluid ? In->FFluid->PP().Enthalpy(phase, temperature, pressure).Value : 0;
  }
  double Enthalpy(int phase, const TFluidState& fluid) const {
    return Enthalpy(phase, fluid.Temperature, fluid.StagnationPressure);
  }
  double ExitEnthalpy() const {
    const TPassageEnd end = OutEnd();
    const auto of = [&](int phase) {
      return Enthalpy(phase, end.StaticTemperature(), end.StaticPressure());
    };
    const int phase = end.Fluid.PhaseState;
    if (IsTwoPhase(phase)) return std::lerp(of(psLiquid), of(psGas), end.Fluid.Quality);
    return of(IsGasPhase(phase) ? psGas : psLiquid);
  }
  // Split for the bore of a link.
  TFourComponents Components() const {
    const double density = In->FPhases.HeavyDensity;
    if (!In->FSolid || !(density > 0)) return {};
    constexpr double anyBore = 0.1;  // m
    return SplitSolids(In->FSolid->Particles, 15 * (Link ? Link->FDiameter : anyBore),
                       density / 1000);
  }
  double HalfSuspensionVelocity() const {
    const TPhasePair& phases = In->FPhases;
    if (!In->FSolid || !(phases.LightDensity > 0)) return 0;
    const double carrier = phases.LightDensity / 1000;
    return Link->Context().Options.Slurry.V50.value_or(
        ::HalfSuspensionVelocity(Solid().Particles.D50, phases.HeavyDensity / 1000 - carrier,
                                 phases.LightViscosity / (carrier * 0.001002)));
  }

 private:
  TPassageEnd EndOf(const TFluidState& fluid, double density, double area) const {
    TPassageEnd end{.Fluid = fluid, .StagnationPressure = fluid.StagnationPressure};
    end.Density = Link ? density : fluid.Density;
    if (!Link) return end;
    if (!Pipe && In->FFluid)
      if (const double moving = Link->InMotion(fluid, std::abs(Link->FMassFlow) / area).Density;
          moving > 0)
        end.Density = moving;
    end.Velocity = VelocityOf(Link->FMassFlow, area, end.Density);
    return end;
  }
};

using TGetter = QVariant (*)(const TSubject&);
using TGetters = QHash<QString, TGetter>;

#define RV_PROPERTY(name, value)                                                        \
  {                                                                                     \
    QStringLiteral(name).toLower(), [](const TSubject& s) -> QVariant { return value; } \
  }

const TGetters& CommonGetters() {
  static const TGetters getters = {
      RV_PROPERTY("AutoSize", s.Object.FAutoSize),
      RV_PROPERTY("AutoSizeType", s.Object.FAutoSizeType),
      RV_PROPERTY("DecomposedKind", int(s.Object.FDecomposedKind)),
      RV_PROPERTY("InternalNumber", s.Object.FInternalNumber),
      RV_PROPERTY("IsVirtual", s.Object.FVirtual),
      RV_PROPERTY("IsConverged", s.Object.FConverged),
      RV_PROPERTY("Kind", s.Object.FKind),
      RV_PROPERTY("MassFlow", s.Object.FMassFlow),
      RV_PROPERTY("OriginalKind", s.Object.FOriginalKind),
      RV_PROPERTY("OriginalNumber", s.Object.FOrigNumber),
      RV_PROPERTY("Id", s.Object.FOrigNumber),
      RV_PROPERTY("OriginalStatus", s.Object.FOrigStatus),
      RV_PROPERTY("Status", s.Object.FStatus),
      RV_PROPERTY("UserNumber", s.Object.FUserNumber),
      RV_PROPERTY("ElementId", s.Object.ElementId()),
      RV_PROPERTY("SubnetNumber", s.Object.FSubnetNumber),
      RV_PROPERTY("WarningList", s.Object.WarningText()),
      RV_PROPERTY("HeatLossModel", s.Object.FHeatLossModel),
      RV_PROPERTY("HeatDirection", s.Object.FHeatDirection),
      RV_PROPERTY("HeatTransferred", s.Object.FHeatTransferred),
      RV_PROPERTY("FixedHeatTransferred", s.Object.FFixedHeattransferred),
      RV_PROPERTY("TemperatureChange", s.Object.FTemperatureChange),
      RV_PROPERTY("InternalCriticalError", s.Object.FInternalCriticalErr),

      // Where the fluid enters
      RV_PROPERTY("FluidSpecificHeat", s.InState().SpecificHeat),
      RV_PROPERTY("FluidSpecificHeatRatio", s.In->FGas.SpecificHeatRatio),
      RV_PROPERTY("FluidMolecularWeight", s.In->FGas.MolecularWeight),
      RV_PROPERTY("GasCompressibility", s.In->FGas.Compressibility),
      RV_PROPERTY("JouleThomsonCoefficient", s.In->FState.JouleThomsonCoefficient),
      RV_PROPERTY("FluidDensity", s.InState().Density),
      RV_PROPERTY("StaticDensity", s.InEnd().Density),
      RV_PROPERTY("NTPFluidDensity", s.In->FGas.NTPDensity),
      RV_PROPERTY("STPFluidDensity", s.In->FGas.STPDensity),
      RV_PROPERTY("isNTPGasPhase", s.In->FGas.IsNTPGas),
      RV_PROPERTY("isSTPGasPhase", s.In->FGas.IsSTPGas),
      RV_PROPERTY("IsCondensing", s.InState().IsCondensing),
      RV_PROPERTY("Elevation", s.In->FElevation),
      RV_PROPERTY("ElevationPressure", s.In->ElevationPressure()),
      RV_PROPERTY("ElevationPressureDifference",
                  s.Link ? s.Link->ElevationPressureDifference() : 0.0),
      RV_PROPERTY("FluidEnthalpy", s.InState().Enthalpy),
      RV_PROPERTY("FluidPhaseState", s.InState().PhaseState),
      RV_PROPERTY("FluidQuality", s.InState().Quality),
      RV_PROPERTY("PiezometricPressure", s.InEnd().StaticPressure() + s.In->ElevationPressure()),
      RV_PROPERTY("StaticPressure", s.InEnd().StaticPressure()),
      RV_PROPERTY("StaticTemperature", s.InEnd().StaticTemperature()),
      RV_PROPERTY("StagnationPressure", s.InState().StagnationPressure),
      RV_PROPERTY("OldStagnationPressure", s.In->FOldStagnationPressure),
      RV_PROPERTY("Temperature", s.InState().Temperature),
      RV_PROPERTY("FluidThermalConductivity", s.InState().ThermalConductivity),
      RV_PROPERTY("TotalPressure", s.In->TotalPressure()),
      RV_PROPERTY("FluidVaporPressure", s.InState().VaporPressure),
      RV_PROPERTY("VelocityPressure", s.InEnd().VelocityPressure()),
      RV_PROPERTY("Velocity", s.Link ? s.InEnd().Velocity : 0),
      RV_PROPERTY("FluidViscosity", s.Link ? s.Link->InletViscosity() : s.InState().Viscosity),
      RV_PROPERTY("SonicVelocity", s.SonicVelocity(s.InEnd())),
      RV_PROPERTY("HeavyPhaseDensity", s.In->FPhases.HeavyDensity),
      RV_PROPERTY("LightPhaseDensity", s.In->FPhases.LightDensity),
      RV_PROPERTY("HeavyPhaseViscosity", s.In->FPhases.HeavyViscosity),
      RV_PROPERTY("LightPhaseViscosity", s.In->FPhases.LightViscosity),
      RV_PROPERTY("HeavyPhaseSpecificHeat", s.In->FPhases.HeavySpecificHeat),
      RV_PROPERTY("LightPhaseSpecificHeat", s.In->FPhases.LightSpecificHeat),
      RV_PROPERTY("HeavyPhaseMassFlow", s.In->FPhases.HeavyMassFlow),
      RV_PROPERTY("LightPhaseMassFlow", s.In->FPhases.LightMassFlow),
      RV_PROPERTY("TwoPhaseLiquidSurfaceTension", s.In->FPhases.SurfaceTension),
      RV_PROPERTY("TwoPhaseLiquidEnthalpy", s.Enthalpy(psLiquid, s.InState())),
      RV_PROPERTY("TwoPhaseVaporEnthalpy", s.Enthalpy(psGas, s.InState())),

      // Rheology and solids
      RV_PROPERTY("NNEquation", s.In->FRheology.Equation),
      RV_PROPERTY("NNExponent", s.In->FRheology.Exponent),
      RV_PROPERTY("NNYieldStress", s.In->FRheology.YieldStress),
      RV_PROPERTY("NNViscosityCoefficient", s.In->FRheology.ViscosityCoefficient),
      RV_PROPERTY("SolidName", s.Solid().Name),
      RV_PROPERTY("SolidDefinedBy", int(s.Solid().DefinedBy)),
      RV_PROPERTY("SlurryFlowBasis", s.Solid().FlowBasis),
      RV_PROPERTY("SolidFraction", s.Solid().Fraction),
      RV_PROPERTY("SolidCw", s.In->SolidCw()),
      RV_PROPERTY("SolidCv", s.In->SolidCv()),
      RV_PROPERTY("SolidUseSizeDistribution", s.Solid().Particles.UseSizeDistribution),
      RV_PROPERTY("SolidShapeFactor", s.Solid().Particles.ShapeFactor),
      RV_PROPERTY("SolidSlidingCoeffient", s.Solid().Particles.SlidingCoefficient),
      RV_PROPERTY("SolidBedVoidage", s.Solid().Particles.BedVoidage),
      RV_PROPERTY("SolidD50", s.Solid().Particles.D50),
      RV_PROPERTY("SolidD80", s.Components().D80 / 1000),
      RV_PROPERTY("SolidD85", s.Solid().Particles.D85),
      RV_PROPERTY("SolidD100", s.Components().D100 / 1000),
      RV_PROPERTY("SolidD50CC", s.Components().CoarseD50 / 1000),
      RV_PROPERTY("SolidDp", s.Components().Dp / 1000),
      RV_PROPERTY("SolidDh", s.Components().Dh / 1000),
      RV_PROPERTY("SolidDs", s.Components().Ds / 1000),
      RV_PROPERTY("SolidI500", s.Components().FinerThan500Microns),
      RV_PROPERTY("LessThan75MicronsFraction", s.Components().FinerThan75Microns),
      RV_PROPERTY("CarrierFluidFraction", s.Components().Fractions.CarrierFluid),
      RV_PROPERTY("PseudoHomegeneousFraction", s.Components().Fractions.PseudoHomogeneous),
      RV_PROPERTY("HeterogeneousFraction", s.Components().Fractions.Heterogeneous),
      RV_PROPERTY("StratifiedFraction", s.Components().Fractions.Stratified),
      RV_PROPERTY("SolidM20SizePercent", s.Solid().Particles.Sieves.M20),
      RV_PROPERTY("SolidM35SizePercent", s.Solid().Particles.Sieves.M35),
      RV_PROPERTY("SolidM60SizePercent", s.Solid().Particles.Sieves.M60),
      RV_PROPERTY("SolidM100SizePercent", s.Solid().Particles.Sieves.M100),
      RV_PROPERTY("SolidM200SizePercent", s.Solid().Particles.Sieves.M200),
      RV_PROPERTY("SolidM325SizePercent", s.Solid().Particles.Sieves.M325),
      RV_PROPERTY("SolidM625SizePercent", s.Solid().Particles.Sieves.M625),

      // Where it leaves
      RV_PROPERTY("OutFluidSpecificHeat", s.OutState().SpecificHeat),
      RV_PROPERTY("OutFluidSpecificHeatRatio", s.Out->FGas.SpecificHeatRatio),
      RV_PROPERTY("OutFluidDensity", s.OutState().Density),
      RV_PROPERTY("OutStaticDensity", s.OutEnd().Density),
      RV_PROPERTY("NTPOutFluidDensity", s.Out->FGas.NTPDensity),
      RV_PROPERTY("STPOutFluidDensity", s.Out->FGas.STPDensity),
      RV_PROPERTY("isNTPOutGasPhase", s.Out->FGas.IsNTPGas),
      RV_PROPERTY("isSTPOutGasPhase", s.Out->FGas.IsSTPGas),
      RV_PROPERTY("OutIsCondensing", s.Out->FState.IsCondensing),
      RV_PROPERTY("OutElevation", s.Out->FElevation),
      RV_PROPERTY("OutElevationPressure", s.Out->ElevationPressure()),
      RV_PROPERTY("OutFluidEnthalpy", s.Out->FState.Enthalpy),
      RV_PROPERTY("OutFluidPhaseState", s.OutState().PhaseState),
      RV_PROPERTY("OutPiezometricPressure",
                  s.OutEnd().StaticPressure() + s.Out->ElevationPressure()),
      RV_PROPERTY("OutFluidQuality", s.OutState().Quality),
      RV_PROPERTY("OutStaticPressure", s.OutEnd().StaticPressure()),
      RV_PROPERTY("OutStagnationPressure", s.OutState().StagnationPressure),
      RV_PROPERTY("OutTemperature", s.OutState().Temperature),
      RV_PROPERTY("OutFluidThermalConductivity", s.Out->FState.ThermalConductivity),
      RV_PROPERTY("OutTotalPressure", s.OutState().StagnationPressure + s.Out->ElevationPressure()),
      RV_PROPERTY("OutFluidVaporPressure", s.Out->FState.VaporPressure),
      RV_PROPERTY("OutVelocityPressure", s.OutEnd().VelocityPressure()),
      RV_PROPERTY("OutVelocity", s.Link ? s.OutEnd().Velocity : 0),
      RV_PROPERTY("OutFluidViscosity", s.Link ? s.Link->OutletViscosity() : s.OutState().Viscosity),
      RV_PROPERTY("OutSonicVelocity", s.SonicVelocity(s.OutEnd())),
      RV_PROPERTY("OutHeavyPhaseDensity", s.Out->FPhases.HeavyDensity),
      RV_PROPERTY("OutLightPhaseDensity", s.Out->FPhases.LightDensity),
      RV_PROPERTY("OutHeavyPhaseViscosity", s.Out->FPhases.HeavyViscosity),
      RV_PROPERTY("OutLightPhaseViscosity", s.Out->FPhases.LightViscosity),
      RV_PROPERTY("OutHeavyPhaseSpecificHeat", s.Out->FPhases.HeavySpecificHeat),
      RV_PROPERTY("OutLightPhaseSpecificHeat", s.Out->FPhases.LightSpecificHeat),
      RV_PROPERTY("OutTwoPhaseLiquidSurfaceTension", s.Out->FPhases.SurfaceTension),
      RV_PROPERTY("OutTwoPhaseLiquidEnthalpy", s.Enthalpy(psLiquid, s.OutState())),
      RV_PROPERTY("OutTwoPhaseVaporEnthalpy", s.Enthalpy(psGas, s.OutState())),
  };
  return getters;
}

const TGetters& LinkGetters() {
  static const TGetters getters = {
      RV_PROPERTY("OldFlow", s.Link->FOldFlow),
      RV_PROPERTY("Diameter", s.Link->FDiameter),
      RV_PROPERTY("ReciprocalDhfDq", s.Link->FFlowPerLoss),
      RV_PROPERTY("OldReciprocalDhfDq", s.Link->FPrevFlowPerLoss),
      RV_PROPERTY("CrossSectionalArea", s.Link->FCSA),
      RV_PROPERTY("OutCrossSectionalArea", s.Link->FOutCSA),
      RV_PROPERTY("PressureLoss", s.Link->FPressureLoss),
      RV_PROPERTY("OldPressureLoss", s.Link->FOldPressureLoss),
      RV_PROPERTY("OldTemperature", s.Link->FOldTemperature),
      RV_PROPERTY("QwFlow", s.Link->FQwFlow),
      RV_PROPERTY("SonicFlow", s.Link->FSonicFlow),
      RV_PROPERTY("SonicPressureLoss", s.Link->FSonicPressureLoss),
      RV_PROPERTY("SonicArea", s.Link->FSonicArea),
      RV_PROPERTY("SonicState", int(s.Link->FSonicState)),
      RV_PROPERTY("ExitStaticPressure", s.Link->FExitStaticPressure),
      RV_PROPERTY("ExitStaticTemperature", s.Link->FExitStaticTemperature),
      RV_PROPERTY("ExitVelocity", s.Link->FExitVelocity),
      RV_PROPERTY("ExitVapourPressure", s.Link->FExitVapourPressure),
      RV_PROPERTY("ExitVelocityPressure", s.OutEnd().VelocityPressure()),
      RV_PROPERTY("ExitEnthalpy", s.ExitEnthalpy()),
      RV_PROPERTY("V50", s.HalfSuspensionVelocity()),
      RV_PROPERTY("ShearRate", s.Link->FNNShearRate),
      RV_PROPERTY("ApparentViscosity", s.Link->FNNApparentViscosity),
      RV_PROPERTY("SupplyNumber", s.In->FUserNumber),
      RV_PROPERTY("DemandNumber", s.Out->FUserNumber),
      RV_PROPERTY("HasSizeChange", s.Link->FHasSizeChange),
      RV_PROPERTY("SizeChangeExitDensity", s.Link->FSizeChangeExitDensity),
      RV_PROPERTY("DirectionChangeCount", s.Link->FSwapCount),
  };
  return getters;
}

const TGetters& PipeGetters() {
  static const TGetters getters = {
      RV_PROPERTY("Length", s.Pipe->FLength),
      RV_PROPERTY("OutsideDiameter", s.Pipe->FOutsideDiameter),
      RV_PROPERTY("HazanWilliamsCoefficient", s.Pipe->FHWCoeff),
      RV_PROPERTY("AbsoluteRoughness", s.Pipe->FAbsRoughness),
      RV_PROPERTY("FrictionFactor", s.Pipe->FFrictionFactor),
      RV_PROPERTY("ReynoldsNumber", s.Pipe->FReynoldsNo),
      RV_PROPERTY("FrictionLossEquation", s.Pipe->FFrictionLossEquation),
      RV_PROPERTY("Geometry", s.Pipe->FGeometry),
      RV_PROPERTY("RectangularWidth", s.Pipe->FRectangularWidth),
      RV_PROPERTY("RectangularHeight", s.Pipe->FRectangularHeight),
      RV_PROPERTY("PressureLossCorrelationName",
                  QString::fromUtf8(s.Pipe->FPressureLossCorrelationName)),
      RV_PROPERTY("PipeOrientation", int(s.Pipe->Orientation())),
      RV_PROPERTY("PipeTheta", s.Pipe->Theta()),
  };
  return getters;
}

#undef RV_PROPERTY

}  // namespace

QVariant GetSolverProperty(const TSolverAbstractBase& object, QStringView name) {
  const TSubject subject(object);
  if (!subject.In || !subject.Out) return {};
  const QString key = name.toString().toLower();
  TGetter getter = CommonGetters().value(key);
  if (!getter && subject.Link) getter = LinkGetters().value(key);
  if (!getter && subject.Pipe) getter = PipeGetters().value(key);
  return getter ? getter(subject) : object.GetProp(name);
}
