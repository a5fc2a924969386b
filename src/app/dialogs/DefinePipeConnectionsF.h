// "Define Pipe Connections": at which height each pipe enters a vessel, and how its entrance is
// shaped.
#pragma once

#include <optional>

#include "datastore/EngineeringRecordsU.h"

class QWidget;
class TNetwork;

// Nothing when cancelled. TNetwork::UpdateAccumulatorPipeConnectionData takes the choice.
std::optional<TAccumulatorAttachedPipesArray> ShowDefinePipeConnectionsForm(TNetwork& network,
                                                                            int vessel,
                                                                            QWidget* parent);
