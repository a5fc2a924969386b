#include "exchange/JSONRowsU.h"

#include <gtest/gtest.h>

#include <set>

#include "dictionary/PropertyTableU.h"
#include "support/DocumentFixture.h"

namespace {

class TJSONKeys : public ::testing::Test, protected TDocumentFixture {};

// One without a line in RV3-JSON.INI would be called by its number.
TEST_F(TJSONKeys, NameEveryInputAndResult) {
  std::set<int> properties;
  for (const auto& definition : TPropertyTable::Shipped().Definitions(TUnitSystem::SI))
    if (definition.PropertyId > 0) properties.insert(definition.PropertyId);
  const TJSONPropertyKeys keys;
  std::set<std::string> known;
  for (const int id : properties) {
    SCOPED_TRACE(PropertyIdName(id).toString().toStdString());
    const std::string key = keys.KeyToWrite(id);
    EXPECT_FALSE(key.starts_with('_')) << "it has no line in [LookupPropNames]";
    EXPECT_EQ(keys.KeysToRead(id).first(), key) << "its line in [LookupPropIds]";
    EXPECT_TRUE(known.insert(key).second) << "another one has this name";
  }
}

}  // namespace
