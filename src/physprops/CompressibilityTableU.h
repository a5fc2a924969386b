// The generalised compressibility tables of Lee and Kesler, for fluids whose density comes from an
// equation that gives no compressibility factor. The factor is for display only.
#pragma once

// The critical volume in cm³/mol, the other constants in K and Pa.
double GeneralisedCompressibilityFactor(double Vc, double Tc, double Pc, double PinPa, double TinC);
