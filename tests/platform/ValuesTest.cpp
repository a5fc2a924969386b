#include <gtest/gtest.h>

#include <QPoint>

#include "platform/ErrorU.h"
#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"

TEST(NumberFormat, GeneralFormat) {
  struct {
    double Value;
    const char* Text;
  } const cases[] = {{0, "0"},
                     {-0.0, "0"},
                     {0.1, "0.1"},
                     {-1.5, "-1.5"},
                     {100, "100"},
                     {0.00001, "0.00001"},
                     {1e-6, "1E-6"},
                     {1.25e-7, "1.25E-7"},
                     {123456789012345.0, "123456789012345"},
                     {1e15, "1E15"},
                     {-2.5e20, "-2.5E20"},
                     {0.1 + 0.2, "0.3"},
                     {1013250, "1013250"}};
  for (const auto& c : cases) EXPECT_EQ(FloatToText(c.Value, DotFormat()), c.Text);
  EXPECT_EQ(FormatFloat(0.1 + 0.2, TFloatFormat::General, 20, 18, DotFormat()),
            "0.300000000000000044");
}

TEST(NumberFormat, OtherFormatsFollowTheSeparators) {
  TNumberFormat format;
  format.DecimalSeparator = u',';
  format.ThousandSeparator = u'.';
  EXPECT_EQ(FormatFloat(-1234567.891, TFloatFormat::Number, 15, 2, format), "-1.234.567,89");
  EXPECT_EQ(FormatFloat(0.5, TFloatFormat::Fixed, 15, 3, format), "0,500");
  EXPECT_EQ(FormatFloat(-0.001, TFloatFormat::Fixed, 15, 2, format), "0,00");
  EXPECT_EQ(FormatFloat(1500, TFloatFormat::Exponent, 3, 3, format), "1,50E+003");
  EXPECT_EQ(TextToFloat(u" 1,5 ", format), 1.5);
  EXPECT_EQ(TextToFloat(u"1.5", format), std::nullopt);
}

TEST(NumberFormat, ReadsOnlyWholeFiniteNumbers) {
  for (const char* text :
       {"", " ", "12abc", "inf", "nan", "0x10", "1,000", "1.2.3", "-", "+-1", "1e", "1e999", "."})
    EXPECT_EQ(TextToFloat(QString(text), DotFormat()), std::nullopt) << text;
  EXPECT_EQ(TextToFloat(u"+.5e1", DotFormat()), 5);
  EXPECT_EQ(TextToFloat(u"-3.", DotFormat()), -3);
  EXPECT_EQ(TextToFloat(u"1e-999", DotFormat()), 0);
}

TEST(NumberFormat, RoundsHalvesToEven) {
  EXPECT_EQ(RoundEven(0.5), 0);
  EXPECT_EQ(RoundEven(1.5), 2);
  EXPECT_EQ(RoundEven(-2.5), -2);
  EXPECT_THROW(RoundEven(1e30), TError);
  EXPECT_THROW(RoundEven(std::nan("")), TError);
  EXPECT_EQ(RoundEvenTo(0.125, 2), 0.12);
}

TEST(Variant, TellsUnassignedNullAndEmptyTextApart) {
  const QVariant values[] = {QVariant(), NullVariant(), QString("")};
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) EXPECT_EQ(VarSame(values[i], values[j]), i == j) << i << j;
  EXPECT_FALSE(VariantHasData(values[2]));
  EXPECT_TRUE(VariantHasData(0));
  EXPECT_EQ(VarToText(NullVariant()), "");
  EXPECT_EQ(VarToText(QVariant::fromValue<uchar>(65)), "65");
}

TEST(Variant, ConvertsOrThrows) {
  EXPECT_EQ(VarToInt(2.5), 2);
  EXPECT_EQ(VarToInt(QString(" 7 ")), 7);
  EXPECT_EQ(VarToFloat(QString("1.5")), 1.5);
  EXPECT_TRUE(VarToBool(QString("true")));
  for (const QVariant& bad :
       {QVariant("12abc"), QVariant(), NullVariant(), QVariant(1e12), QVariant(QByteArray("5")),
        QVariant(QVariantList{1}), QVariant(QPoint(1, 2))}) {
    EXPECT_THROW(VarToInt(bad), TError);
    EXPECT_EQ(VarToIntDef(bad, -1), -1);
  }
  TNumberFormat comma;
  comma.DecimalSeparator = u',';
  const TUserFormatScope scope(comma);
  EXPECT_EQ(VarToFloat(QString("2,5")), 2.5);
  EXPECT_EQ(VarToText(2.5), "2,5");
  EXPECT_EQ(VarToTextDot(2.5), "2.5");
}

TEST(Variant, ComparesByValueButNotTextWithNumber) {
  EXPECT_TRUE(VarSame(1, 1.0));
  EXPECT_TRUE(VarSame(QVariant::fromValue<short>(3), 3));
  EXPECT_FALSE(VarSame(1, QString("1")));
  EXPECT_FALSE(VarSame(-1, QVariant::fromValue<quint64>(~0ull)));
  EXPECT_TRUE(VarSame(QVariantList{1, "a"}, QVariantList{1.0, "a"}));
  EXPECT_FALSE(VarSame(QVariantList{1}, QVariantList{1, 2}));
}

TEST(Variant, TypeCodesAndArrays) {
  EXPECT_EQ(VarTypeCode(QVariant()), 0);
  EXPECT_EQ(VarTypeCode(NullVariant()), 1);
  EXPECT_EQ(VarTypeCode(5), 3);
  EXPECT_EQ(VarTypeCode(true), 11);
  EXPECT_EQ(VarTypeCode(QString("a")), 258);
  EXPECT_EQ(VarTypeCode(QByteArray("a")), 8192 + 17);
  EXPECT_EQ(VarTypeCode(QVariant::fromValue(TCurrency{5})), 6);
  const QVariant pairs = QVariantList{QVariant(QVariantList{7, "x"}), QVariant(QVariantList{8})};
  EXPECT_EQ(VarArrayItem(pairs, 0, 1).toString(), "x");
  EXPECT_TRUE(VarIsUnassigned(VarArrayItem(pairs, 1, 1)));
  EXPECT_EQ(VarArrayItem(QByteArray("\xff"), 0).toInt(), 255);
}

TEST(Variant, DatesAreDaysSince1899) {
  const QDateTime noon(QDate(2026, 12, 25), QTime(12, 0));
  EXPECT_EQ(DateTimeToDays(noon), 46381.5);
  EXPECT_EQ(DaysToDateTime(46381.5), noon);
  const QDateTime before(QDate(1899, 12, 29), QTime(6, 0));
  EXPECT_EQ(DateTimeToDays(before), -1.25);
  EXPECT_EQ(DaysToDateTime(-1.25), before);
  EXPECT_FALSE(DaysToDateTime(std::nan("")).isValid());
}
