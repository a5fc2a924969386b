#include "datastore/TableEngineU.h"

#include <sqlite3.h>

#include <QFileInfo>
#include <limits>
#include <vector>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"

namespace {

constexpr int WaitForOthers = 5000;  // ms

QString DatabaseFile(const QString& folder) {
  return FindPathIn(folder, TTableEngine::FileName());
}

int CompareAnyCase(void*, int sizeA, const void* a, int sizeB, const void* b) {
  const auto text = [](const void* bytes, int size) {
    return QString::fromUtf8(static_cast<const char*>(bytes), size);
  };
  return text(a, sizeA).compare(text(b, sizeB), Qt::CaseInsensitive);
}

// The type of a result column: as declared, or for an expression what its values are.
TFieldType TypeOf(const QString& declared, const std::vector<QVariant>& values, size_t column,
                  size_t columnCount) {
  if (declared == u"BOOLEAN") return TFieldType::Boolean;
  bool integers = true, numbers = true, bytes = false, empty = true;
  for (size_t i = column; i < values.size(); i += columnCount) {
    const int type = values[i].typeId();
    if (values[i].isNull()) continue;
    empty = false;
    integers = integers && type == QMetaType::Int;
    numbers = numbers && (type == QMetaType::Int || type == QMetaType::Double);
    bytes = bytes || type == QMetaType::QByteArray;
  }
  if (declared == u"BLOB" || bytes) return TFieldType::Blob;
  if (declared == u"TEXT" || !numbers) return TFieldType::Memo;
  if (declared == u"REAL" || !integers) return TFieldType::Float;
  return declared == u"INTEGER" || !empty ? TFieldType::Integer : TFieldType::Memo;
}

QString DeclarationOf(TFieldType type) {
  switch (type) {
    case TFieldType::SmallInt:
    case TFieldType::Integer:
      return "INTEGER";
    case TFieldType::Boolean:
      return "BOOLEAN";
    case TFieldType::Float:
      return "REAL";
    case TFieldType::String:
    case TFieldType::Memo:
      return "TEXT";
    case TFieldType::Blob:
      break;
  }
  return "BLOB";
}

}  // namespace

class TTableEngine::TStatement {
 public:
  TStatement(const TTableEngine& engine, const QString& sql, std::span<const QVariant> values)
      : FEngine(engine) {
    const QByteArray text = sql.toUtf8();
    const char* rest = nullptr;
    if (sqlite3_prepare_v2(engine.FDatabase, text.data(), int(text.size()), &FHandle, &rest) !=
        SQLITE_OK) {
      engine.Fail(sql);
    }
    // A second statement would be passed over in silence.
    const bool isOne = !FHandle || QByteArray(rest).trimmed().isEmpty();
    if (!isOne || sqlite3_bind_parameter_count(FHandle) != int(values.size())) {
      sqlite3_finalize(FHandle);
      if (!isOne) throw TError("_SQLStatements", "\"%1\" is more than one statement.", {sql});
      throw TError("_SQLStatement", "The statement \"%1\" needs another number of values.", {sql});
    }
    for (size_t i = 0; i < values.size(); ++i) Bind(int(i) + 1, values[i]);
  }
  ~TStatement() { sqlite3_finalize(FHandle); }
  TStatement(const TStatement&) = delete;
  TStatement& operator=(const TStatement&) = delete;

  bool Step() {
    if (!FHandle) return false;  // a comment
    const int status = sqlite3_step(FHandle);
    if (status != SQLITE_ROW && status != SQLITE_DONE) {
      FEngine.Fail(QString::fromUtf8(sqlite3_sql(FHandle)));
    }
    return status == SQLITE_ROW;
  }
  int ColumnCount() const { return sqlite3_column_count(FHandle); }
  QString Name(int column) const { return QString::fromUtf8(sqlite3_column_name(FHandle, column)); }
  QString Declared(int column) const {
    return QString::fromUtf8(sqlite3_column_decltype(FHandle, column)).toUpper();
  }
  QVariant Value(int column) const {
    switch (sqlite3_column_type(FHandle, column)) {
      case SQLITE_INTEGER: {
        const qint64 value = sqlite3_column_int64(FHandle, column);
        return value == int(value) ? QVariant(int(value)) : QVariant(double(value));
      }
      case SQLITE_FLOAT:
        return sqlite3_column_double(FHandle, column);
      case SQLITE_TEXT:
        return QString::fromUtf8(
            reinterpret_cast<const char*>(sqlite3_column_text(FHandle, column)),
            sqlite3_column_bytes(FHandle, column));
      case SQLITE_BLOB:
        return QByteArray(static_cast<const char*>(sqlite3_column_blob(FHandle, column)),
                          sqlite3_column_bytes(FHandle, column));
      default:
        return {};
    }
  }

