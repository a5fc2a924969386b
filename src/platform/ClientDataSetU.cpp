/*
 * Keeps a table in memory, cell by cell in typed columns, with a cursor, one record in edit and
 * lists of rows called views. A row is known by a number that indexes the columns, its place in
 * the order of insertion and its used flag; views hold such numbers, sorted and filtered. Edit or
 * Append opens the edit state, the setters fill an edit cell per column, and Post carries those
 * cells into the row and moves it within the views. Cursor moves post first, so a pending edit
 * lands in its own row. The calls that name a row write past the cursor and the edit state.
 */
#include "platform/ClientDataSetU.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <exception>
#include <unordered_map>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/FilterU.h"
#include "platform/TableColumnU.h"
#include "platform/TableFileU.h"

namespace {

// The visible rows in one order under one filter. Views are kept when the table turns to another
// one, and every write keeps all of them up to date.
struct TView {
  // Together with Keys this identifies a view: FindView compares the text, not the parsed filter.
  QString FilterText;
  std::shared_ptr<const TFilter> Filter;  // null for all rows
  std::vector<int> Keys;                  // empty for the order of insertion
  // Row numbers, sorted by the keys and then by Order, without duplicates. PlaceOf searches this
  // list by halves, so a write that changes a key must take the row out first.
  std::vector<int> Rows;
  quint64 LastUse = 0;
};

// Folds the case of each character, so that names differing only in case share a hash: "ab" and
// "AB" both give 97 * 31 + 98 = 3105. Other names may collide too, which is why IndexOf compares
// the names afterwards.
size_t NameHash(QStringView name) {
  size_t hash = 0;
  for (const QChar character : name) hash = hash * 31 + character.toCaseFolded().unicode();
  return hash;
}

}  // namespace

// All state of a table, and the source from which a filter reads its cells. A view's index in
// Views is also its bit number in the Sorts and Filters masks of the columns, so views must not
// change places without the masks being rewritten.
struct TClientDataSet::TImpl final : TFilterSource {
  // One bit of TColumn::Sorts and Filters each.
  static constexpr size_t MaxViews = 32;

  TImpl() { ForgetViews(); }

  QString Name;
  QVector<TFieldDef> Fields;
  std::unordered_multimap<size_t, int> FieldsByName;
  // Runs parallel to Fields while the table is open and is empty while it is closed; the fields
  // outlive a Close.
  std::vector<TColumn> Columns;
  // Taken from LastOrder, which only rises. A row number that is used again gets a new value here,
  // so rows with equal keys still stand in the order in which they were added.
  std::vector<quint64> Order;  // of insertion, by row
  std::vector<bool> Used;      // by row; apart, as going to a row should not touch cold memory
  std::vector<int> FreeRows;
  quint64 LastOrder = 0;
  TTableParams Params;
  quint64 Changes = 0;
  bool IsShared = false;  // by threads that write rows

  TDataSetState State = TDataSetState::Inactive;
  std::vector<int> EditedColumns;  // the first EditedCount of them; there is room for all
  size_t EditedCount = 0;
  int RowBeforeInsert = NoRow;

  int Row = NoRow;
  // PlaceOf tests it before it relies on it, so a stale value costs a search and no more. That is
  // why GoTo may leave it alone.
  size_t Position = 0;  // a guess at the place of Row in the view
  bool IsEof = true;
  bool IsBof = true;
  // The last row was deleted and the cursor stepped back to the one before it: Prior then stays
  // there, so that a walk backwards leaves none out.
  bool BehindLast = false;
  bool FirstPending = false;  // the filter changed: go to the first row when next asked

  QString FilterText;
  std::shared_ptr<const TFilter> Filter;
  bool Filtered = false;
  // The text is kept while the table is closed; Keys is worked out from it on opening, when the
  // fields are known.
  QString IndexText;
  std::vector<int> Keys;
  // The columns of the last exact Locate that scanned the rows. A repeat by the same columns
  // switches to a sorted view.
  std::vector<int> LastLocate;

  std::vector<std::unique_ptr<TView>> Views;  // the first holds all rows in order of insertion
  TView* View = nullptr;                      // null until the chosen one is needed
  quint64 ViewUses = 0;

  bool FilterNull(int row, int column) const override { return Columns[column].IsNull(row); }
  double FilterNumber(int row, int column) const override {
    const TColumn& cells = Columns[column];
    return cells.IsFloat() ? cells.Float(row) : cells.Integer(row);
  }
  const QString& FilterTextOf(int row, int column) const override {
    return Columns[column].Text(row);
  }

  // The errors stand apart from the checks, which are in every inner loop.
  [[noreturn, gnu::cold]] void FailColumn(int column) const {
    throw TError("_FieldNumber", "The table \"%1\" has no field number %2.",
                 {Name, QString::number(column)});
  }
  [[noreturn, gnu::cold]] void FailClosed() const {
    throw TError("_TableClosed", "The table \"%1\" is not open.", {Name});
  }
  [[noreturn, gnu::cold]] void FailNotEditing() const {
    throw TError("_TableNotEditing", "The table \"%1\" is not in edit or insert state.", {Name});
  }

  TColumn& Column(int column) {
    // The cast turns a negative number into a huge one, so one comparison covers both ends of the
    // range.
    if (size_t(column) >= Columns.size()) FailColumn(column);
    return Columns[column];
  }
  bool IsRow(int row) const { return size_t(row) < Used.size() && Used[row]; }

  void CheckActive() const {
    if (State == TDataSetState::Inactive) FailClosed();
  }

  // --- Views

  bool Less(const TView& view, int a, int b) const {
    // The first key that differs decides, and the order of insertion breaks the tie. As no two
    // rows share an Order, this order is total and each row has exactly one place in a view.
    for (const int key : view.Keys) {
      if (const int order = Columns[key].Compare(a, b)) return order < 0;
    }
    return Order[a] < Order[b];
  }
  bool Shows(const TView& view, int row) const {
    return !view.Filter || view.Filter->Matches(*this, row);
  }
  // The place of a row, or where it would stand.
  size_t PlaceOf(const TView& view, int row) const {
    const auto& rows = view.Rows;
    // Tries the cheap answers first: the remembered place, then the end, where a row added to an
    // unsorted view belongs. Only then does it search by halves. The cells of the row must still
    // be those by which it was sorted, or the search ends in a wrong place.
    if (Position < rows.size() && rows[Position] == row) return Position;
    if (rows.empty() || Less(view, rows.back(), row)) return rows.size();
    return std::lower_bound(rows.begin(), rows.end(), row,
                            [&](int a, int b) { return Less(view, a, b); }) -
           rows.begin();
  }
  void InsertInto(TView& view, int row) {
    view.Rows.insert(view.Rows.begin() + PlaceOf(view, row), row);
  }
  // The row must be in the view, for whatever stands at the place found is erased without a
  // further check.
  void RemoveFrom(TView& view, int row) { view.Rows.erase(view.Rows.begin() + PlaceOf(view, row)); }

