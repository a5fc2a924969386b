// What the report contains, and its page.
#pragma once

#include <optional>

class QWidget;
class TRVPrintSettings;

enum class TPrintAction {
  None,
  Preview,
  Print,
  ExportToPdf,
  ExportToHtml,
  ExportToWord,
  ShowAsWorkbook
};

// What to do with the report at once; nothing when the user cancelled, and the settings are then as
// they were.
std::optional<TPrintAction> EditPrintContent(TRVPrintSettings& settings, QWidget* parent);
