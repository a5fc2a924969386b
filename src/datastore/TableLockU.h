// Keeps a table of a shared data folder to one editor. An editor saves the whole table, so two at
// once would undo each other's work. The lock is a small file beside the table, "Valve.rdb.lock".
#pragma once

#include <QLockFile>
#include <QString>

class TTableLock {
 public:
  // Throws when another program has the table, with its user and computer, and when the folder may
  // not be written. Then an editor opens the table for reading only.
  explicit TTableLock(const QString& tableFileName);

  // Throws when another program has the table; for writing it without an editor.
  static void Check(const QString& tableFileName);

 private:
  QLockFile FLock;
};