  // Sets or clears the view's bit in each column that it sorts or filters by; view 3 has the bit
  // 8. A write reads these masks to learn which views it can disturb, so a view that is not marked
  // would go stale.
  void MarkReaders(size_t number, bool on) {
    const quint32 bit = quint32(1) << number;
    const auto mark = [&](quint32& mask) { mask = on ? mask | bit : mask & ~bit; };
    const TView& view = *Views[number];
    for (const int key : view.Keys) mark(Columns[key].Sorts);
    if (!view.Filter) return;
    for (const int column : view.Filter->Columns()) mark(Columns[column].Filters);
  }

  TView* FindView(const QString& filterText, bool hasFilter, const std::vector<int>& keys) const {
    // At most MaxViews entries, so a plain walk will do. The filter text counts only when a filter
    // is in force.
    for (const auto& view : Views) {
      if (view->Keys == keys && bool(view->Filter) == hasFilter &&
          (!hasFilter || view->FilterText == filterText)) {
        return view.get();
      }
    }
    return nullptr;
  }

  TView& GetView(const std::vector<int>& keys) {
    // A filter that is switched on but blank has no parsed form and counts as no filter, so it
    // shares the view of all rows.
    const bool hasFilter = Filtered && Filter;
    TView* view = FindView(FilterText, hasFilter, keys);
    if (!view) view = &MakeView(hasFilter, keys);
    view->LastUse = ++ViewUses;
    return *view;
  }

  TView& MakeView(bool hasFilter, const std::vector<int>& keys) {
    auto made = std::make_unique<TView>();
    made->Keys = keys;
    if (hasFilter) {
      made->FilterText = FilterText;
      made->Filter = Filter;
    }
    // An unfiltered view with the same keys is sorted already, and filtering keeps its order.
    // Without one the rows come from the first view, in order of insertion, and the stable sort
    // below leaves equal keys in that order, just as Less would. With no keys the first view
    // itself is found, so nothing is sorted.
    const TView* sorted = FindView({}, false, keys);
    const TView& source = sorted ? *sorted : *Views.front();
    if (hasFilter) {
      std::copy_if(source.Rows.begin(), source.Rows.end(), std::back_inserter(made->Rows),
                   [&](int row) { return Filter->Matches(*this, row); });
    } else {
      made->Rows = source.Rows;
    }
    if (!sorted) {
      std::stable_sort(made->Rows.begin(), made->Rows.end(), [&](int a, int b) {
        for (const int key : keys) {
          if (const int order = Columns[key].Compare(a, b)) return order < 0;
        }
        return false;
      });
    }

    size_t number = Views.size();
    if (number < MaxViews) {
      Views.push_back(std::move(made));
    } else {
      // With all bits taken, the view unused for longest gives up its place. The first view is
      // left out of the choice, as it is the list of all rows. The current one counts as newest,
      // because View and references held by callers point to it, and Locate may have used others
      // since.
      const auto oldest =
          std::min_element(Views.begin() + 1, Views.end(), [&](const auto& a, const auto& b) {
            return (a.get() == View ? ViewUses + 1 : a->LastUse) <
                   (b.get() == View ? ViewUses + 1 : b->LastUse);
          });
      number = oldest - Views.begin();
      // Must come before the replacement: it reads the keys and the filter of the old view to know
      // which columns to unmark.
      MarkReaders(number, false);
      *oldest = std::move(made);
    }
    MarkReaders(number, true);
    return *Views[number];
  }

  TView& Visible() {
    // Changes of filter or index only set View to null. The view is looked up or built here, so
    // several settings in a row cost one view at most.
    if (!View) ChooseView();
    return *View;
  }
  void ChooseView() {
    // A closed table shows its first view, which is empty.
    View = State == TDataSetState::Inactive ? Views.front().get() : &GetView(Keys);
  }
  void ForgetViews() {
    // The bits stand for views that are about to go; left set, they would send later writes to
    // views that no longer exist. A fresh first view follows at once, since the rest of the code
    // takes Views.front() for granted.
    for (TColumn& column : Columns) column.Sorts = column.Filters = 0;
    Views.clear();
    Views.push_back(std::make_unique<TView>());
    View = nullptr;
    LastLocate.clear();
  }

  // --- Writes. All of them pass here, so that views and hashes follow.

  void Store(int row, TColumn& column, const TCell& cell) {
    if (!column.Hash) {
      column.Store(row, cell);
      return;
    }
    // The old number is taken out of the hash before the cell is overwritten, as it cannot be read
    // afterwards. Nulls are not in the hash, so they are neither removed nor added.
    if (!column.IsNull(row)) column.Hash->Remove(row, column.Integer(row));
    column.Store(row, cell);
    if (!cell.Null) column.Hash->Add(row, cell.Integer, Order);
  }

  [[gnu::noinline]] void MakeHash(int number) {
    TColumn& column = Columns[number];
    if (!column.IsInteger()) {
      throw TError("_TableKeyField",
                   "The table \"%1\" cannot be searched for numbers in the field "
                   "\"%2\".",
                   {Name, Fields[number].Name});
    }
    // Built on the first search and from then on kept up by Store. It covers all rows, whatever
    // filter is on.
    column.Hash = std::make_unique<TKeyHash>();
    for (const int row : Views.front()->Rows) {
      if (!column.IsNull(row)) column.Hash->Add(row, column.Integer(row), Order);
    }
  }

  // Changes cells of a row through `write`; `sorts` and `filters` tell the views that read them.
  template <class TWrite>
  void Change(int row, quint32 sorts, quint32 filters, const TWrite& write) {
    // Views that sort by a changed column lose the row before the write and get it back after, if
    // it still passes their filter. Take a key going from 5 to 9: the row is found and removed
    // while it reads 5, and inserted where 9 belongs. Views that only filter by the column are
    // touched just when the row begins or ceases to match.
    ++Changes;
    if ((sorts | filters) == 0) {
      write();
      return;
    }
    filters &= ~sorts;
    quint32 shown = 0;
    ForEachView(sorts | filters, [&](TView& view, quint32 bit) {
      // Judged on the old cells; after the write nothing would tell whether the row had been in
      // the view.
      if (!Shows(view, row)) return;
      shown |= bit;
      if (sorts & bit) RemoveFrom(view, row);
    });
    write();
    ForEachView(sorts | filters, [&](TView& view, quint32 bit) {
      const bool shows = Shows(view, row);
      if (sorts & bit) {
        if (shows) InsertInto(view, row);
      } else if (shows != bool(shown & bit)) {
        // No key of this view has changed, so its order still holds and PlaceOf finds the row even
        // after the write.
        shows ? InsertInto(view, row) : RemoveFrom(view, row);
      }
    });
  }
  template <class TAction>
  void ForEachView(quint32 views, const TAction& action) {
    // Each turn takes the lowest bit and clears it. For 10, binary 1010, the action runs for view
    // 1, 10 & 9 leaves 8, it runs for view 3, and 8 & 7 ends the loop.
    for (; views; views &= views - 1) {
      const int number = std::countr_zero(views);
      action(*Views[number], quint32(1) << number);
    }
  }

