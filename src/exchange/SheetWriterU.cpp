#include "exchange/SheetWriterU.h"

#include <fcntl.h>
#include <xlsxwriter.h>

#include <QBuffer>
#include <QFile>
#include <QRegularExpression>
#include <algorithm>
#include <cmath>
#include <map>

#include "exchange/XlsFileU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/VariantU.h"
#include "platform/ZipU.h"

namespace {

constexpr int LongestName = 31;
constexpr int SizeOfCell = 64;          // in XML, without its text
constexpr int SizeOfEmptyBook = 16384;  // with all its parts

[[noreturn]] void ThrowNoRoom() {
  throw TError("_ErrWorkbookRoom",
               "The workbook cannot be written. Check that there is room on the disk, also in the "
               "folder for temporary files.");
}
[[noreturn]] void ThrowNotMade(lxw_error error) {
  if (error == LXW_ERROR_CREATING_TMPFILE || error == LXW_ERROR_ZIP_FILE_OPERATION) ThrowNoRoom();
  throw TError("_ErrWriteWorkbook", "The workbook cannot be written. %1",
               {QString::fromUtf8(lxw_strerror(error))});
}
void Check(lxw_error error) {
  if (error != LXW_NO_ERROR) ThrowNotMade(error);
}

lxw_color_t ColorOf(QRgb color) {
  const lxw_color_t rgb = color & 0xFFFFFF;
  return rgb == 0 ? lxw_color_t(LXW_COLOR_BLACK) : rgb;  // 0 would be none
}

// The library tells in which cell a picture ends. How wide columns are depends on the fonts of a
// machine, so that it would be stretched there: tell its size instead.
void KeepPictureSizes(const QString& fileName) {
  static const QRegularExpression anchor(
      "<xdr:twoCellAnchor[^>]*>(.*?)<xdr:to>.*?</xdr:to>(.*?<a:ext (cx=\"\\d+\" cy=\"\\d+\")/>.*?)"
      "</xdr:twoCellAnchor>",
      QRegularExpression::DotMatchesEverythingOption);
  std::map<QString, QByteArray> drawings;
  {
    const TZipReader zip(fileName);
    for (const TZipEntry& entry : zip.Entries())
      if (entry.Name.startsWith("xl/drawings/drawing"))
        drawings[entry.Name] =
            QString::fromUtf8(zip.Read(entry.Name))
                .replace(anchor, "<xdr:oneCellAnchor>\\1<xdr:ext \\3/>\\2</xdr:oneCellAnchor>")
                .toUtf8();
  }
  if (!drawings.empty()) ReplaceInZip(fileName, drawings);
}

// Of a text that is broken between words to fit so many characters.
int CountWrappedLines(const QString& text, int width) {
  int count = 0;
  for (const QStringView line : QStringView(text).split(u'\n')) {
    ++count;
    int used = 0;
    for (const QStringView word : line.split(u' ')) {
      const int size = int(word.size());
      if (used > 0 && used + 1 + size > width) {
        ++count;
        used = 0;
      }
      used += size + (used > 0 ? 1 : 0);
      if (used > width) {  // a word that is torn apart
        count += (used - 1) / width;
        used = (used - 1) % width + 1;
      }
    }
  }
  return count;
}

constexpr int MostLines = 27;  // a row can't be higher

// Bold letters are wider than digits, by which widths are measured.
int CharactersIn(double width) {
  return std::max(1, int(0.9 * width));
}

}  // namespace

int WrappedHeight(const QString& text, double width) {
  constexpr int lineHeight = 20;
  return std::min(CountWrappedLines(text, CharactersIn(width)), MostLines) * lineHeight;
}

QString TakeRowOf(QString& text, double width) {
  const int room = CharactersIn(width);
  if (CountWrappedLines(text, room) <= MostLines) return std::exchange(text, {});
  std::vector<qsizetype> ends;
  for (qsizetype i = 0; i < text.size(); ++i)
    if (text[i] == u' ' || text[i] == u'\n') ends.push_back(i);
  const auto fits = [&](qsizetype end) {
    return CountWrappedLines(text.left(end), room) <= MostLines;
  };
  const auto end = std::ranges::partition_point(ends, fits);
  const qsizetype length = end == ends.begin() ? qsizetype(room) * MostLines : *std::prev(end);
  const QString row = text.left(length);
  text = text.mid(end == ends.begin() ? length : length + 1);
  return row;
}

