#pragma once

#include <QString>

// The full name of a file of the source tree, such as "data/languages/ENGLISH.SIB".
QString SourcePath(const char* name);
