// Shows the program's name while it starts.
#pragma once

#include <QSplashScreen>

class TSplashScreenForm : public QSplashScreen {
 public:
  TSplashScreenForm();
};
