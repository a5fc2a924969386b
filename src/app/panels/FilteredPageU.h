// A page of the data palette: a filter box on top, buttons beside it, the list below.
#pragma once

#include "app/panels/DocumentPanelU.h"

class QHBoxLayout;
class QLineEdit;
class QToolButton;
class QVBoxLayout;

class TFilteredPage : public TDocumentPanel {
 public:
  explicit TFilteredPage(TPanelHost& host);

 protected:
  virtual void FilterChanged() = 0;
  QString Filter() const;
  QToolButton& AddButton(const QString& icon, const QString& hint);
  QVBoxLayout& Layout() { return *FLayout; }
  void changeEvent(QEvent* event) override;

 private:
  void NameFilter();

  QVBoxLayout* FLayout;
  QHBoxLayout* FBar;
  QLineEdit* FFilter;
};
