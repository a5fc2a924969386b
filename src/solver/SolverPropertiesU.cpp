/*
 * Finds a property of a solver object by its name. The object is wrapped in a TSubject, which
 * knows whether it is a node, a link or a pipe and can look at either end. Hash tables map names
 * in lower case to small functions that read or compute one value from that subject.
 * GetSolverProperty searches the tables for whole names first, then the one for the two ends, and
 * leaves what is still unknown to the object itself. LinkPropertyNames lists names from the same
 * tables.
 */
#include "solver/SolverPropertiesU.h"

#include <QHash>
#include <cmath>

#include "losses/PipeMathU.h"
#include "solver/BoundaryNodeU.h"
#include "solver/PassageResultsU.h"
#include "solver/PhysicalPipeU.h"
#include "solver/SolverMixtureU.h"

namespace {

// An object with the nodes at which its fluid enters and leaves, itself for a node, and the one of
// them that is asked for.
struct TSubject {
  const TSolverAbstractBase& Object;
  const TResistancePipe* Link = nullptr;
  const TPhysicalPipe* Pipe = nullptr;
  const TBaseNode* In = nullptr;
  const TBaseNode* Out = nullptr;
  bool IsOutlet = false;

  // The getters follow In and Out without a check, so a link needs both its nodes before it is
  // asked. Pipe stays null for a link that is no physical pipe, which keeps the pipe getters away
  // from it.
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
  // Works on a copy, so the caller's subject goes on looking at the inlet.
  TSubject AtOutlet() const {
    TSubject outlet = *this;
    outlet.IsOutlet = true;
    return outlet;
  }
  const TBaseNode& Node() const { return IsOutlet ? *Out : *In; }
  // What the object itself has at that end, where Node() gives the node there. At the outlet of a
  // link the two can differ, because the demand node mixes what several links bring.
  const TFluidState& State() const { return IsOutlet ? Object.Outlet() : Object.Inlet(); }
  // Taken from the inlet node even when the outlet is asked for. The empty one is static because a
  // reference to it is returned.
  const TSolidState& Solid() const {
    static const TSolidState none;
    return In->FSolid ? *In->FSolid : none;
  }
  // Only pipes keep what the speed makes of a gas, so it is worked out as for the results.
  int FlowBasis() const {
    const auto* boundary = dynamic_cast<const TBoundaryNode*>(In);
    return boundary ? boundary->FFlowBasis : 0;
  }
  // Gathers the conditions at one end. The density has to be final before the velocity is worked
  // out from it, and a node, having no bore, is given no velocity.
  TPassageEnd End() const {
    const TFluidState& fluid = State();
    TPassageEnd end{.Fluid = fluid,
                    .Mixture = In->FFluid,
                    .StagnationPressure = fluid.StagnationPressure,
                    .Density = fluid.Density,
                    .Viscosity = fluid.Viscosity};
    if (!Link) return end;
    const double area = IsOutlet ? Link->FOutCSA : Link->FCSA;
    end.Density = IsOutlet ? Link->OutletDensity() : Link->InletDensity();
    if (!IsOutlet) end.Viscosity = Link->InletViscosity();
    // InMotion() gets the mass flux without its direction: 2 kg/s through 0.01 m² are 200
    // kg/(m²·s). Its density counts only when positive; a physical pipe keeps the one from above.
    if (!Pipe && In->FFluid)
      if (const double moving = Link->InMotion(fluid, std::abs(Link->FMassFlow) / area).Density;
          moving > 0)
        end.Density = moving;
    end.Velocity = VelocityOf(Link->FMassFlow, area, end.Density);
    return end;
  }
  double SonicVelocity() const {
    // For a gas in a link it is worked out from the conditions at that end; everything else gets
    // the value kept in the state.
    const bool isGas = Link && In->FFluid && IsGasPhase(State().PhaseState);
    return isGas ? Link->SonicVelocityOf(End()) : State().SonicVelocity;
  }
  // The mixture is that of the inlet node for either end. Without a fluid the answer is 0.
  double Enthalpy(int phase, double temperature, double pressure) const {
    return In->FFluid ? In->FFluid->PP().Enthalpy(phase, temperature, pressure).Value : 0;
  }
  double Enthalpy(int phase) const {
    return Enthalpy(phase, State().Temperature, State().StagnationPressure);
  }
  // Looks at the outlet whichever end the subject stands for, and at static conditions, where
  // Enthalpy(phase) takes the stagnation pressure.
  double ExitEnthalpy() const {
    const TPassageEnd end = AtOutlet().End();
    const auto of = [&](int phase) {
      return Enthalpy(phase, end.StaticTemperature(), end.StaticPressure());
    };
    const int phase = end.Fluid.PhaseState;
    // The quality weighs vapour against liquid: with 400 for the liquid, 2700 for the vapour and a
    // quality of 0.25 the result is 400 + 0.25 * 2300 = 975. Below, whatever is not a gas counts
    // as liquid.
    if (IsTwoPhase(phase)) return std::lerp(of(psLiquid), of(psGas), end.Fluid.Quality);
    return of(IsGasPhase(phase) ? psGas : psLiquid);
  }
  // Split for the bore of a link.
  TFourComponents Components() const {
    const double density = In->FPhases.HeavyDensity;
    // Written as a negation so that a density that is not a number is refused as well as zero.
    if (!In->FSolid || !(density > 0)) return {};
    constexpr double anyBore = 0.1;  // m
    // A link with a bore of 0.2 m passes 15 * 0.2 = 3 and a node 15 * 0.1 = 1.5, so the same
    // solids may be split differently at a link and at its node.
    return SplitSolids(In->FSolid->Particles, 15 * (Link ? Link->FDiameter : anyBore),
                       density / 1000);
  }
  // For links only, as Link is used without a check; V50 therefore stands in the table of links.
  // Without solids or a light phase the answer is 0, even if the options hold a value.
  double HalfSuspensionVelocity() const {
    const TPhasePair& phases = In->FPhases;
    if (!In->FSolid || !(phases.LightDensity > 0)) return 0;
    const double carrier = phases.LightDensity / 1000;
    // A V50 from the options wins over the computed one. The leading :: is needed because this
    // member hides the free function of the same name. With 2650 for the heavy phase and 1000 for
    // the light one, the density argument is 2.65 - 1 = 1.65.
    return Link->Context().Options.Slurry.V50.value_or(
        ::HalfSuspensionVelocity(Solid().Particles.D50, phases.HeavyDensity / 1000 - carrier,
                                 phases.LightViscosity / (carrier * 0.001002)));
  }
};

// A failed lookup returns a default TGetter, so a null Get means that the table does not know the
// name. Name keeps the spelling that the key loses.
struct TGetter {
  QString Name;
  QVariant (*Get)(const TSubject&) = nullptr;
};
using TGetters = QHash<QString, TGetter>;  // by names in lower case

// The value is an expression that is evaluated anew at each request. The lambda captures nothing,
// as it must to become a plain function pointer, so the expression can use no local variable but
// s.
#define RV_PROPERTY(name, value)                                                \
  {                                                                             \
    QStringLiteral(name).toLower(), {                                           \
      QStringLiteral(name), [](const TSubject& s) -> QVariant { return value; } \
    }                                                                           \
  }

// Searched first, for nodes and links alike, so a name here hides the same one in a later table.
// Rheology and solids are those of the inlet node and have no form with "Out".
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
      RV_PROPERTY("ElevationPressureDifference",
                  s.Link ? s.Link->ElevationPressureDifference() : 0.0),

