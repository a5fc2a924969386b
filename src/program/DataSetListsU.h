// Lists of names with ids, read from the rows of a table: pick lists of manufacturers, fluids and
// the like. Rows are taken in the table's order, as its filter shows them; the cursor stays where
// it is.
#pragma once

#include <optional>

#include "foundation/StringIdListU.h"

class TClientDataSet;

// The texts of a field. With an id field each carries that field's value; with a fluid type other
// than -1 only rows of that type are taken. Of a long-text field the alternate names are listed
// instead.
TStringIdList ReadNames(TClientDataSet& table, const QString& nameField,
                        const QString& idField = {}, int fluidType = -1);
// The single names of the field "ALTERNATENAME", which holds several joined by ";".
TStringIdList ReadAlternateNames(TClientDataSet& table, const QString& idField = {},
                                 int fluidType = -1);
// With a flag field the id is a pair: the id field below, the flag above.
TStringIdList CreateListFromDataSet(TClientDataSet& table, const QString& idField,
                                    const QString& nameField, const QString& flagField = {});

// By the field "Name", in any case; -1 when there is none.
int FindIdByName(TClientDataSet& table, const QString& name, const QString& idField);
// By one of the alternate names; the field "Id".
int FindIdByAlternateName(TClientDataSet& table, const QString& name);

struct TFluidRecord {
  QString Text;
  int MixtureType = 0;
  int FluidType = 0;
};
std::optional<TFluidRecord> FindFluidRecord(TClientDataSet& table, int id,
                                            const QString& textField);
