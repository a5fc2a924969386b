// Goes on with a recent flowsheet, another one or a new one.
#pragma once

#include <QStringList>
#include <optional>

class QWidget;

struct TReopenChoice {
  QString FileName;  // "" for a new flowsheet
};

// Nothing when the user cancelled.
std::optional<TReopenChoice> ShowReopenFileForm(const QStringList& recentFiles, bool openExisting,
                                                QWidget* parent);
