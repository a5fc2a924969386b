// "Set Component": the user picks a model of a pump, valve or other component from the databases,
// in a tree by manufacturer, material, application or kind.
#pragma once

#include <QString>
#include <optional>

#include "network/ElementU.h"

class QWidget;

// The name of the component; nothing when cancelled. SetElementComponentByName writes it into
// elements. When no component has the present name none is chosen, so that Return picks nothing
// by chance. For a pump that was calculated it says what that has to do.
std::optional<QString> ShowSetComponentForm(int elementKind, const QString& name, QWidget* parent,
                                            const TElementRow& element = {});
