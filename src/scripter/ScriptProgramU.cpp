/*
 * Turns compiled scripts into bytes and back, proves a loaded one sound before it can run, and
 * merges one program into another. Saving and loading share the Describe templates, which a writer
 * or a reader walks through in the same order. Loading tests the head, then the checksum, then
 * reads the body and at last checks every routine, with the operand letters of each instruction as
 * the rules. Joining uses the same letters to find which operands need new numbers when units,
 * routines, globals and constants move.
 */
#include "scripter/ScriptProgramU.h"

#include <zlib.h>

#include <QDataStream>
#include <QIODevice>

#include "scripter/ScriptErrorU.h"

namespace {

constexpr char Magic[] = "RVSC";
// Load accepts this number alone. The body holds no field names and stores each instruction as its
// number in TScriptCode, so a changed field order, field width or instruction list needs a new
// version.
constexpr std::uint16_t Version = 2;

[[noreturn]] void FailDamaged() {
  FailScript("_ScriptDamaged", "The compiled script is damaged. Compile it again from its source.");
}

// Counts are checked against the bytes left before anything is allocated.
class TProgramReader {
 public:
  explicit TProgramReader(const QByteArray& bytes) : FStream(bytes) {
    // The stream version is fixed so that the encoding does not depend on the Qt release in use.
    // TWriter must set the same one.
    FStream.setVersion(QDataStream::Qt_6_4);
  }
  bool IsAtEnd() const { return FStream.atEnd(); }

  // Enums go through their underlying type, texts are a 32-bit count of bytes followed by UTF-8,
  // and the rest is read as QDataStream stores it.
  template <class T>
  void operator()(T& value) {
    if constexpr (std::is_enum_v<T>) {
      std::underlying_type_t<T> number = 0;
      (*this)(number);
      // Any number is taken over here, even one without an enumerator. For instruction codes
      // CheckInstruction tests the range later.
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
      // Reading past the end only sets the status and yields a zero, so a body that is too short
      // shows up here.
      if (FStream.status() != QDataStream::Ok) FailDamaged();
    }
  }
  // Each stored entry takes at least one byte, so a count above the bytes left cannot be true.
  // With 40 bytes left, a count of 1000 fails before a list grows.
  std::size_t Count() {
    std::uint32_t count = 0;
    (*this)(count);
    if (count > Left()) FailDamaged();
    return count;
  }
  // Chooses the branch of the Describe templates at compile time, so reading code is not built for
  // a const program.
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
  // Must mirror TProgramReader case by case, as nothing in the stream marks the type of a value.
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
  // The reader makes each entry first and lets the callback fill it in place, while the writer
  // hands over the existing ones. One callback thus serves both ways.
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

// A type byte comes first, then what it calls for: nothing for Empty and Null, eight bytes for
// whole numbers, Boolean and Char, a double for Float and DateTime, or a text. The Char A is its
// type and the integer 65. Other types, such as arrays, cannot be read back as constants.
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
    // A Char is kept apart from other texts so that it comes back as a Char, through its number.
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

// The order of the lines is the stored form. Steps is left out because the machine fills it.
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
    // Written out by hand because std::vector<bool> gives no real reference to an entry, which
    // DescribeList needs. HasVarParameters is not stored but gathered here.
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
  // Stored field by field, so padding in the struct does not matter. An instruction takes 1 + 1 +
  // 2 + 2 + 2 + 4 + 2 = 14 bytes.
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

// Serial is not stored, so a loaded program has the new one that its construction gave it.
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
    // The entry that DescribeList has just added is a null pointer, so the routine must exist
    // before it is filled.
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
class TRoutineCheck {
 public:
  TRoutineCheck(const TScriptProgram& program, const TScriptRoutine& routine,
                const std::vector<bool>& isVariable)
      : FProgram(program),
        FRoutine(routine),
        FIsVariable(isVariable),
        FCount(std::int64_t(routine.Code.size())) {}

