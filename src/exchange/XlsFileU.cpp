/*
 * Turns rows of values into the bytes of a binary workbook with one sheet, all in memory.
 * MakeSheet writes the cells as records and hands their texts to a TTexts; MakeWorkbook puts the
 * workbook's own records and the table of texts in front of the sheet. MakeContainer cuts that
 * stream into sectors and adds head, directory and tables. The order matters: the table of texts
 * needs the finished sheet, and the sector tables need the final size of the stream.
 */
#include "exchange/XlsFileU.h"

#include <QHash>
#include <QtEndian>
#include <bit>
#include <cmath>

#include "exchange/XlsRecordsU.h"
#include "platform/ErrorU.h"
#include "platform/VariantU.h"

namespace {

template <class T>
void Append(QByteArray& bytes, T value) {
  const T little = qToLittleEndian(value);
  bytes.append(reinterpret_cast<const char*>(&little), sizeof(T));
}

// Writes its values from left to right, so the list of types at a call is the layout in the file.
// Changing one type there moves everything behind it.
template <class... T>
QByteArray Bytes(T... values) {
  QByteArray bytes;
  (Append(bytes, values), ...);
  return bytes;
}

QByteArray Utf16(const QString& text) {
  QByteArray bytes;
  for (const QChar character : text) Append<quint16>(bytes, character.unicode());
  return bytes;
}

using u8 = quint8;
using u16 = quint16;
using u32 = quint32;

// --- The workbook

constexpr int LongestRecord = 8224;
constexpr u16 CellFormat = 15;  // behind those of the styles that every workbook has
constexpr size_t MostXlsRows = 65536;
constexpr int MostXlsColumns = 256;

// The size has two bytes and is not checked here. Content longer than LongestRecord has to be
// split by the caller, as TTexts::AppendTo does.
void AppendRecord(QByteArray& stream, TXlsRecord record, const QByteArray& content = {}) {
  Append<u16>(stream, record);
  Append<u16>(stream, u16(content.size()));
  stream += content;
}

void AppendStart(QByteArray& stream, u16 type) {
  AppendRecord(stream, rBof, Bytes<u16, u16, u16, u16, u32, u32>(0x0600, type, 0x0DBB, 1996, 0, 6));
}

// All texts of a workbook, each once.
class TTexts {
 public:
  // Counts every call, also for a text that is known already, because the table states both
  // numbers: a, b, a give 0, 1, 0 with three uses and two texts.
  u32 IndexOf(const QString& text) {
    ++FUses;
    const auto found = FIndexes.constFind(text);
    if (found != FIndexes.constEnd()) return *found;
    FTexts.append(text);
    return FIndexes.insert(text, u32(FTexts.size() - 1)).value();
  }

  void AppendTo(QByteArray& stream) const {
    constexpr u8 isUtf16 = 1;
    TXlsRecord record = rSst;
    QByteArray content = Bytes<u32, u32>(FUses, u32(FTexts.size()));
    const auto finish = [&] {
      AppendRecord(stream, record, content);
      record = rContinue;
      content.clear();
    };
    for (const QString& text : FTexts) {
      // The head of a text and its first character stay together.
      if (content.size() + 5 > LongestRecord) finish();
      content += Bytes<u16, u8>(u16(text.size()), isUtf16);
      const QByteArray characters = Utf16(text);
      for (qsizetype done = 0; done < characters.size();) {
        // Rounded down to whole characters of two bytes. With 8,223 bytes in the record one is
        // left, so room is 0 and a new record begins; its flag byte leaves 8,222 for characters.
        qsizetype room = (LongestRecord - content.size()) / 2 * 2;
        if (room == 0) {
          finish();
          // A continued text states anew how wide its characters are. Without this byte a reader
          // would take half a character for it.
          content += char(isUtf16);
          room = (LongestRecord - 1) / 2 * 2;
        }
        content += characters.mid(done, room);
        done += room;
      }
    }
    finish();
  }

