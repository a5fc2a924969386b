// What the report contains, and its page.
#pragma once

#include <functional>
#include <optional>

#include "app/controls/OptionTableU.h"
#include "app/printing/PrintingU.h"

// What to do with the report at once; nothing when the user cancelled, and the settings are then as
// they were. `editColumns` lets the user choose the columns of its tables.
std::optional<TPrintAction> EditPrintContent(TRVPrintSettings& settings,
                                             const std::function<void(QWidget*)>& editColumns,
                                             QWidget* parent);

// Paper and margins alone. False when the user cancelled.
bool EditPage(TRVPrintSettings& settings, QWidget* parent);

// For other dialogs that print: paper and margins, and a button for each action.
TOptionGroup* AddPageOptions(TOptionTable<TRVPrintSettings>& options,
                             const TRVPrintSettings& settings);
void AddPrintActions(const std::function<void(const QString& caption, TPrintAction)>& add);
