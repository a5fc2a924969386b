// Scripts beside the same work in the machine's python3: loops, calls, texts and arrays. Both are
// measured by turns in one run and the best time of each counts, so that the ratio holds on a busy
// machine too. The program fails when a ratio falls more than a fifth below its aim or when calling
// a compiled routine of ten lines takes 2 µs.
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QProcess>
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <map>

#include "scripter/ScripterU.h"

namespace {

struct TWork {
  const char* Name;
  double Aim;  // how many times as fast as python3
  const char* Pascal;
  const char* Python;
};

constexpr TWork Works[] = {{"loops", 5,
                            R"(function Work;
var i, s: Integer;
begin
  for i := 1 to 1000000 do
    if i mod 3 = 0 then s := s + i * 2 else s := s - i;
  Result := s;
end;)",
                            R"(def work():
    s = 0
    for i in range(1, 1000001):
        if i % 3 == 0: s = s + i * 2
        else: s = s - i
    return s
)"},
                           {"while loops", 5,
                            R"(function Work;
var i, x, y: Double;
begin
  i := 0; x := 0.5; y := 0;
  while i < 500000 do
  begin
    x := x * 3.7 * (1 - x);
    if x > 0.5 then y := y + x;
    i := i + 1;
  end;
  Result := Trunc(y);
end;)",
                            R"(def work():
    i = 0.0; x = 0.5; y = 0.0
    while i < 500000:
        x = x * 3.7 * (1 - x)
        if x > 0.5: y = y + x
        i = i + 1
    return int(y)
)"},
                           {"calls", 5,
                            R"(function Clamp(value, low, high);
begin
  if value < low then Result := low
  else if value > high then Result := high
  else Result := value;
end;
function Work;
var i, s: Integer;
begin
  for i := 1 to 500000 do s := s + Clamp(i, 1000, 400000);
  Result := s;
end;)",
                            R"(def clamp(value, low, high):
    if value < low: return low
    if value > high: return high
    return value
def work():
    s = 0
    for i in range(1, 500001): s = s + clamp(i, 1000, 400000)
    return s
)"},
                           {"recursion", 5,
                            R"(function Fib(n);
begin
  if n < 2 then Result := n else Result := Fib(n - 1) + Fib(n - 2);
end;
function Work; begin Result := Fib(25); end;)",
                            R"(def fib(n):
    if n < 2: return n
    return fib(n - 1) + fib(n - 2)
def work(): return fib(25)
)"},
                           {"texts", 1,
                            R"(function Work;
var i, n: Integer; s, t: string;
begin
  n := 0;
  for i := 1 to 100000 do s := s + Chr(97 + i mod 26);
  for i := 1 to Length(s) do if s[i] = 'e' then n := n + 1;
  for i := 1 to 50000 do
  begin
    t := Copy(s, i, 5);
    if Pos('e', t) > 0 then n := n + 1;
    t := UpperCase(t) + IntToStr(i);
    n := n + Length(t);
  end;
  Result := n;
end;)",
                            R"(def work():
    n = 0; s = ''
    for i in range(1, 100001): s = s + chr(97 + i % 26)
    for i in range(len(s)):
        if s[i] == 'e': n = n + 1
    for i in range(1, 50001):
        t = s[i - 1:i + 4]
        if t.find('e') >= 0: n = n + 1
        t = t.upper() + str(i)
        n = n + len(t)
    return n
)"},
                           {"arrays", 1,
                            R"(function Work;
var i, j, n: Integer; a: array of Integer;
begin
  SetLength(a, 100000);
  for i := 0 to 99999 do a[i] := (i * 7919) mod 1000003;
  for j := 1 to 3 do
    for i := 1 to 99999 do
      if a[i - 1] > a[i] then begin n := a[i]; a[i] := a[i - 1]; a[i - 1] := n; end;
  n := 0;
  for i := 0 to High(a) do n := n + a[i] * (i mod 7);
  Result := n;
end;)",
                            R"(def work():
    a = [0] * 100000
    for i in range(100000): a[i] = (i * 7919) % 1000003
    for j in range(3):
        for i in range(1, 100000):
            if a[i - 1] > a[i]:
                n = a[i]; a[i] = a[i - 1]; a[i - 1] = n
    n = 0
    for i in range(len(a)): n = n + a[i] * (i % 7)
    return n
)"}};