      // Rheology and solids
      RV_PROPERTY("NNEquation", s.In->FRheology.Equation),
      RV_PROPERTY("NNExponent", s.In->FRheology.Exponent),
      RV_PROPERTY("NNYieldStress", s.In->FRheology.YieldStress),
      RV_PROPERTY("NNViscosityCoefficient", s.In->FRheology.ViscosityCoefficient),
      RV_PROPERTY("SolidName", s.Solid().Name),
      RV_PROPERTY("SolidDefinedBy", int(s.Solid().DefinedBy)),
      RV_PROPERTY("SlurryFlowBasis", s.FlowBasis()),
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
  };
  return getters;
}

// Where the fluid enters; with "Out" in their names, where it leaves.
const TGetters& EndGetters() {
  // For a link, OutTemperature is its own, read through State(), but OutFluidEnthalpy is that of
  // the demand node, read through Node(). No name here may contain "out", because the lookup
  // strips it from the key and would miss the entry.
  static const TGetters getters = {
      RV_PROPERTY("FluidSpecificHeat", s.State().SpecificHeat),
      RV_PROPERTY("FluidSpecificHeatRatio", s.Node().FGas.SpecificHeatRatio),
      RV_PROPERTY("FluidMolecularWeight", s.Node().FGas.MolecularWeight),
      RV_PROPERTY("GasCompressibility", s.Node().FGas.Compressibility),
      RV_PROPERTY("JouleThomsonCoefficient", s.Node().FState.JouleThomsonCoefficient),
      RV_PROPERTY("FluidDensity", s.State().Density),
      RV_PROPERTY("StaticDensity", s.End().Density),
      RV_PROPERTY("NTPFluidDensity", s.Node().FGas.NTPDensity),
      RV_PROPERTY("STPFluidDensity", s.Node().FGas.STPDensity),
      RV_PROPERTY("isNTPGasPhase", s.Node().FGas.IsNTPGas),
      RV_PROPERTY("isSTPGasPhase", s.Node().FGas.IsSTPGas),
      RV_PROPERTY("IsCondensing", s.Node().FState.IsCondensing),
      RV_PROPERTY("Elevation", s.Node().FElevation),
      RV_PROPERTY("ElevationPressure", s.Node().ElevationPressure()),
      RV_PROPERTY("FluidEnthalpy", s.Node().FState.Enthalpy),
      RV_PROPERTY("FluidPhaseState", s.State().PhaseState),
      RV_PROPERTY("FluidQuality", s.State().Quality),
      RV_PROPERTY("PiezometricPressure", s.End().StaticPressure() + s.Node().ElevationPressure()),
      RV_PROPERTY("StaticPressure", s.End().StaticPressure()),
      RV_PROPERTY("StaticTemperature", s.End().StaticTemperature()),
      RV_PROPERTY("StagnationPressure", s.State().StagnationPressure),
      RV_PROPERTY("OldStagnationPressure", s.Node().FOldStagnationPressure),
      RV_PROPERTY("Temperature", s.State().Temperature),
      RV_PROPERTY("FluidThermalConductivity", s.Node().FState.ThermalConductivity),
      RV_PROPERTY("TotalPressure", s.State().StagnationPressure + s.Node().ElevationPressure()),
      RV_PROPERTY("FluidVaporPressure", s.Node().FState.VaporPressure),
      RV_PROPERTY("VelocityPressure", s.End().VelocityPressure()),
      RV_PROPERTY("Velocity", s.End().Velocity),
      RV_PROPERTY("FluidViscosity", s.End().Viscosity),
      RV_PROPERTY("SonicVelocity", s.SonicVelocity()),
      RV_PROPERTY("HeavyPhaseDensity", s.Node().FPhases.HeavyDensity),
      RV_PROPERTY("LightPhaseDensity", s.Node().FPhases.LightDensity),
      RV_PROPERTY("HeavyPhaseViscosity", s.Node().FPhases.HeavyViscosity),
      RV_PROPERTY("LightPhaseViscosity", s.Node().FPhases.LightViscosity),
      RV_PROPERTY("HeavyPhaseSpecificHeat", s.Node().FPhases.HeavySpecificHeat),
      RV_PROPERTY("LightPhaseSpecificHeat", s.Node().FPhases.LightSpecificHeat),
      RV_PROPERTY("HeavyPhaseMassFlow", s.Node().FPhases.HeavyMassFlow),
      RV_PROPERTY("LightPhaseMassFlow", s.Node().FPhases.LightMassFlow),
      RV_PROPERTY("TwoPhaseLiquidSurfaceTension", s.Node().FPhases.SurfaceTension),
      RV_PROPERTY("TwoPhaseLiquidEnthalpy", s.Enthalpy(psLiquid)),
      RV_PROPERTY("TwoPhaseVaporEnthalpy", s.Enthalpy(psGas)),
  };
  return getters;
}