void WriteSheet(const QString& fileName, const std::vector<QVariantList>& rows,
                const QString& name) {
  if (fileName.endsWith(".xls", Qt::CaseInsensitive))
    return ReplaceFile(fileName, MakeXlsFile(rows, name));
  TWorkbookWriter book;
  book.AddSheet(name);
  for (int row = 0; row < int(rows.size()); ++row)
    for (int column = 0; column < rows[row].size(); ++column)
      book.Write(row, column, rows[row][column]);
  book.Save(fileName);
}

// The library writes to a file of its own, from which the finished workbook is taken.
TWorkbookWriter::TWorkbookWriter() : FTemporaryFile(CreateTempFile()) {
  FBook = workbook_new(QFile::encodeName(FTemporaryFile).constData());
  if (!FBook) ThrowNotMade(LXW_ERROR_MEMORY_MALLOC_FAILED);
}

TWorkbookWriter::~TWorkbookWriter() {
  if (FBook) lxw_workbook_free(FBook);
  QFile::remove(FTemporaryFile);
}

void TWorkbookWriter::AddSheet(const QString& name) {
  FitWrappedRows();
  static const QRegularExpression forbidden("[\\[\\]:*?/\\\\']");
  const QString allowed = QString(name).replace(forbidden, " ").left(LongestName);
  FSheet = workbook_add_worksheet(FBook, allowed.toUtf8().constData());
  if (!FSheet) ThrowNotMade(LXW_ERROR_SHEETNAME_ALREADY_USED);
}

void TWorkbookWriter::SetWidth(int firstColumn, int lastColumn, double characters) {
  Check(worksheet_set_column(FSheet, lxw_col_t(firstColumn), lxw_col_t(lastColumn), characters,
                             nullptr));
  for (int column = firstColumn; column <= lastColumn; ++column) FWidths[column] = characters;
}

void TWorkbookWriter::FitWrappedRows() {
  constexpr double usualWidth = 8.43;
  constexpr int oneLine = 20;
  std::map<int, int> heights;
  for (const auto& [row, column, text] : FWrapped) {
    const auto width = FWidths.find(column);
    int& height = heights[row];
    height =
        std::max(height, WrappedHeight(text, width == FWidths.end() ? usualWidth : width->second));
  }
  for (const auto& [row, height] : heights)
    if (height > oneLine) SetHeight(row, height);
  FWidths.clear();
  FWrapped.clear();
}

void TWorkbookWriter::Freeze(int rows, int columns) {
  if (rows > 0 || columns > 0) worksheet_freeze_panes(FSheet, lxw_row_t(rows), lxw_col_t(columns));
}

void TWorkbookWriter::SetHeight(int row, int pixels) {
  Check(worksheet_set_row_pixels(FSheet, lxw_row_t(row), uint32_t(pixels), nullptr));
}

void TWorkbookWriter::SetPaper(const TSheetPaper& paper, TSheetFit fit, int repeatedColumns) {
  if (paper.IsLandscape) worksheet_set_landscape(FSheet);
  if (paper.Size > 0) worksheet_set_paper(FSheet, uint8_t(paper.Size));
  if (fit != TSheetFit::None) worksheet_fit_to_pages(FSheet, 1, fit == TSheetFit::Page ? 1 : 0);
  if (repeatedColumns > 0) worksheet_repeat_columns(FSheet, 0, lxw_col_t(repeatedColumns - 1));
}

void TWorkbookWriter::Write(int row, int column, const QVariant& value, const TCellFormat& format) {
  lxw_format* const look = FormatOf(format);
  const auto line = lxw_row_t(row);
  const auto place = lxw_col_t(column);
  FSize += SizeOfCell;
  if (row >= LXW_ROW_MAX || column >= LXW_COL_MAX)
    ThrowNotMade(LXW_ERROR_WORKSHEET_INDEX_OUT_OF_RANGE);
  if (VarIsNumber(value)) {
    const double number = VarToFloat(value);
    // NaN would make a file that nobody can open.
    Check(std::isfinite(number) ? worksheet_write_number(FSheet, line, place, number, look)
                                : worksheet_write_blank(FSheet, line, place, look));
  } else if (value.typeId() == QMetaType::Bool) {
    Check(worksheet_write_boolean(FSheet, line, place, value.toBool(), look));
  } else {
    const QString text = VarToText(value).left(LongestCellText);
    FSize += 2 * text.size();
    if (format.Wraps) FWrapped.emplace_back(row, column, text);
    Check(text.isEmpty()
              ? worksheet_write_blank(FSheet, line, place, look)
              : worksheet_write_string(FSheet, line, place, text.toUtf8().constData(), look));
  }
}

