/*
 * Turns the tab-separated text of the property dictionary into two lists of property definitions,
 * one for each unit system. The reader goes through the text once: names, conditions, blocks of
 * input and result rows and defaults are collected, and the lines of the kinds section then copy
 * the rows of their blocks into definitions for each element kind. Names are resolved as a line is
 * read, so whatever a line refers to must stand above it. A mistake that is found ends the reading
 * with an error that tells the line and cell. The shipped table is parsed from a resource on first
 * use and then kept.
 */
#include "dictionary/PropertyTableU.h"

#include <QFile>
#include <QMap>
#include <QRegularExpression>
#include <QStringList>
#include <utility>

#include "foundation/NumberLimitsU.h"
#include "foundation/PickListsU.h"
#include "foundation/PropertyIdsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "platform/ErrorU.h"

namespace {

// The position of a name is its TResultUnit value, as ResultUnit casts the index. The order must
// therefore follow that enum.
constexpr std::array<const char*, ResultUnitCount> ResultUnitNames = {
    "Area",         "Density",          "Flow",           "Length",          "PipeSize",
    "Power",        "Pressure",         "PressureDrop",   "Temperature",     "Velocity",
    "Viscosity",    "GasVolume",        "NPSH",           "HtTransferCoeff", "SolidsFlow",
    "SpecificHeat", "PressureGradient", "FlowCoefficient"};

// The words for the type cell, matched with exact case. A type that is not listed, such as
// dtCompoundString, cannot be given in the table.
constexpr std::pair<const char*, TRVRowDataType> DataTypeNames[] = {
    {"String", dtString},
    {"Float", dtFloat},
    {"Integer", dtInteger},
    {"PickListValue", dtPickListValue},
    {"Strings", dtStrings}};

// The words for the editor cell of input rows. etBoolean, etEditList and etInformation have none,
// so a table row cannot ask for them.
constexpr std::pair<const char*, TRVInputEditorType> EditorTypeNames[] = {
    {"Text", etText},
    {"Integer", etInteger},
    {"Float", etFloat},
    {"PickList", etPickList},
    {"UnitList", etUnitList},
    {"FluidDialog", etFluidDialog},
    {"ModelDialog", etModelDialog},
    {"ColorDialog", etColorDialog},
    {"FontDialog", etFontDialog},
    {"Dialog", etDialog},
    {"TextDialog", etTextDialog}};

// In the order of the digits in a Flags cell.
constexpr TRowFlag FlagOrder[] = {
    rfVisible,           rfAvailableInFlyBy,       rfAvailable,      rfAvailableInPrint,
    rfAvailableInExport, rfAvailableInResultsList, rfVisibleInFlyBy, rfVisibleInPrint,
    rfVisibleInExport,   rfVisibleInResultsList};

// A value for each unit system.
template <class T>
using TTwo = std::array<T, 2>;

// "201-214,309", or all kinds but these.
struct TKindSet {
  QVector<std::pair<int, int>> Ranges;
  bool AllBut = false;

  bool Contains(int kind) const {
    // A row with an empty kinds cell belongs to every kind of the lines that use its block.
    if (Ranges.isEmpty()) return true;
    // With "!201-214" kind 205 lies in the range and gives false, while 300 lies in none and gives
    // true.
    for (const auto& [first, last] : Ranges)
      if (kind >= first && kind <= last) return !AllBut;
    return AllBut;
  }
};

// A row of a block, before it belongs to a kind.
struct TRowTemplate {
  TTwo<TPropertyDefinition> Definition;
  // Whether the condition began with "&" and is to be combined with the one that a kinds line adds
  // to the block.
  TTwo<bool> JoinsCondition = {false, false};
  // The default cell said "by kind"; AddRow then takes the value from the defaults sections.
  bool DefaultByKind = false;
  TKindSet Kinds;
  // Kept for the error in AddRow, which arises while a later line is being read.
  int Line = 0;
};

}  // namespace

