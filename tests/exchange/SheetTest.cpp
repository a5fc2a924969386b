// Workbooks, written and read again.
#include <gtest/gtest.h>

#include <QImage>
#include <QTemporaryDir>
#include <cmath>
#include <ctime>
#include <limits>
#include <random>

#include "exchange/SheetPictureU.h"
#include "exchange/SheetReaderU.h"
#include "exchange/SheetWriterU.h"
#include "exchange/XlsReaderU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/ZipU.h"
#include "support/SmallDisk.h"

namespace {

class SheetTest : public ::testing::Test {
 protected:
  QString Path(const QString& name) const { return FFolder.filePath(name); }
  static TPicture PictureOf(const QString& fileName) {
    return WorkbookPicture(ReadWholeFile(fileName), fileName);
  }
  QTemporaryDir FFolder;
};

TEST_F(SheetTest, PlainRowsComeBackAsTheyWere) {
  const double nan = std::numeric_limits<double>::quiet_NaN();
  const QString text = QString::fromUtf8("Zufluß <\"&\"> ≥ 5\r\n=SUM(A1)");
  const std::vector<QVariantList> rows = {
      {"#", text, true}, {1, 1.5e-7, nan}, {}, {"12", 0.1 + 0.2, QVariant()}};
  WriteSheet(Path("a.xlsx"), rows, "Results: 1/2");
  const TWorkbookReader book(Path("a.xlsx"));
  EXPECT_EQ(book.SheetNames(), QStringList{"Results  1 2"});
  const TSheet sheet = book.Read(0);
  const auto value = [&](const char* address) {
    const TSheet::TCell* cell = sheet.Find(PlaceOfAddress(QString(address)));
    return cell ? cell->Value : QVariant();
  };
  EXPECT_EQ(value("B1"), QVariant(text));
  EXPECT_EQ(value("C1"), QVariant(true));
  EXPECT_EQ(value("A2"), QVariant(1.0));
  EXPECT_EQ(value("B2"), QVariant(1.5e-7));
  EXPECT_FALSE(value("C2").isValid());
  EXPECT_EQ(value("A4"), QVariant("12"));
  EXPECT_NEAR(value("B4").toDouble(), 0.3, 1e-15);
}

TEST_F(SheetTest, WrappedTitlesAreReadAndStayInSight) {
  TWorkbookWriter book;
  book.AddSheet("One");
  book.Write(0, 0, "Short", {.Wraps = true});
  book.Write(1, 0, "Short", {.Wraps = true});
  book.Write(1, 1, "Friction Loss of the Pipe (bar)", {.Wraps = true});
  book.SetWidth(0, 1, 12);
  book.Freeze(2, 1);
  book.Save(Path("a.xlsx"));
  const QByteArray sheet = TZipReader(Path("a.xlsx")).Read("xl/worksheets/sheet1.xml");
  EXPECT_EQ(sheet.count(" ht=\""), 1);
  EXPECT_TRUE(sheet.contains(" ht=\"60\"")) << sheet.toStdString();  // four lines
  EXPECT_TRUE(sheet.contains("xSplit=\"1\" ySplit=\"2\"")) << sheet.toStdString();
}

// Columns are wider where a font is missing.
TEST_F(SheetTest, PicturesKeepTheirShapeWhateverTheWidthOfColumns) {
  TWorkbookWriter book;
  book.AddSheet("One");
  for (const int row : {0, 30})
    book.AddPicture(row, 0, QImage(8, 4, QImage::Format_RGB32), {800, 400});
  book.Save(Path("a.xlsx"));
  const QByteArray drawing = TZipReader(Path("a.xlsx")).Read("xl/drawings/drawing1.xml");
  EXPECT_EQ(drawing.count("</xdr:from><xdr:ext cx=\"7619048\" cy=\"3809524\"/><xdr:pic>"), 2)
      << drawing.toStdString();
  EXPECT_FALSE(drawing.contains("twoCellAnchor"));
}

// The older form: texts of several records, and tables of sectors that the head can't list.
TEST_F(SheetTest, OlderFormHoldsLargeSheetsAndRefusesTooLarge) {
  std::vector<QVariantList> rows(40000, QVariantList(12, 0.25));
  rows[0][0] = QString(20000, u'x');
  for (int i = 1; i < 5000; ++i) rows[i][1] = QString::fromUtf8("Rohr Nr. ≥ %1").arg(i);
  WriteSheet(Path("a.XLS"), rows);
  QByteArray file = ReadWholeFile(Path("a.XLS"));
  const TSheet sheet = ReadXlsSheet(file, "a.XLS");
  ASSERT_EQ(sheet.Cells.size(), 40000U * 12);
  for (const auto& [place, cell] : sheet.Cells)
    ASSERT_EQ(cell.Value, rows[place.first][place.second]) << place.first;
  EXPECT_THROW(WriteSheet(Path("b.xls"), std::vector<QVariantList>(65537)), TError);
  EXPECT_THROW(WriteSheet(Path("b.xls"), {QVariantList(257)}), TError);
}

// Whatever is damaged in it, reading ends, with a sheet or an error.
TEST_F(SheetTest, DamagedOlderFormDoesNoHarm) {
  WriteSheet(Path("a.xls"), {{"Pump", 1, true}, {"Pipe", 2.5}});
  const QByteArray file = ReadWholeFile(Path("a.xls"));
  EXPECT_EQ(PictureOf(Path("a.xls")).Size(), QSizeF(3 * 64 + 1, 2 * 20 + 1));
  std::mt19937 random(1);
  for (int i = 0; i < 3000; ++i) {
    QByteArray damaged = file.left(i % 3 ? file.size() : qsizetype(random() % file.size()));
    for (int j = 0; j < 8 && !damaged.isEmpty(); ++j)
      damaged[qsizetype(random() % damaged.size())] = char(random());
    try {
      WorkbookPicture(damaged, "damaged.xls");
    } catch (const TError&) {
    }
  }
}

// Written by another program: texts in parts, a path from the root, colours of the theme, values of
// formulas and cells without an address.
TEST_F(SheetTest, ReadsWhatOtherProgramsWrite) {
  TZipWriter zip(Path("other.xlsx"));
  const auto relations = [](const QString& items) {
    return ("<Relationships xmlns=\"r\">" + items + "</Relationships>").toUtf8();
  };
  zip.Add("_rels/.rels",
          relations("<Relationship Id=\"a\" Type=\"x/officeDocument\" Target=\"xl/book.xml\"/>"));
  zip.Add("xl/_rels/book.xml.rels",
          relations("<Relationship Id=\"s1\" Type=\"x/worksheet\" Target=\"/xl/one.xml\"/>"
                    "<Relationship Id=\"s2\" Type=\"x/sharedStrings\" Target=\"texts.xml\"/>"
                    "<Relationship Id=\"s3\" Type=\"x/styles\" Target=\"styles.xml\"/>"
                    "<Relationship Id=\"s4\" Type=\"x/theme\" Target=\"theme.xml\"/>"));
  zip.Add("xl/book.xml",
          "<workbook xmlns:r=\"rel\"><sheets><sheet name=\"One\" sheetId=\"4\" r:id=\"s1\"/>"
          "</sheets></workbook>");
  zip.Add("xl/texts.xml",
          "<sst><si><r><rPr><b/></rPr><t>Pump </t></r><r><t>1</t></r><rPh><t>no</t></rPh></si>"
          "</sst>");
  zip.Add("xl/theme.xml",
          "<theme><clrScheme><sysClr lastClr=\"000000\"/><sysClr lastClr=\"FFFFFF\"/>"
          "<srgbClr val=\"0000AA\"/><srgbClr val=\"EEEEEE\"/><srgbClr val=\"FF0000\"/></clrScheme>"
          "</theme>");
  zip.Add("xl/styles.xml",
          "<styleSheet><numFmts><numFmt numFmtId=\"170\" formatCode=\"#,##0.0&quot; m&quot;\"/>"
          "</numFmts><fonts><font><b/><sz val=\"11\"/></font></fonts><fills><fill><patternFill>"
          "<fgColor theme=\"4\"/></patternFill></fill></fills><cellXfs><xf numFmtId=\"170\" "
          "fontId=\"0\" fillId=\"0\"><alignment horizontal=\"center\"/></xf><xf numFmtId=\"14\"/>"
          "<xf numFmtId=\"10\"/></cellXfs></styleSheet>");
  zip.Add("xl/one.xml",
          "<worksheet><cols><col min=\"2\" max=\"3\" width=\"20\"/></cols><sheetData><row>"
          "<c t=\"s\"><v>0</v></c><c s=\"0\"><f>A2*2</f><v>1234.56</v></c><c t=\"str\"><f>B1</f><v>"
          "</v></c></row><row><c r=\"A2\"><v>9</v></c></row><row r=\"5\" ht=\"90\"><c r=\"B5\" "
          "s=\"1\"><v>45000</v></c><c s=\"2\"><v>0.125</v>"
          "</c></row></sheetData><mergeCells><mergeCell ref=\"A1:A2\"/></mergeCells></worksheet>");
  zip.Save();

  const TSheet sheet = TWorkbookReader(Path("other.xlsx")).Read(0);
  const auto text = [&](int row, int column) { return sheet.TextOf(*sheet.Find({row, column})); };
  EXPECT_EQ(text(0, 0), "Pump 1");
  EXPECT_EQ(text(0, 1), "1,234.6 m");
  EXPECT_EQ(text(0, 2), "");
  EXPECT_EQ(text(4, 1), "15/03/2023");
  EXPECT_EQ(text(4, 2), "12.50%");
  const TSheet::TLook& look = sheet.LookOf(*sheet.Find({0, 1}));
  EXPECT_TRUE(look.IsBold);
  EXPECT_EQ(look.Fill, QColor(0xFF, 0, 0));
  EXPECT_EQ(sheet.Widths.value(2), 20);
  EXPECT_EQ(sheet.Merged.at({0, 0}), QSize(1, 2));
  EXPECT_FALSE(sheet.Find({1, 0}));  // covered

  const TPicture picture = PictureOf(Path("other.xlsx"));
  EXPECT_EQ(picture.Size(), QSizeF(64 + 145 + 145 + 1, 5 * 20 + 1));
}

TEST_F(SheetTest, NumbersFollowTheirFormats) {
  const std::tuple<const char*, double, const char*> cases[] = {
      {"0.0,\" k\"", 12345, "12.3 k"}, {"#,##0,,", 2.5e9, "2,500"}, {"#,##0", 12345, "12,345"},
      {"0.00", 12345, "12345.00"},     {"# ?/?", 2.25, "2.25"},     {"0%", 0.5, "50%"}};
  for (const auto& [format, value, text] : cases) {
    TSheet sheet;
    sheet.Looks.emplace_back().NumberFormat = format;
    TSheet::TCell cell;
    cell.Look = 0;
    cell.Value = value;
    EXPECT_EQ(sheet.TextOf(cell), text) << format;
  }
}

TEST_F(SheetTest, AFullDiskIsTold) {
  TWorkbookWriter book;
  book.AddSheet("Pumps");
  book.Write(0, 0, "Pump");
  const TSmallDisk full(100);
  try {
    book.Save(Path("a.xlsx"));
    ADD_FAILURE();
  } catch (const TError& error) {
    EXPECT_TRUE(error.Message().contains("room on the disk")) << error.Message().toStdString();
  }
}

TEST_F(SheetTest, DamagedWorkbooksAreRefused) {
  WriteSheet(Path("a.xlsx"), {{1, 2}});
  const QByteArray file = ReadWholeFile(Path("a.xlsx"));
  ReplaceFile(Path("cut.xlsx"), file.left(file.size() / 2));
  ReplaceFile(Path("text.xlsx"), "no workbook");
  TZipWriter zip(Path("zip.xlsx"));
  zip.Add("a.txt", "no workbook");
  zip.Save();
  for (const char* name : {"cut.xlsx", "text.xlsx", "zip.xlsx", "none.xlsx"})
    EXPECT_THROW(PictureOf(Path(name)), TError) << name;
}

// Small files that would unpack to more than anybody waits for.
TEST(SheetRows, ALongTextGoesOnInTheNextOne) {
  constexpr int width = 50, mostLines = 27;
  const QString text = QString("Check the pump before you open the valve. ").repeated(80).trimmed();
  QString rest = text;
  QStringList rows;
  while (!rest.isEmpty()) rows += TakeRowOf(rest, width);
  EXPECT_EQ(rows.size(), 3);
  for (const QString& row : rows) EXPECT_LE(row.size(), width * mostLines);
  EXPECT_EQ(rows.join(u' '), text);
  rest = QString(3000, u'x');  // no word ends there
  EXPECT_LT(TakeRowOf(rest, width).size(), 3000);
}

TEST_F(SheetTest, PictureTakesNoMoreTimeThanItShows) {
  const auto cell = [](const char* address, const QByteArray& text) {
    return QByteArray("<c r=\"") + address + "\" t=\"str\"><v>" + text + "</v></c>";
  };
  const QByteArray pump = "<sheetData>" + cell("A1", "Pump") + cell("B2", "1") + "</sheetData>";
  const QByteArray rows =
      QByteArray("<row>" + QByteArray("<c><v>1</v></c>").repeated(16) + "</row>");
  const struct {
    const char* Name;
    QByteArray Sheet;
    QSizeF Size;
  } cases[] = {
      {"columns",
       "<cols>" + QByteArray("<col min=\"1\" max=\"16384\" width=\"20\"/>").repeated(1000000) +
           "</cols>" + pump,
       {}},
      {"merged",
       pump + "<mergeCells>" + QByteArray("<mergeCell ref=\"A1:XFD1048576\"/>").repeated(50000) +
           "</mergeCells>",
       QSizeF(200 * 64 + 1, 1000 * 20 + 1)},
      {"cells", "<sheetData>" + rows.repeated(100000) + "</sheetData>",
       QSizeF(16 * 64 + 1, 1000 * 20 + 1)},
      {"text",
       "<sheetData>" + cell("A1", "Pump") + cell("A2", QByteArray(25000000, 'x')) + "</sheetData>",
       QSizeF(64 + 1, 20 + 1)},
  };
  for (const auto& item : cases) {
    TZipWriter zip(Path("a.xlsx"));
    zip.Add("_rels/.rels", "<a><Relationship Id=\"a\" Type=\"officeDocument\" Target=\"b\"/></a>");
    zip.Add("_rels/b.rels", "<a><Relationship Id=\"s\" Type=\"worksheet\" Target=\"s\"/></a>");
    zip.Add("b", "<a xmlns:r=\"r\"><sheet name=\"One\" r:id=\"s\"/></a>");
    zip.Add("s", "<worksheet>" + item.Sheet + "</worksheet>");
    zip.Save();
    const std::clock_t start = std::clock();  // what others do on the machine does not count
    EXPECT_EQ(PictureOf(Path("a.xlsx")).Size(), item.Size) << item.Name;
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 10) << item.Name;
  }
}

TEST_F(SheetTest, PictureShowsTheUsedCells) {
  TWorkbookWriter book;
  book.AddSheet("Picture");  // without cells
  book.AddSheet("Pumps");
  book.SetWidth(2, 2, 20);
  book.Write(3, 2, "Pump", {.IsBold = true, .Fill = 0xFF0000FF});
  book.Write(3, 3, 12.5, {.Decimals = 2});
  book.Save(Path("a.xlsx"));
  const TPicture picture = PictureOf(Path("a.xlsx"));
  EXPECT_NEAR(picture.Size().width(), 145 + 64, 6);
  EXPECT_EQ(picture.Size().height(), 21);
  const QImage image = picture.ToImage(picture.Size().toSize());
  EXPECT_EQ(image.pixelColor(140, 10), QColor(0, 0, 0xFF));
  EXPECT_EQ(image.pixelColor(152, 10), QColor(Qt::white));

  TWorkbookWriter empty;
  empty.AddSheet("Nothing");
  empty.Save(Path("b.xlsx"));
  EXPECT_TRUE(PictureOf(Path("b.xlsx")).IsEmpty());
}

}  // namespace
