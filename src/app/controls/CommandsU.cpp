/*
 * Keeps one entry for each command name, with its QAction and the functions that run it and tell
 * its state. Add, AddMenu and AddControl fill the entries, and Fill then puts their actions into
 * menus and bars by name, so the names must be known before Fill is called. Refresh brings all
 * actions up to date; it runs after each triggered command and before Run triggers one.
 */
#include "app/controls/CommandsU.h"

#include <QApplication>
#include <QIcon>
#include <QToolBar>
#include <QWidgetAction>
#include <utility>

#include "app/controls/CrashReportF.h"
#include "app/controls/InplaceEditListU.h"

// Each entry has its own place on the heap, so the references held by the map and by the handlers
// stay valid while the vector grows.
TCommands::TEntry& TCommands::EntryOf(const QString& id) {
  TEntry*& entry = FById[id];
  if (!entry) entry = FEntries.emplace_back(std::make_unique<TEntry>()).get();
  return *entry;
}

QAction& TCommands::Add(TCommand command) {
  TEntry& entry = EntryOf(command.Id);
  // A second Add under the same name reuses the action, so menus and bars that already show it
  // follow. The handler is connected once and looks up Run when triggered, which makes it find the
  // new one.
  if (!entry.Action) {
    entry.Action = new QAction(&FWindow);
    entry.Action->setObjectName(command.Id);
    FWindow.addAction(entry.Action);
    QObject::connect(entry.Action, &QAction::triggered, &FWindow, [this, &entry] {
      TRVInplaceEditList::ValidateFocused();  // a menu leaves the cell in hand open
      // A copy: what it does may put another command in its place.
      // What it throws must not pass through the menu, which would not clean up behind itself.
      try {
        if (const auto run = entry.Command.Run) run();
      } catch (...) {
        ShowFailure();
      }
      Refresh();
    });
  }
  QAction& action = *entry.Action;
  action.setText(command.Caption);
  action.setStatusTip(command.Hint.isEmpty() ? QString(command.Caption).remove('&') : command.Hint);
  action.setToolTip(command.Hint);  // Qt makes one of the caption when it is empty
  if (!command.Icon.isEmpty())
    action.setIcon(command.Icon.startsWith(':') ? QIcon(command.Icon)
                                                : QIcon::fromTheme(command.Icon));
  action.setShortcut(command.Shortcut);
  action.setCheckable(bool(command.IsChecked));
  entry.Command = std::move(command);
  return action;
}

QMenu& TCommands::AddMenu(const QString& id, const QString& caption,
                          std::function<void(QMenu&)> fill) {
  QAction& action = Add({.Id = id, .Caption = caption});
  TEntry& entry = *FById[id];
  entry.Menu = std::make_unique<QMenu>();
  QMenu& menu = *entry.Menu;
  action.setMenu(&menu);
  // The menu is its own context, so the connection goes when a later AddMenu replaces it.
  QObject::connect(&menu, &QMenu::aboutToShow, &menu, [&menu, fill = std::move(fill)] {
    menu.clear();
    fill(menu);
  });
  return menu;
}

void TCommands::AddControl(const QString& id, QWidget* control, std::function<void()> refresh) {
  TEntry& entry = EntryOf(id);
  // Not added to the window as plain commands are, because FillAny takes a control with any
  // associated object for one already placed.
  auto* action = new QWidgetAction(&FWindow);
  action->setObjectName(id);
  action->setText(control->toolTip());
  action->setDefaultWidget(control);
  // First: when the old control had the focus, its end asks all commands to refresh.
  entry.Refresh = std::move(refresh);
  // The new action is in the entry before the old one is deleted, so a Refresh in between never
  // meets a dead pointer. Deleting the old action deletes its control too.
  delete std::exchange(entry.Action, action);
}

QAction* TCommands::Find(const QString& id) const {
  const auto found = FById.find(id);
  return found == FById.end() ? nullptr : found->second->Action;
}

void TCommands::Run(const QString& id) {
  // The state may be out of date by now, and trigger() does nothing on a disabled action.
  Refresh();
  if (QAction* action = Find(id)) action->trigger();
}

void TCommands::Refresh() {
  for (const auto& entry : FEntries) {
    const TCommand& command = entry->Command;
    if (entry->Refresh) entry->Refresh();
    if (command.IsEnabled) entry->Action->setEnabled(command.IsEnabled());
    if (command.IsChecked) entry->Action->setChecked(command.IsChecked());
  }
}

template <class T>
void TCommands::FillAny(T& target, const QStringList& ids) const {
  bool needsLine = false;
  bool hasItems = false;
  for (const QString& id : ids) {
    if (id == "-") {
      // A line is only noted here and drawn before the next real item: "-", "a", "-", "-", "b",
      // "-" gives a, one line and b.
      needsLine = hasItems;
      continue;
    }
    QAction* action = Find(id);
    // A control can only be in one place.
    const auto* control = qobject_cast<QWidgetAction*>(action);
    if (!action || (control && !control->associatedObjects().isEmpty())) continue;
    if (needsLine) target.addSeparator();
    needsLine = false;
    hasItems = true;
    target.addAction(action);
  }
}

void TCommands::Fill(QMenu& menu, const QStringList& ids) const {
  FillAny(menu, ids);
}

void TCommands::Fill(QToolBar& bar, const QStringList& ids) const {
  FillAny(bar, ids);
}