// Reads one text and is then used up, as Read moves the finished table out. The cell methods check
// a piece of text and turn it into a number or a set, the section methods combine them into
// templates, and AddRow makes the definitions. FLine and FCell follow the reading so that Fail can
// name the place from anywhere.
class TPropertyTableReader {
 public:
  TPropertyTable Read(const QString& text) {
    for (const QString& line : text.split(u'\n')) {
      // Blank lines and comments count too, so that the number in an error fits the file.
      ++FLine;
      FCells.clear();
      // Trimming also takes away the carriage return of a Windows line end. A split gives at least
      // one cell, so FCells[0] exists.
      for (const QString& cell : line.split(u'\t')) FCells.append(cell.trimmed());
      FCell = 0;
      // Only a line without tabs is skipped as blank; one with an empty first cell and more cells
      // is read as a row.
      if (FCells[0].isEmpty() && FCells.size() == 1) continue;
      if (FCells[0].startsWith(u'#')) continue;
      if (FCells[0].startsWith(u'['))
        StartSection(FCells[0]);
      else
        ReadLine();
    }
    // Checking one list is enough, since AddRow adds to both.
    if (FTable.FDefinitions[0].empty()) Fail("The table has no rows");
    return std::move(FTable);
  }

 private:
  enum class TSection { None, Names, Conditions, Input, Result, Defaults, Kinds };

  // Because it never returns, methods with a result may end in it. FCell counts from 0, the
  // message from 1.
  [[noreturn]] void Fail(const QString& reason) const {
    throw TError("_PropertyTableError", "Property dictionary, line %1, cell %2: %3.",
                 {QString::number(FLine), QString::number(FCell + 1), reason});
  }

