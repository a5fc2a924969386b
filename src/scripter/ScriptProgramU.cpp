#include "scripter/ScriptProgramU.h"

#include <zlib.h>

#include <QDataStream>
#include <QIODevice>

#include "scripter/ScriptErrorU.h"

namespace {

constexpr char Magic[] = "RVSC";
constexpr std::uint16_t Version = 2;

[[noreturn]] void FailDamaged() {
  FailScript("_ScriptDamaged", "The compiled script is damaged. Compile it again from its source.");
}

// Counts are checked against the bytes left before anything is allocated.
class TProgramReader {
 public:
  explicit TProgramReader(const QByteArray& bytes) : FStream(bytes) {
    FStream.setVersion(QDataStream::Qt_6_4);
  }
  bool IsAtEnd() const { return FStream.atEnd(); }

  template <class T>
  void operator()(T& value) {
    if constexpr (std::is_enum_v<T>) {
      std::underlying_type_t<T> number = 0;
      (*this)(number);
      value = T(number);
    } else if constexpr (std::is_same_v<T, QString>) {
      std::uint32_t size = 0;
      (*this)(size);
      if (size > Left()) FailDamaged();
      QByteArray utf8(qsizetype(size), 0);
      if (FStream.readRawData(utf8.data(), int(size)) != int(size)) FailDamaged();
      value = QString::fromUtf8(utf8);
    } else {
      FStream >> value;
      if (FStream.status() != QDataStream::Ok) FailDamaged();
    }
  }
  std::size_t Count() {
    std::uint32_t count = 0;
    (*this)(count);
    if (count > Left()) FailDamaged();
    return count;
  }
  static constexpr bool IsReader = true;

 private:
  std::uint64_t Left() const { return std::uint64_t(FStream.device()->bytesAvailable()); }
  QDataStream FStream;
};

class TWriter {
 public:
  explicit TWriter(QByteArray& bytes) : FStream(&bytes, QIODevice::WriteOnly) {
    FStream.setVersion(QDataStream::Qt_6_4);
  }
  template <class T>
  void operator()(const T& value) {
    if constexpr (std::is_enum_v<T>) {
      FStream << std::underlying_type_t<T>(value);
    } else if constexpr (std::is_same_v<T, QString>) {
      const QByteArray utf8 = value.toUtf8();
      FStream << std::uint32_t(utf8.size());
      FStream.writeRawData(utf8.data(), int(utf8.size()));
    } else {
      FStream << value;
    }
  }
  static constexpr bool IsReader = false;

