// "Project Description": what a network file says about itself, with custom fields, notes and the
// protection by a password.
#pragma once

#include <optional>

#include "network/FilePropertiesU.h"

class QWidget;

// Nothing when cancelled or when nothing changed.
std::optional<TFileProperties> ShowProjectDescriptionForm(const QString& fileName,
                                                          const TFileProperties& properties,
                                                          QWidget* parent);
