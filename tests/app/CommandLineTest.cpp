// The program itself, as a command starts it at night.
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QProcess>
#include <QProcessEnvironment>

#include "platform/FilesU.h"
#include "support/DocumentFixture.h"

TEST(CommandLine, EndsAFaultyJobWithoutAClick) {
  const TDocumentFixture home;
  const QString network = home.Path("Plant.RV3"), job = home.Path("Job.PSC");
  {
    TDocument document;
    const TPipeline line(document.Network());
    document.Script().SourceCode = {"begin", "  StrToInt('own script');", "end;"};
    document.Save(network);
  }
  const struct {
    const char* Script;  // "" for that of the network
    int ExitCode;
    const char* Error;
  } cases[] = {
      {"Network.Calculate; Network.Save(Network.Filename);", 0, ""},
      {"Network.Calculate; StrToInt('x');", 1, "'x' is not an integer"},
      {"", 1, "'own script' is not an integer"},
  };
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.insert("QT_QPA_PLATFORM", "offscreen");
  // Under the sanitizers, what libraries keep to the end would count as a failure of the script.
  environment.insert("ASAN_OPTIONS", "detect_leaks=0");
  for (const auto& test : cases) {
    SCOPED_TRACE(test.Error);
    const QString script = QString::fromLatin1(test.Script);
    ReplaceFile(job, "begin\n  " + script.toUtf8() + "\nend;");
    QProcess program;
    program.setProcessEnvironment(environment);
    program.start(QCoreApplication::applicationDirPath() + "/CWRV",
                  {network, script.isEmpty() ? QString("/RUNQUIT") : "/RUNQUIT=" + job});
    constexpr int patience = 60'000;  // ms
    ASSERT_TRUE(program.waitForFinished(patience)) << program.errorString().toStdString();
    EXPECT_EQ(program.exitCode(), test.ExitCode);
    const QByteArray errors = program.readAllStandardError();
    EXPECT_TRUE(errors.contains(test.Error)) << errors.toStdString();
  }
}
