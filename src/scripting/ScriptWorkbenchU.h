// The script workbench without its window: the script of a document with its breakpoints, watches
// and bookmarks, and what compiles, runs and debugs it.
//
// The text is written into the document's script store as it is typed, so whoever saves the
// document saves all of it. Without a document there is a text of its own.
//
// A running script does not return to its caller before it ends. While it is held, events are
// handled there, so that the user can look around, step and go on. Lines count from 0 here, as in
// the editor.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "scripting/ScriptLibrariesU.h"

struct TScriptMessage {
  QString Text;
  int Line = -1;  // in the editor; -1 for none
  int Column = 0;
  bool IsError = false;  // or a hint
};

struct TScriptBreakpoint {
  int Line = 0;
  bool IsEnabled = true;  // for the eye; the script stops all the same
  QString Text;           // of the line when the breakpoint was set
};

struct TScriptBookmark {
  int Number = 0;
  int Line = 0;
  QString Text;
};

// What a view has to bring up to date.
enum class TWorkbenchChange {
  Script,  // another one: everything
  State,   // it runs, is held or has ended
  Messages,
  Error,  // there is a new one, to be shown to the user
  Marks,  // breakpoints and bookmarks
  Watches,
  Output,
  Results  // of the document
};

// Takes "Create" and "Free" out of a completion: the program's objects are not for scripts to make.
void RemoveCreateFreeItems(QStringList& items);

class TScriptWorkbench final : private TDocumentListener {
 public:
  static constexpr int BookmarkCount = 10;

  explicit TScriptWorkbench(TScriptWindows& windows);
  ~TScriptWorkbench();
  TScriptWorkbench(const TScriptWorkbench&) = delete;
  TScriptWorkbench& operator=(const TScriptWorkbench&) = delete;

  TScriptWindows& Windows;
  TScriptOutput Output;
  std::function<void(TWorkbenchChange)> OnChanged;

  // --- The document whose script it is; null for none. While a script runs it stays the same.
  void ShowDocument(TDocument* document);
  TDocument* Document() const { return FDocument; }

  TRVScriptResultList& Results() { return Store().Results; }

  // --- The text
  const QString& Source() const { return FSource; }
  int LineCount() const { return int(FSource.count(u'\n')) + 1; }
  void SetSource(const QString& text);  // as the user has changed it
  // What belongs to lines follows them: so many came in before a line, or went from there on when
  // the number is negative.
  void MoveLines(int line, int count);
  bool IsBasic() const { return FIsBasic; }
  void SetBasic(bool isBasic);  // not while it runs
  // What may be written at a place of a text in the language at hand.
  QStringList Completion(const QString& source, qsizetype position);
  static QString NameOf(const QString& item);  // of the completion, as it is written

  // --- Running
  bool IsRunning() const;
  bool IsPaused() const;
  bool Compile();  // false with errors, which are among the messages
  // Each begins a run or lets a held script go on. False when the run did not begin or ended with
  // an error.
  bool Run();
  void StepOver();
  void TraceInto();
  void Pause();
  void Reset();
  int ActiveLine() const;  // where the script is held; -1 when it is not
  bool IsCompiled() const;
  std::set<int> ExecutableLines() const;        // none once the text is another one
  QString Evaluate(const QString& expression);  // throws
  // The text compiled, which can be run as a script file and used as a unit. Throws when it has
  // errors.
  QByteArray CompiledCode();

  // --- Messages
  const std::vector<TScriptMessage>& Messages() const { return FMessages; }
  void ClearScriptMessages();
  // Lists the errors and hints of a scripter that runs another text than the one here, as a script
  // file.
  void ListErrorsOf(TScripter& scripter);

  // --- Breakpoints
  const std::vector<TScriptBreakpoint>& Breakpoints() const { return FBreakpoints; }
  void AddBreakpoint(int line, bool isEnabled = true);  // nothing where there is one
  void DeleteBreakpoint(int line);
  void ToggleBreakpoint(int line);
  void EnableBreakpoint(int index, bool isEnabled);
  void EnableAllBreakpoints(bool isEnabled);
  void DeleteAllBreakpoints();

  // --- Watches
  const std::vector<TScriptWatch>& Watches() const { return FWatches; }
  QString WatchText(const TScriptWatch& watch) const;
  void AddWatch(const QString& expression, bool isEnabled = true);
  void EditWatch(int index, const QString& expression);
  void DeleteWatch(int index);
  void EnableWatch(int index, bool isEnabled);
  void EnableAllWatches(bool isEnabled);
  void DeleteAllWatches();

  // --- Bookmarks, in the order of their numbers
  const std::vector<TScriptBookmark>& Bookmarks() const { return FBookmarks; }
  int GetBookmarkLine(int number) const;  // -1 when there is none
  void SetBookmark(int number, int line);
  void DeleteBookmark(int number);
  // Takes the bookmark away when the line has any.
  void ToggleBookmark(int number, int line);
  void DeleteAllBookmarks();

  // The document gets the output as it is now. Done after every run.
  void KeepOutput();

 private:
  void DocumentChanged(TDocument& document, TDocumentChange change) override;
  void DocumentCloses(TDocument& document) override;

  TRVScriptStore& Store() { return FDocument ? FDocument->Script() : FOwnScript; }
  void LoadScriptFromNetwork();
  void ReplaceScript();
  void KeepMarks();
  void KeepWatches();
  void BackUp(const QString& name) const;
  void Tell(TWorkbenchChange change) const {
    if (OnChanged) OnChanged(change);
  }

  TScripter& Scripter();  // of the language at hand
  const TScripter* Existing() const;
  bool Start(bool isHeld);
  bool AddScriptMessage(const TScriptMessage& message);  // false when it is listed already
  void AddError(const TScriptError& error, bool isOfText);
  void ListMessagesOf(TScripter& scripter, bool isOfText);
  void ApplyBreakpoints();
  int PlaceOf(int compiledLine) const;
  void RefreshWatches();
  QString LineText(int line) const { return FSource.section(u'\n', line, line); }

  TDocument* FDocument = nullptr;
  TRVScriptStore FOwnScript;
  // The document got another script, or ended, while this one ran.
  bool FIsReplaced = false;

  QString FSource;
  bool FIsBasic = false;
  bool FIsChanged = true;    // since it was compiled
  std::vector<int> FPlaces;  // where each line that was compiled stands now; -1 when it is gone
  std::vector<TScriptMessage> FMessages;
  std::map<int, int> FHintsOfLines;  // how many are listed of each
  std::vector<TScriptBreakpoint> FBreakpoints;
  std::set<int> FHandedOver;  // compiled lines where the scripter has one
  std::vector<TScriptWatch> FWatches;
  std::vector<TScriptBookmark> FBookmarks;

  std::unique_ptr<TProgramScripter> FPrograms[2];  // Pascal and Basic
};
