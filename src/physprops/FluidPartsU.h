// What the mixtures of the databases consist of. A component may be a mixture itself: its record
// holds no properties of its own, so its components count.
#pragma once

#include <QStringList>
#include <functional>
#include <memory>
#include <vector>

#include "foundation/JsonU.h"

class TRDBDatabase;

struct TFluidPart {
  QString Name;
  double Share = 0;  // by mass or mole, as the mixture has it
};
// As elements keep them: "name;share;…". Blanks belong to the names.
QString FluidPartsText(const std::vector<TFluidPart>& parts);
std::vector<TFluidPart> FluidPartsOfText(const QString& text);  // throws when a share is no number
QStringList FluidNamesOfText(const QString& text);              // whatever their shares are

// The record of a fluid; null when there is none.
using TFluidFinder = std::function<std::shared_ptr<const TJson>(const QString& name)>;
TFluidFinder FindFluidsIn(TRDBDatabase& database);

bool HasComponents(const TJson& record);

// The single fluids of a mixture; none for any other fluid. A mixture that leads back to itself is
// among its own parts.
std::vector<TFluidPart> FluidParts(const TJson& record, const TFluidFinder& find);
QStringList FluidComponents(const TJson& record, const TFluidFinder& find);
