// Runs each script of tests/scripter/scripts and compares what it prints with the file of the same
// name and the ending ".out". An error that ends the script is the last line.
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include "TestLibrary.h"
#include "platform/FilesU.h"
#include "support/SourcePath.h"

namespace {

const QString Folder = SourcePath("tests/scripter/scripts");

QString OutputOf(TScripter& scripter, QString& output) {
  output.clear();
  try {
    scripter.Execute();
  } catch (const TScriptError& error) {
    output += QString("%1:%2 %3\n").arg(error.Line).arg(error.Column).arg(error.Message());
  }
  return output;
}

class ScriptFile : public testing::TestWithParam<std::string> {};

}  // namespace

TEST_P(ScriptFile, PrintsWhatIsExpected) {
  const QString name = QString::fromStdString(GetParam());
  const bool isBasic = name.endsWith(".bsc");
  const QString expected = QString::fromUtf8(ReadWholeFile(
      Folder + "/" + name.left(name.lastIndexOf('.')) + (isBasic ? ".bsc.out" : ".psc.out")));
  QString output;
  TScripter scripter(isBasic ? TScriptLanguage::Basic : TScriptLanguage::Pascal);
  scripter.AddLibrary<TTestLibrary>(&output);
  scripter.SearchPath += Folder + "/units";
  scripter.SetSource(QString::fromUtf8(ReadWholeFile(Folder + "/" + name)));
  EXPECT_EQ(OutputOf(scripter, output).toStdString(), expected.toStdString());

  // Compiled code must do the same in another scripter.
  QByteArray code;
  try {
    code = scripter.SaveCode();
  } catch (const TScriptError&) {
    return;  // the expected output is the compile error
  }
  TScripter other(isBasic ? TScriptLanguage::Basic : TScriptLanguage::Pascal);
  other.AddLibrary<TTestLibrary>(&output);
  other.LoadCode(code);
  EXPECT_EQ(OutputOf(other, output).toStdString(), expected.toStdString()) << "from compiled code";
}

INSTANTIATE_TEST_SUITE_P(
    Scripts, ScriptFile, testing::ValuesIn([] {
      std::vector<std::string> names;
      for (const QString& name : QDir(Folder).entryList({"*.psc", "*.bsc"}, QDir::Files))
        names.push_back(name.toStdString());
      return names;
    }()),
    [](const auto& file) {
      std::string name = file.param;
      for (char& c : name)
        if (!isalnum(static_cast<unsigned char>(c))) c = '_';
      return name;
    });
