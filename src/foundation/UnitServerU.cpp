/*
 * Knows the units by group and converts values between them, with density, gravity and atmospheric
 * pressure where two kinds of quantity meet. The constructor copies the built-in tables into
 * groups with names and visibility, and into a table of factors indexed by unit id. Conversions
 * multiply by the factor of the source unit and divide by that of the target; temperatures have
 * formulas of their own. Combined groups hold copies of the units of their members, while a unit's
 * factor entry keeps naming its built-in group, and CrossConvertRaw chooses its formula by those
 * groups. An ini file changes only visibility and sorting.
 */
#include "foundation/UnitServerU.h"

#include <QFileInfo>
#include <QStringList>
#include <algorithm>
#include <cmath>
#include <initializer_list>

#include "foundation/ExtIniFilesU.h"
#include "foundation/PhysicalConstantsU.h"
#include "foundation/UnitIdsU.h"
#include "platform/FloatGuardU.h"
#include "platform/VariantU.h"

namespace {

const QString IniOptions = "Options";
const QString IniSort = "Sort";
const QString IniUnits = "Units";

struct TBuiltInUnit {
  int Id;
  const char* Name;
  // Multiplying by CF leads to the base unit of the group, whose factor is 1: 2 in are 2 * 0.0254
  // = 0.0508 m. Temperatures all have 1, since an offset cannot be put into a factor.
  double CF;
};

struct TBuiltInGroup {
  int Id;
  const char* Name;
  // Not necessarily the unit with the factor 1: dynamic viscosity names 104, cP, with 0.001, and
  // volumetric flow names 861, m3/h. It is -1 where no unit is named, so calculations must rely on
  // CF.
  int SIUnitId;
  std::initializer_list<TBuiltInUnit> Units;
};

// clang-format off
const TBuiltInGroup BuiltInGroups[] = {
    {1, "Area", 2,
     {{1, "m2", 1}, {2, "mm2", 1e-6}, {3, "cm2", 0.0001}, {4, "in2", 0.00064516},
      {5, "ft2", 0.092903}, {6, "yd2", 0.836127}, {7, "km2", 1000000}, {8, "mile2", 2590000}}},
    {2, "Calorific Value", -1,
     {{51, "J/m3", 1}, {52, "kJ/m3", 1000}, {53, "kCal/m3", 4186.8}, {54, "Btu/ft3", 37260},
      {55, "Chu/ft3", 67070}, {56, "MJ/m3", 1000000}}},
    {3, "Dynamic Viscosity", 104,
     {{101, "Pa s", 1}, {102, "kg/m h", 0.0002778}, {103, "lb/ft h", 0.0004134}, {104, "cP", 0.001},
      {105, "poise", 0.1}, {106, "lb/ft s", 1.488}, {107, "kgf s/m2", 9.80665},
      {108, "lbf s/ft2", 47.88}, {109, "lbf h/ft2", 172400}}},
    {4, "Energy", -1,
     {{151, "joule", 1}, {152, "ft lbf", 1.3558}, {153, "calorie", 4.1868}, {154, "kJ", 1000},
      {155, "Btu", 1055.1}, {156, "Chu", 1899.1}, {157, "kCal", 4186.8}, {158, "MJ", 1000000},
      {159, "hp/h", 2684500}, {160, "kW/h", 3600000}, {161, "therm", 105510000}}},
    {5, "Force", -1,
     {{201, "N", 1}, {202, "lbF/s", 0.4536}, {203, "pdl", 0.1383}, {204, "lbf", 4.448},
      {205, "kgf", 9.80665}, {206, "kN", 1000}}},
    {6, "Heat Capacity", 251,
     {{251, "J/kg C", 1}, {252, "kJ/kg C", 1000}, {253, "ft lbf/lb F", 5.38},
      {254, "kgf m/kg C", 9.80665}, {255, "Btu/lb F", 4186.8}, {256, "kCal/kg C", 4186.8}}},
    {7, "Heat Transfer Coefficient", 301,
     {{301, "W/m2 C", 1}, {302, "kCal/m2h C", 1.163}, {303, "Btu/ft2h F", 5.678},
      {304, "kCal/ft2h C", 12.52}, {305, "kW/m2 C", 1000}, {306, "Btu/ft2s F", 20442},
      {307, "cal/cm2s C", 41868}}},
    {8, "Kinematic Viscosity", -1,
     {{351, "m2/s", 1}, {352, "in2/h", 1.79e-7}, {353, "cSt", 1e-6}, {354, "ft2/h", 2.58e-5},
      {355, "stoke", 0.0001}, {356, "m2/h", 0.00027777777}, {357, "in2/s", 0.00064516},
      {358, "ft2/s", 0.0929}}},
    {9, "Length", 401,
     {{401, "m", 1}, {402, "mm", 0.001}, {403, "cm", 0.01}, {404, "in", 0.0254},
      {405, "ft", 0.3048}, {406, "yd", 0.9144}, {407, "km", 1000}, {408, "mile", 1609.35}}},
    {10, "Mass", -1,
     {{451, "kg", 1}, {452, "g", 0.001}, {453, "oz", 0.02835}, {454, "lb", 0.453592},
      {455, "cwt", 50.8023}, {456, "usTon", 907.185}, {457, "tonne", 1000},
      {458, "ukTon", 1016.05}}},
    {11, "Mass Flow", 501,
     {{501, "kg/s", 1}, {502, "lb/h", 0.00012599777778}, {503, "kg/h", 0.0002777777777778},
      {504, "g/s", 0.001}, {505, "lb/min", 0.0075598666666667}, {506, "kg/min", 0.0166666666666667},
      {507, "tonne/day", 0.011574074074}, {508, "ukTon/day", 0.011759792593},
      {509, "usTon/day", 0.010499814815}, {510, "tonne/h", 0.277777777777778},
      {511, "ukTon/h", 0.28223502222}, {512, "usTon/h", 0.25199555556}, {513, "lb/s", 0.453592}}},
    {12, "Power", 551,
     {{551, "Watt", 1}, {552, "Btu/h", 0.2931}, {553, "Chu/h", 0.5275}, {554, "kCal/h", 1.163},
      {555, "ft lbf/s", 1.3558}, {556, "hp", 745.7}, {557, "kW", 1000}, {558, "MW", 1000000}}},
    {13, "Pressure Drop", 601,
     {{601, "Pa", 1}, {602, "psf", 47.88}, {603, "mbar", 100}, {604, "mmHg", 133.33333333333334},
      {605, "in Water", 249.1}, {606, "kPa", 1000}, {607, "inHg", 3386}, {608, "psi", 6894.75729},
      {609, "kgf/cm2", 98066.5}, {610, "bar", 100000}, {611, "atm", 101325}, {612, "MPa", 1000000},
      {613, "ft Water", 2989.2}, {614, "m Water", 9806.65}, {615, "mm Water", 9.80665}}},
    {14, "Temperature", 652,
     {{651, "K", 1}, {652, "C", 1}, {653, "F", 1}, {654, "R", 1}}},
    {15, "Thermal Conductivity", -1,
     {{701, "W/m C", 1}, {702, "Btu in/ft2 h F", 0.1442}, {703, "kCal in/ft2 h C", 0.318},
      {704, "kCal/m h C", 1.163}, {705, "Btu/ft h F", 1.731}, {706, "cal/cm s C", 418.68},
      {707, "kW/m C", 1000}}},
    {16, "Torque", -1,
     {{751, "N m", 1}, {752, "pdl ft", 0.04214}, {753, "lbf in", 0.113}, {754, "lbf ft", 1.356},
      {755, "kgf m", 9.80665}, {756, "dyn cm", 1e-7}}},
    {17, "Volume", -1,
     {{801, "m3", 1}, {802, "mm3", 1e-9}, {803, "ml", 1e-6}, {804, "cm3", 9.99972e-7},
      {805, "in3", 1.63871e-5}, {806, "litre", 0.001}, {807, "usgal", 0.00378541},
      {808, "ukgal", 0.00454609}, {809, "ft3", 0.0283168}, {810, "usBarrel", 0.158987},
      {811, "yd3", 0.7645555555555555}}},
    {18, "Volumetric Flow", 861,
     {{851, "m3/s", 1}, {852, "l/h", 2.77777777777778e-7}, {853, "ml/s", 1e-6},
      {854, "usgph", 1.0515033e-6}, {855, "ukgph", 1.263e-6}, {856, "ft3/h", 7.8657833e-6},
      {857, "m3/day", 1.1574074e-5}, {858, "l/min", 1.66666666666667e-5},
      {859, "usgpm", 6.30902e-5}, {860, "ukgpm", 7.577e-5}, {861, "m3/h", 0.0002777777777777778},
      {881, "m3/h x 1000", 0.277777778}, {862, "ft3/min", 0.00047192962}, {863, "l/s", 0.001},
      {864, "ft3/s", 0.02832}, {865, "m3/min", 0.016666666666666666},
      {866, "mm3/min", 1.6666666666666667e-11}, {867, "ml/min", 1.6666666667e-8},
      {868, "cm3/min", 1.66662e-8}, {869, "in3/min", 2.7311833e-7}, {870, "BLPM", 0.002649783},
      {871, "yd3/min", 0.012742592}, {872, "MMft3/day", 0.3277}, {873, "BLPD", 1.8401307283e-6},
      {878, "BLPS", 0.15898729493}, {879, "BLPH", 4.416313748e-5},
      {874, "US Barrel/s", 0.1192404712}, {875, "US Barrel/m", 0.0019873411866},
      {876, "US Barrel/h", 3.312235311e-5}, {877, "US Barrel/day", 1.380980463e-6},
      {880, "micro l/s", 1e-9}}},
    {19, "Velocity", 901,
     {{901, "m/s", 1}, {902, "mm/s", 0.001}, {903, "ft/min", 0.00508001016}, {904, "cm/s", 0.01},
      {905, "km/h", 0.2777777777777778}, {906, "ft/s", 0.3048037064}, {907, "mile/h", 0.44704}}},
    {20, "Density", 951,
     {{951, "kg/m3", 1}, {952, "lb/ft3", 16.0185}, {953, "g/cm3", 1000}, {954, "kg/dm3", 1000},
      {955, "kg/l", 1000.028}, {956, "lb/in3", 27679.9}}},
    {21, "Heat Flux", -1,
     {{1001, "W/m2", 1}, {1002, "kCal/m2 h", 1.163}, {1003, "Btu/ft2 h", 3.155},
      {1004, "Chu/ft2 h", 5.678}, {1005, "kCal/ft2 h", 12.52}, {1006, "kW/m2", 1000}}},
    {22, "Specific Energy", -1,
     {{1051, "J/kg", 1}, {1052, "ft lbf/lb", 2.989}, {1053, "kgf m/kg", 9.80665},
      {1054, "Btu/lb", 2326}, {1055, "kcal/kg", 4187}, {1056, "MJ/kg", 1000000},
      {1057, "kJ/kg", 1000}}},
    {23, "Gravity", -1,
     {{1101, "m/s2", 1}, {1102, "cm/s2", 0.01}, {1103, "ft/s2", 0.3048}}},
    {24, "Absolute Pressure", 1151,
     {{1151, "Pa a", 1}, {1152, "psf a", 47.88}, {1153, "mbar a", 100},
      {1154, "mmHg a", 133.333333333}, {1155, "in Water a", 249.1}, {1156, "kPa a", 1000},
      {1157, "in Mercury a", 3386}, {1158, "psi a", 6894.75729}, {1159, "kgf/cm2 a", 98066.5},
      {1160, "bar a", 100000}, {1161, "MPa a", 1000000}, {1162, "atm", 101325},
      {1163, "ft Water a", 2989.2}, {1164, "m Water a", 9806.65}, {1165, "mm Water a", 9.80665}}},
    {25, "Gauge Pressure", -1,
     {{1201, "Pa g", 1}, {1202, "psf g", 47.88}, {1203, "mbar g", 100},
      {1204, "mmHg g", 133.33333333333334}, {1205, "in Water g", 249.1}, {1206, "kPa g", 1000},
      {1207, "in Mercury g", 3386}, {1208, "psi g", 6894.75729}, {1209, "kgf/cm2 g", 98066.5},
      {1210, "bar g", 100000}, {1211, "MPa g", 1000000}, {1212, "ft Water g", 2989.2},
      {1213, "m Water g", 9806.65}, {1214, "mm Water g", 9.80665}}},
    {26, "Absolute Head", -1,
     {{1251, "m Fluid a", 1}, {1252, "mm Fluid a", 0.001}, {1253, "cm Fluid a", 0.01},
      {1254, "in Fluid a", 0.0254}, {1255, "ft Fluid a", 0.3048}}},
    {27, "Gauge Head", -1,
     {{1301, "m Fluid g", 1}, {1302, "mm Fluid g", 0.001}, {1303, "cm Fluid g", 0.01},
      {1304, "in Fluid g", 0.0254}, {1305, "ft Fluid g", 0.3048}}},
    {28, "Head Drop", 1351,
     {{1351, "m Fluid", 1}, {1352, "mm Fluid", 0.001}, {1353, "cm Fluid", 0.01},
      {1354, "in Fluid", 0.0254}, {1355, "ft Fluid", 0.3048}}},
    {35, "Pressure Gradient", 1401,
     {{1401, "Pa/m", 1}, {1402, "Pa/ft", 3.280839895}, {1403, "psi/ft", 22620.5948},
      {1404, "psi/m", 6894.75729}, {1405, "ft Water/ft", 9806.65}, {1406, "m Water/m", 9806.65},
      {1407, "ft Fluid/ft", 1}, {1408, "m Fluid/m", 1}}},
    {36, "Control Valve Cv", 1451,
     {{1451, "usgpm/psi", 1}, {1452, "m3h/kPa", 11.56604}, {1453, "lmin/bar", 0.0693644},
      {1454, "m3h/bar", 1.156604}}},
    {37, "Slip Volume", -1,
     {{1501, "litres", 1}, {1502, "us gallons", 3.78541}, {1503, "uk gallons", 4.54609}}},
    {38, "Slip", -1,
     {{1551, "lmin/bar", 1}, {1552, "usgpm/psi", 54.90275615}, {1553, "ukgpm/psi", 65.93313998}}},
    {39, "Percent", 1792,
     {{1792, "%", 1}}},
    {40, "Joule Thomson Coefficient", -1,
     {{1809, "C/Pa", 1}, {1810, "C/bar", 1e-5}, {1811, "F/psi", 8.0573684e-5}}},
};
// clang-format on

struct TCombinedGroup {
  int Id;
  const char* Name;
  // Ids of built-in groups, in the order in which their units are listed.
  std::initializer_list<int> Members;
};

// The order matters to GetCommonGroup, which takes the first group that holds both units: Pressure
// has to stand before Pressure Head, or two pressures would be reported as the wider group.
const TCombinedGroup CombinedGroups[] = {
    {ugFlow, "Flow", {ugVolumeFlow, ugMassFlow}},
    {ugViscosity, "Viscosity", {ugViscosityDynamic, ugViscosityKinematic}},
    {ugPressure, "Pressure", {ugPressureAbsolute, ugPressureGauge}},
    {ugHead, "Head", {ugHeadAbsolute, ugHeadGauge}},
    {ugPressureHead,
     "Pressure Head",
     {ugPressureAbsolute, ugPressureGauge, ugHeadAbsolute, ugHeadGauge}},
    {ugPressureHeadDrop, "Pressure Head Drop", {ugPressureDrop, ugHeadDrop}}};

// Each pair has its own formula, so that round values stay round.
double ConvertTemperatureRaw(int from, int to, double value) {
  switch (from) {
    case utKelvin:
      if (to == utCelsius) return value - KelvinAtZeroC;
      if (to == utFahrenheit) return (value - KelvinAtZeroC) * 1.8 + 32;
      if (to == utRankine) return value * 1.8;
      break;
    case utCelsius:
      if (to == utKelvin) return value + KelvinAtZeroC;
      if (to == utFahrenheit) return value * 1.8 + 32;
      // 0 C is 32 F and 491.67 R (273.15 * 1.8), and the zero of Fahrenheit lies at 459.67 R
      // (491.67 - 32). The other constants of this switch follow from these.
      if (to == utRankine) return value * 1.8 + 491.67;
      break;
    case utFahrenheit:
      if (to == utKelvin) return (value - 32) * 5 / 9 + KelvinAtZeroC;
      if (to == utCelsius) return (value - 32) * 5 / 9;
      if (to == utRankine) return value + 459.67;
      break;
    case utRankine:
      if (to == utKelvin) return value * 5 / 9;
      if (to == utCelsius) return (value - 491.67) * 5 / 9;
      if (to == utFahrenheit) return value - 459.67;
      break;
  }
  // One unit: kept between absolute zero and what no flowsheet reaches.
  return std::clamp(value, to == utFahrenheit ? -459.67 : -KelvinAtZeroC, 1e10);
}

// Positive temperatures are rounded to five decimals, so that 100 C do not show as 212.00000000001.
double ConvertTemperature(int from, int to, double value) {
  const double result = ConvertTemperatureRaw(from, to, value);
  // Results of zero or below are returned unrounded. Rounding also happens when both units are the
  // same, so 20.1234567 C comes back as 20.12346.
  return result > 1e-9 && result < 1e11 ? std::floor(result * 1e5 + 0.5) / 1e5 : result;
}

bool SameText(const QString& a, const QString& b) {
  return a.compare(b, Qt::CaseInsensitive) == 0;
}

QString QuotedItem(int id, const QString& name, bool includeId) {
  // Both places are filled in one call, so a percent sign in a name, as the unit "%" has, is not
  // searched for place markers. With the id the item reads "401=m" in its double quotes, without
  // it "m".
  return includeId ? QStringLiteral("\"%1=%2\"").arg(QString::number(id), name)
                   : QStringLiteral("\"%1\"").arg(name);
}

// The id that a script gave as a number; nothing when it gave a name.
bool IsOrdinal(const QVariant& value) {
  // A bool counts as a number too, so true stands for the id 1.
  return VarIsInteger(value) || value.typeId() == QMetaType::Bool;
}

}  // namespace

