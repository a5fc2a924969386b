// The state of a solver object by name, as the scripts of user-defined elements read it:
// "MassFlow", "FluidDensity", "OutTemperature" and the like.
#pragma once

#include <QStringList>
#include <QVariant>

class TSolverAbstractBase;

// Names in any case; null when the object has no such property.
QVariant GetSolverProperty(const TSolverAbstractBase& object, QStringView name);
// Those that every link has.
QStringList LinkPropertyNames();