  // Makes a cell for every row, so that threads find them all there the next time.
  [[gnu::noinline]] void MakeCells(TColumn& column) {
    // A column may not grow while threads write to rows. Writers whose cells exist already do not
    // come here.
    if (IsShared) throw TNotShared();
    column.MakeRoom(int(Order.size()));
  }
  void CountChanges(quint64 changes) {
    // Threads sharing the table may count at the same time, hence the atomic addition. It is only
    // a tally and orders no other memory, so relaxed is enough. Writes that changed nothing leave
    // the counter alone.
    if (changes > 0) std::atomic_ref(Changes).fetch_add(changes, std::memory_order_relaxed);
  }

  int NewRow() {
    int row = int(Order.size());
    if (FreeRows.empty()) {
      Order.push_back(0);
      Used.push_back(false);
    } else {
      // The number freed last is used first. DropRow has set its cells to null, so a new record
      // shows nothing of the old one in columns that are not filled.
      row = FreeRows.back();
      FreeRows.pop_back();
    }
    Order[row] = ++LastOrder;
    Used[row] = true;
    return row;
  }
  // To be called once the cells of a new row are filled.
  void ShowNewRow(int row) {
    ++Changes;
    for (const auto& view : Views) {
      // The row is placed by its cells, so filling them later would leave it out of order. In the
      // first view it goes to the end, having the highest Order.
      if (Shows(*view, row)) InsertInto(*view, row);
    }
  }
  // The order matters: the views need the old cells to find the row, so these are cleared
  // afterwards. Clearing goes through Store, which also takes the numbers out of the hashes. Only
  // then may the row number be given out again.
  void DropRow(int row) {
    ++Changes;
    for (const auto& view : Views) {
      if (Shows(*view, row)) RemoveFrom(*view, row);
    }
    for (TColumn& column : Columns) {
      if (!column.IsNull(row)) Store(row, column, TCell());
    }
    Used[row] = false;
    FreeRows.push_back(row);
  }

  // The cursor goes to the new row even if the filter hides it; Next and Prior then go on from
  // where it would stand.
  [[gnu::noinline]] void PostInsert() {
    const int row = NewRow();
    for (const int number : Edited()) Store(row, Columns[number], Columns[number].Edit);
    ShowNewRow(row);
    GoTo(row);
  }
  // Stores what was edited. Columns that no view and no hash reads, nearly all, go straight in.
  [[gnu::always_inline]] void PostEdit() {
    quint32 sorts = 0;
    quint32 filters = 0;
    bool changed = false;
    size_t watched = 0;
    // Sorts the edited columns into three kinds: those that no view or hash reads are stored at
    // once, those whose value stays the same are forgotten, and the rest are left for PostWatched,
    // which has to move the row.
    for (const int number : Edited()) {
      TColumn& column = Columns[number];
      if (!(column.Sorts | column.Filters) && !column.Hash) {
        changed |= column.StoreEdit(Row);
      } else if (column.Holds(Row, column.Edit)) {
        column.ForgetEdit();
      } else {
        sorts |= column.Sorts;
        filters |= column.Filters;
        // Packs the list in place; the write index never passes the one being read. If 4, 7 and 2
        // were edited and only 7 is watched and changed, the list becomes 7 with a count of 1.
        EditedColumns[watched++] = number;
      }
    }
    EditedCount = watched;
    if (watched > 0) {
      PostWatched(sorts, filters);
    } else {
      // Adds one at most for the whole post, and nothing when the values were those already
      // stored.
      Changes += changed;
    }
  }
  [[gnu::noinline]] void PostWatched(quint32 sorts, quint32 filters) {
    Change(Row, sorts, filters, [&] {
      for (const int number : Edited()) Store(Row, Columns[number], Columns[number].Edit);
    });
  }

  std::span<const int> Edited() const { return {EditedColumns.data(), EditedCount}; }
  // Rests on the order of TDataSetState: Edit and what follows it count as editing.
  bool IsEditing() const { return State >= TDataSetState::Edit; }
  TCell& EditCell(TColumn& column) {
    if (!IsEditing()) FailNotEditing();
    return column.Edit;
  }
  void MarkEdited(int number) {
    TColumn& column = Columns[number];
    // A column enters the list once however often it is set, so the list, sized to the number of
    // columns, cannot overflow.
    if (column.Edited) return;
    column.Edited = true;
    EditedColumns[EditedCount++] = number;
  }
  void EndEditing() {
    if (EditedCount > 0) ForgetEdits();
    State = TDataSetState::Browse;
  }
  [[gnu::noinline]] void ForgetEdits() {
    for (const int number : Edited()) Columns[number].ForgetEdit();
    EditedCount = 0;
  }

  // --- Cursor

  int Current() {
    // Carries out a postponed move to the first row. Whoever needs the row or the end flags has to
    // pass here first, or would see the cursor of the previous filter.
    if (FirstPending) GoFirst();
    return Row;
  }
  void GoFirst() {
    const TView& view = Visible();
    FirstPending = false;
    BehindLast = false;
    Position = 0;
    // On an empty view both flags are true and there is no row. Otherwise both are false, even on
    // the first row: Bof becomes true only when Prior finds nothing before it.
    IsEof = IsBof = view.Rows.empty();
    Row = view.Rows.empty() ? NoRow : view.Rows.front();
  }
  void GoTo(int row) {
    // Does not ask whether the view shows the row, and leaves Position to callers who know it.
    Row = row;
    FirstPending = IsEof = IsBof = BehindLast = false;
  }

  // --- Whole tables

