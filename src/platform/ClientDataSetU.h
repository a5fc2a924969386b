// The in-memory table that holds every table of the program: network elements, property
// definitions, component records. Typed columns whose values may be null, one cursor with an
// optional filter and index, and below the cursor plain look-ups by row and column that move
// nothing and that inner loops use.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <QVariant>
#include <QVector>
#include <functional>
#include <initializer_list>
#include <memory>
#include <optional>
#include <span>

enum class TFieldType : quint8 {
  SmallInt,  // 16 bits
  Integer,   // 32 bits
  Boolean,
  Float,   // double
  String,  // text of at most Size characters
  Memo,    // text of any length
  Blob     // bytes
};

struct TFieldDef {
  QString Name;
  TFieldType Type = TFieldType::Integer;
  int Size = 0;  // of String fields only; longer texts are cut; 0 sets no limit
};

enum class TDataSetState : quint8 { Inactive, Browse, Edit, Insert };

struct TLocateOptions {
  bool CaseInsensitive = false;
  bool PartialKey = false;
};

class TClientDataSet {
 public:
  // A physical row. It stays valid until the row is deleted or the table is emptied, whatever the
  // filter and the index do. -1 is no row.
  using TRow = int;
  static constexpr TRow NoRow = -1;
  // In bytes. A table of a million values stays far below.
  static constexpr qsizetype LargestTable = qsizetype(1) << 30;

  TClientDataSet();
  virtual ~TClientDataSet();
  TClientDataSet(const TClientDataSet&) = delete;
  TClientDataSet& operator=(const TClientDataSet&) = delete;

  // --- Columns. Names are found in any case. Adding a column to an open table gives null in all
  // its rows.
  int AddField(const QString& name, TFieldType type, int size = 0);
  void ClearFields();  // closes the table
  int FieldCount() const;
  const TFieldDef& Field(int column) const;
  const QVector<TFieldDef>& Fields() const;
  int FieldIndex(QStringView name) const;         // -1 when there is none
  int FieldIndexOrThrow(QStringView name) const;  // the error names field and table

  // --- Life
  void Open();   // an empty table from the columns; throws without columns
  void Close();  // keeps the columns, drops rows and parameters
  bool Active() const;
  void EmptyDataSet();  // drops the rows, keeps columns, parameters, filter text and index

  // What errors call this table.
  const QString& Name() const;
  void SetName(const QString& name);

  // --- Cursor. First, Next, Last, Prior, Eof, Bof and RecordCount follow filter and index.
  void First();
  void Last();
  void Next();
  void Prior();
  bool Eof() const;
  bool Bof() const;
  bool IsEmpty() const { return RecordCount() == 0; }
  int RecordCount() const;
  int RecNo() const;  // 1-based place among the visible rows, 0 for none
  TRow CurrentRow() const;
  bool GoToRow(TRow row);  // false when there is no such row; ignores the filter

  // --- Editing. A write outside Edit or Insert state throws. Moving the cursor posts.
  TDataSetState State() const;
  void Append();
  void Insert();  // the same: rows stand in the order of their insertion
  void Edit();    // appends when there is no row
  // A row that the filter no longer shows stays current; Next goes on from its place.
  void Post();
  void Cancel();
  // The cursor then stands on the next row. After the last one it is at the end: it stands on the
  // row before, where Prior lets it stay once, so walks in both directions miss no row.
  void Delete();
  void AppendRecord(std::span<const QVariant> values);  // in column order; fewer leave nulls
  void AppendRecord(std::initializer_list<QVariant> values);

  // --- Values of the current row (or of the row being edited). A null reads as 0, false, "" or
  // an empty array in the typed forms and as a null QVariant in the general one. Conversions that
  // make no sense throw.
  bool IsNull(int column) const;
  QVariant Value(int column) const;
  QVariant Value(QStringView field) const { return Value(FieldIndexOrThrow(field)); }
  int AsInteger(int column) const;
  double AsFloat(int column) const;
  bool AsBoolean(int column) const;
  QString AsString(int column) const;
  QByteArray AsBytes(int column) const;
  void SetValue(int column, const QVariant& value);  // a null QVariant stores null
  void SetValue(QStringView field, const QVariant& value) {
    SetValue(FieldIndexOrThrow(field), value);
  }
  void SetInteger(int column, int value);
  void SetFloat(int column, double value);
  void SetBoolean(int column, bool value);
  void SetString(int column, const QString& value);
  void SetBytes(int column, const QByteArray& value);
  void Clear(int column);  // null

  // --- Filter, for example "(ComponentId=501)and(IsInput)". Throws with the place of the fault;
  // the filter in force then stays. Another filter leads to its first row.
  void SetFilter(const QString& text);
  const QString& Filter() const;
  void SetFiltered(bool on);
  bool Filtered() const;