  // The order counts: CheckFrame proves the bounds that CheckRegister relies on, and CheckTables
  // proves that there is code before its last instruction is looked at. Ending in a return keeps
  // the machine from running past the code.
  void Run() {
    CheckFrame();
    CheckTables();
    for (std::int64_t place = 0; place < FCount; ++place) CheckInstruction(place);
    const TScriptCode last = FRoutine.Code.back().Code;
    Require(last == TScriptCode::Return || last == TScriptCode::ReturnMain);
  }

 private:
  const TScriptInstruction& At(std::int64_t place) const {
    return FRoutine.Code[std::size_t(place)];
  }

  void CheckFrame() {
    Require(IsIndex(FRoutine.Unit, FProgram.Units));
    const TScriptUnit& unit = FProgram.Units[std::size_t(FRoutine.Unit)];
    // Variables exceeds Parameters because the result has a register of its own: two parameters,
    // the result and one local make 4. The upper limit keeps the distance in bytes to any register
    // within 16 bits.
    Require(FRoutine.Parameters >= 0 && FRoutine.Parameters <= 255 && FRoutine.Required >= 0 &&
            FRoutine.Required <= FRoutine.Parameters && FRoutine.Variables > FRoutine.Parameters &&
            FRoutine.FrameSize >= FRoutine.Variables && FRoutine.FrameSize <= MaxScriptFrame);
    Require(std::int64_t(FRoutine.VarParameters.size()) == FRoutine.Parameters &&
            std::int64_t(FRoutine.Defaults.size()) == FRoutine.Parameters);
    // The frame of a main block is laid over the globals of its unit and so must fit into them.
    Require(!FRoutine.IsMain ||
            (FRoutine.Parameters == 0 && FRoutine.FrameSize <= unit.GlobalCount));
  }

  void CheckTables() {
    for (const std::int32_t value : FRoutine.Defaults)
      Require(value == -1 || IsIndex(value, FProgram.Constants));
    Require(FCount > 0 && std::int64_t(FRoutine.Positions.size()) == FCount);
    // Where Resume is -1 the routine has no On Error. Otherwise its whole block of registers must
    // lie in the frame.
    if (FRoutine.Resume != -1) CheckRun(FRoutine.Resume, ScriptResumeRegisters);
    for (const TScriptSymbol& symbol : FRoutine.Symbols)
      if (symbol.IsVar)
        CheckVar(symbol.Register);
      else
        CheckRegister(symbol.Register);
    for (const TScriptTry& entry : FRoutine.Tries) {
      // To may equal the number of instructions, so a range can reach the end of the code, but
      // Handler must be a real place.
      Require(entry.From >= 0 && entry.From <= entry.To && entry.To <= FCount);
      Require(IsIndex(entry.Handler, FRoutine.Code));
      CheckRegister(entry.Register);
    }
  }

  // The register of a var parameter is refused, since it stands for a variable elsewhere and only
  // the instructions made for that may use it.
  void CheckRegister(std::int64_t index) {
    Require(index >= 0 && index < FRoutine.FrameSize && !FRoutine.IsVar(int(index)));
  }
  // With first 6 and size 3 the frame needs at least 9 registers, and none of 6 to 8 may be a var
  // parameter.
  void CheckRun(std::int64_t first, int size) {
    Require(first + size <= FRoutine.FrameSize);
    for (int i = 0; i < size; ++i) CheckRegister(first + i);
  }
  void CheckVar(std::int64_t index) {
    Require(index < FRoutine.Parameters && FRoutine.IsVar(int(index)));
  }
  // Being in range is not enough: the global must also be one that Check has marked as a variable.
  void CheckGlobal(std::int64_t index) {
    Require(IsIndex(index, FIsVariable) && FIsVariable[std::size_t(index)]);
  }

