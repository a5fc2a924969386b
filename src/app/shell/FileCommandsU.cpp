// The File menu: new, open, save, close.

#include "app/shell/MainWindowU.h"
#include "document/BusyGuardU.h"
#include "foundation/TextsU.h"

void AddFileCommands(TRVMain& main) {
  TCommands& commands = main.Commands();
  const auto isIdle = [] { return !TBusyGuard::IsHeld(); };
  commands.Add({.Id = "mFileNew",
                .Caption = Text("_mFileNew", "&New"),
                .Icon = "document-new",
                .Shortcut = QKeySequence::New,
                .Run = [&main] { main.ShowDocument(main.Documents().New()); },
                .IsEnabled = isIdle});
  commands.Add({.Id = "mFileExit",
                .Caption = Text("_mFileExit", "E&xit"),
                .Shortcut = QKeySequence::Quit,
                .Run = [&main] { main.close(); }});
}