  void SetFields(const QVector<TFieldDef>& fields) {
    Fields = fields;
    FieldsByName.clear();
    for (int i = 0; i < Fields.size(); ++i) FieldsByName.emplace(NameHash(Fields[i].Name), i);
  }
  void DropRows() {
    // Rebuilds the columns from Fields, so new fields must be set before. LastOrder runs on, and
    // the state is left to the caller.
    Columns.clear();
    for (const TFieldDef& field : Fields) Columns.emplace_back(field);
    EditedColumns.resize(Columns.size());
    EditedCount = 0;
    Order.clear();
    Used.clear();
    FreeRows.clear();
    ForgetViews();
    Row = NoRow;
    FirstPending = true;
  }
  int IndexOf(QStringView name) const {
    const auto [begin, end] = FieldsByName.equal_range(NameHash(name));
    for (auto entry = begin; entry != end; ++entry) {
      if (name.compare(Fields[entry->second].Name, Qt::CaseInsensitive) == 0) return entry->second;
    }
    return -1;
  }
  int IndexOrThrow(QStringView name) const {
    const int index = IndexOf(name);
    if (index < 0) {
      throw TError("_FieldMissing", "The table \"%1\" has no field \"%2\".",
                   {Name, name.toString()});
    }
    return index;
  }
  std::vector<int> IndexesOf(const QString& names) const {
    std::vector<int> result;
    // Empty parts are skipped and blanks trimmed, so "A;; b" names two fields. An unknown name
    // throws.
    for (const auto name : QStringView(names).split(u';', Qt::SkipEmptyParts)) {
      result.push_back(IndexOrThrow(name.trimmed()));
    }
    return result;
  }
  // Filter and index that no longer fit the fields are given up.
  void AdoptFields() {
    try {
      Filter = ParseFilter(FilterText);
    } catch (const TError&) {
      FilterText.clear();
      Filter.reset();
      Filtered = false;
    }
    try {
      Keys = IndexesOf(IndexText);
    } catch (const TError&) {
      IndexText.clear();
      Keys.clear();
    }
  }
  std::shared_ptr<const TFilter> ParseFilter(const QString& text) const {
    if (text.trimmed().isEmpty()) return nullptr;
    // Takes over the parsed filter of a view with the same text, which spares parsing when a
    // program switches between a few filters. Blank text gives null, meaning all rows.
    for (const auto& view : Views) {
      if (view->Filter && view->FilterText == text) return view->Filter;
    }
    return std::make_shared<TFilter>(text, Fields);
  }
  // The result points into the columns and the row list instead of copying them, so it must be
  // used before the table changes.
  TTableExtract Extract(const std::vector<int>& columns, std::span<const int> rows) const {
    TTableExtract result;
    for (const int column : columns) {
      result.Fields.append(Fields[column]);
      result.Columns.push_back(&Columns[column]);
    }
    result.Rows = rows;
    result.Params = Params;
    return result;
  }
  TTableExtract All() const {
    CheckActive();
    std::vector<int> columns(Columns.size());
    for (size_t i = 0; i < columns.size(); ++i) columns[i] = int(i);
    // Rows in order of insertion, regardless of filter and index.
    return Extract(columns, Views.front()->Rows);
  }
};

TClientDataSet::TClientDataSet() : FImpl(std::make_unique<TImpl>()) {}
TClientDataSet::~TClientDataSet() = default;

// --- Columns

int TClientDataSet::AddField(const QString& name, TFieldType type, int size) {
  if (!IsFieldName(name) || FImpl->IndexOf(name) >= 0) {
    throw TError("_FieldTwice",
                 "The field \"%2\" cannot be added to the table \"%1\": a field "
                 "needs a name of its own, without \";\".",
                 {FImpl->Name, name});
  }
  const int index = int(FImpl->Fields.size());
  FImpl->Fields.append({name, type, size});
  FImpl->FieldsByName.emplace(NameHash(name), index);
  // An open table gets its column at once, along with room in the list of edited columns. Views
  // are not affected, as none can read a field that did not exist.
  if (Active()) {
    FImpl->Columns.emplace_back(FImpl->Fields.last());
    FImpl->EditedColumns.push_back(0);
  }
  return index;
}

void TClientDataSet::ClearFields() {
  Close();
  FImpl->SetFields({});
}

int TClientDataSet::FieldCount() const {
  return int(FImpl->Fields.size());
}
const TFieldDef& TClientDataSet::Field(int column) const {
  if (column < 0 || column >= FImpl->Fields.size()) FImpl->FailColumn(column);
  return FImpl->Fields.at(column);
}
const QVector<TFieldDef>& TClientDataSet::Fields() const {
  return FImpl->Fields;
}
int TClientDataSet::FieldIndex(QStringView name) const {
  return FImpl->IndexOf(name);
}
int TClientDataSet::FieldIndexOrThrow(QStringView name) const {
  return FImpl->IndexOrThrow(name);
}

// --- Life

void TClientDataSet::Open() {
  if (Active()) return;
  if (FImpl->Fields.isEmpty()) {
    throw TError("_TableWithoutFields", "The table \"%1\" cannot be opened: it has no fields.",
                 {FImpl->Name});
  }
  // Filter and index may have been set while the table was closed, when there were no columns to
  // check them against. They are turned into column numbers here.
  FImpl->AdoptFields();
  FImpl->DropRows();
  FImpl->State = TDataSetState::Browse;
}

void TClientDataSet::Close() {
  // Drops the rows, a pending edit and the parameters. Fields, filter text and index text stay for
  // the next Open.
  FImpl->DropRows();
  FImpl->Columns.clear();
  FImpl->Params.clear();
  FImpl->State = TDataSetState::Inactive;
}

bool TClientDataSet::Active() const {
  return FImpl->State != TDataSetState::Inactive;
}

void TClientDataSet::EmptyDataSet() {
  FImpl->CheckActive();
  FImpl->DropRows();
  FImpl->State = TDataSetState::Browse;
  ++FImpl->Changes;
}

const QString& TClientDataSet::Name() const {
  return FImpl->Name;
}
void TClientDataSet::SetName(const QString& name) {
  FImpl->Name = name;
}

// --- Cursor

void TClientDataSet::First() {
  Post();
  FImpl->GoFirst();
}

void TClientDataSet::Last() {
  // Lets First post the edit and reset the flags, then moves on. Eof stays false on the last row
  // until Next is called.
  First();
  const auto& rows = FImpl->Visible().Rows;
  if (rows.empty()) return;
  FImpl->Position = rows.size() - 1;
  FImpl->Row = rows.back();
}

void TClientDataSet::Next() {
  if (FImpl->IsEditing()) Post();
  TImpl& self = *FImpl;
  const int row = self.Current();
  const auto& rows = self.Visible().Rows;
  // The row may be missing from the view, say because an edit no longer passes the filter. PlaceOf
  // then tells where it would stand, and the row found there is already the next one. Only when
  // the cursor's own row is there does the place go up by one. At the end the cursor stays on its
  // row and just Eof changes.
  size_t place = row == NoRow ? rows.size() : self.PlaceOf(*self.View, row);
  if (place < rows.size() && rows[place] == row) ++place;
  if (place >= rows.size()) {
    self.IsEof = true;
    return;
  }
  self.Position = place;
  self.GoTo(rows[place]);
}

void TClientDataSet::Prior() {
  if (FImpl->IsEditing()) Post();
  TImpl& self = *FImpl;
  const int row = self.Current();
  const auto& rows = self.Visible().Rows;
  size_t place = row == NoRow ? 0 : self.PlaceOf(*self.View, row);
  // After C is deleted from A, B, C the cursor is on B at place 1. Counting it as 2 makes this
  // call arrive at B again, so B is visited, and GoTo clears the flag so that the next call
  // reaches A.
  if (self.BehindLast) ++place;
  if (place == 0) {
    self.IsBof = true;
    return;
  }
  self.Position = place - 1;
  self.GoTo(rows[place - 1]);
}

bool TClientDataSet::Eof() const {
  FImpl->Current();
  return FImpl->IsEof;
}
bool TClientDataSet::Bof() const {
  FImpl->Current();
  return FImpl->IsBof;
}
int TClientDataSet::RecordCount() const {
  return int(FImpl->Visible().Rows.size());
}

int TClientDataSet::RecNo() const {
  const int row = FImpl->Current();
  // Counts from 1; 0 means that there is no row or that the view does not show it.
  if (row == NoRow) return 0;
  const TView& view = FImpl->Visible();
  const size_t place = FImpl->PlaceOf(view, row);
  return place < view.Rows.size() && view.Rows[place] == row ? int(place) + 1 : 0;
}

