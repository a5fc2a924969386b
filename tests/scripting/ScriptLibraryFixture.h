// Runs scripts on a document as the program does, without windows.
#pragma once

#include <gtest/gtest.h>

#include <initializer_list>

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

  struct TCase {
    const char* Script;
    const char* Result;  // or what the error says
  };
  // One after the other, on the same document.
  void Check(std::initializer_list<TCase> cases) {
    for (const TCase& item : cases) {
      SCOPED_TRACE(item.Script);
      QString result;
      try {
        result = Run(item.Script);
      } catch (const TScriptError& error) {
        result = error.what();
      }
      EXPECT_EQ(result.toStdString(), item.Result);
    }
  }
};
