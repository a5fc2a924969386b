/*
 * Keeps the rows of a table in memory from construction until Save writes the table back as a
 * whole. TakeRows parts the items into rows to edit and hidden ones, which still count for new ids
 * and are written back too. Points from a second table are hung onto their rows on loading and
 * split off on saving. Rows are told apart by address: FRows is a list, so adding or removing one
 * leaves pointers to the others valid. Changes go through RowsChanged, which sets the flag Save
 * looks at. Save checks nothing itself; FindFault is there for that beforehand.
 */
#include "app/databases/EditedTableU.h"

#include <algorithm>
#include <map>

#include "app/databases/RowCurvesU.h"
#include "datastore/DataServerU.h"
#include "datastore/RDBConvertU.h"
#include "datastore/TableLockU.h"
#include "document/DefaultEntriesU.h"
#include "foundation/JsonValueU.h"
#include "foundation/ProgramVersionU.h"
#include "foundation/TextsU.h"
#include "platform/ErrorU.h"
#include "program/ComponentFilesU.h"

TEditedTable::TEditedTable(TDataServer& server, TTableForm form, bool readOnly)
    : FServer(server), FForm(std::move(form)) {
  const auto lock = [&](TRDBFileKind kind) {
    return std::make_unique<TTableLock>(
        RDBTableFile(server.GetConnectionDirectory(), *FindRDBTable(kind)));
  };
  // The locks come before the first reading, otherwise another program could write in between and
  // Save would undo its work.
  const bool hasDetails = FForm.DetailKind != fkUnknownRDB;
  if (!readOnly) FLock = lock(FForm.Kind);
  // If this lock throws, FLock is already a complete member and is released, so the first table
  // does not stay locked.
  if (!readOnly && hasDetails) FDetailLock = lock(FForm.DetailKind);
  // Only now nobody changes it any more.
  const auto table = server.GetTableData(Table().Name);
  // The rows must be there before LoadDetails, which looks for the owner of each detail among
  // them.
  TakeRows(ItemsFromDataSet(*table, Table()));
  if (hasDetails) LoadDetails();
}

// Defined here because the header only declares TTableLock, and unique_ptr needs the whole type to
// destroy it.
TEditedTable::~TEditedTable() = default;
// Moving a list keeps its nodes, so the addresses in FTouched stay right when a vector of tables
// moves its elements.
TEditedTable::TEditedTable(TEditedTable&&) noexcept = default;

// Replaces all rows, so pointers to former ones are dead afterwards. FTouched is emptied for that
// reason; Import fills it again by name.
void TEditedTable::TakeRows(const TJson& items) {
  FTouched.clear();
  FRows.clear();
  FHidden.clear();
  const bool isComponents = IsComponentTable(FForm.Kind);
  // For components the groups come from the heading rows, those with component number 0. Other
  // tables keep the groups their form brought along.
  if (isComponents) FForm.Groups.clear();
  for (const TJson& item : items) {
    const int group = GroupOf(item);
    const bool isHeading = isComponents && IntegerAt(item, "/component") == 0;
    const bool isShown = !FForm.IsShown || FForm.IsShown(item);
    if (isHeading && isShown) FForm.Groups.Add(TextAt(item, "/name"), group);
    if (isHeading || !isShown)
      FHidden.push_back(item);
    else
      AttachDetails(FRows.emplace_back(item));
  }
  // Last, because linking gets the whole list of rows.
  if (FForm.Link) FForm.Link(FRows);
}

int TEditedTable::GroupOf(const TJson& row) const {
  return FForm.GroupBy.empty() ? 0 : IntegerAt(row, "/" + FForm.GroupBy);
}

// --- Points in a table of their own

void TEditedTable::AttachDetails(TJson& row) const {
  // Only missing properties get an empty table and the form's curve, so points that a row already
  // carries, as after an import, are not overwritten.
  for (const auto& [property, fit] : FForm.Details) {
    if (FindValue(row, FluidPointsPath(property))) continue;
    SetValueAt(row, FluidPointsPath(property), {{"tableData", TJson::array()}});
    SetFitAt(row, FluidPointsPath(property) + "/curveFit", fit);
  }
}

