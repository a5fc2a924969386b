// The equations by which a fluid record gives its properties, one list for each of them. Records
// and files hold the numbers: never change one. "Estimated" needs no constants but those of the
// fluid itself. The laws of non-Newtonian liquids go on in the numbers of the liquid viscosity, see
// TRheologyLaw.
#pragma once

// In place of any equation: the fluid lacks the property.
constexpr int NoEquation = -1;

enum TVaporPressureEquation : int {
  vpLeeKesler = 0,  // estimated
  vpAntoine = 1,
  vpLogPolynomial = 2,
  vpWagner = 3,
  vpOfOnePoint = 4,  // ln P = A / T + B
  vpWater = 5,
  vpLikeWater = 8,  // of liquids whose vapour nobody knows
  vpPetroleum = 9   // estimated
};

enum TLiquidDensityEquation : int {
  ldRackettEstimated = 0,
  ldRackett = 1,
  ldRackettFromCritical = 2,  // estimated
  ldPolynomial = 3,           // over °C
  ldPengRobinson = 4,
  ldBwrs = 5,
  ldLeeKesler = 6,
  ldWater = 7,
  ldConstant = 10,
  ldPetroleum = 11  // from the density at 15.5 °C
};

enum TLiquidViscosityEquation : int {
  lvTwoConstants = 0,   // ln μ = A + B / T
  lvFourConstants = 1,  // ln μ = A + B / T + C·T + D·T²
  lvPrzezdziecki = 2,   // estimated
  lvPower = 3,          // A·T^B
  lvPolynomial = 4,     // ln μ = polynomial / T
  lvWater = 5,
  lvConstant = 8,
  lvFourConstants10 = 9,  // as with four constants, of the decimal logarithm
  lvMoharam = 14          // estimated, of petroleum
};

enum TLiquidHeatEquation : int {
  lhPolynomial = 0,  // per mole, over K
  lhBondi = 1,       // estimated
  lhLeeKesler = 2,
  lhPolynomialC = 3,  // over °C
  lhWater = 4,
  lhConstant = 7,
  lhPetroleum = 8  // estimated
};

enum TLiquidConductivityEquation : int {
  lcPolynomial = 0,  // over K
  lcLatini = 1,
  lcSatoRiedel = 2,   // estimated
  lcPolynomialC = 3,  // over °C
  lcWater = 4,
  lcConstant = 7,
  lcExponential = 8,  // log λ = A + B·(1 - T / C)^(2/7)
  lcPetroleum = 9     // estimated
};

enum TSurfaceTensionEquation : int {
  stEstimated = 0,
  stPower = 1,  // A·(1 - Tr)^B
  stConstant = 2,
  stPetroleum = 4  // estimated
};

enum TGasDensityEquation : int {
  gdPengRobinson = 0,
  gdLeeKesler = 1,
  gdBwrs = 2,
  gdSteam = 3,
  gdAir = 6,
  gdIdealGas = 7,
  gdConstant = 8,
  gdHydrogen = 9
};

enum TGasViscosityEquation : int {
  gvPolynomial = 0,   // over K
  gvLucas = 1,        // estimated
  gvChung = 2,        // estimated
  gvPolynomialC = 3,  // over °C
  gvSteam = 4,
  gvAir = 7,
  gvConstant = 8,
  gvPetroleum = 9,  // estimated
  // Of a non-Newtonian liquid, how its rheology was defined.
  gvRheologyGiven = 21,
  gvRheologyFitted = 22
};

enum TGasConductivityEquation : int {
  gcPolynomial = 0,   // over K
  gcChung = 1,        // estimated
  gcPolynomialC = 2,  // over °C
  gcSteam = 3,
  gcAir = 6,
  gcConstant = 7,
  gcPetroleum = 8  // estimated
};

enum TGasHeatEquation : int {
  ghIdealGas = 0,
  ghLeeKesler = 1,
  ghSteam = 2,
  ghAir = 5,
  ghConstant = 6,
  ghPetroleum = 7  // estimated
};

enum THeatOfVaporizationType : int {
  hvPitzer = 0,  // estimated
  hvMeasured = 1,
  hvRiedel = 2  // estimated
};
