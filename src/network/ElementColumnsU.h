// The element table: every node, pipe, text and graphic object of a network is one row of generic
// typed columns. Columns were only ever added at the end, so a table of an earlier version is
// brought up to date by adding what it lacks.
#pragma once

#include <array>

#include "platform/ClientDataSetU.h"

constexpr int ElementColumnCount = 256;

struct TElementColumn {
  QString Name;
  TFieldType Type;
};

const std::array<TElementColumn, ElementColumnCount>& ElementColumns();

// What a new row holds: every text is empty rather than null.
const QVector<QVariant>& NewElementValues();

// How many bytes the elements of a file may take in memory: those of the largest network, and what
// its texts and pictures unpack to. Only a hostile file asks for more.
qsizetype LargestElementTable(const QString& fileName);

// Gives a loaded table the current columns. Rows keep their values, parameters stay; new columns
// are null. Returns whether anything was missing. Throws when the table is no element table.
bool UpgradeElementTable(TClientDataSet& table);

// Before elements are saved and after they were read: the first id that is out of range or stands
// twice, if any. Elements that lie too far out are brought back to the corner of the flowsheet.
std::optional<int> CheckElements(TClientDataSet& table);
// That a file holds such an id.
[[noreturn]] void ThrowDamagedElement(int id);
