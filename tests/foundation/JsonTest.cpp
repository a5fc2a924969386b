#include <gtest/gtest.h>

#include <array>

#include "foundation/JsonValueU.h"
#include "platform/ErrorU.h"
#include "platform/VariantU.h"

TEST(Json, ReadersGiveDefaultsAndConvertTexts) {
  const TJson object = JsonParse(
      R"({"nan":"NaN","half":1.5,"comma":"1,5","text":"abc","int":"7","null":null,"big":5000000000,
          "yes":"true","inf":"-INF"})");
  EXPECT_EQ(JsonReadFloat(object, "nan", 9), 0);
  EXPECT_EQ(JsonReadFloat(object, "inf", 9), 0);
  EXPECT_EQ(JsonReadFloat(object, "absent", 9), 9);
  EXPECT_EQ(JsonReadFloat(object, "half"), 1.5);
  EXPECT_EQ(JsonReadFloat(object, "comma"), 1.5);
  EXPECT_EQ(JsonReadInt(object, "int"), 7);
  EXPECT_EQ(JsonReadInt(object, "absent", 3), 3);
  EXPECT_TRUE(JsonReadBool(object, "yes"));
  EXPECT_EQ(JsonReadString(object, "half"), "1.5");
  EXPECT_EQ(JsonReadString(object, "null", "x"), "");
  EXPECT_THROW(JsonReadInt(object, "text"), TError);
  EXPECT_THROW(JsonReadInt(object, "big"), TError);
  EXPECT_EQ(JsonReadInt(TJson(), "int", 3), 3);
}

TEST(Json, WritesVariantsByType) {
  TJson object;
  JsonWriteVariant(object, "null", NullVariant());
  JsonWriteVariant(object, "byte", QVariant::fromValue<uchar>(7));
  JsonWriteVariant(object, "float", 0.1);
  JsonWriteVariant(object, "bool", true);
  JsonWriteVariant(object, "text", QString("½ \"x\""));
  JsonWriteVariant(object, "nan", std::nan(""));
  JsonWrite(object, "null", 5);  // keeps its place
  EXPECT_EQ(JsonToText(object),
            R"({"null":5,"byte":7,"float":0.1,"bool":true,"text":"½ \"x\"","nan":0.0})");
}

TEST(Json, DoubleArrays) {
  TJson object;
  JsonWriteDoubleArray(object, "a", std::array{std::nan(""), 2.0}, true);
  JsonWriteDoubleArray(object, "a", std::array{3.0, 4.0}, true);
  EXPECT_EQ(JsonToText(object), R"({"a":[0.0,2.0,3.0,4.0]})");
  std::array<double, 3> three{};
  JsonReadDoubleArray(object, "a", three, false);
  EXPECT_EQ(three, (std::array{0.0, 2.0, 3.0}));
  std::array<double, 5> five{9, 9, 9, 9, 9};
  JsonReadDoubleArray(object, "a", five, true);
  EXPECT_EQ(five, (std::array{0.0, 2.0, 3.0, 4.0, 0.0}));
}

TEST(Json, RefusesDamagedAndDeeplyNestedTexts) {
  EXPECT_THROW(JsonParse("{\"a\":"), TError);
  EXPECT_THROW(JsonParse(QByteArray(1000000, '[')), TError);
  EXPECT_THROW(JsonParse("\"\xff\""), TError);
  EXPECT_EQ(JsonParse("\xEF\xBB\xBF[\"[[[\\\"\"]").size(), 1u);
  try {
    JsonParse("{]", "pumps.rdb");
    FAIL();
  } catch (const TError& error) {
    EXPECT_EQ(
        error.Message(),
        "pumps.rdb cannot be read: it is damaged at byte 2. Replace it by a copy from a backup.");
  }
}

TEST(Json, DatesKeepTheirClockValue) {
  const QDateTime moment(QDate(2024, 5, 28), QTime(9, 30, 1, 898));
  TJson object;
  JsonWrite(object, "date", moment);
  EXPECT_EQ(JsonReadString(object, "date"), "2024-05-28T09:30:01.898Z");
  EXPECT_EQ(JsonReadDateTime(object, "date"), moment);
  JsonWrite(object, "date", "2024-05-28T09:30:00+02:00");
  EXPECT_EQ(JsonReadISODate(object, "date").time(), QTime(7, 30));
  // An hour that the clocks here skip in spring was a time like others where it was written.
  const QByteArray zone = qgetenv("TZ");
  qputenv("TZ", "Europe/Berlin");
  tzset();
  for (const char* text : {"2024-03-31T02:30:00.000Z", "2024-03-31T02:30:00.000"}) {
    JsonWrite(object, "date", text);
    const QDateTime read = JsonReadDateTime(object, "date");
    EXPECT_EQ(DateTimeToIsoText(read), "2024-03-31T02:30:00.000Z");
    EXPECT_EQ(DateTimeToIsoText(DaysToDateTime(DateTimeToDays(read))), "2024-03-31T02:30:00.000Z");
  }
  zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
  tzset();
  JsonWrite(object, "date", "");
  EXPECT_EQ(JsonReadDateTime(object, "date", moment), moment);
  JsonWrite(object, "date", "soon");
  EXPECT_THROW(JsonReadDateTime(object, "date"), TError);
}
