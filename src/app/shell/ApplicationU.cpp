#include "app/shell/ApplicationU.h"

#include <QKeyEvent>
#include <QMainWindow>
#include <QToolButton>

#include "app/shell/CrashReportF.h"
#include "document/BusyGuardU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

constexpr const char* StopCommand = "mToolsCalculateStop";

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

// Only what stops the work gets through to the main window. Dialogs stay alive: the work itself may
// have opened them.
bool IsRefused(QObject* receiver, QEvent* event) {
  if (!TBusyGuard::IsHeld() || !IsInput(event->type())) return false;
  auto* widget = qobject_cast<QWidget*>(receiver);
  auto* window = widget ? qobject_cast<QMainWindow*>(widget->window()) : nullptr;
  if (!window) return false;
  QAction* stop = window->findChild<QAction*>(StopCommand);
  if (event->type() == QEvent::KeyPress && stop &&
      static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape)
    stop->trigger();
  const auto* button = qobject_cast<QToolButton*>(widget);
  return !button || !stop || button->defaultAction() != stop;
}

}  // namespace

bool TApplication::notify(QObject* receiver, QEvent* event) {
  if (IsRefused(receiver, event)) {
    event->ignore();
    return true;
  }
  try {
    return QApplication::notify(receiver, event);
  } catch (const TError& error) {
    LanguageMgr().ErrorMessage(error);
  } catch (const std::bad_alloc&) {
    LanguageMgr().ErrorMessage(Text("_ErrMemory",
                                    "There is not enough memory for this. Close other documents or "
                                    "programs and try again."));
  } catch (const std::exception& error) {
    OfferCrashReport(QString::fromLocal8Bit(error.what()));
  }
  return false;
}