  void CheckInstruction(std::int64_t place) {
    const TScriptInstruction& code = At(place);
    // Must come first, because ScriptOperands uses the code as an index without a test.
    Require(int(code.Code) < ScriptCodeCount);
    const char* operands = ScriptOperands(code.Code);
    const std::int64_t values[] = {code.A, code.B, code.C, code.D, code.E};
    // The letters stand for A to E in turn, and the text ends after four or five of them, so E is
    // looked at only where there is a fifth.
    for (int i = 0; operands[i]; ++i) CheckOperand(operands[i], values[i], place);
    // An import read by GetSymbol must not be a routine, while the other instructions with an
    // import need one. D was found in range just before.
    if (operands[3] == 'i')
      Require(FProgram.Imports[std::size_t(code.D)].IsRoutine ==
              (code.Code != TScriptCode::GetSymbol));
    CheckMeaning(code);
    const bool isCall = code.Code == TScriptCode::Call || code.Code == TScriptCode::CallFromMain;
    // Both checks look back at the Argument instructions, which the operand loop has already shown
    // to be there.
    if (isCall || code.Code == TScriptCode::CallValue) CheckFrameOfCall(place);
    if (isCall) CheckCall(place);
  }

  // What the letters stand for is told at SCRIPT_INSTRUCTIONS.
  void CheckOperand(char kind, std::int64_t value, std::int64_t place) {
    const TScriptInstruction& code = At(place);
    switch (kind) {
      case 'r':
      case 'w':
        return CheckRegister(value);
      case 'R':
        // In a routine without On Error this fails for any register, as Resume is -1 there and the
        // operand is never negative.
        return Require(value == FRoutine.Resume);
      case 'q':
        return FRoutine.IsVar(int(value)) ? CheckVar(value) : CheckRegister(value);
      case 'v':
        return CheckVar(value);
      case 'f':
        return CheckRun(value, code.N);
      // The count follows from N: CallMember with N = 2 uses three registers from C on.
      case 'F':
        return CheckRun(value, code.N + 1);
      case 'G':
        return CheckRun(value, code.N + 2);
      case 'k':
        return Require(IsIndex(value, FProgram.Constants));
      case 'g':
        return CheckGlobal(value);
      case 'c':
        return Require(IsIndex(value, FProgram.Routines));
      case 'i':
        return Require(IsIndex(value, FProgram.Imports));
      case 'n':
        return Require(IsIndex(value, FProgram.Names));
      case 'j':
        // Distances count from the instruction itself. At place 10 of 20, a distance of 9 reaches
        // the last instruction and 10 is refused.
        return Require(value > 0 && place + value < FCount);
      case 'b':
        return Require(value != 0 && place + value >= 0 && place + value < FCount);
      case 'l':
        // Zero is allowed here, unlike for the other jumps: a loop instruction may go back to
        // itself.
        return Require(value <= 0 && place + value >= 0);
      case 'p':
        return Require(value >= 0 && value < FCount);
      case 'a':
        // At place 7 with a value of 2, the instructions at 6 and 5 must be Arguments. The place
        // is tested first so that At is not asked for one before the code.
        for (std::int64_t before = 1; before <= value; ++before) {
          Require(place >= before);
          CheckArgument(At(place - before), code.N);
        }
        return;
      default:
        return;
    }
  }

  // The letters of Argument are all dashes, because what C and D mean depends on B. They are
  // therefore checked from the instruction that the Argument belongs to, whose N is the count
  // here.
  void CheckArgument(const TScriptInstruction& argument, int count) {
    Require(argument.Code == TScriptCode::Argument && argument.A < count);
    switch (TScriptPlace(argument.B)) {
      case TScriptPlace::Register:
      case TScriptPlace::Item:
        return CheckRegister(argument.C);
      case TScriptPlace::Global:
        return CheckGlobal(argument.D);
      case TScriptPlace::Var:
        return CheckVar(argument.C);
      default:
        FailDamaged();
    }
  }

