// "User-Defined Fields": values of the user's own choosing. One page is for typing the values, the
// other for the definitions as text, one line a field.
#pragma once

#include <QString>
#include <optional>

class QWidget;

// The text that elements store as fmUserDefinedFields; nothing when cancelled.
std::optional<QString> ShowUserDefinedFieldsForm(const QString& fields, QWidget* parent);