// The built-in name goes on working when Name differs from it, so ini files and callers may use
// either.
bool TRVUnit::IsNamed(const QString& name) const {
  return SameText(Name, name) || SameText(OriginalName, name);
}

// The pointer leads into Units and is good only as long as that vector is not changed.
const TRVUnit* TRVUnitGroup::FindUnitById(int id) const {
  const auto unit = std::find_if(Units.begin(), Units.end(), [&](auto& u) { return u.Id == id; });
  return unit == Units.end() ? nullptr : &*unit;
}

const TRVUnit* TRVUnitGroup::FindUnitByName(const QString& name) const {
  const auto unit =
      std::find_if(Units.begin(), Units.end(), [&](auto& u) { return u.IsNamed(name); });
  return unit == Units.end() ? nullptr : &*unit;
}

// Built-in groups come first, because the combined ones are put together from them. The search for
// a member is used without a check, so each id in CombinedGroups has to be a built-in one.
TUnitServer::TUnitServer() : FGravity(StandardGravity) {
  for (const auto& builtIn : BuiltInGroups) {
    TRVUnitGroup group{builtIn.Id, QString::fromLatin1(builtIn.Name), builtIn.SIUnitId, {}};
    for (const auto& [id, name, cf] : builtIn.Units) {
      const QString text = QString::fromLatin1(name);
      group.Units.push_back({id, text, text, cf, true});
      // The table only grows: ids do not come in ascending order everywhere, as 881 stands between
      // 861 and 862, and a plain resize to id + 1 would cut off entries that are already filled.
      if (id >= static_cast<int>(FFactors.size())) FFactors.resize(id + 1);
      FFactors[id] = {builtIn.Id, cf};
    }
    FUnitGroups.push_back(std::move(group));
  }
  for (const auto& combined : CombinedGroups) {
    TRVUnitGroup group{combined.Id, QString::fromLatin1(combined.Name), -1, {}};
    for (int member : combined.Members) {
      const auto& units = FindUnitGroupById(member)->Units;
      // Copies, so a unit can be hidden in Pressure and still be visible in Absolute Pressure. The
      // factor table gets no entry for the combined group.
      group.Units.insert(group.Units.end(), units.begin(), units.end());
    }
    FUnitGroups.push_back(std::move(group));
  }
}

