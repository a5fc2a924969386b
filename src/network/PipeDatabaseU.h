// Pipe data taken from the component databases into a pipe of a network, and the thermal
// conductivities of its layers.
#pragma once

#include <functional>

#include "foundation/JsonU.h"
#include "network/ElementU.h"

class TDataServer;
struct TPipeProperties;

// Without the noise of the subtraction, which the input editor would show.
double PipeWallThickness(double insideDiameter, double outsideDiameter);
void SetPipeSize(const TElementRow& pipe, const TPipeProperties& size);
// By the kind, nominal size and class of the pipe. All three are false, and change nothing else,
// when the database has no such entry.
bool ApplyPipeDatabaseSize(const TElementRow& pipe, TDataServer& dataServer);
bool ApplyPipeDatabaseRoughness(const TElementRow& pipe, TDataServer& dataServer);
bool ApplyPipeDatabaseScaling(const TElementRow& pipe, TDataServer& dataServer);
// Of these what the pipe is to have from the database.
void ApplyPipeDatabase(const TElementRow& pipe, TDataServer& dataServer);

// Writes the shape of a pipe, or whether the database gives its size, roughness or scaling. While
// it does, the pipe keeps the values of its own, and has them again afterwards. False when the
// database has no such entry.
bool ChoosePipeData(const TElementRow& pipe, int property, int choice, TDataServer& dataServer);
// Before values of the database are written into a pipe that may have its own. `choice` is the
// property that chooses between them.
void KeepOwnPipeData(const TElementRow& pipe, int choice);

// In W/m °C at a temperature in °C, of the pipe material or insulation that an item of its table
// describes; without an item that of steel or of an average insulation.
// The item is read once, and need not stay: a calculation asks many thousand times for each pipe.
std::function<double(double)> PipeWallConductivity(const TJson* material);
std::function<double(double)> InsulationConductivity(const TJson* insulation);
// The table of insulations begins with the pipe materials.
bool IsPipeMaterial(const TJson& insulation);
