// Dialogs in which the user picks an entry of the databases: a fluid, a pipe size, a roughness and
// so on. They return its name, nothing when the dialog was cancelled; ElementSettersU.h writes it
// into elements, with all that it brings along.
//
// Each is made once for its owner and then kept, so that the second opening is quick and finds the
// filter as it was left. Rows are read anew when their table has changed.
#pragma once

#include <QString>
#include <optional>

#include "datastore/RDBTablesU.h"

class QWidget;

std::optional<QString> ShowSelectFluidForm(const QString& name, QWidget& owner);
std::optional<QString> ShowSelectPipeRoughnessForm(const QString& name, int pipeKind,
                                                   QWidget& owner);
std::optional<QString> ShowSelectPipeScalingForm(const QString& name, int pipeKind, QWidget& owner);
std::optional<QString> ShowSelectPipeInsulationForm(const QString& name, QWidget& owner);

struct TPipeSizeChoice {
  int NominalSize = 0;  // its number within the kind of pipe
  QString Size;         // "2 inch"
  QString Class;        // "Schedule 40"
};
// Letters that are typed look for a classification of the present size first, or for a size.
enum class TPipeSizeSearch { Size, Class };
std::optional<TPipeSizeChoice> ShowSetPipeDimensionForm(
    int pipeKind, const QString& size, const QString& className, QWidget& owner,
    TPipeSizeSearch search = TPipeSizeSearch::Size);

// Any table whose rows have names.
std::optional<QString> PickDatabaseItem(TRDBFileKind table, const QString& caption,
                                        const QString& name, QWidget& owner);
