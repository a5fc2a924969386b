// Choosing what stands on the bars, and in which order.
#pragma once

#include <optional>
#include <vector>

#include "app/shell/MenusU.h"

class QWidget;
class TCommands;

// Nothing when the user cancelled.
std::optional<std::vector<TCommandGroup>> CustomizeBars(const TCommands& commands,
                                                        const std::vector<TCommandGroup>& bars,
                                                        QWidget* parent);
