#include "scripting/ScriptSystemU.h"

#include <QElapsedTimer>
#include <QFileInfo>

#include "foundation/FileUtilsU.h"
#include "foundation/RegressionFitU.h"
#include "foundation/TextUtilsU.h"
#include "platform/FilesU.h"
#include "platform/NumberFormatU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"
#include "scripting/ScriptRecordU.h"
#include "scripting/ScriptScripterU.h"
#include "scripting/ScriptWaitingU.h"

namespace {

// What the desktop answers when it has opened a file; any number above 32 means that.
constexpr int Opened = 33;

// Scripts write names for any system.
qsizetype StartOfName(const QString& path) {
  return std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\')) + 1;
}

bool IsFile(const QString& fileName) {
  return !fileName.isEmpty() && QFileInfo(FindPath(fileName)).isFile();
}

void AddFiles(TScripter& scripter) {
  scripter.AddRoutine("GetTempFilename(): String",
                      [](TScriptCall& call) { call.SetResult(GetTempFileNameInTempFolder()); });
  scripter.AddRoutine("GetTempFilenameEx(Path): String", [](TScriptCall& call) {
    const QString folder = call.Text(0);
    call.SetResult(folder.isEmpty() ? GetTempFileNameInTempFolder() : GetTempFileNameIn(folder));
  });
  scripter.AddRoutine("FileExists(FileName): Boolean",
                      [](TScriptCall& call) { call.SetResult(IsFile(call.Text(0))); });
  scripter.AddRoutine("ExtractFilename(FileName): String", [](TScriptCall& call) {
    const QString path = call.Text(0);
    call.SetResult(path.mid(StartOfName(path)));
  });
  scripter.AddRoutine("ChangeFileExt(FileName, Extension): String", [](TScriptCall& call) {
    const QString path = call.Text(0);
    const qsizetype dot = path.lastIndexOf(u'.');
    call.SetResult((dot < StartOfName(path) ? path : path.left(dot)) + call.Text(1));
  });
  scripter.AddRoutine("SaveTextToFile(Text, FileName): Boolean", [](TScriptCall& call) {
    RequireFolder(call.Text(1));
    SaveTextToFile(call.Text(1), JoinLines(SplitLines(call.Text(0))));
    call.SetResult(true);
  });
  scripter.AddRoutine("LoadTextFromFile(FileName): String",
                      [](TScriptCall& call) { call.SetResult(LoadTextFromFile(call.Text(0))); });
  scripter.AddRoutine("Execute(Filename): Integer", [](TScriptCall& call) {
    const bool isThere = IsFile(call.Text(0));
    if (isThere) ShellOpen(call.Text(0));
    call.SetResult(isThere ? Opened : 0);
  });
  scripter.AddRoutine("GetCommonFolder(): String", [](TScriptCall& call) {
    call.SetResult(AppSettings().GetCommonDocumentsPath());
  });
  scripter.AddRoutine("GetApplicationFolder(): String", [](TScriptCall& call) {
    call.SetResult(WithoutDelimiter(AppSettings().ApplicationPath()));
  });
}

void SmoothDataPoints(TScriptCall& call) {
  const TExtVariantList* given = RecordArgument(call, 0);
  TExtVariantList* fitted = RecordArgument(call, 1);
  if (!given || !fitted || given->Count() != fitted->Count()) return;
  std::vector<double> x, y;
  for (int i = 0; i < given->Count(); ++i) {
    x.push_back(VarToFloat(given->GetValue(i)));
    y.push_back(VarToFloat(fitted->GetValue(i)));
  }
  SmoothXY(x, y, call.Integer(2));
  for (int i = 0; i < fitted->Count(); ++i) fitted->SetValue(i, y[std::size_t(i)]);
}

void AddNumbers(TScripter& scripter) {
  // The form with three arguments gives that many decimals; the language's own has a format before.
  scripter.AddRoutine("FloatToStrF(Value, Precision, Digits, Last?): String",
                      [withFormat = scripter.FindRoutine("floattostrf")->Get](TScriptCall& call) {
                        if (call.Count() > 3) return withFormat(call);
                        call.SetResult(FormatFloat(call.Float(0), TFloatFormat::Fixed,
                                                   std::clamp(call.Integer(1), 1, 18),
                                                   std::clamp(call.Integer(2), 0, 18)));
                      });
  // Defined for all numbers: -4 to 0.5 is -2.
  scripter.AddRoutine("Power(X, Y): Float", [](TScriptCall& call) {
    call.SetResult(SafePower(call.Float(0), call.Float(1)));
  });
  scripter.AddRoutine("SmoothDataPoints(XValues, var YValues, PolyOrder)", SmoothDataPoints);
}

void AddRoutines(TScripter& scripter) {
  scripter.AddRoutine("ExecuteSub(Name, Input?)", [](TScriptCall& call) {
    call.Scripter().Call(call.Text(0), RoutineArguments(call, 1));
  });
  scripter.AddRoutine("ExecuteFunc(Name, Input?): Variant", [](TScriptCall& call) {
    call.SetResult(call.Scripter().Call(call.Text(0), RoutineArguments(call, 1)));
  });
  scripter.AddRoutine("PauseScripter()", [](TScriptCall& call) { call.Scripter().Pause(); });
  // The user can work with the program meanwhile.
  scripter.AddRoutine("Sleep(Seconds)", [](TScriptCall& call) {
    QElapsedTimer time;
    time.start();
    WaitUntil(
        call.Scripter(), [&] { return double(time.elapsed()) >= call.Float(0) * 1000; },
        QEventLoop::AllEvents);
  });
}

}  // namespace

void TRVSystemWrapperLibrary::Init(TScripter& scripter) {
  AddFiles(scripter);
  AddNumbers(scripter);
  AddRoutines(scripter);
  scripter.AddRoutine("Substitute(Text): String", [this](TScriptCall& call) {
    TDocument* document = FContext.Document();
    call.SetResult(document ? document->StationModel().Substitute(call.Text(0)) : call.Text(0));
  });
}
