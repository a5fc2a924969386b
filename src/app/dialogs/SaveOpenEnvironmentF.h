// The sets of property definitions in the user's preferences: one is chosen to be opened, or named
// to be saved.
#pragma once

#include <QString>
#include <optional>

class QWidget;

// The name of the set, without folder and extension. Sets can be deleted on the way.
std::optional<QString> ShowSaveOpenEnvironmentForm(bool open, const QString& name, QWidget* parent);