const TGetters& LinkGetters() {
  // Searched only when Link is set. The subject still looks at the inlet, so entries that need the
  // other end call AtOutlet() themselves.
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
      RV_PROPERTY("SonicPressureLoss", s.Link->GetCriticalPressureDrop()),
      RV_PROPERTY("SonicArea", s.Link->FSonicArea),
      RV_PROPERTY("SonicState", int(s.Link->FSonicState)),
      RV_PROPERTY("ExitStaticPressure", s.Link->FExitStaticPressure),
      RV_PROPERTY("ExitStaticTemperature", s.AtOutlet().End().StaticTemperature()),
      RV_PROPERTY("ExitVelocity", s.AtOutlet().End().Velocity),
      RV_PROPERTY("ExitVapourPressure", s.Link->FOut.VaporPressure),
      RV_PROPERTY("ExitVelocityPressure", s.AtOutlet().End().VelocityPressure()),
      RV_PROPERTY("ExitEnthalpy", s.ExitEnthalpy()),
      RV_PROPERTY("V50", s.HalfSuspensionVelocity()),
      RV_PROPERTY("ShearRate", s.Link->FNNShearRate),
      RV_PROPERTY("ApparentViscosity",
                  s.Link->Inlet().PhaseState == psNonNewtonian ? s.Link->FOut.Viscosity : 0),
      RV_PROPERTY("SupplyNumber", s.In->FUserNumber),
      RV_PROPERTY("DemandNumber", s.Out->FUserNumber),
      RV_PROPERTY("HasSizeChange", s.Link->FCSA != s.Link->FOutCSA),
      RV_PROPERTY("SizeChangeExitDensity",
                  s.Link->FCSA != s.Link->FOutCSA ? s.Link->OutletDensity() : 0),
      RV_PROPERTY("DirectionChangeCount", s.Link->FSwapCount),
  };
  return getters;
}

