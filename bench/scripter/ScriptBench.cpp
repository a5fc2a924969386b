// Scripts beside the same work in the machine's python3: what engineers write, from loops to
// elimination, sorting and reading the properties of elements. Both are measured by turns in one
// run, and the best time of each counts. The ratios only inform, since one python3 is faster than
// another. The program fails when a script has another result than it has there, or when calling a
// compiled routine of ten lines takes 2 µs.
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QProcess>
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <unordered_map>

#include "scripter/ScripterU.h"

namespace {

// One piece of work written twice. `Script` has to define a function `Work` and `Python` a
// function `work`, and both have to return a value that reads the same as text.
struct TWork {
  const char* Name;
  double Aim;  // how many times as fast as python3
  const char* Script;
  const char* Python;
  TScriptLanguage Language = TScriptLanguage::Pascal;
};

// Several scripts add to a variable they never set, so they count on locals starting at zero.
// Results are whole numbers, cut with `Trunc` and `int` where the work uses fractions, so that
// their texts can be compared. Some can be checked by hand: "loops" gains 3 in every three steps
// and loses the last 1,000,000, which leaves -1; "recursion" gives 75025; "properties" gives 300 *
// 1.5 * 5050 = 2272500; "splitting" adds 14 + 7 in each of 20,000 rounds, which makes 420000.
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
)"},
                           {"elimination", 3,
                            R"(var a: array of array of Double;
procedure Fill(n: Integer);
var i, j: Integer;
begin
  SetLength(a, n, n + 1);
  for i := 0 to n - 1 do
    for j := 0 to n do
    begin
      a[i, j] := (i * 37 + j * 17) mod 101;
      if i = j then a[i, j] := a[i, j] + 200;
    end;
end;
function Solve(n: Integer): Double;
var i, j, k: Integer; f, s: Double; x: array of Double;
begin
  for k := 0 to n - 1 do
    for i := k + 1 to n - 1 do
    begin
      f := a[i, k] / a[k, k];
      for j := k to n do a[i, j] := a[i, j] - f * a[k, j];
    end;
  SetLength(x, n);
  for i := n - 1 downto 0 do
  begin
    s := a[i, n];
    for j := i + 1 to n - 1 do s := s - a[i, j] * x[j];
    x[i] := s / a[i, i];
  end;
  Result := x[0];
end;
function Work;
begin
  Fill(100);
  Result := Trunc(Solve(100) * 1E9);
end;)",
                            R"(def solve(a, n):
    for k in range(n):
        for i in range(k + 1, n):
            f = a[i][k] / a[k][k]
            for j in range(k, n + 1): a[i][j] = a[i][j] - f * a[k][j]
    x = [0.0] * n
    for i in range(n - 1, -1, -1):
        s = a[i][n]
        for j in range(i + 1, n): s = s - a[i][j] * x[j]
        x[i] = s / a[i][i]
    return x[0]
def work():
    a = [[(i * 37 + j * 17) % 101 + (200.0 if i == j else 0.0) for j in range(101)]
         for i in range(100)]
    return int(solve(a, 100) * 1e9)
)"},
                           {"quicksort", 3,
                            R"(procedure Sort(var a: array of Integer; lo, hi: Integer);
var i, j, p, t: Integer;
begin
  i := lo; j := hi; p := a[(lo + hi) div 2];
  repeat
    while a[i] < p do i := i + 1;
    while a[j] > p do j := j - 1;
    if i <= j then
    begin
      t := a[i]; a[i] := a[j]; a[j] := t;
      i := i + 1; j := j - 1;
    end;
  until i > j;
  if lo < j then Sort(a, lo, j);
  if i < hi then Sort(a, i, hi);
end;
function Work;
var i, r: Integer; a: array of Integer;
begin
  SetLength(a, 50000); r := 12345;
  for i := 0 to High(a) do
  begin
    r := (r * 1103515245 + 12345) mod 2147483648; a[i] := r;
  end;
  Sort(a, 0, High(a));
  Result := a[25000];
end;)",
                            R"(def sort(a, lo, hi):
    i = lo; j = hi; p = a[(lo + hi) // 2]
    while i <= j:
        while a[i] < p: i = i + 1
        while a[j] > p: j = j - 1
        if i <= j:
            t = a[i]; a[i] = a[j]; a[j] = t
            i = i + 1; j = j - 1
    if lo < j: sort(a, lo, j)
    if i < hi: sort(a, i, hi)
def work():
    a = [0] * 50000; r = 12345
    for i in range(50000):
        r = (r * 1103515245 + 12345) % 2147483648; a[i] = r
    sort(a, 0, 49999)
    return a[25000]
)"},
                           {"sieve", 3,
                            R"(function Work;
var i, j, c: Integer; s: array of Boolean;
begin
  SetLength(s, 200001);
  for i := 2 to 200000 do s[i] := True;
  for i := 2 to 200000 do
    if s[i] then
    begin
      c := c + 1;
      j := i + i;
      while j <= 200000 do begin s[j] := False; j := j + i end;
    end;
  Result := c;
end;)",
                            R"(def work():
    s = [False] * 200001; c = 0
    for i in range(2, 200001): s[i] = True
    for i in range(2, 200001):
        if s[i]:
            c = c + 1
            j = i + i
            while j <= 200000: s[j] = False; j = j + i
    return c
)"},
                           {"properties", 3,
                            R"(function Work;
var i, k: Integer; sum: Double;
begin
  for k := 1 to 300 do
    for i := 1 to 100 do
      sum := sum + Network.Element[i]['Length'] * Network.Element[i]['Size'];
  Result := Trunc(sum);
end;)",
                            R"(class Element:
    def __init__(self, values): self.values = values
    def __getitem__(self, name): return self.values[name]