TClientDataSet::TRow TClientDataSet::CurrentRow() const {
  return FImpl->Current();
}

bool TClientDataSet::GoToRow(TRow row) {
  if (FImpl->IsEditing()) Post();
  // Rows hidden by the filter are accepted. For a number no longer in use the cursor stays where
  // it is.
  if (!FImpl->IsRow(row)) return false;
  FImpl->GoTo(row);
  return true;
}

// --- Editing

TDataSetState TClientDataSet::State() const {
  return FImpl->State;
}

void TClientDataSet::Append() {
  FImpl->CheckActive();
  Post();
  // Asked before the cursor leaves, so that a postponed move is settled and Cancel knows where to
  // return.
  FImpl->RowBeforeInsert = FImpl->Current();
  FImpl->GoTo(NoRow);
  FImpl->State = TDataSetState::Insert;
  try {
    DoOnNewRecord();
    if (OnNewRecord) OnNewRecord();
    if (AfterInsert) AfterInsert();
  } catch (...) {
    Cancel();  // or the next move of the cursor would store the empty record
    throw;
  }
}

void TClientDataSet::Insert() {
  // Rows have no position of their own beyond insertion and index, so inserting is the same as
  // appending.
  Append();
}

void TClientDataSet::Edit() {
  if (FImpl->State == TDataSetState::Edit || FImpl->State == TDataSetState::Insert) return;
  FImpl->CheckActive();
  // With no row to edit, as in an empty table, a new record is begun instead.
  if (FImpl->Current() == NoRow) {
    Append();
    return;
  }
  FImpl->State = TDataSetState::Edit;
  if (AfterEdit) AfterEdit();
}

void TClientDataSet::Post() {
  TImpl& self = *FImpl;
  if (!self.IsEditing()) return;
  // The hook runs while the edit is open, so it can still fill fields. If it throws, nothing is
  // stored and the edit stays open.
  if (BeforePost) BeforePost();
  self.State == TDataSetState::Insert ? self.PostInsert() : self.PostEdit();
  // Comes before AfterPost, so that the hook finds the table at rest and may move the cursor or
  // begin another edit.
  self.EndEditing();
  if (AfterPost) AfterPost();
}

void TClientDataSet::Cancel() {
  TImpl& self = *FImpl;
  if (self.State == TDataSetState::Insert) {
    self.GoTo(self.RowBeforeInsert);
    // There was no row to go back to, so the cursor is sent to the first one when next asked.
    if (self.Row == NoRow) self.FirstPending = true;
  } else if (self.State != TDataSetState::Edit) {
    return;
  }
  self.EndEditing();
}

void TClientDataSet::Delete() {
  TImpl& self = *FImpl;
  self.CheckActive();
  if (self.State == TDataSetState::Insert) {
    Cancel();
    return;
  }
  // Discards a pending edit; otherwise the GoToRow below would post changes to a row about to be
  // deleted.
  Cancel();
  if (self.Current() == NoRow) {
    throw TError("_TableNoRow", "The table \"%1\" has no record to delete.", {self.Name});
  }
  const int row = self.Current();
  if (BeforeDelete) BeforeDelete();
  if (!GoToRow(row)) return;  // the hook may walk through the table, and delete too
  TView& view = self.Visible();
  // Has to be found before DropRow, which clears the cells that the search compares. Afterwards
  // the same place holds the row that followed.
  const size_t place = self.PlaceOf(view, row);
  self.DropRow(row);
  if (view.Rows.empty()) {
    self.GoFirst();
  } else if (place < view.Rows.size()) {
    self.Position = place;
    self.GoTo(view.Rows[place]);
  } else {
    self.Position = view.Rows.size() - 1;
    self.GoTo(view.Rows.back());
    // Eof ends a forward loop that deletes as it goes, although the cursor still has a row. Both
    // flags are set after GoTo, which clears them.
    self.IsEof = self.BehindLast = true;
  }
}

void TClientDataSet::AppendRecord(std::span<const QVariant> values) {
  Append();
  try {
    // Values go to the columns by position; fewer values than fields leave the others as
    // OnNewRecord left them. A value that cannot be converted cancels the record, so no
    // half-filled row is added.
    for (size_t i = 0; i < values.size(); ++i) SetValue(int(i), values[i]);
    Post();
  } catch (...) {
    Cancel();
    throw;
  }
}

void TClientDataSet::AppendRecord(std::initializer_list<QVariant> values) {
  AppendRecord(std::span(values.begin(), values.size()));
}

// --- Values of the current row

bool TClientDataSet::IsNull(int column) const {
  const TColumn& cells = FImpl->Column(column);
  // An edited column answers with its pending value before Post, the others with the stored one.
  // The getters below follow the same rule.
  return cells.Edited ? cells.Edit.Null : cells.IsNull(FImpl->Current());
}

QVariant TClientDataSet::Value(int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.Edited ? cells.Variant(cells.Edit) : RowValue(FImpl->Current(), column);
}

int TClientDataSet::AsInteger(int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.Edited ? cells.ToInteger(cells.Edit) : RowInteger(FImpl->Current(), column);
}

double TClientDataSet::AsFloat(int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.Edited ? cells.ToFloat(cells.Edit) : RowFloat(FImpl->Current(), column);
}

bool TClientDataSet::AsBoolean(int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.Edited ? cells.ToBoolean(cells.Edit) : RowBoolean(FImpl->Current(), column);
}

QString TClientDataSet::AsString(int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.Edited ? cells.ToText(cells.Edit) : RowString(FImpl->Current(), column);
}

QByteArray TClientDataSet::AsBytes(int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.Edited ? cells.ToBytes(cells.Edit) : RowBytes(FImpl->Current(), column);
}

void TClientDataSet::SetValue(int column, const QVariant& value) {
  TColumn& cells = FImpl->Column(column);
  // Marked as edited only after the conversion has succeeded, so a refused value does not make an
  // untouched column count as changed. Outside an edit EditCell throws.
  cells.Convert(value, FImpl->EditCell(cells));
  FImpl->MarkEdited(column);
}

void TClientDataSet::SetInteger(int column, int value) {
  TColumn& cells = FImpl->Column(column);
  cells.FromInteger(value, FImpl->EditCell(cells));
  FImpl->MarkEdited(column);
}

void TClientDataSet::SetFloat(int column, double value) {
  TColumn& cells = FImpl->Column(column);
  TCell& cell = FImpl->EditCell(cells);
  // A number for a float column needs no conversion and goes straight into the edit cell.
  if (cells.IsFloat()) {
    cell.Null = false;
    cell.Float = value;
  } else {
    cells.FromFloat(value, cell);
  }
  FImpl->MarkEdited(column);
}