const TRVUnitGroup* TUnitServer::FindUnitGroupById(int groupId) const {
  for (const auto& group : FUnitGroups)
    if (group.Id == groupId) return &group;
  return nullptr;
}

int TUnitServer::GetGroupId(const QString& groupName) const {
  for (const auto& group : FUnitGroups)
    if (SameText(group.Name, groupName)) return group.Id;
  return -1;
}

QString TUnitServer::GetGroupName(int groupId) const {
  const auto* group = FindUnitGroupById(groupId);
  return group ? group->Name : QString();
}

int TUnitServer::GetGroupUnitCount(int groupId) const {
  const auto* group = FindUnitGroupById(groupId);
  return group ? static_cast<int>(group->Units.size()) : -1;
}

// The unit with the factor 1 that stands first, which for the combined group Flow is m3/s and not
// kg/s. The comparison is exact, which works because the tables write these factors as 1. 0 when
// the group is unknown or has no such unit.
int TUnitServer::GetGroupFirstUnit(int groupId) const {
  if (const auto* group = FindUnitGroupById(groupId))
    for (const auto& unit : group->Units)
      if (unit.CF == 1) return unit.Id;
  return 0;
}

// The first group with a match wins. "atm" stands in Pressure Drop as 611 and in Absolute Pressure
// as 1162, and the name gives 611; callers that mean the other one have to use its id.
int TUnitServer::GetUnitId(const QString& unitName) const {
  for (const auto& group : FUnitGroups)
    if (const auto* unit = group.FindUnitByName(unitName)) return unit->Id;
  return -1;
}

