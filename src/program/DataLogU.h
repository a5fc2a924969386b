// Who changed what in the component data, and when: one line in DATALOG.CSV of the data folder for
// each change, when the administrator asks for it.
#pragma once

#include <QString>

class TRVSettings;

// Throws when the log cannot be written.
void AppendDataLog(const TRVSettings& settings, const QString& area);