 private:
  void Bind(int index, const QVariant& value) {
    if (value.isNull()) {
      sqlite3_bind_null(FHandle, index);
    } else if (value.typeId() == QMetaType::QString) {
      const QByteArray text = value.toString().toUtf8();
      sqlite3_bind_text(FHandle, index, text.data(), int(text.size()), SQLITE_TRANSIENT);
    } else if (value.typeId() == QMetaType::QByteArray) {
      const QByteArray bytes = value.toByteArray();
      sqlite3_bind_blob(FHandle, index, bytes.data(), int(bytes.size()), SQLITE_TRANSIENT);
    } else if (value.typeId() == QMetaType::Double) {
      sqlite3_bind_double(FHandle, index, value.toDouble());
    } else {
      sqlite3_bind_int64(FHandle, index, value.toLongLong());
    }
  }

  const TTableEngine& FEngine;
  sqlite3_stmt* FHandle = nullptr;
};

bool TTableEngine::ExistsIn(const QString& folder) {
  return QFileInfo(DatabaseFile(folder)).isFile();
}

TTableEngine::TTableEngine(const QString& folder) : FFileName(DatabaseFile(folder)) {
  const int status = sqlite3_open_v2(FFileName.toUtf8().data(), &FDatabase,
                                     SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
  try {
    if (status != SQLITE_OK) Fail("opening");
    sqlite3_busy_timeout(FDatabase, WaitForOthers);
    sqlite3_create_collation(FDatabase, "ANYCASE", SQLITE_UTF8, nullptr, CompareAnyCase);
    TableNames();  // reads the file, which opening does not
  } catch (...) {
    sqlite3_close(FDatabase);
    throw;
  }
}

TTableEngine::~TTableEngine() {
  sqlite3_close(FDatabase);
}

void TTableEngine::Fail(const QString& what) const {
  const int error = sqlite3_extended_errcode(FDatabase);
  if (error == SQLITE_FULL || error == SQLITE_IOERR_WRITE)
    throw TError("_SQLDiskFull",
                 "The database \"%1\" cannot be written. Check that there is room on the disk.",
                 {FFileName});
  throw TError("_SQLFailed", "The database \"%1\" reports: %2 (%3).",
               {FFileName, QString::fromUtf8(sqlite3_errmsg(FDatabase)), what});
}

QString TTableEngine::Quoted(const QString& name) {
  return u'"' + QString(name).replace(u'"', QLatin1String("\"\"")) + u'"';
}

QStringList TTableEngine::TableNames() const {
  QStringList names;
  TStatement statement(*this,
                       "SELECT name FROM sqlite_master WHERE type = 'table' AND "
                       "name NOT LIKE 'sqlite_%' ORDER BY name",
                       {});
  while (statement.Step()) names.append(statement.Value(0).toString());
  return names;
}

bool TTableEngine::HasTable(const QString& name) const {
  return TableNames().contains(name, Qt::CaseInsensitive);
}

TTableEngine::TTable TTableEngine::Query(const QString& sql,
                                         std::initializer_list<QVariant> values) const {
  TStatement statement(*this, sql, std::span(values.begin(), values.size()));
  const size_t columnCount = size_t(statement.ColumnCount());
  if (columnCount == 0) {
    throw TError("_SQLNoQuery", "The statement \"%1\" asks for nothing.", {sql});
  }
  std::vector<QVariant> cells;
  while (statement.Step()) {
    for (size_t i = 0; i < columnCount; ++i) cells.push_back(statement.Value(int(i)));
  }
  auto result = std::make_unique<TClientDataSet>();
  for (size_t i = 0; i < columnCount; ++i) {
    const QString name = statement.Name(int(i)).trimmed().remove(u';');
    QString unique = name.isEmpty() ? QStringLiteral("Column") : name;
    for (int n = 1; result->FieldIndex(unique) >= 0; ++n)
      unique = QStringLiteral("%1_%2").arg(name).arg(n);
    result->AddField(unique, TypeOf(statement.Declared(int(i)), cells, i, columnCount));
  }
  result->Open();
  for (size_t row = 0; row < cells.size(); row += columnCount) {
    result->AppendRecord(std::span(cells).subspan(row, columnCount));
  }
  result->First();
  return result;
}

int TTableEngine::Execute(const QString& sql, std::span<const QVariant> values) {
  TStatement statement(*this, sql, values);
  while (statement.Step()) {
  }
  return sqlite3_changes(FDatabase);
}

TTableEngine::TTable TTableEngine::ReadTable(const QString& name) const {
  TTable table = Query(QStringLiteral("SELECT * FROM %1").arg(Quoted(name)));
  table->SetName(name);
  return table;
}

void TTableEngine::CreateTable(const QString& name, const QVector<TFieldDef>& fields) {
  QStringList columns;
  for (const TFieldDef& field : fields) {
    columns.append(Quoted(field.Name) + u' ' + DeclarationOf(field.Type));
  }
  Execute(QStringLiteral("CREATE TABLE %1 (%2)").arg(Quoted(name), columns.join(u',')));
}

TTableEngine::TLock::TLock(TTableEngine& engine) : FEngine(engine) {
  FEngine.Execute("BEGIN IMMEDIATE");
}

TTableEngine::TLock::~TLock() {
  if (FOpen) sqlite3_exec(FEngine.FDatabase, "ROLLBACK", nullptr, nullptr, nullptr);
}

void TTableEngine::TLock::Commit() {
  FEngine.Execute("COMMIT");
  FOpen = false;
}