 private:
  QDataStream FStream;
};

// One description of the stored form for both directions.
template <class TIo, class T, class TItem>
void DescribeList(TIo& io, T& list, TItem item) {
  if constexpr (TIo::IsReader) {
    const std::size_t count = io.Count();
    list.clear();
    for (std::size_t i = 0; i < count; ++i) {
      list.emplace_back();
      item(list.back());
    }
  } else {
    io(std::uint32_t(list.size()));
    for (auto& entry : list) item(entry);
  }
}

template <class TIo, class TValue>
void DescribeValue(TIo& io, TValue& value) {
  if constexpr (TIo::IsReader) {
    std::uint8_t type = 0;
    io(type);
    qint64 integer = 0;
    double number = 0;
    QString text;
    switch (TScriptType(type)) {
      case TScriptType::Empty:
        value = {};
        return;
      case TScriptType::Null:
        value = TScriptValue::Null();
        return;
      case TScriptType::Boolean:
        io(integer);
        value = TScriptValue(integer != 0);
        return;
      case TScriptType::Integer:
        io(integer);
        value = TScriptValue(std::int64_t(integer));
        return;
      case TScriptType::Char:
        io(integer);
        value = TScriptValue(QChar(char16_t(integer)));
        return;
      case TScriptType::Float:
        io(number);
        value = TScriptValue(number);
        return;
      case TScriptType::DateTime:
        io(number);
        value = TScriptValue::DateTime(number);
        return;
      case TScriptType::Text:
        io(text);
        value = TScriptValue::SharedText(text);
        return;
      default:
        FailDamaged();
    }
  } else {
    const bool isText = value.IsText() && value.Type() != TScriptType::Char;
    io(std::uint8_t(isText ? TScriptType::Text : value.Type()));
    if (isText)
      io(value.ToText());
    else if (value.Type() == TScriptType::Float || value.Type() == TScriptType::DateTime)
      io(value.Float());
    else if (!value.IsNothing())
      io(qint64(value.Integer()));
  }
}

template <class TIo, class TRoutine>
void DescribeRoutine(TIo& io, TRoutine& routine) {
  io(routine.Name);
  io(routine.Unit);
  io(routine.Parameters);
  io(routine.Required);
  io(routine.Variables);
  io(routine.FrameSize);
  io(routine.Resume);
  io(routine.IsMain);
  if constexpr (TIo::IsReader) {
    const std::size_t count = io.Count();
    for (std::size_t i = 0; i < count; ++i) {
      bool isVar = false;
      io(isVar);
      routine.VarParameters.push_back(isVar);
      routine.HasVarParameters |= isVar;
    }
  } else {
    io(std::uint32_t(routine.VarParameters.size()));
    for (const bool isVar : routine.VarParameters) io(isVar);
  }
  DescribeList(io, routine.Defaults, [&](auto& value) { io(value); });
  DescribeList(io, routine.Code, [&](auto& code) {
    io(code.Code);
    io(code.N);
    io(code.A);
    io(code.B);
    io(code.C);
    io(code.D);
    io(code.E);
  });
  DescribeList(io, routine.Positions, [&](auto& position) {
    io(position.Line);
    io(position.Column);
    io(position.IsStatement);
  });
  DescribeList(io, routine.Tries, [&](auto& entry) {
    io(entry.From);
    io(entry.To);
    io(entry.Handler);
    io(entry.Register);
  });
  DescribeList(io, routine.Symbols, [&](auto& symbol) {
    io(symbol.Name);
    io(symbol.Register);
    io(symbol.IsVar);
  });
}

template <class TIo, class TProgram>
void DescribeProgram(TIo& io, TProgram& program) {
  io(program.IsBasic);
  io(program.GlobalCount);
  DescribeList(io, program.Libraries, [&](auto& name) { io(name); });
  DescribeList(io, program.Units, [&](auto& unit) {
    io(unit.Name);
    io(unit.Hash);
    io(unit.Types);
    io(unit.FirstGlobal);
    io(unit.GlobalCount);
    io(unit.Start);
    io(unit.Main);
    DescribeList(io, unit.Constants, [&](auto& constant) {
      io(constant.first);
      io(constant.second);
    });
  });
  DescribeList(io, program.Constants, [&](auto& value) { DescribeValue(io, value); });
  DescribeList(io, program.Imports, [&](auto& import) {
    io(import.Name);
    io(import.IsRoutine);
  });
  DescribeList(io, program.Names, [&](auto& name) { io(name); });
  DescribeList(io, program.Routines, [&](auto& routine) {
    if constexpr (TIo::IsReader) routine = std::make_shared<TScriptRoutine>();
    DescribeRoutine(io, *routine);
  });
}

void Require(bool condition) {
  if (!condition) FailDamaged();
}

template <class T>
bool IsIndex(std::int64_t index, const T& list) {
  return index >= 0 && std::uint64_t(index) < std::uint64_t(list.size());
}

// The machine trusts every operand, so each is checked here once.
void CheckRoutine(const TScriptProgram& program, const TScriptRoutine& routine,
                  const std::vector<bool>& isVariable) {
  Require(IsIndex(routine.Unit, program.Units));
  const TScriptUnit& unit = program.Units[std::size_t(routine.Unit)];
  const std::int64_t count = std::int64_t(routine.Code.size());
  Require(routine.Parameters >= 0 && routine.Parameters <= 255 && routine.Required >= 0 &&
          routine.Required <= routine.Parameters && routine.Variables > routine.Parameters &&
          routine.FrameSize >= routine.Variables && routine.FrameSize <= MaxScriptFrame);
  Require(std::int64_t(routine.VarParameters.size()) == routine.Parameters &&
          std::int64_t(routine.Defaults.size()) == routine.Parameters);
  Require(!routine.IsMain || (routine.Parameters == 0 && routine.FrameSize <= unit.GlobalCount));
  for (const std::int32_t value : routine.Defaults)
    Require(value == -1 || IsIndex(value, program.Constants));
  Require(count > 0 && std::int64_t(routine.Positions.size()) == count);

  const auto checkRegister = [&](std::int64_t index) {
    Require(index >= 0 && index < routine.FrameSize && !routine.IsVar(int(index)));
  };
  const auto checkRun = [&](std::int64_t first, int size) {
    Require(first + size <= routine.FrameSize);
    for (int i = 0; i < size; ++i) checkRegister(first + i);
  };
  const auto checkVar = [&](std::int64_t index) {
    Require(index < routine.Parameters && routine.IsVar(int(index)));
  };
  if (routine.Resume != -1) checkRun(routine.Resume, ScriptResumeRegisters);
  for (const TScriptSymbol& symbol : routine.Symbols)
    if (symbol.IsVar)
      checkVar(symbol.Register);
    else
      checkRegister(symbol.Register);
  for (const TScriptTry& entry : routine.Tries) {
    Require(entry.From >= 0 && entry.From <= entry.To && entry.To <= count);
    Require(IsIndex(entry.Handler, routine.Code));
    checkRegister(entry.Register);
  }

  for (std::int64_t place = 0; place < count; ++place) {
    const TScriptInstruction& code = routine.Code[std::size_t(place)];
    Require(int(code.Code) < ScriptCodeCount);
    const char* operands = ScriptOperands(code.Code);
    const std::int64_t values[] = {code.A, code.B, code.C, code.D, code.E};
    for (int i = 0; operands[i]; ++i) {
      const std::int64_t value = values[i];
      switch (operands[i]) {
        case 'r':
        case 'w':
          checkRegister(value);
          break;
        case 'R':
          Require(value == routine.Resume);
          break;
        case 'q':
          if (routine.IsVar(int(value)))
            checkVar(value);
          else
            checkRegister(value);
          break;
        case 'v':
          checkVar(value);
          break;
        case 'f':
          checkRun(value, code.N);
          break;
        case 'F':
          checkRun(value, code.N + 1);
          break;
        case 'G':
          checkRun(value, code.N + 2);
          break;
        case 'k':
          Require(IsIndex(value, program.Constants));
          break;
        case 'g':
          Require(IsIndex(value, isVariable) && isVariable[std::size_t(value)]);
          break;
        case 'c':
          Require(IsIndex(value, program.Routines));
          break;
        case 'i':
          Require(IsIndex(value, program.Imports));
          break;
        case 'n':
          Require(IsIndex(value, program.Names));
          break;
        case 'j':
          Require(value > 0 && place + value < count);
          break;
        case 'b':
          Require(value != 0 && place + value >= 0 && place + value < count);
          break;
        case 'l':
          Require(value <= 0 && place + value >= 0);
          break;
        case 'p':
          Require(value >= 0 && value < count);
          break;
        case 'a':
          for (std::int64_t before = 1; before <= value; ++before) {
            Require(place >= before);
            const TScriptInstruction& argument = routine.Code[std::size_t(place - before)];
            Require(argument.Code == TScriptCode::Argument && argument.A < code.N);
            if (argument.B == std::uint16_t(TScriptPlace::Register))
              checkRegister(argument.C);
            else if (argument.B == std::uint16_t(TScriptPlace::Global))
              Require(IsIndex(argument.D, isVariable) && isVariable[std::size_t(argument.D)]);
            else if (argument.B == std::uint16_t(TScriptPlace::Var))
              checkVar(argument.C);
            else if (argument.B == std::uint16_t(TScriptPlace::Item))
              checkRegister(argument.C);
            else
              FailDamaged();
          }
          break;
        default:
          break;
      }
    }
    if (operands[3] == 'i')
      Require(program.Imports[std::size_t(code.D)].IsRoutine ==
              (code.Code != TScriptCode::GetSymbol));
    if (code.Code == TScriptCode::Length) Require(code.N == 0 || !routine.IsVar(code.B));
    if (code.Code == TScriptCode::Convert)
      Require(code.D >= int(TScriptType::Boolean) && code.D <= int(TScriptType::Array));
    if (code.Code == TScriptCode::Operate)
      Require(code.D >= 0 && code.D <= int(TScriptOperator::In));
    if (code.Code == TScriptCode::GetItems || code.Code == TScriptCode::SetItems ||
        code.Code == TScriptCode::LendItem || code.Code == TScriptCode::ReturnItem)
      Require(code.N > 0 && code.B == 1);
    if (code.Code == TScriptCode::IsError || code.Code == TScriptCode::Fail)
      Require(program.Constants[std::size_t(code.D)].IsText());
    // The frame of the routine begins with the arguments, so no variable may lie there.
    if (code.Code == TScriptCode::Call || code.Code == TScriptCode::CallFromMain ||
        code.Code == TScriptCode::CallValue) {
      Require(code.C >= routine.Variables);
      for (int i = 1; i <= code.B; ++i) {
        const TScriptInstruction& argument = routine.Code[std::size_t(place - i)];
        Require((argument.B != std::uint16_t(TScriptPlace::Register) &&
                 argument.B != std::uint16_t(TScriptPlace::Item)) ||
                argument.C < code.C);
      }
    }
    if (code.Code == TScriptCode::RoutineOf)
      Require(!program.Routines[std::size_t(code.D)]->IsMain);
    if (code.Code == TScriptCode::Return) Require(!routine.IsMain);
    if (code.Code == TScriptCode::ReturnMain) Require(routine.IsMain);
    if (code.Code == TScriptCode::Call || code.Code == TScriptCode::CallFromMain) {
      Require(routine.IsMain == (code.Code == TScriptCode::CallFromMain));
      // Each var parameter gets the variable behind it, each other one a value.
      const TScriptRoutine& callee = *program.Routines[std::size_t(code.D)];
      Require(!callee.IsMain && code.N == callee.Parameters);
      std::vector<bool> given(std::size_t(code.N));
      for (int i = 1; i <= code.B; ++i) given[routine.Code[std::size_t(place - i)].A] = true;
      for (int i = 0; i < code.N; ++i) Require(given[std::size_t(i)] == callee.IsVar(i));
    }
  }
  const TScriptCode last = routine.Code.back().Code;
  Require(last == TScriptCode::Return || last == TScriptCode::ReturnMain);
}

}  // namespace