  // --- Cells. FCell is the one being read, for the error.
  const QString& Cell(int index) {
    // Every access moves the error position, so code that has read several cells ahead sets FCell
    // back before it checks one of them.
    FCell = index;
    // A cell left out at the end of a line reads as empty. The text is static because a reference
    // to it is returned.
    static const QString empty;
    return index < FCells.size() ? FCells[index] : empty;
  }
  void ExpectCells(int least, int most) {
    if (FCells.size() >= least && FCells.size() <= most) return;
    // The error points to the last cell that the line has.
    FCell = static_cast<int>(FCells.size()) - 1;
    Fail(QString("%1 cells where %2 to %3 belong").arg(FCells.size()).arg(least).arg(most));
  }
  // "bar;;psi" gives a value for each unit system. "bar" alone is first and last at once and so
  // serves both.
  TTwo<QString> Two(int index) {
    const QStringList values = Cell(index).split(";;");
    if (values.size() > 2) Fail("more than two values");
    return {values.first().trimmed(), values.last().trimmed()};
  }
  int Integer(const QString& text) const {
    bool ok = false;
    const int value = text.toInt(&ok);
    if (!ok) Fail(QString("\"%1\" is no whole number").arg(text));
    return value;
  }
  double Float(const QString& text) const {
    bool ok = false;
    // This conversion takes a decimal point whatever the user's language.
    const double value = text.toDouble(&ok);
    if (!ok) Fail(QString("\"%1\" is no number").arg(text));
    return value;
  }
  int Property(const QString& name) const {
    const int id = name.startsWith("fm") ? PropertyIdFromName(name) : -1;
    if (id < 0) Fail(QString("there is no property \"%1\"").arg(name));
    return id;
  }
  template <class T, size_t N>
  T Word(const QString& word, const std::pair<const char*, T> (&words)[N]) const {
    for (const auto& [name, value] : words)
      if (word == QLatin1String(name)) return value;
    Fail(QString("unknown word \"%1\"").arg(word));
  }
  int UnitGroup(const QString& name) const {
    const int id = FUnits.GetGroupId(name);
    if (id < 0) Fail(QString("there is no unit group \"%1\"").arg(name));
    return id;
  }
  // The group must exist, as its pointer is not checked here; callers pass an id that UnitGroup
  // has found.
  int Unit(int groupId, const QString& name) const {
    const TRVUnit* unit = FUnits.FindUnitGroupById(groupId)->FindUnitByName(name);
    if (!unit) {
      Fail(QString("the group \"%1\" has no unit \"%2\"").arg(FUnits.GetGroupName(groupId), name));
    }
    return unit->Id;
  }
  // A head may be stored as a pressure, whose unit is not of the group of heads.
  int StoredUnit(int groupId, const QString& name) const {
    const int id = FUnits.GetUnitId(name);
    // The group's own unit wins when the name exists in it. A name unknown everywhere also goes to
    // Unit, which reports it. Just a name known only outside the group gets the id found above.
    if (id < 0 || FUnits.FindUnitGroupById(groupId)->FindUnitByName(name))
      return Unit(groupId, name);
    return id;
  }
  int PickList(const QString& number) const {
    const int id = Integer(number);
    if (!IsElementPickListIndex(id)) Fail(QString("there is no pick list %1").arg(id));
    return id;
  }
  int NameId(const QString& number) const {
    const int id = Integer(number);
    if (!FTable.FNames.contains(id)) Fail(QString("there is no name %1").arg(id));
    return id;
  }
  quint16 Flags(QString digits) const {
    // Spaces may divide the digits into groups. "111 0000000" sets rfVisible, rfAvailableInFlyBy
    // and rfAvailable.
    digits.remove(u' ');
    if (digits.size() != std::ssize(FlagOrder)) Fail("ten flags belong here");
    quint16 flags = 0;
    for (int i = 0; i < std::ssize(FlagOrder); ++i) {
      if (digits[i] == u'1')
        flags |= FlagOrder[i];
      else if (digits[i] != u'0')
        Fail("a flag is 0 or 1");
    }
    return flags;
  }
  TKindSet Kinds(const QString& text) const {
    TKindSet kinds;
    if (text.isEmpty()) return kinds;
    // The "!" stands once, before the first range, and holds for the whole cell.
    kinds.AllBut = text.startsWith(u'!');
    for (const QString& range : text.mid(kinds.AllBut).split(u',')) {
      const QStringList ends = range.split(u'-');
      if (ends.size() > 2) Fail(QString("\"%1\" is no range of kinds").arg(range));
      // A single number is both ends of its range: "309" becomes 309 to 309.
      kinds.Ranges.append({Integer(ends.first()), Integer(ends.last())});
    }
    return kinds;
  }
  // A property is written by its name and evaluated by its number.
  QString Condition(QString text) const {
    static const QRegularExpression name(R"(\bfm\w+)");
    // The text is searched anew after each replacement, since the positions behind it have
    // shifted. If fmAbc had the number 57, "fmAbc=1" would become "57=1". It ends because a number
    // does not match the pattern.
    for (auto match = name.match(text); match.hasMatch(); match = name.match(text)) {
      text.replace(match.capturedStart(), match.capturedLength(),
                   QString::number(Property(match.captured())));
    }
    return text;
  }

  // --- Sections
  void StartSection(const QString& heading) {
    ExpectCells(1, 1);
    if (!heading.endsWith(u']')) Fail("a section heading ends with \"]\"");
    QStringList words = heading.mid(1, heading.size() - 2).split(u' ', Qt::SkipEmptyParts);
    const QString kind = words.isEmpty() ? QString() : words.takeFirst();
    FSection = Word(kind, SectionNames);
    if (FSection == TSection::Input || FSection == TSection::Result) {
      if (words.size() != 1) Fail("a block has one name");
      auto& blocks = Blocks(FSection == TSection::Input);
      if (blocks.contains(words.first())) Fail("this block stands above already");
      // The pointer leads into the hash, where a later insertion could move the entries. That
      // happens only here, with the next block heading, which sets the pointer anew.
      FBlock = &blocks[words.first()];
    } else if (FSection == TSection::Defaults) {
      // The heading names the properties of the columns below it. A further defaults section
      // starts with new columns, while the values collected so far stay.
      FDefaultProperties.clear();
      for (const QString& word : words) FDefaultProperties.append(Property(word));
    } else if (!words.isEmpty()) {
      Fail(QString("unexpected \"%1\"").arg(words.first()));
    }
  }