QString TUnitServer::GetUnitName(int unitId) const {
  const auto* group = FindUnitGroupById(GetUnitGroup(unitId));
  // The factor entry and the unit in its group are made together in the constructor, so the second
  // search finds the unit whenever the group is found.
  return group ? group->FindUnitById(unitId)->Name : QString();
}

int TUnitServer::GetUnitGroup(int unitId) const {
  return FactorOf(unitId).Group;
}

int TUnitServer::GetCommonGroup(int unitId, int otherUnitId) const {
  const int own = GetUnitGroup(unitId);
  // The built-in group goes before the combined ones: two absolute pressures give Absolute
  // Pressure, although Pressure holds both as well.
  if (own >= 0 && own == GetUnitGroup(otherUnitId)) return own;
  // From here on only a combined group can match. "Pa a" and "Pa g" give Pressure, "Pa a" and "m
  // Fluid a" give Pressure Head, and "Pa a" with "m" gives -1.
  for (const TRVUnitGroup& group : FUnitGroups)
    if (group.FindUnitById(unitId) && group.FindUnitById(otherUnitId)) return group.Id;
  return -1;
}

double TUnitServer::GetUnitCF(int unitId) const {
  return FactorOf(unitId).CF;
}

double TUnitServer::GetGroupUnitCF(int groupId, int unitId) const {
  const auto* group = FindUnitGroupById(groupId);
  const auto* unit = group ? group->FindUnitById(unitId) : nullptr;
  // 0 tells that the group does not hold the unit; it must not be used as a divisor.
  return unit ? unit->CF : 0;
}

