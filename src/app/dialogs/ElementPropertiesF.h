// "Element Properties": the inputs and results that an element shows beside itself.
#pragma once

#include <QString>
#include <optional>

class QWidget;

// The choice is a text such as "12,17;40", as elements store it. Nothing when cancelled.
std::optional<QString> ShowElementPropertiesForm(int kind, const QString& choice, QWidget* parent);
