/*
 * Checks text helpers for trimming, searching, number parsing, scrambling and file access, mostly
 * by comparing results with literals or by a round trip.
 */
#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "foundation/TextUtilsU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"

TEST(TextUtils, TrimsAndFinds) {
  EXPECT_EQ(TrimChar("xxabcxx", u'x'), "abc");
  EXPECT_EQ(TrimChar("xxxx", u'x'), "");
  EXPECT_EQ(ExpandLineBreakMarkers("a#13#10b"), "a\r\nb");
  // One call takes out 1000 of the 1500 null characters and leaves the rest.
  EXPECT_EQ(RemoveNullChars(QString(1500, QChar(0))).size(), 500);
  // Both the bar and a space separate alternatives, so GATE alone satisfies the third row. Quotes
  // keep the words together, and empty patterns find nothing.
  const struct {
    const char *Patterns, *Text;
    bool Found;
  } cases[] = {{"PUMP|VALVE", "gate valve", true},
               {"GATE VALVE", "gate valve", true},
               {"GATE VALVE|X", "gate", true},
               {"\"GATE VALVE\"|X", "gate", false},
               {"", "gate", false},
               {"|", "gate", false}};
  for (const auto& c : cases) EXPECT_EQ(ContainsTextAny(c.Patterns, c.Text), c.Found) << c.Patterns;
}

TEST(TextUtils, FloatsWithPointOrComma) {
  TNumberFormat comma;
  comma.DecimalSeparator = u',';
  for (const TNumberFormat& format : {DotFormat(), comma}) {
    // The user's number format is in force while this object lives, so both passes must give the
    // same results.
    const TUserFormatScope scope(format);
    EXPECT_EQ(StrToFloatDot("2,5"), 2.5);
    EXPECT_EQ(StrToFloatDot("2.5"), 2.5);
    EXPECT_EQ(FloatToStrDot(0.1), "0.1");
    EXPECT_THROW(StrToFloatDot("1,000.5"), TError);
    EXPECT_EQ(StrToFloatDotDef("", 4), 4);
  }
  double value = 0;
  EXPECT_EQ(ValFloatDot("12.5", value, false), 0);
  EXPECT_EQ(value, 12.5);
  // A failure returns the position of the offending character, counted from 1. An unfinished
  // number such as 1e points just past its end, at 3, and an empty text gives 1.
  EXPECT_EQ(ValFloatDot("12a5", value, false), 3);
  EXPECT_EQ(ValFloatDot("1e", value, false), 3);
  EXPECT_EQ(ValFloatDot("", value, false), 1);
}

TEST(TextUtils, ScramblerGivesTheTextBack) {
  const QString text = "Péclet → 5";
  const QString scrambled = ScrambleWideText(text, 4711);
  EXPECT_NE(scrambled, text);
  EXPECT_EQ(UnscrambleWideText(scrambled, 4711), text);
  EXPECT_EQ(UnscrambleText(ScrambleText("\xffpass", 9), 9), "\xffpass");
}

TEST(TextUtils, TextFilesKeepEveryCharacter) {
  const QTemporaryDir folder;
  const QString name = folder.filePath("a.txt");
  EXPECT_EQ(LoadTextFromFile(name), "");
  // The texts need different treatment: the euro sign fits a single byte, the omega does not, and
  // the last one looks like UTF-8 if written as single bytes, so it could be misread as é.
  for (const char* text : {"5 €\r\nx\r\n", "Ω\r\n", "Ã©\r\n"}) {
    SaveTextToFile(name, text);
    EXPECT_EQ(LoadTextFromFile(name), text);
  }
  SaveTextToFile(name, "5 €");
  // Saving adds the missing line break and writes the euro sign as the single byte 0x80.
  EXPECT_EQ(ReadWholeFile(name), "5 \x80\r\n");
  EXPECT_TRUE(CanWriteToFolder(folder.path()));
  EXPECT_FALSE(CanWriteToFolder(folder.filePath("none")));
  // The write check above must leave no file of its own behind.
  EXPECT_EQ(ListFiles(folder.path(), "*.*"), QStringList("a.txt"));
}
