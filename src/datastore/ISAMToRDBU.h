// Fills a data folder with what it lacks: tables of a component database in the previous layout,
// which the database engine keeps, become table files; tables that are missing still come from the
// program's own data. A table file that exists is never touched, so this may run at every start.
#pragma once

#include <QString>

// An empty target is the source. Nothing happens when the source folder does not exist.
void ConvertISAMDataToRDB(const QString& sourceFolder, const QString& targetFolder,
                          const QString& defaultDataFolder);
