// Data objects inside tables: as the bytes of a blob field or of a table's named parameter.
#pragma once

#include <QVariant>

#include "foundation/ExtObjectU.h"

class TSimpleIntegerArray;

QVariant ExtObjectToVariant(const TExtObject& object);  // also for lists and arrays
// The object stays as it is when the value holds nothing. False when its reader refused the data.
bool VariantToExtObject(const QVariant& value, TExtObject& object, double verNo);
QVariant IntegerArrayToVariant(const TSimpleIntegerArray& array);
void VariantToIntegerArray(const QVariant& value, TSimpleIntegerArray& array);

// A record without pointers, as its bytes in memory. Reading needs at least `size` bytes and leaves
// the memory alone when the value holds fewer or none.
QVariant BytesToVariant(const void* data, qsizetype size);
bool VariantToBytes(void* data, qsizetype size, const QVariant& value);