  void ReadLine() {
    switch (FSection) {
      case TSection::None:
        Fail("a section heading belongs above this line");
      case TSection::Names:
        ExpectCells(2, 2);
        if (FTable.FNames.contains(Integer(Cell(0)))) Fail("this number is taken");
        FTable.FNames.insert(Integer(Cell(0)), Cell(1));
        break;
      case TSection::Conditions:
        ExpectCells(2, 2);
        if (FConditions.contains(Cell(0))) Fail("this name is taken");
        // Names are replaced by numbers here already, so ReadCommon can copy the condition as it
        // is.
        FConditions.insert(Cell(0), Condition(Cell(1)));
        break;
      case TSection::Input:
        // The last two cells, kinds and condition, may be left out; the same holds for the 10 to
        // 12 cells of a result.
        ExpectCells(9, 11);
        ReadInput();
        break;
      case TSection::Result:
        ExpectCells(10, 12);
        ReadResult();
        break;
      case TSection::Defaults:
        ReadDefaults();
        break;
      case TSection::Kinds:
        ExpectCells(3, 3);
        ReadKinds();
        break;
    }
  }

  // The cells that inputs and results have in common; `flags` is the first of the last three.
  TRowTemplate ReadCommon(int flags, quint16 always) {
    TRowTemplate row;
    row.Line = FLine;
    const auto names = Two(2);
    const auto flagTexts = Two(flags);
    for (int i = 0; i < 2; ++i) {
      TPropertyDefinition& definition = row.Definition[i];
      definition.RowNo = Integer(Cell(0));
      definition.PropertyId = Property(Cell(1));
      // The calls above moved the error position to cell 1, but the name comes from cell 2, which
      // was read before the loop.
      FCell = 2;
      definition.PropertyNameId = NameId(names[i]);
      definition.DataType = Word(Cell(3), DataTypeNames);
      FCell = flags;
      definition.Flags = Flags(flagTexts[i]) | always;
    }
    row.Kinds = Kinds(Cell(flags + 1));
    const auto conditions = Two(flags + 2);
    for (int i = 0; i < 2; ++i) {
      QString text = conditions[i];
      // The "&" is taken off before the "@" is looked for, so "&@name" joins a named condition.
      row.JoinsCondition[i] = text.startsWith(u'&');
      if (row.JoinsCondition[i]) text.remove(0, 1);
      if (text.startsWith(u'@')) {
        const auto named = FConditions.constFind(text.mid(1));
        if (named == FConditions.constEnd())
          Fail(QString("there is no condition \"%1\"").arg(text));
        row.Definition[i].VisibleCondition = *named;
      } else {
        row.Definition[i].VisibleCondition = Condition(text);
      }
    }
    return row;
  }

  void ReadInput() {
    TRowTemplate row = ReadCommon(8, rfIsInput);
    const TRVInputEditorType editor = Word(Cell(4), EditorTypeNames);
    const auto defaults = Two(5);
    const QString limits = Cell(6);
    const QString unit = Cell(7);
    row.DefaultByKind = Cell(5) == "by kind";
    for (int i = 0; i < 2; ++i) {
      TPropertyDefinition& definition = row.Definition[i];
      definition.EditorType = editor;
      // With "by kind" the value stays unset until AddRow knows the kind.
      if (!row.DefaultByKind) definition.PropertyValue = defaults[i];
      if (!limits.isEmpty()) {
        FCell = 6;
        // ">0" becomes a minimum of 0 without a maximum, with MustBePositive set. "1..10" gives 1
        // and 10, and "1.." has no maximum; the lower end cannot be left out.
        definition.MustBePositive = limits == ">0";
        const QStringList ends =
            definition.MustBePositive ? QStringList{"0", ""} : limits.split("..");
        if (ends.size() != 2) Fail("limits are written as \"1..10\"");
        definition.MinValue = Float(ends[0]);
        definition.MaxValue = ends[1].isEmpty() ? TNumberLimits::NoMax : Float(ends[1]);
      }
      FCell = 7;
      if (unit.startsWith("unit ")) {
        definition.UnitPropertyId = Property(unit.mid(5));
      } else if (unit.startsWith("group ")) {
        definition.UnitGroupId = UnitGroup(unit.mid(6));
        FCell = 5;
        // The table names the default unit, while the definition holds its number as text. An
        // unknown name is a mistake of cell 5, hence the position.
        definition.PropertyValue = QString::number(Unit(definition.UnitGroupId, defaults[i]));
      } else if (unit.startsWith("list ")) {
        definition.PickListId = PickList(unit.mid(5));
      } else if (!unit.isEmpty()) {
        Fail(QString("unexpected \"%1\"").arg(unit));
      }
      FCell = 7;
      if ((editor == etUnitList) != (definition.UnitGroupId >= 0))
        Fail("a unit list, and nothing else, names its unit group");
      if ((editor == etPickList) != (definition.PickListId >= 0))
        Fail("a pick list, and nothing else, names its list");
    }
    FBlock->append(row);
  }