const char* ScriptOperands(TScriptCode code) {
  static const char* const operands[] = {
#define X(name, operands) operands,
      SCRIPT_INSTRUCTIONS(X)
#undef X
  };
  return operands[int(code)];
}

int TScriptProgram::FindRoutine(const QString& name) const {
  for (int i = int(Routines.size()) - 1; i >= 0; --i)
    if (Routines[std::size_t(i)]->Name.compare(name, Qt::CaseInsensitive) == 0) return i;
  return -1;
}

void TScriptProgram::Join(const TScriptProgram& other) {
  // Where each unit, routine and global of the other one comes to lie.
  std::vector<std::int32_t> units, routines(other.Routines.size());
  std::vector<std::int32_t> globals(std::size_t(other.GlobalCount));
  std::vector<bool> isNew;
  for (const TScriptUnit& unit : other.Units) {
    std::int32_t index = 0;
    while (IsIndex(index, Units) &&
           (Units[std::size_t(index)].Name.compare(unit.Name, Qt::CaseInsensitive) != 0 ||
            Units[std::size_t(index)].Hash != unit.Hash ||
            Units[std::size_t(index)].GlobalCount != unit.GlobalCount))
      ++index;
    isNew.push_back(!IsIndex(index, Units));
    units.push_back(index);
    if (isNew.back()) {
      Units.push_back(unit);
      Units.back().FirstGlobal = GlobalCount;
      GlobalCount += unit.GlobalCount;
    }
    for (int i = 0; i < unit.GlobalCount; ++i)
      globals[std::size_t(unit.FirstGlobal + i)] = Units[std::size_t(index)].FirstGlobal + i;
  }
  std::vector<std::int32_t> known(units.size());  // routines met of each unit that is there already
  std::int32_t next = std::int32_t(Routines.size());
  for (std::size_t i = 0; i < other.Routines.size(); ++i) {
    const auto unit = std::size_t(other.Routines[i]->Unit);
    if (isNew[unit]) {
      routines[i] = next++;
      continue;
    }
    std::int32_t skip = known[unit]++;
    std::size_t found = 0;
    while (found < Routines.size() && (Routines[found]->Unit != units[unit] || skip-- > 0)) ++found;
    if (found == Routines.size())
      FailScript("_ScriptUnitTwice", "The unit %1 is there in two versions. Compile all again.",
                 {other.Units[unit].Name});
    routines[i] = std::int32_t(found);
  }

  const auto constant = std::int32_t(Constants.size());
  const auto import = std::int32_t(Imports.size());
  const auto name = std::int32_t(Names.size());
  Constants.insert(Constants.end(), other.Constants.begin(), other.Constants.end());
  Imports.insert(Imports.end(), other.Imports.begin(), other.Imports.end());
  Names.insert(Names.end(), other.Names.begin(), other.Names.end());
  for (const QString& library : other.Libraries)
    if (!Libraries.contains(library, Qt::CaseInsensitive)) Libraries += library;

  for (std::size_t i = 0; i < units.size(); ++i) {
    if (!isNew[i]) continue;
    TScriptUnit& unit = Units[std::size_t(units[i])];
    if (unit.Start >= 0) unit.Start = routines[std::size_t(unit.Start)];
    if (unit.Main >= 0) unit.Main = routines[std::size_t(unit.Main)];
    for (auto& entry : unit.Constants) entry.second += constant;
  }
  for (std::size_t i = 0; i < other.Routines.size(); ++i) {
    const auto unit = std::size_t(other.Routines[i]->Unit);
    if (!isNew[unit]) continue;
    auto routine = std::make_shared<TScriptRoutine>(*other.Routines[i]);
    routine->Unit = units[unit];
    routine->Steps.clear();
    for (std::int32_t& value : routine->Defaults)
      if (value >= 0) value += constant;
    for (TScriptInstruction& code : routine->Code) {
      const bool isGlobal =
          code.Code == TScriptCode::Argument && code.B == std::uint16_t(TScriptPlace::Global);
      switch (isGlobal ? 'g' : ScriptOperands(code.Code)[3]) {
        case 'k':
          code.D += constant;
          break;
        case 'i':
          code.D += import;
          break;
        case 'n':
          code.D += name;
          break;
        case 'g':
          code.D = globals[std::size_t(code.D)];
          break;
        case 'c':
          code.D = routines[std::size_t(code.D)];
          break;
        default:
          break;
      }
    }
    Routines.push_back(std::move(routine));
  }
}

