#include "app/shell/MainWindowU.h"

#include <QApplication>
#include <QMdiArea>
#include <QMenuBar>
#include <QStatusBar>

TRVMain::TRVMain() {
  setWindowTitle(QApplication::applicationDisplayName());
  resize(1280, 800);
  FDocuments = new QMdiArea(this);
  setCentralWidget(FDocuments);
  CreateMenus();
  statusBar()->showMessage(tr("Ready"));
}

void TRVMain::CreateMenus() {
  QMenu* file = menuBar()->addMenu(tr("&File"));
  file->addAction(tr("E&xit"), QKeySequence::Quit, this, &QWidget::close);
  QMenu* window = menuBar()->addMenu(tr("&Window"));
  window->addAction(tr("&Cascade"), FDocuments, &QMdiArea::cascadeSubWindows);
  window->addAction(tr("&Tile"), FDocuments, &QMdiArea::tileSubWindows);
}