void TClientDataSet::SetBoolean(int column, bool value) {
  SetValue(column, value);
}
void TClientDataSet::SetString(int column, const QString& value) {
  SetValue(column, value);
}
void TClientDataSet::SetBytes(int column, const QByteArray& value) {
  SetValue(column, value);
}
void TClientDataSet::Clear(int column) {
  SetValue(column, QVariant());
}

// --- Filter

void TClientDataSet::SetFilter(const QString& text) {
  if (text == FImpl->FilterText) return;
  Post();
  // Parsed before anything is assigned: text with an error throws and the former filter stays in
  // force. While the table is closed only the text is kept.
  if (Active()) FImpl->Filter = FImpl->ParseFilter(text);
  FImpl->FilterText = text;
  // A filter that is not switched on changes no view, so the cursor may stay.
  if (!FImpl->Filtered) return;
  FImpl->View = nullptr;
  FImpl->FirstPending = true;
}

const QString& TClientDataSet::Filter() const {
  return FImpl->FilterText;
}

void TClientDataSet::SetFiltered(bool on) {
  if (on == FImpl->Filtered) return;
  Post();
  FImpl->Filtered = on;
  FImpl->View = nullptr;
  FImpl->FirstPending = true;
}

bool TClientDataSet::Filtered() const {
  return FImpl->Filtered;
}

// --- Index

void TClientDataSet::SetIndexFieldNames(const QString& names) {
  if (names == FImpl->IndexText) return;
  Post();
  if (Active()) FImpl->Keys = FImpl->IndexesOf(names);
  FImpl->IndexText = names;
  // The cursor stays on its row; only the neighbours change. A new filter, in contrast, sends it
  // to the first row.
  FImpl->View = nullptr;
}

const QString& TClientDataSet::IndexFieldNames() const {
  return FImpl->IndexText;
}

bool TClientDataSet::FindKey(std::initializer_list<QVariant> key) {
  FImpl->CheckActive();
  Post();
  TImpl& self = *FImpl;
  if (self.Keys.empty() || key.size() == 0 || key.size() > self.Keys.size()) {
    throw TError("_TableKeySearch",
                 "The table \"%1\" cannot be searched by %2 values while its index "
                 "is \"%3\".",
                 {self.Name, QString::number(key.size()), self.IndexText});
  }
  // Fewer values than keys are allowed and are matched against the leading keys.
  const std::vector<int> columns(self.Keys.begin(), self.Keys.begin() + key.size());
  std::vector<TCell> cells(key.size());
  try {
    for (size_t i = 0; i < cells.size(); ++i) {
      self.Columns[columns[i]].Convert(key.begin()[i], cells[i]);
    }
  } catch (const TError&) {
    return false;  // no record can hold such a value
  }
  const TView& view = self.Visible();
  // One number in an unfiltered table sorted by that column alone is looked up in the hash. The
  // hash knows nothing of filters, nor of further keys that would decide which of several equal
  // rows comes first.
  if (cells.size() == 1 && !cells[0].Null && !view.Filter && self.Keys.size() == 1 &&
      self.Columns[columns[0]].IsInteger()) {
    const int row = FindRow(columns[0], cells[0].Integer);
    if (row != NoRow) self.GoTo(row);
    return row != NoRow;
  }
  const auto compare = [&](int row) {
    for (size_t i = 0; i < cells.size(); ++i) {
      if (const int order = self.Columns[columns[i]].Compare(row, cells[i])) return order;
    }
    return 0;
  };
  // The view is sorted by these very columns, so the rows below the key form its front part. With
  // keys (1,2), (1,5), (2,0) a search for 2 skips two rows and finds the third; a search for 1
  // finds the first of the two.
  const auto found = std::partition_point(view.Rows.begin(), view.Rows.end(),
                                          [&](int row) { return compare(row) < 0; });
  if (found == view.Rows.end() || compare(*found) != 0) return false;
  self.Position = found - view.Rows.begin();
  self.GoTo(*found);
  return true;
}

bool TClientDataSet::Locate(const QString& fields, std::initializer_list<QVariant> values,
                            TLocateOptions options) {
  FImpl->CheckActive();
  Post();
  TImpl& self = *FImpl;
  const std::vector<int> columns = self.IndexesOf(fields);
  if (columns.empty() || columns.size() != values.size()) {
    throw TError("_TableLocate", "The table \"%1\" cannot be searched: \"%2\" are not %3 fields.",
                 {self.Name, fields, QString::number(values.size())});
  }
  std::vector<TCell> cells(columns.size());
  try {
    for (size_t i = 0; i < cells.size(); ++i) {
      self.Columns[columns[i]].Convert(values.begin()[i], cells[i]);
    }
  } catch (const TError&) {
    return false;
  }

  const TView& view = self.Visible();
  const bool exact = !options.CaseInsensitive && !options.PartialKey;
  const auto compare = [&](int row) {
    for (size_t i = 0; i < cells.size(); ++i) {
      if (const int order = self.Columns[columns[i]].Compare(row, cells[i])) return order;
    }
    return 0;
  };
  // A second search by the same fields is worth an index.
  if (exact && self.LastLocate == columns) {
    // The view gets the same filter as the visible one and is kept up by later writes, so repeated
    // searches need no scan. Making it cannot push out the visible view that is still referred to
    // here.
    const TView& sorted = self.GetView(columns);
    auto found = std::partition_point(sorted.Rows.begin(), sorted.Rows.end(),
                                      [&](int row) { return compare(row) < 0; });
    int best = NoRow;
    for (; found != sorted.Rows.end() && compare(*found) == 0; ++found) {
      // Several rows may match, and they stand here in the order of the searched columns. The one
      // that comes first in the visible order is chosen, which is the row that the scan below
      // would find.
      if (best == NoRow || self.Less(view, *found, best)) best = *found;
    }
    if (best != NoRow) self.GoTo(best);
    return best != NoRow;
  }
  if (exact) self.LastLocate = columns;

  const Qt::CaseSensitivity sensitivity =
      options.CaseInsensitive ? Qt::CaseInsensitive : Qt::CaseSensitive;
  const auto matches = [&](int row) {
    if (exact) return compare(row) == 0;
    for (size_t i = 0; i < cells.size(); ++i) {
      const TColumn& column = self.Columns[columns[i]];
      // Prefixes and case apply to text that is present on both sides. Numbers and nulls must be
      // equal in full even with these options.
      if (!column.IsText() || column.IsNull(row) || cells[i].Null) {
        if (column.Compare(row, cells[i]) != 0) return false;
      } else if (options.PartialKey ? !column.Text(row).startsWith(cells[i].Text, sensitivity)
                                    : column.Text(row).compare(cells[i].Text, sensitivity) != 0) {
        return false;
      }
    }
    return true;
  };
  const auto found = std::find_if(view.Rows.begin(), view.Rows.end(), matches);
  if (found == view.Rows.end()) return false;
  self.Position = found - view.Rows.begin();
  self.GoTo(*found);
  return true;
}

// --- Plain look-ups

