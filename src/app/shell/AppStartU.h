// The objects that live for the whole run, created in one place in the order in which they need
// each other, and ended in reverse.
#pragma once

#include <QStringList>
#include <memory>
#include <vector>

#include "platform/ErrorU.h"

class TDocumentObjects;
class TJSONDataServer;
class TLanguageMgr;
class TRDBServer;
class TRVSettings;
class TUserDialogs;

class TAppObjects {
 public:
  TAppObjects(const QStringList& arguments, TUserDialogs& dialogs);
  ~TAppObjects();
  TAppObjects(const TAppObjects&) = delete;
  TAppObjects& operator=(const TAppObjects&) = delete;

  // What went wrong on the way and did not keep the program from starting.
  const std::vector<TError>& Problems() const { return FProblems; }

 private:
  void ReadUnits();
  void CheckDefaultEntries();
  void Note(const std::vector<TError>& problems);

  std::vector<TError> FProblems;
  bool FSavesPreferences = false;
  std::unique_ptr<TRDBServer> FDatabase;
  std::unique_ptr<TRVSettings> FSettings;
  std::unique_ptr<TJSONDataServer> FDataServer;
  std::unique_ptr<TLanguageMgr> FLanguageMgr;
  std::unique_ptr<TDocumentObjects> FDocumentObjects;
};
