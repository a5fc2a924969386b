// Fills a data folder with what it lacks: component tables in the previous layout that stand in an
// SQL database there (TableEngineU.h) become table files; what is still missing comes from the
// program's own data. Files of the previous version's database engine are not read. A table file
// that exists is never touched, so this may run at every start.
#pragma once

#include <QString>

// An empty target is the source. Nothing happens when the source folder does not exist.
void ConvertISAMDataToRDB(const QString& sourceFolder, const QString& targetFolder,
                          const QString& defaultDataFolder);
