// Opens the editors of the component data. Each returns −1 when nothing was saved, 0 when the data
// was only shown, otherwise a positive number. A table that somebody else edits is only shown.
#pragma once

#include <QString>

class QWidget;
class TDataServer;

struct TEditorPlace {
  TDataServer& Server;
  bool ReadOnly = false;
  QWidget* Parent = nullptr;
};

// A table of components. `imported` tells whether components of another file were saved with it.
int ShowDatabaseEditor(const TEditorPlace& place, const QString& tableName, const QString& caption,
                       bool* imported = nullptr);

// The curves of a kind of components, only to look at; at first those of the component.
int ShowPerformanceViewer(const TEditorPlace& place, int kind, const QString& component = {});

int ShowSizeChangeEditor(const TEditorPlace& place);
int ShowPipeRoughnessEditor(const TEditorPlace& place);
int ShowPipeScalingEditor(const TEditorPlace& place);
int ShowPipeSizeEditor(const TEditorPlace& place);  // what sizing goes by
int ShowInsulationEditor(const TEditorPlace& place, bool pipeMaterials);
int ShowFluidEditor(const TEditorPlace& place);
int ShowSolidEditor(const TEditorPlace& place);
// Manufacturers, materials, applications.
int EditLookupTable(const TEditorPlace& place, const QString& tableName, const QString& caption);