QByteArray TScriptProgram::Save() const {
  QByteArray body;
  {
    TWriter io(body);
    DescribeProgram(io, *this);
  }
  QByteArray result;
  QDataStream stream(&result, QIODevice::WriteOnly);
  stream.writeRawData(Magic, 4);
  stream << Version
         << std::uint32_t(crc32(0, reinterpret_cast<const Bytef*>(body.data()), uInt(body.size())));
  return result + body;
}

std::shared_ptr<TScriptProgram> TScriptProgram::Load(const QByteArray& bytes) {
  if (!bytes.startsWith(Magic)) FailScript("_ScriptNotCompiled", "This is not a compiled script.");
  QDataStream head(bytes.mid(4, 6));
  std::uint16_t version = 0;
  std::uint32_t sum = 0;
  head >> version >> sum;
  if (head.status() != QDataStream::Ok) FailDamaged();
  if (version != Version)
    FailScript("_ScriptVersion",
               "The script was compiled by another version of the program. Compile it again from "
               "its source.");
  const QByteArray body = bytes.mid(10);
  if (crc32(0, reinterpret_cast<const Bytef*>(body.data()), uInt(body.size())) != sum)
    FailDamaged();
  auto program = std::make_shared<TScriptProgram>();
  TProgramReader io(body);
  DescribeProgram(io, *program);
  Require(io.IsAtEnd());
  program->Check();
  return program;
}

