// Everything the user can do in the main window, each once. Menus, bars and context menus are lists
// of the names here; a command that can't run is greyed in all of them.
//
//   commands.Add({.Id = "mEditDelete",
//                 .Caption = Text("_mEditDelete", "&Delete"),
//                 .Icon = "edit-delete",
//                 .Shortcut = QKeySequence::Delete,
//                 .Run = [&] { … },
//                 .IsEnabled = [&] { return … ; }});
#pragma once

#include <QAction>
#include <QKeySequence>
#include <QMenu>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

class QToolBar;

// A text of the user in a menu, where "&" marks the key of an item.
inline QString MenuText(QString text) {
  return text.replace('&', "&&");
}

struct TCommand {
  QString Id;
  QString Caption = {};
  QString Icon = {};  // its name in the icon theme, or the program's own ":/name.svg"
  QKeySequence Shortcut = {};
  std::function<void()> Run = {};
  std::function<bool()> IsEnabled = {};  // without: always
  std::function<bool()> IsChecked = {};  // makes it a switch
  QString Hint = {};  // for the status bar and under the mouse; the caption without
};

class TCommands {
 public:
  // Their actions belong to the window, where their shortcuts work.
  explicit TCommands(QWidget& window) : FWindow(window) {}
  TCommands(const TCommands&) = delete;
  TCommands& operator=(const TCommands&) = delete;

  // A second one of the same name takes the first one's place.
  QAction& Add(TCommand command);
  // A list of its own under a caption, filled each time it opens: recent files, windows.
  QMenu& AddMenu(const QString& id, const QString& caption, std::function<void(QMenu&)> fill);
  // A control in a bar, such as a list of zooms; `refresh` brings it up to date.
  void AddControl(const QString& id, QWidget* control, std::function<void()> refresh);
  QAction* Find(const QString& id) const;  // null when there is none
  void Run(const QString& id);             // nothing when it is greyed

  // Asks every command whether it is enabled and checked.
  void Refresh();

  // Lines of names, "-" between groups. Names without a command are left out, and so are lines
  // between nothing.
  void Fill(QMenu& menu, const QStringList& ids) const;
  void Fill(QToolBar& bar, const QStringList& ids) const;

 private:
  struct TEntry {
    TCommand Command;
    std::unique_ptr<QMenu> Menu;
    QAction* Action = nullptr;
    std::function<void()> Refresh = {};
  };
  TEntry& EntryOf(const QString& id);
  template <class T>
  void FillAny(T& target, const QStringList& ids) const;

  QWidget& FWindow;
  std::vector<std::unique_ptr<TEntry>> FEntries;
  std::unordered_map<QString, TEntry*> FById;
};
