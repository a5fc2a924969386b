// What tests of windows share: the program's look, preferences in a folder that vanishes, and
// pictures of windows for people.
#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>
#include <memory>

class QWidget;
class TRVSettings;

// Saves a picture of the widget as NAME.png into the folder that RIVULET_SCREENSHOTS names, or does
// nothing without it. With QT_SCALE_FACTOR=2 the file is NAME@2x.png:
//
//   for scale in 1 2; do
//     QT_SCALE_FACTOR=$scale RIVULET_SCREENSHOTS=/tmp/shots build/release/app_tests
//   done
void TakeScreenshot(QWidget& widget, const QString& name);

class TWindowTest : public ::testing::Test {
 protected:
  TWindowTest();
  ~TWindowTest() override;

  QTemporaryDir FHome;
  std::unique_ptr<TRVSettings> FSettings;
};
