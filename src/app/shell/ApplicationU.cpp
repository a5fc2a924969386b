#include "app/shell/ApplicationU.h"

#include <QDockWidget>
#include <QKeyEvent>
#include <QMainWindow>
#include <QToolButton>
#include <algorithm>

#include "app/controls/CrashReportF.h"
#include "app/controls/InputGuardU.h"
#include "document/BusyGuardU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

constexpr const char* StopCommand = "mToolsCalculateStop";
constexpr const char* ScriptStopCommands[] = {"actScriptPause", "actScriptReset"};

bool IsInput(QEvent::Type type) {
  switch (type) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::Shortcut:
    case QEvent::ShortcutOverride:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
    case QEvent::DragEnter:
    case QEvent::Drop:
    case QEvent::Close:
      return true;
    default:
      return false;
  }
}

// The main window of a widget, also when that is on a panel that floats; null in dialogs.
QMainWindow* MainWindowOf(QWidget* widget) {
  QWidget* window = widget ? widget->window() : nullptr;
  if (qobject_cast<QDockWidget*>(window)) window = window->parentWidget();
  return qobject_cast<QMainWindow*>(window);
}

// While the program is busy, only what stops the work gets through to the main window. Dialogs stay
// alive: the work itself may have opened them. Escape also stops a script that sleeps.
bool IsRefused(QObject* receiver, QEvent* event) {
  if (!IsInput(event->type())) return false;
  const bool isBusy = TBusyGuard::IsHeld() || TInputGuard::IsHeld();
  if (!isBusy && event->type() != QEvent::KeyPress) return false;
  auto* widget = qobject_cast<QWidget*>(receiver);
  auto* window = MainWindowOf(widget);
  if (!window) return false;
  QAction* stop = window->findChild<QAction*>(StopCommand);
  if (event->type() == QEvent::KeyPress && stop &&
      static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape)
    stop->trigger();
  if (!isBusy) return false;
  const auto* button = qobject_cast<QToolButton*>(widget);
  const QAction* action = button ? button->defaultAction() : nullptr;
  if (!action) return true;
  return action != stop && std::ranges::none_of(ScriptStopCommands, [=](const char* name) {
           return action->objectName() == QLatin1StringView(name);
         });
}

}  // namespace

bool TApplication::notify(QObject* receiver, QEvent* event) {
  if (IsRefused(receiver, event)) {
    event->ignore();
    return true;
  }
  try {
    return QApplication::notify(receiver, event);
  } catch (...) {
    ShowFailure();
  }
  return false;
}
