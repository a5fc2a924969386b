// The one JSON routine that knows tables, apart so that programs without them link without them.
#include "foundation/JsonU.h"
#include "platform/ClientDataSetU.h"

void JsonWriteField(TJson& object, const std::string& name, const TClientDataSet& table,
                    int column) {
  switch (table.Field(column).Type) {
    case TFieldType::SmallInt:
    case TFieldType::Integer:
      return JsonWrite(object, name, table.AsInteger(column));
    case TFieldType::Boolean:
      return JsonWrite(object, name, table.AsBoolean(column));
    case TFieldType::Float:
      return JsonWrite(object, name, table.AsFloat(column));
    case TFieldType::String:
    case TFieldType::Memo:
    case TFieldType::Blob:
      return JsonWrite(object, name, table.AsString(column));
  }
}
