// What support needs to find an error in the program: a mail with a description of the installation
// and copies of what the user had before him.
#pragma once

#include <functional>

#include "program/UserListsU.h"

// "Name=value": versions, folders and the administrator's options, without passwords.
QStringList InstallationLines(const TRVSettings& settings, const QString& networkFile);

struct TCrash {
  QString Problem;
  QString NetworkFile;                                   // "" when none is open
  std::function<void(const QString& copy)> SaveNetwork;  // as it is now
  bool IncludesData = false;
};
// What cannot be copied is left out. The copies stay until the desktop clears its folder, since the
// mail program reads them later.
TMailWithFiles CrashReport(const TRVSettings& settings, const TCrash& crash);
