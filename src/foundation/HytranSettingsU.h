// The options of the data-file export to the Hytran surge-analysis program.
#pragma once

#include "foundation/ExtObjectU.h"
#include "foundation/UnitIdsU.h"

class TRVHytranSettings : public TExtObject {
 public:
  double BulkModulus = 2.0e9;
  int BulkModulusUnit = utPascalAbsolute;
  double IgnorePipeLength = 0;
  int IgnorePipeLengthUnit = utMetre;

  // --- Kept for files only: the export does without them
  bool MergeSeriesPipesWithSameDiameter = false;
  bool DrawToScale = false;

  void Initialise() override { *this = {}; }
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& postFix) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& postFix) const override;
};
