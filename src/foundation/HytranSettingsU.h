// The options of the data-file export to the Hytran surge-analysis program.
#pragma once

#include "foundation/ExtObjectU.h"

class TRVHytranSettings : public TExtObject {
 public:
  double BulkModulus = 2.0e9;
  int BulkModulusUnit = 1151;  // Pa a
  double IgnorePipeLength = 0;
  int IgnorePipeLengthUnit = 401;  // m
  bool MergeSeriesPipesWithSameDiameter = false;
  bool DrawToScale = false;

  void Initialise() override { *this = {}; }
  bool ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                       const QString& postFix) override;
  void WriteToIniFile(TExtIniFile& ini, const QString& section,
                      const QString& postFix) const override;
};