  void ReadResult() {
    TRowTemplate row = ReadCommon(9, 0);
    const auto digits = Two(4);
    const QString group = Cell(5);
    const QString storedIn = Cell(6);
    const auto shownIn = Two(7);
    const QString follows = Cell(8);
    for (int i = 0; i < 2; ++i) {
      TPropertyDefinition& definition = row.Definition[i];
      FCell = 4;
      definition.Digits = Integer(digits[i]);
      FCell = 5;
      const bool isPickList = group.startsWith("list ");
      if (isPickList != (definition.DataType == dtPickListValue))
        Fail("a pick-list value, and nothing else, names its list");
      if (isPickList) {
        definition.PickListId = PickList(group.mid(5));
      } else if (!group.isEmpty()) {
        definition.UnitGroupId = UnitGroup(group);
        FCell = 6;
        // The stored unit is the same for both unit systems and may lie outside the group; the
        // shown unit may differ between them and must belong to the group.
        definition.FromUnitId = StoredUnit(definition.UnitGroupId, storedIn);
        FCell = 7;
        definition.ToUnitId = Unit(definition.UnitGroupId, shownIn[i]);
      }
      FCell = 8;
      if (!follows.isEmpty()) definition.FollowsResultUnit = ResultUnit(follows);
    }
    FBlock->append(row);
  }

  TResultUnit ResultUnit(const QString& name) const {
    for (int i = 0; i < ResultUnitCount; ++i)
      if (name == QLatin1String(ResultUnitNames[i])) return static_cast<TResultUnit>(i);
    Fail(QString("there is no result unit \"%1\"").arg(name));
  }

  void ReadDefaults() {
    // One cell for the kind and one for each property of the heading: two properties make three
    // cells.
    const int cells = static_cast<int>(FDefaultProperties.size()) + 1;
    ExpectCells(cells, cells);
    const int kind = Integer(Cell(0));
    for (int i = 1; i < cells; ++i) {
      const std::pair key(kind, FDefaultProperties[i - 1]);
      const auto values = Two(i);
      // This also finds a repetition across several defaults sections, as they fill one hash.
      if (FDefaults.contains(key)) Fail("this kind has a default already");
      FDefaults.insert(key, values);
    }
  }

  // --- The rows of kinds
  void ReadKinds() {
    const TKindSet kinds = Kinds(Cell(0));
    if (kinds.AllBut) Fail("kinds are named one by one here");
    if (Cell(1) != "input" && Cell(1) != "result") Fail("\"input\" or \"result\" belongs here");
    const auto& blocks = Blocks(Cell(1) == "input");
    const QStringList names = Cell(2).split(u' ', Qt::SkipEmptyParts);
    for (const auto& [first, last] : kinds.Ranges) {
      // Definitions are added kind by kind, within a kind in the order of the blocks named, and
      // within a block in the order of its lines.
      for (int kind = first; kind <= last; ++kind) {
        for (const QString& name : names) {
          // Everything after the first colon is the condition, as in "block:condition". It cannot
          // contain spaces, since these divide the names.
          const QString condition = Condition(name.section(u':', 1));
          const auto block = blocks.constFind(name.section(u':', 0, 0));
          if (block == blocks.constEnd()) Fail(QString("there is no block \"%1\"").arg(name));
          for (const TRowTemplate& row : *block)
            if (row.Kinds.Contains(kind)) AddRow(row, kind, condition);
        }
      }
    }
  }