class Network:
    def __init__(self):
        self.rows = {i: {'Length': 1.5, 'Size': float(i)} for i in range(1, 101)}
    def element(self, i): return Element(self.rows[i])
network = Network()
def work():
    sum = 0.0
    for k in range(300):
        for i in range(1, 101):
            sum = sum + network.element(i)['Length'] * network.element(i)['Size']
    return int(sum)
)"},
                           {"splitting", 1,
                            R"(Function Work()
  line = "12;pump station 4;100.25;DN 100;steel;0.045;north;2026-12-25"
  For i = 1 To 20000
    parts = Split(line, ";")
    n = n + Len(parts(1)) + UBound(parts)
  Next
  Work = n
End Function)",
                            R"(def work():
    line = '12;pump station 4;100.25;DN 100;steel;0.045;north;2026-12-25'; n = 0
    for i in range(20000):
        parts = line.split(';')
        n = n + len(parts[1]) + len(parts) - 1
    return n
)",
                            TScriptLanguage::Basic}};

// What a script sees of a network: elements by id, their properties by name.
struct TNetwork {
  struct TElement {
    // Length at 0 and size at 1, the numbers that `PropertyOf` returns.
    double Values[2];
  };
  // Elements of an `unordered_map` keep their address when others are added, so the pointers
  // handed to the scripter stay good as long as nothing is erased.
  std::unordered_map<int, TElement> Elements;
};

// Finds the position in `Values` without regard to case: 'Size' gives 1. An unknown name gives -1,
// which callers have to test before they index.
int PropertyOf(const QString& name) {
  static const QHash<QString, int> properties{{"length", 0}, {"size", 1}};
  return properties.value(name.toLower(), -1);
}

// Fills the network with ids 1 to 100, each with length 1.5 and its id as size, the same rows as
// the Python text of "properties" has. The scripter gets a pointer to `network`, so the network
// has to outlive it.
void AddNetwork(TScripter& scripter, TNetwork& network) {
  for (int i = 1; i <= 100; ++i) network.Elements[i] = {{1.5, double(i)}};
  scripter.AddClass<TNetwork::TElement>("TElement")
      .DefaultProperty("Value[Name]: Float", [](TScriptCall& call) {
        const int property = call.NumberOf(0, PropertyOf);
        // An unknown name sets no result. For element 7, 'Size' has number 1 and gives 7.
        if (property >= 0) call.SetResult(call.Self<TNetwork::TElement>().Values[property]);
      });
  scripter.AddClass<TNetwork>("TNetwork").Property("Element[Id]: TElement", [](TScriptCall& call) {
    // The lambda below takes the pointer and the id by value and nothing of `call`, so it does not
    // depend on this call still being there when it looks the element up.
    TNetwork* self = &call.Self<TNetwork>();
    const int id = call.Integer(0);
    call.SetResult(call.Scripter().Found<TNetwork::TElement>([self, id] {
      const auto found = self->Elements.find(id);
      // An id that is not in the network gives a null pointer instead of a new, empty element,
      // which `operator[]` would have added.
      return found == self->Elements.end() ? nullptr : &found->second;
    }));
  });
  scripter.AddObject("Network", &network);
}

// The best one counts.
constexpr int Rounds = 7;

// The processor's time in ms, which other programs do not lengthen much.
template <class TTask>
double TimeOf(TTask task) {
  // `clock` counts ticks of this process alone, so time spent waiting is left out. Python measures
  // itself with `process_time`, which is the same kind of time. With a million ticks a second,
  // 2,500 ticks give 2.5 ms.
  const std::clock_t start = std::clock();
  task();
  return double(std::clock() - start) * 1000 / CLOCKS_PER_SEC;
}

