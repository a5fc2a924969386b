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

// Defines the columns on a closed table and opens it, empty.
void CreateElementTableStructure(TClientDataSet& table);

// The steps by which the columns grew. A table belongs to the first step whose Threshold exceeds
// its column count.
struct TElementTableGeneration {
  const char* Name;
  int Threshold;
  int ColumnCount;
};
constexpr std::array<TElementTableGeneration, 6> ElementTableGenerations = {{{"3.2", 170, 175},
                                                                             {"3.31", 180, 197},
                                                                             {"3.45", 198, 198},
                                                                             {"3.52", 200, 200},
                                                                             {"3.53", 224, 224},
                                                                             {"3.54", 256, 256}}};

// Gives a loaded table the current columns. Rows keep their values, parameters stay; new columns
// are null. Returns whether anything was missing. Throws when the table is no element table.
bool UpgradeElementTable(TClientDataSet& table);
