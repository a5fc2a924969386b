// Engineering units. Every quantity is shown and typed in units that the user chooses, and stored
// beside the id of its unit; this server knows the units and converts between them. Ids are stored
// in files and never change, names may be translated.
#pragma once

#include <QString>
#include <QVariant>
#include <vector>

struct TRVUnit {
  int Id = -1;
  QString OriginalName;  // as built in; files store this one
  QString Name;          // as shown
  double CF = 1;         // value in the group's base unit = value * CF
  bool Visible = true;   // offered in lists; hidden units still convert

  bool IsNamed(const QString& name) const;  // by either name, in any case
};

struct TRVUnitGroup {
  int Id = -1;
  QString Name;
  int SIUnitId = -1;  // -1 when the group names none
  std::vector<TRVUnit> Units;

  const TRVUnit* FindUnitById(int id) const;  // null when there is none
  const TRVUnit* FindUnitByName(const QString& name) const;
};

class TUnitServer {
 public:
  TUnitServer();

  // The quantities, and behind them the combined groups 29 to 34, which hold copies of the units of
  // related quantities so that one list can offer them all. A unit id belongs to its quantity.
  const std::vector<TRVUnitGroup>& UnitGroups() const { return FUnitGroups; }
  std::vector<TRVUnitGroup>& UnitGroups() { return FUnitGroups; }  // to translate, show and hide
  const TRVUnitGroup* FindUnitGroupById(int groupId) const;

  int GetGroupId(const QString& groupName) const;  // -1 when there is none
  QString GetGroupName(int groupId) const;
  int GetGroupUnitCount(int groupId) const;      // -1 for an unknown group
  int GetGroupFirstUnit(int groupId) const;      // the first unit with the factor 1, else 0
  int GetUnitId(const QString& unitName) const;  // by either name; -1 when there is none
  QString GetUnitName(int unitId) const;
  int GetUnitGroup(int unitId) const;  // -1 when there is none
  // The first group that offers both units, by which CrossConvert converts them; -1 for none.
  int GetCommonGroup(int unitId, int otherUnitId) const;
  double GetUnitCF(int unitId) const;  // 0 when there is none
  double GetGroupUnitCF(int groupId, int unitId) const;
  bool GetUnitVisible(int unitId) const;  // true for an unknown unit
  bool GetGroupUnitVisible(int groupId, int unitId) const;

  // Pick-list texts: quoted names, each behind its id and "=" when asked, joined by ";".
  QString GetGroupNamesAsString(bool includeIds) const;
  QString GetUnitNamesAsString(int groupId, bool includeIds, bool visibleOnly) const;
  bool SortUnits() const { return FSortUnits; }  // whether those lists are sorted by name
  void SetSortUnits(bool sort) { FSortUnits = sort; }

  // Scripts name units and groups by id or by name; -1 when nothing matches.
  int ResolveUnit(const QVariant& idOrName) const;
  int ResolveGroup(const QVariant& idOrName) const;

  // m/s2, for the conversions between pressure and head.
  double Gravity() const { return FGravity; }
  void SetGravity(double gravity) { FGravity = gravity; }

  // Between two units of one quantity. Everything that cannot be converted comes back unchanged:
  // unknown units, units of different quantities, a result that is no number.
  double Convert(int fromUnitId, int toUnitId, double value) const;
  // A difference of temperatures, so that 10 C are 18 F.
  static double ConvertTemperatureChange(int fromUnitId, int toUnitId, double value);
  // Between related quantities as well, say volume flow and mass flow. The group says which rule
  // holds; `rho` is a density in kg/m3, `atmosP` the atmospheric pressure in Pa.
  double CrossConvert(int groupId, int fromUnitId, int toUnitId, double value, double rho,
                      double atmosP) const;

  // The file of the visible units: which ones each group offers, by their built-in names, and
  // whether lists are sorted. False when the file does not name any units.
  bool UpdateFromIni(const QString& fileName);
  void SaveToIni(const QString& fileName) const;

 private:
  struct TFactor {
    int Group = -1;
    double CF = 0;
  };
  TFactor FactorOf(int unitId) const {
    return unitId >= 0 && unitId < static_cast<int>(FFactors.size()) ? FFactors[unitId] : TFactor{};
  }
  double CrossConvertRaw(int groupId, TFactor from, TFactor to, double value, double rho,
                         double atmosP) const;
  double ConvertGradient(int fromUnitId, int toUnitId, double value, double rho) const;

  std::vector<TRVUnitGroup> FUnitGroups;
  std::vector<TFactor> FFactors;  // by unit id, for Convert
  double FGravity;
  bool FSortUnits = true;
};

// The program's own server.
TUnitServer& AppUnitServer();
