// A program folder and a user's home of their own for each test.
#pragma once

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "platform/FilesU.h"
#include "program/RVSettingsU.h"

class TProgramTest : public ::testing::Test {
 protected:
  TProgramTest() { qputenv("RIVULET_HOME", FRoot.filePath("home").toUtf8()); }
  ~TProgramTest() override { qunsetenv("RIVULET_HOME"); }

  QString Program(const QString& name = {}) const { return FRoot.filePath("program") + name; }
  QString Path(const QString& name) const { return FRoot.filePath(name); }
  void Ship(const QString& name, const QByteArray& content) const {
    ReplaceFile(Program("/" + name), content);
  }
  // The shipped files that a first start needs.
  void ShipBasics() const {
    Ship("Default/Preferences/RIVULET.INI", "[Language]\r\nLanguage=English\r\n");
    Ship("Default/Data/PALETTE.RDB", EmptyTable);
    Ship("LANGUAGES/ENGLISH.SIB", "_Test=English text\n");
  }

  static constexpr char EmptyTable[] = R"({"items":[]})";

 private:
  QTemporaryDir FRoot;
};
