#include "foundation/HytranSettingsU.h"

#include "foundation/SettingFieldsU.h"

namespace {

using S = TRVHytranSettings;
constexpr TSettingField Table[] = {
    Field<&S::BulkModulus>("BulkModulus"),
    Field<&S::BulkModulusUnit>("BulkModulusUnit"),
    Field<&S::IgnorePipeLength>("IgnorePipeLength"),
    Field<&S::IgnorePipeLengthUnit>("IgnorePipeLengthUnit"),
    Field<&S::MergeSeriesPipesWithSameDiameter>("MergeSeriesPipesWithSameDiameter"),
    Field<&S::DrawToScale>("DrawToScale"),
};
constexpr TSettingFields Fields = std::span<const TSettingField>(Table);

}  // namespace

bool TRVHytranSettings::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                                        const QString& /*postFix*/) {
  Fields.ReadIni(this, ini, section);
  return true;
}

void TRVHytranSettings::WriteToIniFile(TExtIniFile& ini, const QString& section,
                                       const QString& /*postFix*/) const {
  Fields.WriteIni(this, ini, section);
}