  // --- Index: field names joined by ";", "" for the order of insertion. Nulls come first, texts
  // are ordered by character. The current row stays current.
  void SetIndexFieldNames(const QString& names);
  const QString& IndexFieldNames() const;
  // Finds by the leading fields of the index; among equal keys the one inserted first. The cursor
  // stays where it is when there is none. Rows hidden by the filter are not found.
  bool FindKey(std::initializer_list<QVariant> key);
  bool Locate(const QString& fields, std::initializer_list<QVariant> values,
              TLocateOptions options = {});

  // --- Plain look-ups. They change nothing, ignore the cursor, but for VisibleRows also filter and
  // index, and see posted values.
  TRow FindRow(int column, int key) const;  // by an Integer column, through a hash kept up to date
  QVector<TRow> Rows() const;               // all, in order of insertion
  QVector<TRow> VisibleRows() const;        // by filter and index
  bool RowIsNull(TRow row, int column) const;
  int RowInteger(TRow row, int column) const;
  double RowFloat(TRow row, int column) const;
  bool RowBoolean(TRow row, int column) const;
  QString RowString(TRow row, int column) const;
  QByteArray RowBytes(TRow row, int column) const;
  QVariant RowValue(TRow row, int column) const;
  // Writes past the cursor and the hooks; filters and indexes follow.
  void SetRowValue(TRow row, int column, const QVariant& value);
  void SetRowInteger(TRow row, int column, int value);
  void SetRowFloat(TRow row, int column, double value);
  void SetRowString(TRow row, int column, const QString& value);
  void SetRowBytes(TRow row, int column, const QByteArray& value);
  struct TFloatCell {  // without defaults, which would cost more than the writing
    int Column;
    double Value;
  };
  void SetRowFloats(TRow row, std::span<const TFloatCell> cells);
  // While it lives, threads may read the table and write with these functions, each its own rows.
  // What would change more than the row throws TNotShared: cells that the table has yet to make,
  // and columns by which it filters, sorts or finds. Write these rows afterwards.
  class TSharedRows;
  struct TNotShared {};

  // --- Hooks
  // An error in one of them reaches the caller. A new row is then given up, an edit goes on, a row
  // is not deleted.
  std::function<void()> OnNewRecord;  // a new row, before anything is typed
  std::function<void()> AfterInsert;
  std::function<void()> AfterEdit;   // the row entered Edit state
  std::function<void()> BeforePost;  // State() tells an edit from an insert
  std::function<void()> AfterPost;
  std::function<void()> BeforeDelete;

  // --- Named parameters saved with the table, in the order they were first set. They hold text,
  // numbers, bytes or a whole table (as the bytes of Data()).
  void SetOptionalParam(const QString& name, const QVariant& value);
  QVariant OptionalParam(const QString& name) const;  // null when absent
  QStringList OptionalParamNames() const;

  // --- Whole tables
  QByteArray Data() const;  // columns, rows and parameters
  QByteArray XmlData() const;
  // Throws and changes nothing when the data is damaged or would take more than so many bytes of
  // memory. A filter or index that does not fit the new columns is given up.
  void SetData(const QByteArray& data, qsizetype maximumSize = LargestTable);
  // The same from another table, which gives its content away and is then closed.
  void TakeData(TClientDataSet& other);
  // The visible rows in their order with the chosen columns only.
  QByteArray VisibleData(const QStringList& fields = {}) const;
  // Appends the visible rows of another table, past the hooks.
  void CopyRowsFrom(const TClientDataSet& source, bool byName);
  // Plain; as XML for a name ending in ".xml"; Compressed as one zlib stream. Loading recognises
  // the three by their content. A file is replaced as a whole.
  void SaveToFile(const QString& fileName, bool compressed = false) const;
  void LoadFromFile(const QString& fileName, qsizetype maximumSize = LargestTable);

  // Counts posted changes; compare two readings to see whether the table was changed.
  quint64 ChangeCount() const;

 protected:
  // Called for a new record before OnNewRecord.
  virtual void DoOnNewRecord() {}

 private:
  struct TImpl;
  std::unique_ptr<TImpl> FImpl;
  friend class TCursorKeeper;
};

class TClientDataSet::TSharedRows {
 public:
  explicit TSharedRows(TClientDataSet& table);
  ~TSharedRows();
  TSharedRows(const TSharedRows&) = delete;
  TSharedRows& operator=(const TSharedRows&) = delete;

 private:
  TClientDataSet& FTable;
};

// Keeps position, filter and index of a table and restores them at the end of the scope.
class TCursorKeeper {
 public:
  explicit TCursorKeeper(TClientDataSet& table);
  // Posts a pending edit, or drops it after an exception. An edit that is refused is dropped too,
  // and its error is thrown once everything is restored.
  ~TCursorKeeper() noexcept(false);
  TCursorKeeper(const TCursorKeeper&) = delete;
  TCursorKeeper& operator=(const TCursorKeeper&) = delete;

 private:
  TClientDataSet& FTable;
  TClientDataSet::TRow FRow;
  bool FEof;
  QString FFilter;
  bool FFiltered;
  QString FIndex;
  int FExceptions;
};
