// Single components and fluids as files for other users, in the form that the database editors
// import and export. The tables are those of the data server; the caller stores them.
#pragma once

#include <QString>
#include <optional>
#include <string>

#include "foundation/JsonU.h"

class TClientDataSet;

// Manufacturer, materials, applications and the components of mixtures are numbers in tables of the
// sender's data folder, where they mean something else than here.
void ForgetSendersNumbers(TJson& component);

// Adds the component of the file to the table of its group, under a new number and a name that is
// free. Returns the name; nothing, and nothing changed, when the file holds no component of the
// group or one that is there already and may not be added as a duplicate.
std::optional<QString> LoadComponentFromFile(TClientDataSet& table, int group, bool allowDuplicate,
                                             const QString& fileName);
// The current row. False when it could not be written.
bool SaveComponentToFile(const TClientDataSet& table, const QString& fileName);

// A fluid has a row in the first table, its chart settings in the second and its points in the
// third. With fluid id 0 it gets the next one.
struct TFluidTables {
  TClientDataSet& Data;
  TClientDataSet& Input;
  TClientDataSet& Points;
};
std::optional<QString> LoadFluidFromFile(const TFluidTables& tables, int fluidId,
                                         bool allowDuplicate, const QString& fileName);
bool SaveFluidToFile(const TFluidTables& tables, int fluidId, const QString& fileName);

// Where the points of a property stand within the fluid's object in such files.
std::string FluidPointsPath(int property);
