// Workbooks as spreadsheet programs open them. Rows of plain values take one call; sheets with
// formats, widths and pictures a writer:
//
//   WriteSheet("Results.xlsx", {{"#", "Flow"}, {1, 12.5}});
//
//   TWorkbookWriter book;
//   book.AddSheet("Pipes");
//   book.SetWidth(0, 0, 24);
//   book.Write(0, 0, "Length", {.IsBold = true});
//   book.Save("Pipes.xlsx");
//
// Rows and columns count from 0. Numbers become numbers; nothing, NaN and infinities leave a cell
// empty. A text is never taken for a formula.
#pragma once

#include <QColor>
#include <QImage>
#include <QVariant>
#include <map>
#include <string>
#include <tuple>
#include <vector>

struct lxw_format;
struct lxw_workbook;
struct lxw_worksheet;

// One sheet of plain values. The extension chooses the format: ".xls" that of older programs, which
// has room for 65,536 rows and 256 columns, anything else ".xlsx".
void WriteSheet(const QString& fileName, const std::vector<QVariantList>& rows,
                const QString& name = "Sheet1");

struct TCellFormat {
  enum class TAlign { ByValue, Left, Center, Right };
  enum : int { Left = 1, Top = 2, Right = 4, Bottom = 8 };

  bool IsBold = false;
  bool Wraps = false;    // long texts take several lines,
  bool Shrinks = false;  // or smaller letters
  TAlign Align = TAlign::ByValue;
  bool IsMiddle = false;  // between top and bottom
  QRgb TextColor = 0;     // 0: the usual one
  QRgb Fill = 0;          // 0: none
  int Frame = 0;          // edges with a thin line
  int Decimals = -1;      // of a number; as many as it has
  std::string Unit = {};  // shown behind a number, in UTF-8

  auto operator<=>(const TCellFormat&) const = default;
};

// Of a row with this text in a column of this width, in pixels. Some spreadsheet programs leave
// rows one line high unless the file says otherwise.
int WrappedHeight(const QString& text, double width);

// Takes as much of a text as has room in one row, which cannot be higher than 409 points. The rest
// is for the next row.
QString TakeRowOf(QString& text, double width);

// How a sheet is printed.
struct TSheetPaper {
  int Size = 0;  // its number among those of the system's printers; 0 for the usual one
  bool IsLandscape = true;
};
enum class TSheetFit { None, Width, Page };

class TWorkbookWriter {
 public:
  TWorkbookWriter();
  ~TWorkbookWriter();
  TWorkbookWriter(const TWorkbookWriter&) = delete;
  TWorkbookWriter& operator=(const TWorkbookWriter&) = delete;

  // Everything that follows goes into it. Characters that names of sheets may not have become
  // blanks.
  void AddSheet(const QString& name);
  void SetWidth(int firstColumn, int lastColumn, double characters);
  // Rows with wrapped texts are as high as these, and need none.
  void SetHeight(int row, int pixels);
  // So many rows and columns stay in sight while the rest is scrolled.
  void Freeze(int rows, int columns);
  void Write(int row, int column, const QVariant& value, const TCellFormat& format = {});
  // At the corner of a cell, in pixels as a sheet at 100 % shows them.
  // The name is what spreadsheet programs call its description.
  void AddPicture(int row, int column, const QImage& picture, QSize size, const QString& name = {});
  // What is not fitted to the width of the paper goes on on further pages, each with the first
  // columns.
  void SetPaper(const TSheetPaper& paper = {}, TSheetFit fit = TSheetFit::Width,
                int repeatedColumns = 0);
  // Replaces the file. Throws when it cannot be written, or when there was too much for a sheet.
  // Nothing may be added afterwards.
  void Save(const QString& fileName);

 private:
  lxw_format* FormatOf(const TCellFormat& format);
  void FitWrappedRows();
  void CheckRoom() const;

  lxw_workbook* FBook;
  lxw_worksheet* FSheet = nullptr;
  QString FTemporaryFile;
  qint64 FSize = 0;  // at most, of the XML and pictures
  std::map<TCellFormat, lxw_format*> FFormats;
  // Of the sheet in hand.
  std::map<int, double> FWidths;
  std::vector<std::tuple<int, int, QString>> FWrapped;  // row, column and text
};
