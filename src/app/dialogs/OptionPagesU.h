// The pages of an options dialog. A line for all of them, "apply to all" and "reset", stands at the
// bottom of the page in front.
#pragma once

#include <QCheckBox>
#include <QPushButton>
#include <QTabWidget>

class TOptionPages : public QTabWidget {
 public:
  TOptionPages(const QString& applyToAll, const QString& reset, std::function<void()> onReset);

  void AddPage(const QString& caption, std::initializer_list<QWidget*> boxes);
  // After the last page.
  void Finish();
  bool IsForAll() const { return FForAll->isChecked(); }
  void ClearForAll() { FForAll->setChecked(false); }

 private:
  void MoveLine();

  QWidget* FLine;
  QCheckBox* FForAll;
};

// The switch that makes them those with which new flowsheets begin. Without a document there are no
// others.
QCheckBox* NewDefaultBox(bool hasDocument);