constexpr int Rounds = 7;

// The processor's time in ms, which other programs do not lengthen much.
template <class TTask>
double TimeOf(TTask task) {
  const std::clock_t start = std::clock();
  task();
  return double(std::clock() - start) * 1000 / CLOCKS_PER_SEC;
}

bool CompareWithPython() {
  QString source = "import time, sys\nworks = []\n";
  for (const TWork& work : Works) source += QString(work.Python) + "works.append(work)\n";
  // One number of a work a line in, its time and result out.
  source += R"(for line in sys.stdin:
    start = time.process_time()
    result = works[int(line)]()
    print((time.process_time() - start) * 1000, result, flush=True)
)";
  QProcess python;
  python.start("python3", {"-c", source});
  if (!python.waitForStarted()) {
    std::printf("There is no python3 to compare with.\n");
    return true;
  }
  bool isGood = true;
  for (std::size_t i = 0; i < std::size(Works); ++i) {
    const TWork& work = Works[i];
    TScripter scripter(TScriptLanguage::Pascal);
    scripter.SetSource(work.Pascal);
    scripter.Compile();
    double own = 1e9, other = 1e9;
    for (int round = 0; round < Rounds; ++round) {
      QString result;
      own = std::min(own, TimeOf([&] { result = scripter.Call("Work").ToText(); }));
      python.write(QByteArray::number(int(i)) + "\n");
      while (!python.canReadLine())
        if (!python.waitForReadyRead(60000)) return false;
      const QStringList answer = QString(python.readLine()).trimmed().split(' ');
      other = std::min(other, answer[0].toDouble());
      if (answer.value(1) != result) {
        std::printf("%s: %s here, %s in python3\n", work.Name, qPrintable(result),
                    qPrintable(answer.value(1)));
        return false;
      }
    }
    const double ratio = other / own;
    std::printf("%-12s %8.2f ms   python3 %8.2f ms   %5.1f times as fast%s\n", work.Name, own,
                other, ratio, ratio < work.Aim ? "   BELOW THE AIM" : "");
    isGood &= ratio >= work.Aim * 0.8;
  }
  python.closeWriteChannel();
  python.waitForFinished();
  return isGood;
}

const char* const TenLines = R"(function PressureLoss(flow, density);
var velocity, factor: Double;
begin
  velocity := flow / density / 0.00785;
  factor := 0.02;
  if velocity > 3 then
    factor := factor * 1.1;
  Result := factor * 100 / 0.1 * density * velocity * velocity / 2;
end;
begin Result := PressureLoss(10, 998); end.)";

void CallRoutine(benchmark::State& state) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(TenLines);
  scripter.Compile();
  for (auto _ : state)
    benchmark::DoNotOptimize(
        scripter.Call("PressureLoss", {TScriptValue(10.0), TScriptValue(998.0)}));
}
BENCHMARK(CallRoutine);

// As a calculation does it: every evaluation loads the code again.
void LoadAndExecute(benchmark::State& state) {
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(TenLines);
  const QByteArray code = scripter.SaveCode();
  for (auto _ : state) {
    scripter.LoadCode(code);
    benchmark::DoNotOptimize(scripter.Execute());
  }
}
BENCHMARK(LoadAndExecute);

void Compile(benchmark::State& state) {
  TScripter scripter(TScriptLanguage::Pascal);
  for (auto _ : state) {
    scripter.SetSource(TenLines);
    scripter.Compile();
  }
}
BENCHMARK(Compile);

void CreateScripter(benchmark::State& state) {
  for (auto _ : state) TScripter scripter(TScriptLanguage::Basic);
}
BENCHMARK(CreateScripter);

}  // namespace

int main(int argc, char** argv) {
  QCoreApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();

  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(TenLines);
  scripter.Compile();
  double best = 1e9;
  for (int round = 0; round < Rounds; ++round)
    best =
        std::min(best, TimeOf([&] {
                         for (int i = 0; i < 10000; ++i)
                           scripter.Call("PressureLoss", {TScriptValue(10.0), TScriptValue(998.0)});
                       }) / 10);
  std::printf("A call of ten lines takes %.2f µs%s\n", best, best < 2 ? "" : "   TOO SLOW");
  return CompareWithPython() && best < 2 ? 0 : 1;
}
