#pragma once

#include <QMainWindow>

class QMdiArea;

// The main window: menus, the area that holds one window for each open network, the status bar.
class TRVMain : public QMainWindow {
 public:
  TRVMain();

 private:
  void CreateMenus();

  QMdiArea* FDocuments = nullptr;
};
