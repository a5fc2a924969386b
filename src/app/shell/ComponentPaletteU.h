// The palette: a page for each group of elements, with a button for each kind. The same commands
// stand in the Components menu.
#pragma once

#include <QTabWidget>

class TRVMain;

class TComponentPalette : public QTabWidget {
 public:
  explicit TComponentPalette(TRVMain& main);
  // After the palette or the language changed.
  void Rebuild();

 private:
  TRVMain& FMain;
};

// "dx501": the command that places elements of a kind.
QString PlacingCommandId(int kind);
