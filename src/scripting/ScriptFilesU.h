// Scripts that are kept in files: picked by the user, listed in a menu or named at the start of the
// program. Each run has a scripter of its own.
#pragma once

#include <QFileInfo>

#include "scripting/ScriptLibrariesU.h"

bool IsBasicScriptFile(const QString& fileName);
bool IsCompiledScriptFile(const QString& fileName);

// On this document, or on none. Throws what is wrong with the script or its file. `prepare` may
// listen to the scripter.
void RunScriptFile(const QString& fileName, TDocument* document, TScriptWindows& windows,
                   TScriptOutput& output, const std::function<void(TScripter&)>& prepare = {});

// The scripts that the menu offers. Those whose name begins with "_" are parts of others.
QFileInfoList GetListedScripts();