void TScriptProgram::Check() const {
  Require(!Units.empty() && GlobalCount >= 0 && GlobalCount <= 1 << 20);
  // What the checks below look at in other routines.
  for (const auto& routine : Routines)
    Require(routine->VarParameters.size() < 256 && IsIndex(routine->Unit, Units));
  std::int64_t next = 0;
  for (const TScriptUnit& unit : Units) {
    Require(unit.FirstGlobal == next && unit.GlobalCount >= 0);
    next += unit.GlobalCount;
    Require(next <= GlobalCount);
    for (const std::int32_t routine : {unit.Start, unit.Main})
      Require(routine == -1 ||
              (IsIndex(routine, Routines) && Routines[std::size_t(routine)]->IsMain &&
               &Units[std::size_t(Routines[std::size_t(routine)]->Unit)] == &unit));
    for (const auto& constant : unit.Constants) Require(IsIndex(constant.second, Constants));
  }
  Require(next == GlobalCount);
  // The temporaries of a main block lie among the globals, but no routine may touch them.
  std::vector<bool> isVariable(static_cast<std::size_t>(GlobalCount));
  for (const TScriptUnit& unit : Units)
    for (const std::int32_t main : {unit.Start, unit.Main})
      if (main >= 0)
        for (int i = 0; i < std::min(Routines[std::size_t(main)]->Variables, unit.GlobalCount); ++i)
          isVariable[std::size_t(unit.FirstGlobal + i)] = true;
  for (const auto& routine : Routines) CheckRoutine(*this, *routine, isVariable);
}
