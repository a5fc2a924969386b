// The units and unit groups that code names; UnitServerU.cpp has all of them. The numbers are
// stored in files and never change.
#pragma once

enum TUnitId : int {
  utSquareMetre = 1,
  utPascalSecond = 101,
  utWattPerSquareMetreCelsius = 301,
  utMetre = 401,
  utMillimetre = 402,
  utInch = 404,
  utKilogramPerSecond = 501,
  utKilogramPerHour = 503,
  utWatt = 551,
  utPascal = 601,  // of a difference
  utKelvin = 651,
  utCelsius = 652,
  utFahrenheit = 653,
  utRankine = 654,
  utWattPerMetreCelsius = 701,
  utBtuInchPerSquareFootHourFahrenheit = 702,
  utCubicMetrePerSecond = 851,
  utCubicMetrePerHour = 861,
  utMetrePerSecond = 901,
  utKilogramPerCubicMetre = 951,
  utMetrePerSecondSquared = 1101,
  utPascalAbsolute = 1151,
  utMetreFluidGauge = 1301,
  utMetreFluid = 1351,  // of a difference
  utPascalPerMetre = 1401,
  utFootFluidPerFoot = 1407,
  utMetreFluidPerMetre = 1408
};

enum TUnitGroupId : int {
  ugViscosityDynamic = 3,
  ugViscosityKinematic = 8,
  ugLength = 9,
  ugMassFlow = 11,
  ugPressureDrop = 13,
  ugTemperature = 14,
  ugVolumeFlow = 18,
  ugPressureAbsolute = 24,
  ugPressureGauge = 25,
  ugHeadAbsolute = 26,
  ugHeadGauge = 27,
  ugHeadDrop = 28,
  ugFlow = 29,
  ugViscosity = 30,
  ugPressure = 31,
  ugHead = 32,
  ugPressureHead = 33,
  ugPressureHeadDrop = 34,
  ugPressureGradient = 35
};