void TEditedTable::LoadDetails() {
  const TRDBTable& table = *FindRDBTable(FForm.DetailKind);
  for (const TJson& item : ItemsFromDataSet(*FServer.GetTableData(table.Name), table)) {
    const std::string path = FluidPointsPath(IntegerAt(item, "/propertyId"));
    const auto row = std::find_if(FRows.begin(), FRows.end(), [&](const TJson& candidate) {
      return IntegerAt(candidate, "/id") == IntegerAt(item, "/id");
    });
    // AttachDetails made a path for each property the form knows. A detail without a row or
    // without such a path is set aside, and SaveDetails writes it back unchanged.
    if (row == FRows.end() || !FindValue(*row, path)) {
      FOtherDetails.push_back(item);
      continue;
    }
    for (const char* member : {"/tableData", "/curveFit"})
      if (const TJson* value = FindValue(item, member)) SetValueAt(*row, path + member, *value);
  }
}

void TEditedTable::SaveDetails() {
  const TRDBTable& table = *FindRDBTable(FForm.DetailKind);
  TJson items = TJson::array();
  for (const TJson& item : FOtherDetails) items.push_back(item);
  for (const TJson& row : FRows)
    for (const auto& [property, fit] : FForm.Details) {
      const std::string path = FluidPointsPath(property);
      const TJson* detail = FindValue(row, path);
      if (!detail) continue;
      // Units and curve may be chosen before there is any point.
      const TCurveFitRecord present = FitAt(row, path + "/curveFit");
      const bool isAsNew = present.XUnit == fit.XUnit && present.YUnit == fit.YUnit &&
                           present.PolyOrder == fit.PolyOrder;
      // Leaves out what AttachDetails made and nobody changed. With no points but another unit or
      // order, the detail is still written, so that the choice is not lost.
      if (detail->at("tableData").empty() && isAsNew) continue;
      items.push_back({{"id", IntegerAt(row, "/id")},
                       {"propertyId", property},
                       {"tableData", detail->at("tableData")},
                       {"curveFit", detail->at("curveFit")}});
    }
  const auto data = CreateTableDataSet(table);
  FillDataSetFromItems(*data, items, table);
  // A second table with the same content as before is not written again.
  if (data->Data() != FServer.GetTableData(table.Name)->Data())
    FServer.UpdateTable(table.Name, {}, *data);
}

// --- Ids

const char* TEditedTable::IdMember() const {
  // Null when the table has no id column. Callers must test for that before using the name.
  if (IsComponentTable(FForm.Kind)) return "component";
  const auto fields = Table().Fields;
  const bool hasId = std::any_of(fields.begin(), fields.end(), [](const TRDBField& field) {
    return std::string_view(field.Key) == "id";
  });
  return hasId ? "id" : nullptr;
}

// May only be called when IdMember is not null. Hidden rows share the numbers: with 3 and 7 shown
// and 9 hidden the result is 10, and an empty table begins with 1.
int TEditedTable::NextId() const {
  const std::string member = std::string("/") + IdMember();
  int last = 0;
  for (const TJson& row : FRows) last = std::max(last, IntegerAt(row, member));
  for (const TJson& row : FHidden) last = std::max(last, IntegerAt(row, member));
  return last + 1;
}

// --- Names

QString TEditedTable::NameOf(const TJson& row) const {
  // Rows without a name of their own take it from the form's list by id, or show the bare id when
  // the list lacks it.
  if (row.contains("name")) return TextAt(row, "/name");
  const int index = FForm.Names.IndexOfId(IntegerAt(row, "/id"));
  return index < 0 ? QString::number(IntegerAt(row, "/id")) : FForm.Names[index].Text;
}

bool TEditedTable::IsNameTaken(const TJson& row, const QString& name) const {
  return std::any_of(FRows.begin(), FRows.end(), [&](const TJson& other) {
    // The same name may stand in different groups. The row itself is left out by address, so
    // keeping its own name is no clash.
    return &other != &row && GroupOf(other) == GroupOf(row) &&
           TextAt(other, "/name").compare(name, Qt::CaseInsensitive) == 0;
  });
}

QString TEditedTable::FreeName(const TJson& row, const QString& name) const {
  QString result = name;
  for (int number = 2; IsNameTaken(row, result); ++number) {
    const QString suffix = QStringLiteral(" (%1)").arg(number);
    constexpr int longest = 40;  // of the name column
    // The name is cut, not the suffix: 40 letters with " (2)" become 36 + 4, with " (10)" 35 + 5.
    // If "Pump" and "Pump (2)" are taken, the result is "Pump (3)".
    result = name.left(longest - suffix.size()) + suffix;
  }
  return result;
}