TClientDataSet::TRow TClientDataSet::FindRow(int column, int key) const {
  TColumn& cells = FImpl->Column(column);
  // The first search pays for a pass over all rows, the later ones do not. The filter plays no
  // part, and the cursor stays. A column that holds no whole numbers is refused.
  if (!cells.Hash) FImpl->MakeHash(column);
  return cells.Hash->Find(key);
}

QVector<TClientDataSet::TRow> TClientDataSet::Rows() const {
  if (!Active()) return {};
  // A copy, so the caller may add and delete rows while walking through it.
  const auto& rows = FImpl->Views.front()->Rows;
  return {rows.begin(), rows.end()};
}

QVector<TClientDataSet::TRow> TClientDataSet::VisibleRows() const {
  const auto& rows = FImpl->Visible().Rows;
  return {rows.begin(), rows.end()};
}

bool TClientDataSet::RowIsNull(TRow row, int column) const {
  return FImpl->Column(column).IsNull(row);
}
int TClientDataSet::RowInteger(TRow row, int column) const {
  const TColumn& cells = FImpl->Column(column);
  // A column of the matching type is read directly; only the others go through a cell and a
  // conversion. The neighbouring readers do likewise.
  return cells.IsInteger() ? cells.Integer(row) : cells.ToInteger(cells.Cell(row));
}
double TClientDataSet::RowFloat(TRow row, int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.HasFloat(row) || cells.IsFloat() ? cells.Float(row) : cells.ToFloat(cells.Cell(row));
}
bool TClientDataSet::RowBoolean(TRow row, int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.IsInteger() ? cells.Integer(row) != 0 : cells.ToBoolean(cells.Cell(row));
}
QString TClientDataSet::RowString(TRow row, int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.IsText() ? cells.Text(row) : cells.ToText(cells.Cell(row));
}
QByteArray TClientDataSet::RowBytes(TRow row, int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.IsBlob() ? cells.Bytes(row) : cells.ToBytes(cells.Cell(row));
}
QVariant TClientDataSet::RowValue(TRow row, int column) const {
  const TColumn& cells = FImpl->Column(column);
  return cells.Variant(cells.Cell(row));
}

void TClientDataSet::SetRowValue(TRow row, int column, const QVariant& value) {
  TImpl& self = *FImpl;
  TColumn& cells = self.Column(column);
  if (!self.IsRow(row)) {
    throw TError("_TableRowGone", "The table \"%1\" has no such record any more.", {self.Name});
  }
  TCell cell;
  cells.Convert(value, cell);
  // Comes before the check for sharing, so threads may write a value that is already there, and
  // such a write does not count as a change.
  if (cells.Holds(row, cell)) return;
  if (self.IsShared) throw TNotShared();
  // Neither the cursor nor an open edit is touched. If this column is being edited in the same
  // row, the pending value is stored over this one by the next Post.
  self.Change(row, cells.Sorts, cells.Filters, [&] { self.Store(row, cells, cell); });
}

void TClientDataSet::SetRowInteger(TRow row, int column, int value) {
  TImpl& self = *FImpl;
  TColumn& cells = self.Column(column);
  // The short way is open only to columns that nothing else has to follow and to rows in use.
  // Everything else takes the general way, which converts, updates views and reports a missing
  // row.
  if (cells.Type() != TFieldType::Integer || !cells.IsUnread() || !self.IsRow(row))
    return SetRowValue(row, column, value);
  if (!cells.HasInteger(row)) self.MakeCells(cells);
  self.CountChanges(cells.ReplaceInteger(row, value));
}

void TClientDataSet::SetRowFloat(TRow row, int column, double value) {
  const TFloatCell cell{column, value};
  SetRowFloats(row, {&cell, 1});
}

void TClientDataSet::SetRowFloats(TRow row, std::span<const TFloatCell> values) {
  TImpl& self = *FImpl;
  const bool isRow = self.IsRow(row);
  TColumn* const columns = self.Columns.data();
  // A row that is gone gets a count of 0, so each value fails the test below and SetRowValue
  // raises the error. The inner loop thus needs no check of its own for the row.
  const size_t count = isRow ? self.Columns.size() : 0;
  quint64 changes = 0;
  for (const TFloatCell& value : values) {
    if (size_t(value.Column) < count && columns[value.Column].IsFloat() &&
        columns[value.Column].IsUnread()) {
      if (!columns[value.Column].HasFloat(row)) self.MakeCells(columns[value.Column]);
      changes += columns[value.Column].ReplaceFloat(row, value.Value);
    } else {
      SetRowValue(row, value.Column, value.Value);
    }
  }
  // Counted once for all values, so threads meet at the shared counter once per call rather than
  // once per cell.
  self.CountChanges(changes);
}

void TClientDataSet::SetRowString(TRow row, int column, const QString& value) {
  TImpl& self = *FImpl;
  TColumn& cells = self.Column(column);
  if (!cells.TakesWhole(value) || !cells.IsUnread() || !self.IsRow(row))
    return SetRowValue(row, column, value);
  if (!cells.HasText(row)) self.MakeCells(cells);
  self.CountChanges(cells.ReplaceText(row, value));
}

void TClientDataSet::SetRowBytes(TRow row, int column, const QByteArray& value) {
  TImpl& self = *FImpl;
  TColumn& cells = self.Column(column);
  if (!cells.IsBlob() || !cells.IsUnread() || !self.IsRow(row))
    return SetRowValue(row, column, value);
  if (!cells.HasBytes(row)) self.MakeCells(cells);
  self.CountChanges(cells.ReplaceBytes(row, value));
}

TClientDataSet::TSharedRows::TSharedRows(TClientDataSet& table) : FTable(table) {
  // While this object lives, writes that would have to move rows in views or enlarge a column
  // throw TNotShared. The mark is not counted, so a table takes one such object at a time.
  table.FImpl->IsShared = true;
}
TClientDataSet::TSharedRows::~TSharedRows() {
  FTable.FImpl->IsShared = false;
}

// --- Named parameters

void TClientDataSet::SetOptionalParam(const QString& name, const QVariant& value) {
  // Names are compared exactly, with case. A known name keeps its place and gets the new value.
  for (auto& param : FImpl->Params) {
    if (param.first == name) {
      param.second = value;
      return;
    }
  }
  FImpl->Params.append({name, value});
}

QVariant TClientDataSet::OptionalParam(const QString& name) const {
  for (const auto& param : FImpl->Params) {
    if (param.first == name) return param.second;
  }
  return {};
}

QStringList TClientDataSet::OptionalParamNames() const {
  QStringList result;
  for (const auto& param : FImpl->Params) result.append(param.first);
  return result;
}

// --- Whole tables

QByteArray TClientDataSet::Data() const {
  // Holds stored rows only: a pending edit is not part of it.
  return PackTable(FImpl->All());
}

