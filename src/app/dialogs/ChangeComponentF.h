// "Change Component": the kind of element into which the selected ones are to be changed.
#pragma once

#include <QVector>
#include <optional>

class QWidget;

struct TChangeComponentChoice {
  int Kind = 0;
  bool KeepsCommonValues = true;
};
// Offers these kinds; nothing when cancelled. ChangeComponent of ElementEditingU.h takes the
// choice.
std::optional<TChangeComponentChoice> ShowChangeComponentForm(const QVector<int>& kinds,
                                                              QWidget* parent);
