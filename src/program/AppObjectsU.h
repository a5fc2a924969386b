// The objects that live for the whole run and that any code above may reach: the start-up creates
// them in their order and ends them in reverse. A test that needs one creates its own and sets it.
#pragma once

class TDataServer;
class TLanguageMgr;
class TRDBServer;
class TRVSettings;

// Throw when there is none.
TRVSettings& AppSettings();
TLanguageMgr& LanguageMgr();
TDataServer& AppDataServer();  // the component and fluid databases
TRDBServer& AppRDBDatabase();  // their table files and the palette, for direct reading

// nullptr takes the object away again.
void SetAppSettings(TRVSettings* settings);
void SetLanguageMgr(TLanguageMgr* languageMgr);
void SetAppDataServer(TDataServer* server, TRDBServer* database);
