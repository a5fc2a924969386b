#include "app/databases/TableFormU.h"

#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"

static TJson::json_pointer PointerTo(const std::string& path) {
  return TJson::json_pointer(path);
}

const TJson* FindValue(const TJson& row, const std::string& path) {
  const TJson::json_pointer pointer = PointerTo(path);
  return row.contains(pointer) ? &row.at(pointer) : nullptr;
}

double NumberAt(const TJson& row, const std::string& path) {
  const TJson* value = FindValue(row, path);
  return value ? JsonToFloat(*value) : 0;
}

int IntegerAt(const TJson& row, const std::string& path) {
  const TJson* value = FindValue(row, path);
  return value ? JsonToInt(*value) : 0;
}

QString TextAt(const TJson& row, const std::string& path) {
  const TJson* value = FindValue(row, path);
  return value ? JsonToString(*value) : QString();
}

void SetValueAt(TJson& row, const std::string& path, TJson value) {
  const TJson::json_pointer pointer = PointerTo(path);
  const TJson::json_pointer parent = pointer.parent_pointer();
  if (!parent.empty() && !(row.contains(parent) && row.at(parent).is_object()))
    row[parent] = TJson::object();
  row[pointer] = std::move(value);
}

double RoundedIn(int unit, int metricUnit, double value) {
  if (unit == metricUnit) return value;
  return QString::number(AppUnitServer().Convert(metricUnit, unit, value), 'g', 5).toDouble();
}

QString FindUnitFault(const QString& caption, const QString& name, int siUnit, double value) {
  const struct {
    int Unit;
    double Least;
    QString Fault;
  } quantities[] = {{utKilogramPerCubicMetre, 20,  // hydrogen has 31 at its critical point
                     Text("_DBIsGravity",
                          "%1 of \"%2\" is less than any liquid or solid has. A specific gravity "
                          "of 0.85 is 850 kg/m3.")},
                    {utJoulePerKilogramCelsius, 90,  // radon
                     Text("_DBIsKilojoule",
                          "%1 of \"%2\" is less than any substance has. 2.1 kJ/kg C are 2100 "
                          "J/kg C.")}};
  for (const auto& [unit, least, fault] : quantities)
    if (unit == siUnit && value > 0 && value < least) return fault.arg(caption, name);
  return {};
}