 private:
  u32 FUses = 0;
  QStringList FTexts;
  QHash<QString, u32> FIndexes;
};

QByteArray MakeSheet(const std::vector<QVariantList>& rows, TTexts& texts) {
  QByteArray sheet;
  AppendStart(sheet, 0x0010);
  qsizetype width = 0;
  for (const QVariantList& row : rows) width = std::max(width, row.size());
  // Checked before any cell is written, since row and column are cut to 16 bits below.
  if (rows.size() > MostXlsRows || width > MostXlsColumns)
    throw TError("_ErrXlsSize",
                 "There is too much for a workbook of the older form, which has 65,536 rows and "
                 "256 columns. Choose a name that ends with .xlsx.");
  AppendRecord(sheet, rDimensions,
               Bytes<u32, u32, u16, u16, u16>(0, u32(rows.size()), 0, u16(width), 0));
  for (size_t row = 0; row < rows.size(); ++row)
    for (int column = 0; column < rows[row].size(); ++column) {
      const QVariant& value = rows[row][column];
      const QByteArray place = Bytes<u16, u16, u16>(u16(row), u16(column), CellFormat);
      if (VarIsNumber(value)) {
        // A number that is infinite or NaN leaves the cell empty; it does not go on to the branch
        // for texts.
        const double number = VarToFloat(value);
        if (std::isfinite(number))
          AppendRecord(sheet, rNumber, place + Bytes(std::bit_cast<quint64>(number)));
      } else if (value.typeId() == QMetaType::Bool) {
        AppendRecord(sheet, rBoolErr, place + Bytes<u8, u8>(value.toBool(), 0));
      } else if (const QString text = VarToText(value).left(LongestCellText); !text.isEmpty()) {
        // Empty text gets no record and does not count as a use. The cut to LongestCellText also
        // keeps the length within the u16 that AppendTo writes.
        AppendRecord(sheet, rLabelSst, place + Bytes(texts.IndexOf(text)));
      }
    }
  AppendRecord(sheet, rWindow2,
               Bytes<u16, u16, u16, u32, u16, u16, u32>(0x06B6, 0, 0, 64, 0, 0, 0));
  AppendRecord(sheet, rEof);
  return sheet;
}

QByteArray MakeWorkbook(const std::vector<QVariantList>& rows, const QString& name) {
  TTexts texts;
  const QByteArray sheet = MakeSheet(rows, texts);

  QByteArray book;
  AppendStart(book, 0x0005);
  AppendRecord(book, rCodePage, Bytes<u16>(1200));
  AppendRecord(book, rWindow1,
               Bytes<u16, u16, u16, u16, u16, u16, u16, u16, u16>(0, 0, 0x4000, 0x2000, 0x0038, 0,
                                                                  0, 1, 600));
  const QByteArray fontName = "Arial";
  for (int i = 0; i < 4; ++i)
    AppendRecord(book, rFont,
                 Bytes<u16, u16, u16, u16, u16, u8, u8, u8, u8, u8, u8>(
                     200, 0, 0x7FFF, 400, 0, 0, 0, 0, 0, u8(fontName.size()), 0) +
                     fontName);
  for (u16 i = 0; i <= CellFormat; ++i)
    AppendRecord(book, rXf,
                 Bytes<u16, u16, u16, u32, u32, u32, u16>(
                     0, 0, i == CellFormat ? 0x0001 : 0xFFF5,
                     i == 0 || i == CellFormat ? 0x00000020 : 0xF4000020, 0, 0, 0x20C0));
  AppendRecord(book, rStyle, Bytes<u16, u8, u8>(0x8000, 0, 0xFF));
  const qsizetype sheetStart = book.size() + 4;
  const QString shortName = name.left(31);
  AppendRecord(book, rBoundSheet,
               Bytes<u32, u16, u8, u8>(0, 0, u8(shortName.size()), 1) + Utf16(shortName));
  texts.AppendTo(book);
  AppendRecord(book, rEof);
  // Where the sheet begins is known only now that the texts are written. It counts from the start
  // of the stream, not of the file, and holds only while the sheet follows directly.
  qToLittleEndian(u32(book.size()), book.data() + sheetStart);
  return book + sheet;
}

// --- The file around it is a little file system of sectors, with a table that tells of each sector
// which one follows.

constexpr int SectorSize = 512;
constexpr int LinksPerSector = SectorSize / 4;
constexpr int TablesInHead = 109;
constexpr u32 EndOfChain = 0xFFFFFFFE;
constexpr u32 Free = 0xFFFFFFFF;
constexpr u32 IsTable = 0xFFFFFFFD;
constexpr u32 IsListOfTables = 0xFFFFFFFC;

int SectorsFor(qsizetype count, int perSector) {
  return int((count + perSector - 1) / perSector);
}

// Gives 128 bytes: 64 for the name, then 16, 36 and 12. The length of the name is in bytes with
// its closing zero, 18 for Workbook. leftJustified does not shorten, so a name must stay below 32
// characters.
QByteArray DirectoryEntry(const QString& name, u8 type, u32 child, u32 start, u32 size) {
  QByteArray entry = Utf16(name).leftJustified(64, '\0');
  entry += Bytes<u16, u8, u8, u32, u32, u32>(name.isEmpty() ? 0 : u16(2 * name.size() + 2), type, 1,
                                             Free, Free, child);
  entry += QByteArray(36, '\0');  // no class, no times
  return entry + Bytes<u32, u32, u32>(start, size, 0);
}

QByteArray MakeContainer(QByteArray stream) {
  // What is smaller would have to be kept elsewhere.
  constexpr qsizetype smallestStream = 4096;
  const u32 size = u32(std::max(stream.size(), smallestStream));
  const int streamSectors = SectorsFor(size, SectorSize);
  stream.append(qsizetype(streamSectors) * SectorSize - stream.size(), '\0');

  // The tables tell of themselves, too.
  int tables = 0, lists = 0;
  const auto count = [&] { return streamSectors + 1 + tables + lists; };
  // A table takes a sector itself and so may call for another. With 127 stream sectors and the
  // directory there are 128; one table makes 129, more than its 128 links, so two are needed.
  while (tables * LinksPerSector < count()) {
    ++tables;
    lists = SectorsFor(std::max(0, tables - TablesInHead), LinksPerSector - 1);
  }
  const u32 directory = u32(streamSectors);
  const u32 firstTable = directory + 1;
  const u32 firstList = firstTable + u32(tables);

  QByteArray file = QByteArray::fromHex("D0CF11E0A1B11AE1") + QByteArray(16, '\0');
  file += Bytes<u16, u16, u16, u16, u16>(0x003E, 3, 0xFFFE, 9, 6) + QByteArray(10, '\0');
  file += Bytes<u32, u32, u32, u32, u32, u32, u32, u32>(u32(tables), directory, 0, smallestStream,
                                                        EndOfChain, 0,
                                                        lists ? firstList : EndOfChain, u32(lists));
  const auto tableAt = [&](int i) { return i < tables ? firstTable + u32(i) : Free; };
  for (int i = 0; i < TablesInHead; ++i) Append(file, tableAt(i));
  file += stream;

  // The root comes first and names entry 1, the workbook, as its child. Two empty entries fill up
  // the sector: 4 * 128 = 512.
  file += DirectoryEntry("Root Entry", 5, 1, EndOfChain, 0);
  file += DirectoryEntry("Workbook", 2, Free, 0, size);
  for (int i = 0; i < 2; ++i) file += DirectoryEntry({}, 0, Free, 0, 0);

  // The place in the tables is the sector number. With 8 stream sectors, 0 to 6 name the next one,
  // 7 ends the stream, 8 is the directory, 9 the table, and the rest is free.
  for (int i = 0; i < tables * LinksPerSector; ++i)
    Append(file, i < streamSectors - 1 ? u32(i + 1)
                 : i <= streamSectors  ? EndOfChain
                 : i < int(firstList)  ? IsTable
                 : i < count()         ? IsListOfTables
                                       : Free);
  // The first list begins with table 109, the second with 109 + 127 = 236.
  for (int list = 0; list < lists; ++list) {
    for (int i = 0; i < LinksPerSector - 1; ++i)
      Append(file, tableAt(TablesInHead + list * (LinksPerSector - 1) + i));
    Append(file, list + 1 < lists ? firstList + u32(list) + 1 : EndOfChain);
  }
  return file;
}

}  // namespace

QByteArray MakeXlsFile(const std::vector<QVariantList>& rows, const QString& name) {
  return MakeContainer(MakeWorkbook(rows, name));
}
