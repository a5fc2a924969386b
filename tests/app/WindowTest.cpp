#include "WindowTest.h"

#include <QApplication>
#include <QDir>
#include <QtTest/QTest>

#include "app/shell/StyleU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

// Windows are tested as they look in the program.
class TProgramLook : public ::testing::Environment {
 public:
  void SetUp() override { ApplyProgramStyle(*qApp); }
};
const auto* const Look = ::testing::AddGlobalTestEnvironment(new TProgramLook);

}  // namespace

void TakeScreenshot(QWidget& widget, const QString& name) {
  const QString folder = qEnvironmentVariable("RIVULET_SCREENSHOTS");
  if (folder.isEmpty()) return;
  widget.show();
  widget.activateWindow();
  QTest::qWait(50);
  const qreal scale = widget.devicePixelRatioF();
  const QString suffix = scale == 1 ? QString() : u'@' + QString::number(scale) + u'x';
  ASSERT_TRUE(QDir().mkpath(folder));
  ASSERT_TRUE(widget.grab().save(QDir(folder).filePath(name + suffix + ".png")));
}

TWindowTest::TWindowTest() {
  qputenv("RIVULET_HOME", FHome.path().toLocal8Bit());
  FSettings = std::make_unique<TRVSettings>(FindProgramFolder(), QStringList());
  SetAppSettings(FSettings.get());
}

TWindowTest::~TWindowTest() {
  SetAppSettings(nullptr);
  FSettings.reset();
  qunsetenv("RIVULET_HOME");
}
