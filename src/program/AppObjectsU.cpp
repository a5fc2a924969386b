#include "program/AppObjectsU.h"

#include "platform/ErrorU.h"

namespace {

TRVSettings* Settings = nullptr;
TLanguageMgr* Language = nullptr;
TDataServer* DataServer = nullptr;
TRDBServer* Database = nullptr;

template <class T>
T& Existing(T* object, const char* name) {
  if (!object) throw TError("_ErrNoAppObject", "%1 does not exist yet.", {name});
  return *object;
}

}  // namespace

TRVSettings& AppSettings() {
  return Existing(Settings, "The program's settings object");
}

TLanguageMgr& LanguageMgr() {
  return Existing(Language, "The language manager");
}

TDataServer& AppDataServer() {
  return Existing(DataServer, "The data server");
}

TRDBServer& AppRDBDatabase() {
  return Existing(Database, "The table database");
}

void SetAppSettings(TRVSettings* settings) {
  Settings = settings;
}

void SetLanguageMgr(TLanguageMgr* languageMgr) {
  Language = languageMgr;
}

void SetAppDataServer(TDataServer* server, TRDBServer* database) {
  DataServer = server;
  Database = database;
}
