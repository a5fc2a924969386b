// What solids in the pumped liquid leave of a centrifugal pump's head: the ratio of the head with
// them to that with clean water, from 0 to 1.
#pragma once

#include "foundation/PhysicalConstantsU.h"
#include "losses/ParticleSizeU.h"

struct TPumpedSolids {
  double Density = 0;           // kg/m³
  double Cv = 0;                // volume fraction
  double D50 = 0;               // m
  double ImpellerDiameter = 0;  // m
};

// King, 1986.
double KingHeadRatio(const TPumpedSolids& solids);
// Hydraulic Institute, standard 12.1-12.6.
double HydraulicInstituteHeadRatio(const TPumpedSolids& solids);
// ANSI/HI 12.1-12.6, 2021, for solids of one size; fines is the share of them below 75 µm.
double MonosizeHeadRatio(const TPumpedSolids& solids, double fines);

// The four-component model of Sellgren, Visintainer, Furlan and Matousek.
struct TPumpedComponents {
  TFourComponents Components;  // in the pipe at the pump's inlet
  double CarrierDensity = 0;
  double CarrierViscosity = 0;
  double ShapeFactor = 0;
  double SlidingCoefficient = 0;
  double OutletDiameter = 0;  // m
  double OutletVelocity = 0;
  bool TreatAsSpheres = true;
  double Gravity = StandardGravity;
};
double FourComponentHeadRatio(const TPumpedSolids& solids, const TPumpedComponents& in);
