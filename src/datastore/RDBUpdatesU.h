// Brings the tables of an older data folder up to date. Each update runs once for a folder; the
// file "Updates3XX.INI" there remembers it. Tables that are as new as an update are left alone.
#pragma once

#include <vector>

#include "datastore/RDBFileU.h"
#include "platform/ErrorU.h"

// False, and nothing changed, when there is no such file or, with a version other than 0, when its
// table has that version already.
bool AppendItemsToRDBFile(const nlohmann::ordered_json& items, const QString& fileName,
                          TRDBDuplicateItemAction duplicates, int version);

// An update that fails is returned and tried again next time; the others still run.
std::vector<TError> ApplyRDBDataUpdates(const QString& dataFolder);
