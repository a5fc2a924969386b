// Keeps a table of a shared data folder to one editor. An editor saves the whole table, so two at
// once would undo each other's work. The lock is a small file beside the table, "Valve.rdb.lock".
#pragma once

#include <QLockFile>
#include <QString>
#include <chrono>

class TTableLock {
 public:
  // Throws when another program has the table, with its user and computer, and when the folder may
  // not be written. Then an editor opens the table for reading only. Whoever only adds something,
  // and has the table for a moment, waits this long for others who do the same.
  explicit TTableLock(const QString& tableFileName, std::chrono::milliseconds patience = {});
  static constexpr std::chrono::seconds Patience{10};

  // Throws when another program has the table; for writing it without an editor.
  static void Check(const QString& tableFileName);

 private:
  QLockFile FLock;
};