// Asks the built-in group of the unit. Its visibility in a combined group is a separate flag, read
// by GetGroupUnitVisible.
bool TUnitServer::GetUnitVisible(int unitId) const {
  return GetGroupUnitVisible(GetUnitGroup(unitId), unitId);
}

bool TUnitServer::GetGroupUnitVisible(int groupId, int unitId) const {
  const auto* group = FindUnitGroupById(groupId);
  const auto* unit = group ? group->FindUnitById(unitId) : nullptr;
  // Unknown groups and units count as visible.
  return !unit || unit->Visible;
}

QString TUnitServer::GetGroupNamesAsString(bool includeIds) const {
  QStringList items;
  for (const auto& group : FUnitGroups) items << QuotedItem(group.Id, group.Name, includeIds);
  return items.join(u';');
}

QString TUnitServer::GetUnitNamesAsString(int groupId, bool includeIds, bool visibleOnly) const {
  const auto* group = FindUnitGroupById(groupId);
  if (!group) return {};
  // Pointers are sorted instead of the units, so the order stored in the group stays as it was,
  // and with it the answer of GetGroupFirstUnit.
  std::vector<const TRVUnit*> units;
  for (const auto& unit : group->Units)
    if (unit.Visible || !visibleOnly) units.push_back(&unit);
  if (FSortUnits)
    std::stable_sort(units.begin(), units.end(), [](auto* a, auto* b) {
      return a->Name.compare(b->Name, Qt::CaseInsensitive) < 0;
    });
  QStringList items;
  for (const auto* unit : units) items << QuotedItem(unit->Id, unit->Name, includeIds);
  return items.join(u';');
}

