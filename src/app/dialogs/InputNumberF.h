// Asks for a whole number.
#pragma once

#include <QString>
#include <optional>

class QWidget;

// Nothing when the user cancelled. Without a caption it is "Enter a Number".
std::optional<int> ShowInputNumberForm(int number, const QString& caption, QWidget* parent);
