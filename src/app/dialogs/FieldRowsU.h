// Fields of the user's own choosing in an input editor: each is a line "name=type:value", as
// elements and projects store them.
#pragma once

#include <QStringList>
#include <vector>

#include "app/controls/RVInputEditorCU.h"

class TFieldRows {
 public:
  explicit TFieldRows(TRVInputEditor& editor) : FEditor(editor) {}

  // Lines without a name are left out; those of an unknown type are kept but not shown.
  void Show(const QStringList& lines);
  // Those whose value nobody changed stay as they were written.
  QStringList Lines() const;
  int Current() const;  // the index of the line in hand, -1 for none

 private:
  struct TField {
    QString Line;
    TRVInputRow* Row = nullptr;
    QVariant OldValue = {};
  };
  TRVInputEditor& FEditor;
  std::vector<TField> FFields;
};
