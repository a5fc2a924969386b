#include "app/shell/StyleU.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QIcon>
#include <QLabel>
#include <QPainter>
#include <QProxyStyle>
#include <QStandardPaths>
#include <QStyleOption>

#include "app/controls/LookU.h"
#include "foundation/Environment.Settings.h"

namespace {

class TProgramStyle : public QProxyStyle {
 public:
  TProgramStyle() : QProxyStyle("Fusion") {}

  using QProxyStyle::polish;
  // Text is text: a label takes what looks like HTML for it, and so does a tooltip, which is one.
  // The names in a network of somebody else could then open files. Who wants HTML says so.
  void polish(QWidget* widget) override {
    if (auto* label = qobject_cast<QLabel*>(widget); label && label->textFormat() == Qt::AutoText)
      label->setTextFormat(Qt::PlainText);
    if (qobject_cast<QComboBox*>(widget) || qobject_cast<QAbstractSpinBox*>(widget))
      widget->installEventFilter(this);
    QProxyStyle::polish(widget);
  }

  int pixelMetric(PixelMetric metric, const QStyleOption* option,
                  const QWidget* widget) const override {
    switch (metric) {
      case PM_ToolBarItemSpacing:
        return 0;
      case PM_ToolBarItemMargin:
      case PM_ToolBarFrameWidth:
        return 1;
      case PM_ToolBarSeparatorExtent:
      case PM_ToolBarHandleExtent:
        return 7;
      case PM_DockWidgetTitleMargin:
        return 2;
      case PM_DockWidgetSeparatorExtent:
        return 5;
      case PM_LayoutLeftMargin:
      case PM_LayoutTopMargin:
      case PM_LayoutRightMargin:
      case PM_LayoutBottomMargin:
        return 8;
      case PM_LayoutHorizontalSpacing:
      case PM_LayoutVerticalSpacing:
        return 6;
      case PM_TabBarTabHSpace:
        return 16;
      case PM_TabBarTabVSpace:
        return 6;
      case PM_SmallIconSize:
        return 16;
      default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
  }

  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* data) const override {
    switch (hint) {
      case SH_Table_GridLineColor:
        return static_cast<int>(Look::GridLine.rgba());
      case SH_EtchDisabledText:
      case SH_DialogButtonBox_ButtonsHaveIcons:
      case SH_ComboBox_Popup:  // a list below the box, which scrolls: some have hundreds of entries
        return 0;
      default:
        return QProxyStyle::styleHint(hint, option, widget, data);
    }
  }

  // The blue lines of elements would vanish on the blue of a selected row.
  QPixmap generatedIconPixmap(QIcon::Mode mode, const QPixmap& pixmap,
                              const QStyleOption* option) const override {
    if (mode != QIcon::Selected) return QProxyStyle::generatedIconPixmap(mode, pixmap, option);
    QPixmap onWhite(pixmap.size());
    onWhite.setDevicePixelRatio(pixmap.devicePixelRatio());
    onWhite.fill(option->palette.color(QPalette::Base));
    QPainter(&onWhite).drawPixmap(0, 0, pixmap);
    return onWhite;
  }

 protected:
  // Turning the wheel over a dialog scrolls it and changes nothing.
  bool eventFilter(QObject* control, QEvent* event) override {
    if (event->type() != QEvent::Wheel ||
        !qobject_cast<QDialog*>(static_cast<QWidget*>(control)->window()))
      return QProxyStyle::eventFilter(control, event);
    event->ignore();
    return true;
  }
};

QPalette ProgramPalette() {
  const QColor text(0x1F, 0x23, 0x28);
  QPalette palette;
  const std::pair<QPalette::ColorRole, QColor> colors[] = {
      {QPalette::Window, {0xF0, 0xF0, 0xF0}},
      {QPalette::Base, Qt::white},
      {QPalette::AlternateBase, {0xF6, 0xF8, 0xFA}},
      {QPalette::WindowText, text},
      {QPalette::Text, text},
      {QPalette::ButtonText, text},
      {QPalette::BrightText, Qt::white},
      {QPalette::Button, {0xF6, 0xF6, 0xF6}},
      {QPalette::Highlight, {0x2F, 0x80, 0xD0}},
      {QPalette::HighlightedText, Qt::white},
      {QPalette::Light, Qt::white},
      {QPalette::Midlight, {0xE3, 0xE3, 0xE3}},
      {QPalette::Mid, Look::Border},
      {QPalette::Dark, Look::Outline},
      {QPalette::Shadow, {0x69, 0x69, 0x69}},
      {QPalette::ToolTipBase, {0xFF, 0xFF, 0xE1}},
      {QPalette::ToolTipText, text},
      {QPalette::PlaceholderText, Look::Muted},
      {QPalette::Link, {0x00, 0x66, 0xCC}},
      {QPalette::LinkVisited, {0x00, 0x66, 0xCC}}};
  for (const auto& [role, color] : colors) palette.setColor(role, color);
  for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
    palette.setColor(QPalette::Disabled, role, Look::Muted);
  palette.setColor(QPalette::Disabled, QPalette::Highlight, Look::Border);
  return palette;
}

}  // namespace

// Outside any namespace, as the macro demands. Without it the linker drops the resource of a static
// library.
static void InitProgramResource() {
  Q_INIT_RESOURCE(program);
}

void ApplyProgramStyle(QApplication& application) {
  InitProgramResource();
  application.setStyle(new TProgramStyle);
  // On dark desktops, too: the colours that files store need dark text.
  application.setPalette(ProgramPalette());

  // Some desktops, and none at all, name no folder of icons.
  QStringList folders = QIcon::themeSearchPaths();
  for (const QString& folder : QStandardPaths::locateAll(QStandardPaths::GenericDataLocation,
                                                         "icons", QStandardPaths::LocateDirectory))
    if (!folders.contains(folder)) folders += folder;
  QIcon::setThemeSearchPaths(folders);
  QIcon::setThemeName("breeze");
}

QString BarStyleSheet(int viewStyle) {
  switch (viewStyle) {
    case evsXP:
      return "QToolBar{background:#F0F0F0;border:1px solid #C4C8CC;border-radius:2px} "
             "QStatusBar QLabel{border:1px solid #C4C8CC}";
    case evsFlat:
      return "QToolBar{background:#F0F0F0;border:0}";
    default:
      return {};
  }
}
