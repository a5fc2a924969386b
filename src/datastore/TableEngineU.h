// Tables in an SQL database: one file in a folder, which several programs may open. Values never
// become part of a statement; they are bound to its "?" in their order.
#pragma once

#include <QStringList>
#include <QVariant>
#include <memory>
#include <span>

#include "platform/ClientDataSetU.h"

struct sqlite3;
struct sqlite3_stmt;

class TTableEngine {
 public:
  using TTable = std::unique_ptr<TClientDataSet>;

  static QString FileName() { return "Tables.db"; }  // without its folder
  static bool ExistsIn(const QString& folder);
  // Opens the database of the folder, or makes an empty one. Throws when the folder is missing or
  // the file is something else.
  explicit TTableEngine(const QString& folder);
  ~TTableEngine();
  TTableEngine(const TTableEngine&) = delete;
  TTableEngine& operator=(const TTableEngine&) = delete;

  QStringList TableNames() const;
  bool HasTable(const QString& name) const;  // in any case

  // The rows of a query. Texts are compared in any case with "COLLATE ANYCASE".
  TTable Query(const QString& sql, std::initializer_list<QVariant> values = {}) const;
  // Returns how many rows it changed.
  int Execute(const QString& sql, std::span<const QVariant> values = {});
  int Execute(const QString& sql, std::initializer_list<QVariant> values) {
    return Execute(sql, std::span(values.begin(), values.size()));
  }

  TTable ReadTable(const QString& name) const;
  void CreateTable(const QString& name, const QVector<TFieldDef>& fields);
  // For a statement: in double quotes, with those that it holds doubled.
  static QString Quoted(const QString& name);

  // Holds the database against other writers. What was written since goes back unless Commit is
  // reached.
  class TLock {
   public:
    explicit TLock(TTableEngine& engine);
    ~TLock();
    TLock(const TLock&) = delete;
    TLock& operator=(const TLock&) = delete;
    void Commit();

   private:
    TTableEngine& FEngine;
    bool FOpen = true;
  };

 private:
  class TStatement;
  [[noreturn]] void Fail(const QString& what) const;

  QString FFileName;
  sqlite3* FDatabase = nullptr;
};