// Returns the first fault only, "" when there is none. FindFault calls it for touched rows alone,
// so that old data which breaks these rules does not keep the user from saving something else.
QString TEditedTable::FindEnteredFault(const TJson& row) const {
  const TRowForm form = FForm.MakeRowForm(row);
  const auto missing = [&](const QString& caption) {
    return Text("_DBValueNeeded", "%1 of \"%2\" is missing.").arg(caption, NameOf(row));
  };
  // The negated comparison also catches a value that is not a number, besides 0 and negative ones.
  // Fields not shown for this row are not asked for.
  for (const TFormField& field : form.Fields)
    if (field.IsNeeded && (!field.IsShown || field.IsShown(row)) &&
        !(NumberAt(row, field.Paths.front()) > 0))
      return missing(field.Caption);
  for (const TFormField& field : form.Fields) {
    const QString text = TextAt(row, field.Paths.front());
    // Only a column of limited size counts, and only in rows the user may remove; a text of
    // exactly column.Size letters still passes.
    for (const TRDBField& column : Table().Fields)
      if (field.Paths.front() == std::string("/") + column.Key && column.Size > 0 &&
          text.size() > column.Size && CanRemove(row))
        return Text("_DBTooLong", "%1 of \"%2\" is longer than %3 letters.")
            .arg(field.Caption, NameOf(row), QString::number(column.Size));
  }
  const std::vector<TFormCurve> curves = CurvesOf(row, form);
  for (const TFormCurve& curve : curves)
    if (curve.IsNeeded && std::ranges::none_of(PointsAt(row, curve.Points),
                                               [](const TXYData& point) { return point.Y > 0; }))
      return missing(curve.Caption);
  // Spreadsheets hold 75 % as 0.75.
  const auto isShare = [&](const TFormCurve& curve, const QString& unit, double TXYData::*value) {
    double largest = 0;
    for (const TXYData& point : PointsAt(row, curve.Points))
      largest = std::max(largest, point.*value);
    // Points of 0.2 and 0.75 have the largest value 0.75 and are reported, 0 and 60 are not. All
    // zeros pass here, as they say nothing about the unit.
    return unit == u"%" && largest > 0 && largest <= 1;
  };
  const auto inPercent = [&](const QString& caption) {
    return Text("_DBInPercent", "%1 of \"%2\" is in percent. Enter 75 for 0.75.")
        .arg(caption, NameOf(row));
  };
  for (const TFormCurve& curve : curves) {
    if (isShare(curve, form.XUnit, &TXYData::X)) return inPercent(form.XCaption);
    if (isShare(curve, curve.Unit, &TXYData::Y)) return inPercent(curve.Caption);
  }
  // A curve that could not be fitted is 0 everywhere, and a pump would have no head.
  for (const TFormCurve& curve : curves)
    if (!CanFit(row, curve))
      return Text("_DBNoFit",
                  "No curve of the chosen kind runs through the points of %1 of \"%2\". Correct "
                  "the points, or choose another curve.")
          .arg(curve.Caption, NameOf(row));
  return form.FindFault ? form.FindFault(row) : QString();
}

QString TEditedTable::FindDoubts() const {
  QStringList rising, straying;
  for (const TJson& row : FRows) {
    // Rows nobody has edited since the last Save raise no doubts, so the user is not asked about
    // them.
    if (!FTouched.contains(&row)) continue;
    for (const TFormCurve& curve : CurvesOf(row, FForm.MakeRowForm(row))) {
      const QString name = Text("_DBCurveOf", "%1 of \"%2\"").arg(curve.Caption, NameOf(row));
      if (curve.ShouldFall && RisesAtFirst(row, curve)) rising += name;
      if (StraysFromPoints(row, curve)) straying += name;
    }
  }
  QStringList doubts;
  if (!rising.isEmpty())
    doubts += Text("_DBCurvesRise",
                   "These curves rise at first: %1. Of equal pumps side by side, one would run and "
                   "the others stand still. If the maker's curve does not rise, add points or "
                   "choose another curve.")
                  .arg(rising.join(", "));
  if (!straying.isEmpty())
    doubts +=
        Text("_DBCurvesStray",
             "These curves miss their points by more than a tenth, fall below 0 or turn back on "
             "their way: %1. The program calculates with the curves. Choose another fit, or "
             "correct the points.")
            .arg(straying.join(", "));
  return doubts.join("\n\n");
}

void TEditedTable::Touch(const TJson& row) {
  FTouched.insert(&row);
  RowsChanged();
}

