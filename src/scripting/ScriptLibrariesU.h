// The libraries through which scripts see the program. Each has a file of its own: a class derived
// from TScriptLibrary that is made with the context it works on and declares in Init what scripts
// may name.
#pragma once

#include "scripting/ScriptContextU.h"

// Teaches a scripter all of them, and the objects "Units", "Output", "Application", "Data",
// "Script", "Settings", "CurveFit", "SolverSettings", "Solver" and "Messages". Once for each
// scripter.
void RegisterScriptLibraries(TScriptContext& context);

// A scripter that knows the program, for a script file, the workbench or the scripts of elements.
struct TProgramScripter {
  TProgramScripter(TScriptLanguage language, TScriptWindows& windows, TScriptOutput& output);

  TScripter Scripter;
  TScriptContext Context;
};

// What went wrong, in the user's language, and in which line.
QString ScriptErrorText(const std::exception& error);