const TGetters& PipeGetters() {
  // Searched only when Pipe is set. For a link that is no pipe, OutsideDiameter is cut to
  // "sidediameter", which no table has, and the request ends at GetProp().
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
  const QString key = name.toString().toLower();
  TGetter getter = CommonGetters().value(key);
  if (!getter.Get && subject.Link) getter = LinkGetters().value(key);
  if (!getter.Get && subject.Pipe) getter = PipeGetters().value(key);
  // Whole names have to be tried before "out" is cut away, or OutCrossSectionalArea and
  // OutsideDiameter would not be found.
  if (getter.Get) return getter.Get(subject);
  const QString out = QStringLiteral("out");
  // OutTemperature is looked up as "temperature" and then read at the outlet. Each "out" is
  // removed, wherever it stands in the name.
  getter = EndGetters().value(QString(key).remove(out));
  if (!getter.Get) return object.GetProp(name);
  return getter.Get(key.contains(out) ? subject.AtOutlet() : subject);
}

QStringList LinkPropertyNames() {
  QStringList names;
  // Names for pipes alone and those that only GetProp() knows are not listed. QHash keeps no
  // order, so the list has none to rely on.
  for (const TGetters* getters : {&CommonGetters(), &LinkGetters()})
    for (const TGetter& getter : *getters) names += getter.Name;
  // Each goes in twice, such as Velocity and OutVelocity, since the lookup accepts both.
  for (const TGetter& getter : EndGetters()) names += {getter.Name, "Out" + getter.Name};
  return names;
}