// Starts one Python process that holds all the works, then runs each work by turns here and there.
// Returns false at the first differing result or when an answer does not come, and true when
// python3 cannot be started. A ratio below its aim is only printed.
bool HasSameResultsAsPython() {
  QString source = "import time, sys\nworks = []\n";
  // Every text defines `work` again, so it is put in the list at once, before the next one takes
  // the name. Helpers such as `clamp` or `sort` stay global and are looked up when called, so no
  // two works may use the same name for different helpers. Each text has to end with a line break,
  // or the `append` would run into its last line.
  for (const TWork& work : Works) source += QString(work.Python) + "works.append(work)\n";
  // One number of a work a line in, its time and result out.
  source += R"(for line in sys.stdin:
    start = time.process_time()
    result = works[int(line)]()
    print((time.process_time() - start) * 1000, result, flush=True)
)";
  QProcess python;
  // The program goes in as an argument, which leaves standard input free for the numbers of the
  // works.
  python.start("python3", {"-c", source});
  if (!python.waitForStarted()) {
    std::printf("There is no python3 to compare with.\n");
    return true;
  }
  for (std::size_t i = 0; i < std::size(Works); ++i) {
    const TWork& work = Works[i];
    // Declared before the scripter, and so destroyed after it, because the scripter holds a
    // pointer to it.
    TNetwork network;
    TScripter scripter(work.Language);
    AddNetwork(scripter, network);
    scripter.SetSource(work.Script);
    // Compiled before the rounds, so that the times hold only the running, as they do in Python,
    // which has defined its functions by then.
    scripter.Compile();
    double own = 1e9, other = 1e9;
    for (int round = 0; round < Rounds; ++round) {
      QString result;
      own = std::min(own, TimeOf([&] { result = scripter.Call("Work").ToText(); }));
      // The position in `Works` is also the position in Python's list, since both were filled in
      // the same order.
      python.write(QByteArray::number(int(i)) + "\n");
      // Output may arrive in pieces, so this waits until a whole line is there. Each wait may take
      // up to 60 seconds; after that the comparison fails.
      while (!python.canReadLine())
        if (!python.waitForReadyRead(60000)) return false;
      // The line holds the time in ms, a space and the result, so a result must not contain a
      // space itself.
      const QStringList answer = QString(python.readLine()).trimmed().split(' ');
      other = std::min(other, answer[0].toDouble());
      // Checked in every round, not only the first. `value(1)` gives an empty text when the result
      // is missing, where `[1]` would read past the end.
      if (answer.value(1) != result) {
        std::printf("%s: %s here, %s in python3\n", work.Name, qPrintable(result),
                    qPrintable(answer.value(1)));
        return false;
      }
    }
    // Best time against best time: 50 ms in Python and 10 ms here make 5 times as fast.
    const double ratio = other / own;
    std::printf("%-12s %8.2f ms   python3 %8.2f ms   %5.1f times as fast%s\n", work.Name, own,
                other, ratio, ratio < work.Aim ? "   BELOW THE AIM" : "");
  }
  // The end of its input ends Python's loop, and with it the process; without this the wait below
  // would run until its timeout.
  python.closeWriteChannel();
  python.waitForFinished();
  return true;
}

// The main block at the end makes the same call that `CallRoutine` makes from outside, so
// `Execute` has something to run. With 10 and 998 the velocity is about 1.28, so the branch for
// more than 3 is tested but not taken.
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

// The source is compiled before the loop, so this measures the call by name, including the making
// of its two arguments.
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
  // The bytes are made once outside the loop; a pass covers loading them and running the main
  // block.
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
    // Set anew in every pass, so that each one starts from the text again.
    scripter.SetSource(TenLines);
    scripter.Compile();
  }
}
BENCHMARK(Compile);

void CreateScripter(benchmark::State& state) {
  // The scripter is destroyed at the end of each pass, so the time covers making and removing it.
  for (auto _ : state) TScripter scripter(TScriptLanguage::Basic);
}
BENCHMARK(CreateScripter);

}  // namespace

int main(int argc, char** argv) {
  QCoreApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();

  // Measured apart from the benchmarks above, whose times are only printed, because the exit code
  // depends on this one.
  TScripter scripter(TScriptLanguage::Pascal);
  scripter.SetSource(TenLines);
  scripter.Compile();
  double best = 1e9;
  for (int round = 0; round < Rounds; ++round)
    best =
        std::min(best, TimeOf([&] {
                         // 10,000 calls in T ms take T / 10 µs each, hence the division by 10: 12
                         // ms make 1.2 µs.
                         for (int i = 0; i < 10000; ++i)
                           scripter.Call("PressureLoss", {TScriptValue(10.0), TScriptValue(998.0)});
                       }) / 10);
  std::printf("A call of ten lines takes %.2f µs%s\n", best, best < 2 ? "" : "   TOO SLOW");
  // The comparison stands first, so it runs and prints even when the call was too slow. Exactly 2
  // µs already fails.
  return HasSameResultsAsPython() && best < 2 ? 0 : 1;
}