void TClientDataSet::SetData(const QByteArray& data, qsizetype maximumSize) {
  // Unpacked before the table is touched, so damaged data throws and leaves the present content as
  // it was.
  TTableContent content = UnpackTable(data, maximumSize);
  TImpl& self = *FImpl;
  self.SetFields(content.Fields);
  self.State = TDataSetState::Browse;
  // Clears rows and views by the new fields set above; the empty columns it makes are then
  // replaced by the unpacked ones.
  self.DropRows();
  self.Columns = std::move(content.Columns);
  self.Params = std::move(content.Params);
  self.Order.resize(content.RowCount);
  self.Used.resize(content.RowCount, true);
  auto& rows = self.Views.front()->Rows;
  rows.resize(content.RowCount);
  for (int row = 0; row < content.RowCount; ++row) {
    rows[row] = row;
    // Row numbers and Order rise together, so the first view is in order of insertion without
    // sorting.
    self.Order[row] = ++self.LastOrder;
  }
  self.AdoptFields();
  ++self.Changes;
}

void TClientDataSet::TakeData(TClientDataSet& other) {
  other.FImpl->CheckActive();
  other.Post();
  // Swaps the whole content in without copying a cell: the inner exchange leaves the other table
  // new, closed and without fields, the outer one keeps this table's former state for the lines
  // below. Row numbers taken from the other table stay valid here.
  const auto old = std::exchange(FImpl, std::exchange(other.FImpl, std::make_unique<TImpl>()));
  FImpl->Name = old->Name;
  FImpl->FilterText = old->FilterText;
  FImpl->Filtered = old->Filtered;
  FImpl->IndexText = old->IndexText;
  FImpl->AdoptFields();
  // The view that came along follows the filter and index of the other table.
  FImpl->View = nullptr;
  FImpl->FirstPending = true;
  // Goes on from this table's own count, so that someone comparing counts sees a change.
  FImpl->Changes = old->Changes + 1;
}

QByteArray TClientDataSet::VisibleData(const QStringList& fields) const {
  FImpl->CheckActive();
  const TView& view = FImpl->Visible();
  if (fields.isEmpty()) {
    TTableExtract all = FImpl->All();
    all.Rows = view.Rows;
    return PackTable(all);
  }
  std::vector<int> columns;
  for (const QString& field : fields) columns.push_back(FieldIndexOrThrow(field));
  return PackTable(FImpl->Extract(columns, view.Rows));
}

void TClientDataSet::CopyRowsFrom(const TClientDataSet& source, bool byName) {
  FImpl->CheckActive();
  Post();
  std::vector<std::pair<int, int>> columns;
  for (int from = 0; from < source.FieldCount(); ++from) {
    // By name, fields unknown here are skipped; by position, those beyond the last column are.
    const int to = byName ? FieldIndex(source.Field(from).Name) : from;
    if (to >= 0 && to < FieldCount()) columns.push_back({from, to});
  }
  // A copy, because the source may be this very table, whose views grow with each row added below.
  const std::vector<int> rows = source.FImpl->Visible().Rows;
  // Between columns of one type values go as they are. All others are converted before the first
  // row is added: an error adds none.
  std::vector<std::vector<TCell>> converted(columns.size());
  for (size_t c = 0; c < columns.size(); ++c) {
    const auto [from, to] = columns[c];
    // Text is converted even between two text columns, so that the target column decides on what
    // it takes.
    if (source.Field(from).Type == Field(to).Type && Field(to).Type != TFieldType::String) continue;
    const TColumn& cells = source.FImpl->Columns[from];
    converted[c].resize(rows.size());
    for (size_t i = 0; i < rows.size(); ++i) {
      FImpl->Columns[to].Convert(cells.Variant(cells.Cell(rows[i])), converted[c][i]);
    }
  }
  for (size_t i = 0; i < rows.size(); ++i) {
    const int row = FImpl->NewRow();
    for (size_t c = 0; c < columns.size(); ++c) {
      const TColumn& from = source.FImpl->Columns[columns[c].first];
      // The cells of a new row are null already, so nulls need no write.
      if (converted[c].empty() && from.IsNull(rows[i])) continue;
      FImpl->Store(row, FImpl->Columns[columns[c].second],
                   converted[c].empty() ? from.Cell(rows[i]) : converted[c][i]);
    }
    FImpl->ShowNewRow(row);
  }
}

QByteArray TClientDataSet::XmlData() const {
  return TableToXml(FImpl->All());
}

void TClientDataSet::SaveToFile(const QString& fileName, bool compressed) const {
  // The ending .xml asks for XML only when the file is not to be compressed; a compressed file
  // always holds the packed form. The bytes are complete before the file is replaced, so an error
  // in packing leaves it as it was.
  QByteArray bytes = fileName.endsWith(QLatin1String(".xml"), Qt::CaseInsensitive) && !compressed
                         ? XmlData()
                         : PackTable(FImpl->All());
  if (compressed) bytes = DeflateBytes(bytes);
  ReplaceFile(fileName, bytes);
}

void TClientDataSet::LoadFromFile(const QString& fileName, qsizetype maximumSize) {
  const QByteArray bytes = ReadWholeFile(fileName);
  // The limit is 256 MiB plus ten times the size of the file, or maximumSize if that is less: a
  // file of 1 MiB may unfold to 266 MiB. An error in reading the file itself arises outside this
  // block and passes unchanged.
  try {
    // Tables pack well, but a small file has no reason to unfold into all the memory there is.
    SetData(bytes, std::min(maximumSize, (qsizetype(256) << 20) + 10 * bytes.size()));
  } catch (const TError& error) {
    if (error.TextId() == u"_TableForeign")
      throw TError("_TableFileForeign", "The file \"%1\" has a form that this program cannot read.",
                   {fileName});
    throw TError("_TableFileDamaged", "The file \"%1\" cannot be read: %2",
                 {fileName, error.Message()});
  }
}

quint64 TClientDataSet::ChangeCount() const {
  return FImpl->Changes;
}

// --- TCursorKeeper

TCursorKeeper::TCursorKeeper(TClientDataSet& table)
    : FTable(table),
      FRow(table.CurrentRow()),
      FEof(table.Eof()),
      FFilter(table.Filter()),
      FFiltered(table.Filtered()),
      FIndex(table.IndexFieldNames()),
      FExceptions(std::uncaught_exceptions()) {}

TCursorKeeper::~TCursorKeeper() noexcept(false) {
  std::exception_ptr refused;
  // Compared with the count at construction, not with zero, so a keeper made while another
  // exception is under way still posts normally. Leaving through an exception discards the edit.
  if (std::uncaught_exceptions() > FExceptions) {
    FTable.Cancel();
  } else {
    try {
      FTable.Post();
    } catch (...) {
      // Held back until cursor, filter and index are restored. The edit is cancelled first, as the
      // setters below post on their own and would fail again.
      refused = std::current_exception();
      FTable.Cancel();
    }
  }
  FTable.SetFilter(FFilter);
  FTable.SetFiltered(FFiltered);
  FTable.SetIndexFieldNames(FIndex);
  // Comes last, for a changed filter would send the cursor to the first row. Eof is set after the
  // move, which clears it. A row deleted meanwhile is not returned to.
  if (FRow != TClientDataSet::NoRow && FTable.GoToRow(FRow)) FTable.FImpl->IsEof = FEof;
  if (refused) std::rethrow_exception(refused);
}