int TUnitServer::ResolveUnit(const QVariant& idOrName) const {
  // A number is passed on without a check that such a unit exists. The text "401" is looked up as
  // a name, not read as an id, and gives -1.
  return IsOrdinal(idOrName) ? idOrName.toInt() : GetUnitId(idOrName.toString());
}

int TUnitServer::ResolveGroup(const QVariant& idOrName) const {
  return IsOrdinal(idOrName) ? idOrName.toInt() : GetGroupId(idOrName.toString());
}

double TUnitServer::Convert(int fromUnitId, int toUnitId, double value) const {
  const TFactor from = FactorOf(fromUnitId);
  const TFactor to = FactorOf(toUnitId);
  // Units of different built-in groups leave the value unchanged, without any sign to the caller.
  // Gauge and absolute pressure are two such groups; CrossConvert is the way between them.
  if (from.Group != to.Group || from.Group < 0) return value;
  if (from.Group == ugTemperature) return ConvertTemperature(fromUnitId, toUnitId, value);
  // 1 in to mm is 1 * 0.0254 / 0.001 = 25.4. The value itself is the fall-back for a result that
  // is not finite.
  return FiniteOr(value * from.CF / to.CF, value);
}

// For differences of temperature, where the zero points cancel and only the size of a degree
// counts: a rise of 10 C is one of 18 F, whereas the temperature 10 C is 50 F. Between K and C, or
// F and R, the value is merely rounded to five decimals.
double TUnitServer::ConvertTemperatureChange(int fromUnitId, int toUnitId, double value) {
  const auto small = [](int unit) { return unit == utFahrenheit || unit == utRankine; };
  const auto large = [](int unit) { return unit == utKelvin || unit == utCelsius; };
  if (large(fromUnitId) && small(toUnitId)) value *= 1.8;
  if (small(fromUnitId) && large(toUnitId)) value = value * 5 / 9;
  return FiniteOr(std::round(value * 1e5) / 1e5, value);
}

