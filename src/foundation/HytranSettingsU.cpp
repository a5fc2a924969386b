/*
 * Stores the export options in an ini section by walking one table that pairs a key with a member,
 * so reading and writing cannot drift apart.
 */
#include "foundation/HytranSettingsU.h"

#include "foundation/SettingFieldsU.h"

namespace {

namespace HytranTable {
using S = TRVHytranSettings;
// A new option needs a row here to be stored; changing a key text cuts the link to values in
// existing files.
constexpr TSettingField Rows[] = {
    Field<&S::BulkModulus>("BulkModulus"),
    Field<&S::BulkModulusUnit>("BulkModulusUnit"),
    Field<&S::IgnorePipeLength>("IgnorePipeLength"),
    Field<&S::IgnorePipeLengthUnit>("IgnorePipeLengthUnit"),
    Field<&S::MergeSeriesPipesWithSameDiameter>("MergeSeriesPipesWithSameDiameter"),
    Field<&S::DrawToScale>("DrawToScale"),
};
}  // namespace HytranTable
constexpr TSettingFields HytranFields = std::span<const TSettingField>(HytranTable::Rows);

}  // namespace

// The postfix is ignored, so a section holds one set of these options.
bool TRVHytranSettings::ReadFromIniFile(const TExtIniFile& ini, const QString& section,
                                        const QString& /*postFix*/) {
  HytranFields.ReadIni(this, ini, section);
  return true;
}

void TRVHytranSettings::WriteToIniFile(TExtIniFile& ini, const QString& section,
                                       const QString& /*postFix*/) const {
  HytranFields.WriteIni(this, ini, section);
}