// Links again after each change, as what one row shows may depend on the others.
void TEditedTable::RowsChanged() {
  FIsChanged = true;
  if (FForm.Link) FForm.Link(FRows);
}

const TJson* TEditedTable::FindFault(QString& reason) const {
  const auto keyOf = [this](const TJson& row) {
    return std::pair(GroupOf(row), TextAt(row, "/name").trimmed().toLower());
  };
  // Counted once for all rows, so finding a duplicate needs no second pass per row. The key
  // ignores case and outer blanks: " Pump A" and "pump a" in one group count as 2.
  std::map<std::pair<int, QString>, int> counts;
  for (const TJson& row : FRows) ++counts[keyOf(row)];
  // From the end, so that of two with one name the newer is found.
  for (auto place = FRows.rbegin(); place != FRows.rend(); ++place) {
    const TJson& row = *place;
    if (!row.contains("name")) continue;
    const QString name = TextAt(row, "/name").trimmed();
    if (name.isEmpty()) {
      reason = Text("_DBNoName", "Every entry needs a name.");
      return &row;
    }
    if (counts[keyOf(row)] > 1) {
      reason = Text("_DBNameTaken", "The name \"%1\" is there twice.").arg(name);
      return &row;
    }
    // From the cheapest rule for a row to the entry checks; each runs only while no reason has
    // been found, so the first one is what the user reads.
    reason = FindUnfinishedLine(row, FForm);
    if (reason.isEmpty() && FForm.FindFault) reason = FForm.FindFault(FRows, row);
    if (reason.isEmpty() && FTouched.contains(&row)) reason = FindEnteredFault(row);
    if (!reason.isEmpty()) return &row;
  }
  return nullptr;
}

// --- Rows

TJson& TEditedTable::Add(int group) {
  TJson row = TJson::object();
  // Gives the row a member for each column except blobs, which stay absent. Id, group and the
  // form's own values are set afterwards, since this loop would reset them.
  for (const TRDBField& field : Table().Fields) {
    switch (field.Type) {
      case TFieldType::String:
      case TFieldType::Memo:
        row[field.Key] = "";
        break;
      case TFieldType::Boolean:
        row[field.Key] = false;
        break;
      case TFieldType::Float:
        row[field.Key] = 0.0;
        break;
      case TFieldType::SmallInt:
      case TFieldType::Integer:
        row[field.Key] = 0;
        break;
      case TFieldType::Blob:
        break;
    }
  }
  if (const char* id = IdMember()) row[id] = NextId();
  if (!FForm.GroupBy.empty()) row[FForm.GroupBy] = group;
  if (row.contains("canDelete")) row["canDelete"] = true;
  AttachDetails(row);
  if (FForm.Initialise) FForm.Initialise(row);
  FRows.push_back(std::move(row));
  // From here on the row in the list is used, not the local one: IsNameTaken and FTouched go by
  // address.
  TJson& added = FRows.back();
  if (added.contains("name")) JsonWrite(added, "name", FreeName(added, Text("_DBNewName", "New")));
  Touch(added);  // even if nobody fills it in
  return added;
}

// The row must be one of FRows, as the copy is inserted right behind it. Inserting into a list
// leaves `row` valid, so its name can still be read afterwards.
TJson& TEditedTable::Copy(const TJson& row) {
  TJson copy = row;
  if (const char* id = IdMember()) copy[id] = NextId();
  // A copy is the user's own entry and may be removed, even if the original may not.
  if (copy.contains("canDelete")) copy["canDelete"] = true;
  const auto place =
      std::find_if(FRows.begin(), FRows.end(), [&](const TJson& other) { return &other == &row; });
  TJson& added = *FRows.insert(std::next(place), std::move(copy));
  JsonWrite(added, "name", FreeName(added, TextAt(row, "/name")));
  RowsChanged();
  return added;
}

QString TEditedTable::FindUse(const TJson& row) const {
  // A default entry is refused before the form is asked for other uses.
  if (IsDefaultEntry(TEntryPlace::Of(FForm.Kind, row), NameOf(row)))
    return Text("_DBDefaultEntry",
                "New elements begin with \"%1\". Choose another one in Component Defaults first.")
        .arg(NameOf(row));
  return FForm.FindUse ? FForm.FindUse(FRows, row) : QString();
}

