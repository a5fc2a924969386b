/*
 * Copies one record by column position, between the call that opens the target's row and the Post
 * that completes it.
 */
#include "datastore/DataSetCopyU.h"

#include <algorithm>

void CopyDataSetRecord(const TClientDataSet& source, TClientDataSet& target, TCopyRecord how,
                       int fieldCount) {
  if (fieldCount < 0) fieldCount = source.FieldCount();
  // Limits a count that is too large: 10 asked of tables with 8 and 6 columns copies 6.
  fieldCount = std::min({fieldCount, source.FieldCount(), target.FieldCount()});
  switch (how) {
    case TCopyRecord::Append:
      target.Append();
      break;
    case TCopyRecord::Insert:
      target.Insert();
      break;
    case TCopyRecord::Update:
      target.Edit();
      break;
  }
  for (int i = 0; i < fieldCount; ++i)
    if (source.Field(i).Type != TFieldType::Blob || !source.IsNull(i))
      target.SetValue(i, source.Value(i));
  target.Post();
}