  void AddRow(const TRowTemplate& row, int kind, const QString& condition) {
    for (int i = 0; i < 2; ++i) {
      // A copy, because the same template serves further kinds.
      TPropertyDefinition definition = row.Definition[i];
      definition.ComponentId = kind;
      if (row.JoinsCondition[i] && !condition.isEmpty()) {
        QString& own = definition.VisibleCondition;
        // The own condition "57=1" and "60=2" from the kinds line become "60=2&57=1". A cell with
        // just "&" takes the condition of the kinds line alone, and a row without "&" ignores it.
        own = own.isEmpty() ? condition : condition + u'&' + own;
      }
      if (row.DefaultByKind) {
        const auto values = FDefaults.constFind({kind, definition.PropertyId});
        if (values == FDefaults.constEnd()) {
          Fail(QString("kind %1 has no default for the row of line %2").arg(kind).arg(row.Line));
        }
        definition.PropertyValue = (*values)[i];
      }
      definition.Occurrence =
          FOccurrences[i][{kind * 2 + definition.IsInput(), definition.PropertyId}]++;
      FTable.FDefinitions[i].push_back(std::move(definition));
    }
  }

  static constexpr std::pair<const char*, TSection> SectionNames[] = {
      {"names", TSection::Names},       {"conditions", TSection::Conditions},
      {"input", TSection::Input},       {"result", TSection::Result},
      {"defaults", TSection::Defaults}, {"kinds", TSection::Kinds}};
  using TBlocks = QHash<QString, QVector<TRowTemplate>>;
  // Inputs and results have separate hashes, so a block of each may have the same name.
  TBlocks& Blocks(bool inputs) { return FBlocks[inputs]; }

  TPropertyTable FTable;
  const TUnitServer FUnits;  // with the built-in names, whatever the user's language
  int FLine = 0;
  int FCell = 0;
  QStringList FCells;
  TSection FSection = TSection::None;
  QHash<QString, QString> FConditions;
  std::array<TBlocks, 2> FBlocks;
  QVector<TRowTemplate>* FBlock = nullptr;
  QVector<int> FDefaultProperties;
  QHash<std::pair<int, int>, TTwo<QString>> FDefaults;  // by kind and property
  TTwo<QHash<std::pair<int, int>, int>> FOccurrences;
};

TPropertyTable TPropertyTable::Parse(const QString& text) {
  return TPropertyTableReader().Read(text);
}

// Outside any namespace, as the macro demands. Without it the linker drops the resource of a static
// library.
static void InitDictionaryResource() {
  Q_INIT_RESOURCE(dictionary);
}

bool TPropertyDefinition::Offers(int value) const {
  // A value of a pick list is offered when it has a label there. A list number outside the
  // built-in ones cannot be checked and lets any value pass, as does a missing unit group below.
  if (EditorType == etPickList)
    return !IsElementPickListIndex(PickListId) ||
           !GetEnglishPickListLabel(PickListId, value).isEmpty();
  const TRVUnitGroup* group = AppUnitServer().FindUnitGroupById(UnitGroupId);
  return !group || group->FindUnitById(value);
}

const TPropertyTable& TPropertyTable::Shipped() {
  // Parsed on the first call and kept until the program ends. When that throws, nothing is stored
  // and the next call tries again.
  static const TPropertyTable table = [] {
    InitDictionaryResource();
    QFile file(":/dictionary/properties.tbl");
    if (!file.open(QIODevice::ReadOnly))
      throw TError(
          "_PropertyTableMissing",
          "The program is damaged: it has no property dictionary. Please install it again.");
    return Parse(QString::fromUtf8(file.readAll()));
  }();
  return table;
}

QString PropertyDisplayName(int propertyNameId) {
  // Name 12 has the key "strEDSPropertyNameId_12"; the English name from the table goes along with
  // it.
  return Text("strEDSPropertyNameId_" + QString::number(propertyNameId),
              TPropertyTable::Shipped().EnglishName(propertyNameId));
}