// The row must be one of FRows, and the caller's reference is dead on return. Its id and its place
// in FTouched are therefore dealt with before it is erased.
void TEditedTable::Remove(const TJson& row) {
  if (const char* id = IdMember()) FDeletedIds += QString::number(JsonReadInt(row, id));
  FTouched.erase(&row);
  FRows.remove_if([&](const TJson& other) { return &other == &row; });
  RowsChanged();
}

// --- Files

TJson TEditedTable::AllItems() const {
  TJson items = TJson::array();
  for (const TJson& row : FHidden) items.push_back(row);
  for (const TJson& row : FRows) items.push_back(row);
  if (FForm.GroupBy.empty()) return items;
  // The heading of a kind stands before its components.
  std::stable_sort(items.begin(), items.end(),
                   [this](const TJson& a, const TJson& b) { return GroupOf(a) < GroupOf(b); });
  return items;
}

void TEditedTable::Save() {
  if (!FIsChanged) return;
  // The form gets the ids of the removed rows as one text, such as "4;9", before either table is
  // written.
  if (FForm.BeforeDelete && !FDeletedIds.isEmpty()) FForm.BeforeDelete(FDeletedIds.join(u';'));
  FDeletedIds.clear();
  const auto table = CreateTableDataSet(Table());
  FillDataSetFromItems(*table, AllItems(), Table());
  // First the points: should the second table fail, the fluids are still as they were.
  if (FForm.DetailKind != fkUnknownRDB) SaveDetails();
  FServer.UpdateTable(Table().Name, {}, *table);
  // Reached only when both tables were written. If one throws, the table still counts as changed
  // and Save can be called again.
  FIsChanged = false;
  FTouched.clear();
}

QString TEditedTable::Import(const QString& fileName, TRDBDuplicateItemAction duplicates) {
  const auto file = TRDBFile::Load(fileName, FForm.Kind);
  // An empty file leaves everything as it was, including the changed flag.
  if (!file || file->Count() == 0) return {};
  file->Check(fileName);
  TRDBFile merged(FForm.Kind);
  // Merges into what is in memory, so edits not yet saved are kept, and hidden rows come along.
  merged.SetItems(AllItems());
  TJson items = file->Items();
  QString firstNew;
  // What came with the program may be replaced but not removed, what is new both.
  for (TJson& item : items) {
    const auto same = std::find_if(FRows.begin(), FRows.end(), [&](const TJson& row) {
      return GroupOf(row) == GroupOf(item) &&
             TextAt(row, "/name").compare(TextAt(item, "/name"), Qt::CaseInsensitive) == 0;
    });
    item["canDelete"] = same == FRows.end() || CanRemove(*same);
    ForgetSendersNumbers(item);
    if (same == FRows.end()) {
      if (firstNew.isEmpty()) firstNew = TextAt(item, "/name");
      continue;
    }
    // These three stay as the user's own row has them, whatever the file holds, even if the entry
    // is replaced.
    for (const char* own : {"manufacturer", "materials", "applications"})
      if (same->contains(own)) item[own] = same->at(own);
  }
  merged.Append(items, duplicates);
  std::set<std::pair<int, QString>> entered;
  // TakeRows makes new rows and the old addresses die, so edited rows are noted by group and name
  // and marked again below.
  for (const TJson* row : FTouched) entered.emplace(GroupOf(*row), NameOf(*row));
  TakeRows(merged.Items());
  for (const TJson& row : FRows)
    if (entered.contains({GroupOf(row), NameOf(row)})) FTouched.insert(&row);
  FIsChanged = true;
  // The file is known to hold at least one item, so front() exists.
  return firstNew.isEmpty() ? TextAt(items.front(), "/name") : firstNew;
}

void TEditedTable::Export(const QList<const TJson*>& rows, const QString& fileName,
                          const QString& user) const {
  QList<const TJson*> exported = rows;
  // Goes by index because the list grows on the way: parts of parts are added too. A row already
  // in the list is not added again, so two rows naming each other end the loop after both.
  for (qsizetype i = 0; FForm.FindParts && i < exported.size(); ++i)
    for (const QString& part : FForm.FindParts(*exported[i]))
      for (const TJson& row : FRows)
        if (TextAt(row, "/name").compare(part, Qt::CaseInsensitive) == 0 &&
            !exported.contains(&row))
          exported += &row;
  TJson items = TJson::array();
  // Works on the copy in items, so the rows being edited keep their unfinished lines.
  for (const TJson* row : exported) ForgetUnfinishedLines(items.emplace_back(*row));
  CreateRDBFileWithItems(items, fileName, FForm.Kind, user, CurrentVersion);
}
