// Runs scripts on a document as the program does, without windows.
#pragma once

#include "scripting/ScriptLibrariesU.h"
#include "support/DocumentFixture.h"

struct TScriptLibraryFixture : TDocumentFixture {
  TDocument Document;
  TPipeline Pipeline{Document.Network()};
  TScriptWindows Windows;
  TScriptOutput Output;
  TProgramScripter Program{TScriptLanguage::Pascal, Windows, Output};

  TScriptLibraryFixture() { Program.Context.Bind(&Document); }

  // Statements in Pascal; gives the value of Result as text.
  QString Run(const QString& statements) {
    Program.Scripter.SetSource("var A, B, C, I, R, S, T; begin " + statements + " end;");
    return TScripter::Display(Program.Scripter.Execute());
  }
};