double TUnitServer::CrossConvert(int groupId, int fromUnitId, int toUnitId, double value,
                                 double rho, double atmosP) const {
  const TFactor from = FactorOf(fromUnitId);
  const TFactor to = FactorOf(toUnitId);
  if (from.Group < 0 || to.Group < 0) return value;
  // The group decides which crossings are allowed, since the same two units can be related in one
  // group and not in another. Groups not named here need neither density nor atmosphere and go to
  // Convert.
  switch (groupId) {
    case ugPressureDrop:
    case ugHeadDrop:
    case ugPressureHeadDrop:
    case ugFlow:
    case ugViscosity:
    case ugPressure:
    case ugHead:
    case ugPressureHead:
      // A division by a density of 0 gives no finite number, and the caller then gets its value
      // back.
      return FiniteOr(CrossConvertRaw(groupId, from, to, value, rho, atmosP), value);
    case ugPressureGradient:
      return FiniteOr(ConvertGradient(fromUnitId, toUnitId, value, rho), value);
    default:
      return Convert(fromUnitId, toUnitId, value);
  }
}

double TUnitServer::CrossConvertRaw(int groupId, TFactor from, TFactor to, double value, double rho,
                                    double atmosP) const {
  const double base = value * from.CF;
  if (from.Group == to.Group) return base / to.CF;
  // Turns metres of fluid into Pa: with a density of 1000 and a gravity of 9.80665 it is 9806.65.
  // The density is in kg/m3 and atmosP in Pa, as the base units of the tables require.
  const double column = rho * FGravity;  // Pa per metre of fluid
  if (groupId == ugPressureHead) {
    // The head formulas below divide by column, which would be 0.
    if (rho == 0) return value;
    // A drop counts as an absolute value, but only as the source.
    if (from.Group == ugPressureDrop) from.Group = ugPressureAbsolute;
    if (from.Group == ugHeadDrop) from.Group = ugHeadAbsolute;
  }

  const auto pair = [&](int a, int b) { return from.Group == a && to.Group == b; };
  switch (groupId) {
    case ugPressureDrop:
    case ugHeadDrop:
    case ugPressureHeadDrop:
      if (pair(ugPressureDrop, ugHeadDrop)) return base / (to.CF * column);
      if (pair(ugHeadDrop, ugPressureDrop)) return base * column / to.CF;
      break;
    case ugFlow:
      // 36 m3/h at 1000 kg/m3 are 0.01 m3/s and so 10 kg/s.
      if (pair(ugVolumeFlow, ugMassFlow)) return base / to.CF * rho;
      if (pair(ugMassFlow, ugVolumeFlow)) return base / (to.CF * rho);
      break;
    case ugViscosity:
      // 1 cP at 1000 kg/m3 is 0.001 / (1e-6 * 1000) = 1 cSt.
      if (pair(ugViscosityDynamic, ugViscosityKinematic)) return base / (to.CF * rho);
      if (pair(ugViscosityKinematic, ugViscosityDynamic)) return base * rho / to.CF;
      break;
    case ugPressure:
      // The atmosphere is added or taken off in Pa, before the division by the target factor. 1
      // bar g with 101325 Pa becomes (100000 + 101325) / 100000 = 2.01325 bar a.
      if (pair(ugPressureAbsolute, ugPressureGauge)) return (base - atmosP) / to.CF;
      if (pair(ugPressureGauge, ugPressureAbsolute)) return (base + atmosP) / to.CF;
      break;
    case ugHead:
      // Heads go through Pa because atmosP is a pressure. 10 m Fluid g at 9806.65 Pa per metre and
      // 101325 Pa of atmosphere give (98066.5 + 101325) / 9806.65, about 20.33 m Fluid a.
      if (pair(ugHeadAbsolute, ugHeadGauge)) return (base * column - atmosP) / (to.CF * column);
      if (pair(ugHeadGauge, ugHeadAbsolute)) return (base * column + atmosP) / (to.CF * column);
      break;
    case ugPressureHead: {
      // All four kinds meet in absolute Pa. Heads have to be multiplied by column first, since
      // only then can the atmosphere be added to a gauge value.
      double pressure = base;  // Pa absolute
      if (from.Group == ugHeadAbsolute || from.Group == ugHeadGauge) pressure *= column;
      if (from.Group == ugPressureGauge || from.Group == ugHeadGauge) pressure += atmosP;
      // Relies on the four group ids 24 to 27 following each other without a gap. Other sources, a
      // flow for example, have no meaning as a pressure.
      if (from.Group < ugPressureAbsolute || from.Group > ugHeadGauge) return value;
      switch (to.Group) {
        case ugPressureAbsolute:
          return pressure / to.CF;
        case ugPressureGauge:
          return (pressure - atmosP) / to.CF;
        case ugHeadAbsolute:
          return pressure / (to.CF * column);
        case ugHeadGauge:
          return (pressure - atmosP) / (to.CF * column);
      }
      break;
    }
  }
  return value;
}

