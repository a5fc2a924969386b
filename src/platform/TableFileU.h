// The stored forms of the in-memory table: bytes, and XML for a person to read. Used by the table
// only. TableFileU.cpp begins with the description of the bytes.
#pragma once

#include <QByteArray>
#include <QPair>
#include <QVariant>
#include <QVector>
#include <span>
#include <vector>

#include "platform/TableColumnU.h"

using TTableParams = QVector<QPair<QString, QVariant>>;

// What a file holds; its rows are numbered from 0.
struct TTableContent {
  QVector<TFieldDef> Fields;
  std::vector<TColumn> Columns;
  int RowCount = 0;
  TTableParams Params;
};

// What goes into a file: some columns of some rows.
struct TTableExtract {
  QVector<TFieldDef> Fields;
  std::vector<const TColumn*> Columns;
  std::span<const int> Rows;
  TTableParams Params;
};

QByteArray PackTable(const TTableExtract& table);
QByteArray TableToXml(const TTableExtract& table);
// Recognises bytes, a zlib stream of them, and XML. Throws when anything is wrong, and as soon as
// the table would take more than so many bytes of memory: a small file can unfold into all there
// is.
TTableContent UnpackTable(const QByteArray& data, qsizetype maximumSize);
QByteArray DeflateBytes(const QByteArray& data);
