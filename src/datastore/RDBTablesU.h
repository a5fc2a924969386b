// The tables of the component and fluid databases: their kinds, their names, and for each column
// the member of the JSON items that holds it. Everything that reads or writes a table goes by these
// lists.
#pragma once

#include <QString>
#include <span>

#include "platform/ClientDataSetU.h"

// Stored in the header of table files: never renumber.
enum TRDBFileKind : int {
  fkUnknownRDB = 0,
  fkApplicabilityRDB = 1,
  fkBoosterRDB = 2,
  fkBoundaryRDB = 3,
  fkCheckValveRDB = 4,
  fkControllerRDB = 5,
  fkFluidRDB = 6,
  fkGasRegulatorRDB = 7,
  fkGeneralResistanceRDB = 8,
  fkInsulationRDB = 9,
  fkManufacturerRDB = 10,
  fkMaterialRDB = 11,
  fkPipeRDB = 12,
  fkPipeSelectionRDB = 13,
  fkPPDataRDB = 14,
  fkPPInputRDB = 15,
  fkPPTableRDB = 16,
  fkReliefDeviceRDB = 17,
  fkRoughnessRDB = 18,
  fkScalingRDB = 19,
  fkSizeChangeRDB = 20,
  fkSlurrySolidRDB = 21,
  fkTAPPIPulpRDB = 22,
  fkValveRDB = 23,
  fkPaletteRDB = 24
};
inline constexpr int RDBFileKindCount = 25;

// What a column of bytes holds, and so how it looks in JSON.
enum class TBlobForm : quint8 {
  None,             // not in JSON
  AddInfo,          // the data of a component, by its kind
  ComponentTables,  // the sizes or the curve points of a component, by its kind
  Insulation,
  Points,  // x0, y0, x1, y1 …
  Mixture,
  GraphProperties,
  CurveFit,
  Picture
};

struct TRDBField {
  const char* Column;
  const char* Key;
  TFieldType Type;
  int Size = 0;
  TBlobForm Form = TBlobForm::None;
};

struct TRDBTable {
  TRDBFileKind Kind;
  const char* Name;
  std::span<const TRDBField> Fields;
  bool Compressed = false;  // stored in a protected zip archive
};

std::span<const TRDBTable> RDBTables();
// nullptr when there is none of the name, in any case. The palette is not among them.
const TRDBTable* FindRDBTable(const QString& name);
const TRDBTable* FindRDBTable(TRDBFileKind kind);
// Small tables within columns, and the palette.
extern const TRDBTable PipeSizeTable;
extern const TRDBTable MixtureTable;
extern const TRDBTable PaletteTable;

// The nine tables of components, which are known by "component" where others have an "id".
bool IsComponentTable(TRDBFileKind kind);
// "PPDATA", or with its suffix "PPDATARDB".
QString GetRDBTableName(TRDBFileKind kind, bool stripSuffix = true);
// The file of a table in a data folder, found in any case.
QString RDBTableFile(const QString& folder, const TRDBTable& table);
TRDBFileKind GetRDBFileKindFromFileName(const QString& fileName);
bool IsRDBFileName(const QString& fileName);
TRDBFileKind ComponentKindToRDBFileKind(int componentKind);
// Of a kind such as 501 or its group 5. "" for groups without components.
QString ComponentGroupToTableName(int groupOrKind);
