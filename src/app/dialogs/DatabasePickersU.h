// Dialogs in which the user picks an entry of the databases: a fluid, a pipe size, a roughness and
// so on. They return the choice, nothing when it was cancelled; ElementSettersU.h writes it into
// elements.
//
// Each is made once for its owner and then kept, so that the second opening is quick and finds the
// filter as it was left. Rows are read anew when their table has changed.
#pragma once

#include <QString>
#include <optional>

#include "datastore/RDBTablesU.h"

class QWidget;

struct TFluidChoice {
  QString Name;
  int FluidType = 0;
  int MixtureType = 0;
};
std::optional<TFluidChoice> ShowSelectFluidForm(const QString& name, QWidget& owner);

struct TRoughnessChoice {
  QString Name;
  double Roughness = 0;
  int RoughnessUnit = 0;
};
std::optional<TRoughnessChoice> ShowSelectPipeRoughnessForm(const QString& name, int pipeKind,
                                                            QWidget& owner);

struct TScalingChoice {
  QString Name;
  double Percent = 0;
};
std::optional<TScalingChoice> ShowSelectPipeScalingForm(const QString& name, int pipeKind,
                                                        QWidget& owner);

std::optional<QString> ShowSelectPipeInsulationForm(const QString& name, QWidget& owner);

struct TPipeSizeChoice {
  int NominalSize = 0;  // its number within the kind of pipe
  QString Size;         // "2 inch"
  QString Class;        // "Schedule 40"
  double InsideDiameter = 0;
  double OutsideDiameter = 0;
  int DiameterUnit = 0;
  double MaxOpPressure = 0;
  int MaxOpPressureUnit = 0;
};
// Letters that are typed look for a classification of the present size first, or for a size.
enum class TPipeSizeSearch { Size, Class };
std::optional<TPipeSizeChoice> ShowSetPipeDimensionForm(
    int pipeKind, const QString& size, const QString& className, QWidget& owner,
    TPipeSizeSearch search = TPipeSizeSearch::Size);

// Any table whose rows have names.
std::optional<QString> PickDatabaseItem(TRDBFileKind table, const QString& caption,
                                        const QString& name, QWidget& owner);