  // Of operands that are in range.
  void CheckMeaning(const TScriptInstruction& code) {
    switch (code.Code) {
      case TScriptCode::Length:
        // N = 1 would take the value out of its register, which a var parameter does not allow.
        return Require(code.N == 0 || !FRoutine.IsVar(code.B));
      case TScriptCode::Convert:
        return Require(code.D >= int(TScriptType::Boolean) && code.D <= int(TScriptType::Array));
      case TScriptCode::Operate:
        return Require(code.D >= 0 && code.D <= int(TScriptOperator::In));
      case TScriptCode::GetItems:
      case TScriptCode::SetItems:
      case TScriptCode::LendItem:
      case TScriptCode::ReturnItem:
        // There is at least one index, and exactly one Argument, which names the array.
        return Require(code.N > 0 && code.B == 1);
      case TScriptCode::IsError:
      case TScriptCode::Fail:
        // The index D has passed as a constant already, so only its type is left to test.
        return Require(FProgram.Constants[std::size_t(code.D)].IsText());
      case TScriptCode::RoutineOf:
        return Require(!FProgram.Routines[std::size_t(code.D)]->IsMain);
      case TScriptCode::Return:
        // Together with the end of Run this makes a main block end in ReturnMain and each other
        // routine in Return.
        return Require(!FRoutine.IsMain);
      case TScriptCode::ReturnMain:
        return Require(FRoutine.IsMain);
      default:
        return;
    }
  }

  // It begins with the arguments, so no variable may lie there.
  void CheckFrameOfCall(std::int64_t place) {
    const TScriptInstruction& code = At(place);
    Require(code.C >= FRoutine.Variables);
    // A variable lent to the callee must lie below the callee's frame, or the two would overlap.
    // With C = 12, register 11 may be lent and 12 may not. Globals and var parameters lie outside
    // this frame's temporaries and need no such test.
    for (int i = 1; i <= code.B; ++i) {
      const TScriptInstruction& argument = At(place - i);
      Require((argument.B != std::uint16_t(TScriptPlace::Register) &&
               argument.B != std::uint16_t(TScriptPlace::Item)) ||
              argument.C < code.C);
    }
  }

  void CheckCall(std::int64_t place) {
    const TScriptInstruction& code = At(place);
    Require(FRoutine.IsMain == (code.Code == TScriptCode::CallFromMain));
    // Each var parameter gets the variable behind it, each other one a value.
    const TScriptRoutine& callee = *FProgram.Routines[std::size_t(code.D)];
    // N counts all parameters, also those with a default, so the caller has to supply the default
    // values itself.
    Require(!callee.IsMain && code.N == callee.Parameters);
    // Marks the parameters that an Argument names, which must be exactly the var ones. For a plain
    // first and a var second parameter, only an Argument with A = 1 will do.
    std::vector<bool> given(std::size_t(code.N));
    for (int i = 1; i <= code.B; ++i) given[At(place - i).A] = true;
    for (int i = 0; i < code.N; ++i) Require(given[std::size_t(i)] == callee.IsVar(i));
  }