void TWorkbookWriter::AddPicture(int row, int column, const QImage& picture, QSize size,
                                 const QString& name) {
  constexpr int dotsPerMeter = 3780;  // 96 to the inch, as sheets have them
  if (picture.isNull() || size.isEmpty()) return;
  QImage image = picture;
  image.setDotsPerMeterX(dotsPerMeter);
  image.setDotsPerMeterY(dotsPerMeter);
  QBuffer png;
  png.open(QIODevice::WriteOnly);
  image.save(&png, "PNG");
  FSize += png.size();
  QByteArray description = name.toUtf8();
  lxw_image_options options{};
  options.x_offset = options.y_offset = 2;
  options.x_scale = double(size.width()) / image.width();
  options.y_scale = double(size.height()) / image.height();
  options.description = description.data();
  Check(worksheet_insert_image_buffer_opt(
      FSheet, lxw_row_t(row), lxw_col_t(column),
      reinterpret_cast<const unsigned char*>(png.data().constData()), size_t(png.data().size()),
      &options));
}

lxw_format* TWorkbookWriter::FormatOf(const TCellFormat& format) {
  if (format == TCellFormat()) return nullptr;
  lxw_format*& made = FFormats[format];
  if (made) return made;
  made = workbook_add_format(FBook);
  if (format.IsBold) format_set_bold(made);
  if (format.Wraps) format_set_text_wrap(made);
  if (format.Shrinks) format_set_shrink(made);
  constexpr uint8_t alignments[] = {LXW_ALIGN_NONE, LXW_ALIGN_LEFT, LXW_ALIGN_CENTER,
                                    LXW_ALIGN_RIGHT};
  format_set_align(made, alignments[int(format.Align)]);
  if (format.IsMiddle) format_set_align(made, LXW_ALIGN_VERTICAL_CENTER);
  if (format.TextColor) format_set_font_color(made, ColorOf(format.TextColor));
  if (format.Fill) {
    format_set_pattern(made, LXW_PATTERN_SOLID);
    format_set_fg_color(made, ColorOf(format.Fill));
  }
  if (format.Frame & TCellFormat::Left) format_set_left(made, LXW_BORDER_THIN);
  if (format.Frame & TCellFormat::Top) format_set_top(made, LXW_BORDER_THIN);
  if (format.Frame & TCellFormat::Right) format_set_right(made, LXW_BORDER_THIN);
  if (format.Frame & TCellFormat::Bottom) format_set_bottom(made, LXW_BORDER_THIN);
  QByteArray digits = "General";
  if (format.Decimals >= 0) digits = "0";
  if (format.Decimals > 0) digits += "." + QByteArray(std::min(format.Decimals, 15), '0');
  if (!format.Unit.empty())
    digits += "\" " + QByteArray::fromStdString(format.Unit).replace('"', '\'') + '"';
  if (digits != "General") format_set_num_format(made, digits.constData());
  return made;
}

// The library does not notice when its parts are cut by a full disk, and reports on the console
// that it cannot put them together.
void TWorkbookWriter::CheckRoom() const {
  QFile file(FTemporaryFile);
  const bool hasRoom = file.open(QIODevice::ReadWrite) &&
                       posix_fallocate(file.handle(), 0, SizeOfEmptyBook + FSize) == 0;
  file.resize(0);
  if (!hasRoom) ThrowNoRoom();
}

void TWorkbookWriter::Save(const QString& fileName) {
  FitWrappedRows();
  CheckRoom();
  const lxw_error error = workbook_close(std::exchange(FBook, nullptr));  // frees it, too
  Check(error);
  try {
    KeepPictureSizes(FTemporaryFile);
  } catch (const TError&) {
    ThrowNoRoom();  // for both archives
  }
  ReplaceFile(fileName, ReadWholeFile(FTemporaryFile));
}