double TUnitServer::ConvertGradient(int fromUnitId, int toUnitId, double value, double rho) const {
  const auto isFluid = [](int unit) {
    return unit == utFootFluidPerFoot || unit == utMetreFluidPerMetre;
  };
  // Without a fluid unit the density plays no part, so such gradients convert even when it is 0.
  if (!isFluid(fromUnitId) && !isFluid(toUnitId)) return Convert(fromUnitId, toUnitId, value);
  if (rho == 0) return value;
  const double column = rho * FGravity;
  // The table gives the fluid units a factor of 1, which is not a number of Pa/m; column takes its
  // place. 0.02 m Fluid/m at 9806.65 Pa per metre is 196.133 Pa/m. Feet per foot and metres per
  // metre are the same ratio, so both use the same column.
  const double gradient = value * (isFluid(fromUnitId) ? column : GetUnitCF(fromUnitId));
  return gradient / (isFluid(toUnitId) ? column : GetUnitCF(toUnitId));
}

bool TUnitServer::UpdateFromIni(const QString& fileName) {
  if (!QFileInfo::exists(fileName)) return false;
  const TExtIniFile ini(fileName);
  // Read before the check for the section, so the sorting is taken over even when the result is
  // false. A missing entry means sorted.
  FSortUnits = ini.ReadInteger(IniOptions, IniSort, 1) != 0;
  if (!ini.SectionExists(IniUnits)) return false;
  for (auto& group : FUnitGroups) {
    // One flag for each unit, gathered first and applied only when at least one name was
    // recognised. Units missing from a usable line become hidden; a group without a line keeps its
    // visibility. Combined groups have lines of their own.
    std::vector<bool> listed(group.Units.size());
    for (const auto& name : ini.ReadString(IniUnits, group.Name, {}).split(u';'))
      for (size_t i = 0; i < listed.size(); ++i)
        if (group.Units[i].IsNamed(name.trimmed())) listed[i] = true;
    // A line without any known unit, say of a file in another language, would empty the lists.
    if (std::find(listed.begin(), listed.end(), true) == listed.end()) continue;
    for (size_t i = 0; i < listed.size(); ++i) group.Units[i].Visible = listed[i];
  }
  return true;
}

void TUnitServer::SaveToIni(const QString& fileName) const {
  TExtIniFile ini(fileName);
  TIniFile::TBatch batch(ini);
  for (const auto& group : FUnitGroups) {
    QStringList names;
    // The original name is written, so the file does not depend on the language in which the units
    // are shown.
    for (const auto& unit : group.Units)
      if (unit.Visible) names << unit.OriginalName;
    ini.WriteString(IniUnits, group.Name, names.join(u';'));
  }
  batch.Commit();
}

TUnitServer& AppUnitServer() {
  // Made at the first call and shared by all callers: a change of visibility or sorting shows
  // everywhere.
  static TUnitServer server;
  return server;
}