  const TScriptProgram& FProgram;
  const TScriptRoutine& FRoutine;
  const std::vector<bool>& FIsVariable;
  const std::int64_t FCount;  // of instructions
};

}  // namespace

// The table comes from the same list as the enum TScriptCode, so the two stay in step when an
// instruction is added.
const char* ScriptOperands(TScriptCode code) {
  static const char* const operands[] = {
#define X(name, operands) operands,
      SCRIPT_INSTRUCTIONS(X)
#undef X
  };
  return operands[int(code)];
}

int TScriptProgram::FindRoutine(const QString& name) const {
  // Goes from the end, so of several routines with one name the one added last is found.
  for (int i = int(Routines.size()) - 1; i >= 0; --i)
    if (Routines[std::size_t(i)]->Name.compare(name, Qt::CaseInsensitive) == 0) return i;
  return -1;
}

// Works in three steps: give every unit, routine and global of the other program its new number,
// append the constants, imports and names, then copy the units and routines that are new with
// their operands renumbered. The other program stays as it is.
void TScriptProgram::Join(const TScriptProgram& other) {
  // Where each unit, routine and global of the other one comes to lie.
  std::vector<std::int32_t> units, routines(other.Routines.size());
  std::vector<std::int32_t> globals(std::size_t(other.GlobalCount));
  std::vector<bool> isNew;
  for (const TScriptUnit& unit : other.Units) {
    std::int32_t index = 0;
    // Without a match the index stops at the size of Units, which is just where the new unit is
    // then added.
    while (IsIndex(index, Units) &&
           (Units[std::size_t(index)].Name.compare(unit.Name, Qt::CaseInsensitive) != 0 ||
            Units[std::size_t(index)].Hash != unit.Hash ||
            Units[std::size_t(index)].GlobalCount != unit.GlobalCount))
      ++index;
    isNew.push_back(!IsIndex(index, Units));
    units.push_back(index);
    if (isNew.back()) {
      Units.push_back(unit);
      // New globals go behind all present ones, without a gap, as Check demands.
      Units.back().FirstGlobal = GlobalCount;
      GlobalCount += unit.GlobalCount;
    }
    // If a unit begins at global 4 there and at 20 here, its global 5 becomes 21.
    for (int i = 0; i < unit.GlobalCount; ++i)
      globals[std::size_t(unit.FirstGlobal + i)] = Units[std::size_t(index)].FirstGlobal + i;
  }
  std::vector<std::int32_t> known(units.size());  // routines met of each unit that is there already
  // New routines are numbered in the order in which the last loop appends them. Both loops must
  // skip the same routines, or calls would reach the wrong ones.
  std::int32_t next = std::int32_t(Routines.size());
  for (std::size_t i = 0; i < other.Routines.size(); ++i) {
    const auto unit = std::size_t(other.Routines[i]->Unit);
    if (isNew[unit]) {
      routines[i] = next++;
      continue;
    }
    // Routines of a known unit are matched by their order within it, not by name. For the third
    // one skip is 2, so two routines of that unit are passed over. The count goes down only at
    // routines of the unit, since the test of the unit comes first.
    std::int32_t skip = known[unit]++;
    std::size_t found = 0;
    while (found < Routines.size() && (Routines[found]->Unit != units[unit] || skip-- > 0)) ++found;
    if (found == Routines.size())
      FailScript("_ScriptUnitTwice", "The unit %1 is there in two versions. Compile all again.",
                 {other.Units[unit].Name});
    routines[i] = std::int32_t(found);
  }

  // The old sizes are the offsets and must be taken before the lists grow. With 10 constants here,
  // constant 3 of the other program becomes 13.
  const auto constant = std::int32_t(Constants.size());
  const auto import = std::int32_t(Imports.size());
  const auto name = std::int32_t(Names.size());
  Constants.insert(Constants.end(), other.Constants.begin(), other.Constants.end());
  Imports.insert(Imports.end(), other.Imports.begin(), other.Imports.end());
  Names.insert(Names.end(), other.Names.begin(), other.Names.end());
  for (const QString& library : other.Libraries)
    if (!Libraries.contains(library, Qt::CaseInsensitive)) Libraries += library;

  for (std::size_t i = 0; i < units.size(); ++i) {
    // A known unit keeps its entry, whose numbers already fit this program.
    if (!isNew[i]) continue;
    TScriptUnit& unit = Units[std::size_t(units[i])];
    if (unit.Start >= 0) unit.Start = routines[std::size_t(unit.Start)];
    if (unit.Main >= 0) unit.Main = routines[std::size_t(unit.Main)];
    for (auto& entry : unit.Constants) entry.second += constant;
  }
  for (std::size_t i = 0; i < other.Routines.size(); ++i) {
    const auto unit = std::size_t(other.Routines[i]->Unit);
    if (!isNew[unit]) continue;
    // Routines are held by shared pointers, so a copy is needed to leave those of the other
    // program unchanged.
    auto routine = std::make_shared<TScriptRoutine>(*other.Routines[i]);
    routine->Unit = units[unit];
    // Steps hold pointers and operands looked up for the old numbering, so they have to be made
    // anew.
    routine->Steps.clear();
    for (std::int32_t& value : routine->Defaults)
      if (value >= 0) value += constant;
    for (TScriptInstruction& code : routine->Code) {
      // Argument has no letter for D, yet D is a global when B says so. It is handled as if its
      // letter were g.
      const bool isGlobal =
          code.Code == TScriptCode::Argument && code.B == std::uint16_t(TScriptPlace::Global);
      // Only D ever holds a number that counts through the whole program, so its letter, the
      // fourth, is enough. Registers and jumps are relative to the frame and the instruction and
      // stay valid.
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
  // Writes the four letters without the closing zero. With two bytes of version and four of
  // checksum the head is 10 bytes long, which Load relies on.
  stream.writeRawData(Magic, 4);
  stream << Version
         << std::uint32_t(crc32(0, reinterpret_cast<const Bytef*>(body.data()), uInt(body.size())));
  return result + body;
}

// The version is tested before the checksum and the body, so that a script of another version gets
// its own message instead of being called damaged.
std::shared_ptr<TScriptProgram> TScriptProgram::Load(const QByteArray& bytes) {
  if (!bytes.startsWith(Magic)) FailScript("_ScriptNotCompiled", "This is not a compiled script.");
  QDataStream head(bytes.mid(4, 6));
  std::uint16_t version = 0;
  std::uint32_t sum = 0;
  head >> version >> sum;
  // Input shorter than the head ends up here, because mid then gives fewer than the six bytes
  // wanted.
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
  // Bytes left over mean that the body was not what its counts said.
  Require(io.IsAtEnd());
  // A matching checksum tells only that the bytes are as they were written, not that the operands
  // are in range.
  program->Check();
  return program;
}

void TScriptProgram::Check() const {
  // Self takes the last unit, so there must be one. The limit of 1048576 globals is tested before
  // a list of that size is made below.
  Require(!Units.empty() && GlobalCount >= 0 && GlobalCount <= 1 << 20);
  // What the checks below look at in other routines.
  for (const auto& routine : Routines)
    Require(routine->VarParameters.size() < 256 && IsIndex(routine->Unit, Units));
  // Units must share out the globals in order and without gaps: if the first has 3, the second
  // begins at 3. The sum is kept in 64 bits so that it cannot overflow.
  std::int64_t next = 0;
  for (const TScriptUnit& unit : Units) {
    Require(unit.FirstGlobal == next && unit.GlobalCount >= 0);
    next += unit.GlobalCount;
    Require(next <= GlobalCount);
    // Each is either absent or a main block of this very unit, since its frame lies on the globals
    // of the unit it names.
    for (const std::int32_t routine : {unit.Start, unit.Main})
      Require(routine == -1 ||
              (IsIndex(routine, Routines) && Routines[std::size_t(routine)]->IsMain &&
               &Units[std::size_t(Routines[std::size_t(routine)]->Unit)] == &unit));
    for (const auto& constant : unit.Constants) Require(IsIndex(constant.second, Constants));
  }
  Require(next == GlobalCount);
  // The temporaries of a main block lie among the globals, but no routine may touch them.
  std::vector<bool> isVariable(static_cast<std::size_t>(GlobalCount));
  // With 10 globals and a main block of 6 variables, the first 6 are open to routines and the
  // other 4 are not. The smaller number is taken because the frame sizes are checked only
  // afterwards.
  for (const TScriptUnit& unit : Units)
    for (const std::int32_t main : {unit.Start, unit.Main})
      if (main >= 0)
        for (int i = 0; i < std::min(Routines[std::size_t(main)]->Variables, unit.GlobalCount); ++i)
          isVariable[std::size_t(unit.FirstGlobal + i)] = true;
  // Comes last, as these checks follow calls into other routines and need the finished marks of
  // the globals.
  for (const auto& routine : Routines) TRoutineCheck(*this, *routine, isVariable).Run();
}
