/*
 * Reads the cells, looks and sizes of one sheet from a binary workbook. TContainer puts the
 * workbook's stream together from its sectors. TXlsReader goes through the records twice, first
 * for the fonts, formats, colours and texts that the whole workbook shares, then from the start of
 * the sheet. The order is needed because cells refer to looks and shared texts by index.
 */
#include "exchange/XlsReaderU.h"

#include <QtEndian>
#include <algorithm>
#include <bit>
#include <cstring>

#include "exchange/XlsRecordsU.h"
#include "platform/ErrorU.h"

namespace {

using u8 = quint8;
using u16 = quint16;
using u32 = quint32;

// Bytes of which nothing is known: behind their end there are only zeros.
class TBytes {
 public:
  TBytes() = default;
  TBytes(const char* data, qsizetype size) : FData(data), FSize(size) {}
  template <class T>
  T At(qsizetype place) const {
    if (place < 0 || place + qsizetype(sizeof(T)) > FSize) return 0;
    return qFromLittleEndian<T>(FData + place);
  }
  qsizetype Size() const { return FSize; }

 private:
  const char* FData = nullptr;
  qsizetype FSize = 0;
};

// --- The file is a little file system of sectors, with a table that tells which one follows.

class TContainer {
 public:
  // Does all its work here and leaves the result in Workbook, which stays empty when there is no
  // such stream. The links have to be complete before the first call of Chain.
  explicit TContainer(const QByteArray& content) : FContent(content) {
    const TBytes head(content.constData(), content.size());
    FSectorSize = 1 << std::clamp<int>(head.At<u16>(30), 7, 12);
    const int smallSize = 1 << std::clamp<int>(head.At<u16>(32), 4, 12);
    std::vector<u32> tables;
    for (int i = 0; i < 109; ++i) tables.push_back(head.At<u32>(76 + 4 * i));
    u32 list = head.At<u32>(68);
    for (qsizetype i = 0; i < content.size() / FSectorSize && list < FirstMark; ++i) {
      const QByteArray sector = Sector(list);
      const TBytes more(sector.constData(), sector.size());
      for (int j = 0; j < FSectorSize / 4 - 1; ++j) tables.push_back(more.At<u32>(4 * j));
      list = more.At<u32>(FSectorSize - 4);
    }
    QByteArray links;
    for (const u32 table : tables)
      if (table < FirstMark && links.size() < content.size()) links += Sector(table);
    FLinks = Numbers(links);

    const QByteArray directory = Chain(head.At<u32>(48));
    const QByteArray smallLinks = Chain(head.At<u32>(60));
    const u32 smallestStream = head.At<u32>(56);
    QByteArray smallStreams;
    for (qsizetype at = 0; at + 128 <= directory.size(); at += 128) {
      const TBytes entry(directory.constData() + at, 128);
      const u8 type = entry.At<u8>(66);
      const u32 start = entry.At<u32>(116);
      const u32 size = entry.At<u32>(120);
      // The root's chain holds the small streams. The root is the first entry, so they are there
      // when the workbook's entry needs them.
      if (type == 5) smallStreams = Chain(start);
      QString name;
      for (int i = 0; i < 31 && entry.At<u16>(2 * i) != 0; ++i) name += QChar(entry.At<u16>(2 * i));
      if (type != 2 || name.compare("Workbook", Qt::CaseInsensitive) != 0) continue;
      // Streams below the limit in the head lie in pieces of smallSize within the root's chain:
      // with 64 bytes, piece 3 begins at 192.
      Workbook = size >= smallestStream
                     ? Chain(start)
                     : Follow(start, Numbers(smallLinks), [&](u32 sector) {
                         return smallStreams.mid(qsizetype(sector) * smallSize, smallSize);
                       });
      Workbook.truncate(size);
    }
  }

  QByteArray Workbook;

 private:
  static constexpr u32 FirstMark = 0xFFFFFFFA;  // above it: ends and what is no sector

  // The head takes the place before sector 0, hence the + 1: with 512 bytes, sector 0 begins at
  // 512. Behind the end of the file the result is empty or short.
  QByteArray Sector(u32 number) const {
    return FContent.mid((qsizetype(number) + 1) * FSectorSize, FSectorSize);
  }
  static std::vector<u32> Numbers(const QByteArray& bytes) {
    std::vector<u32> numbers(size_t(bytes.size() / 4));
    for (size_t i = 0; i < numbers.size(); ++i)
      numbers[i] = qFromLittleEndian<u32>(bytes.constData() + 4 * i);
    return numbers;
  }
  // Marks for the end of a chain lie beyond links and so end the loop, as a damaged number does.
  // The bytes come from the caller's function, so that one walk serves both sizes of sectors.
  template <class TSector>
  QByteArray Follow(u32 sector, const std::vector<u32>& links, TSector content) const {
    QByteArray bytes;
    // No more of them than there are, or a damaged chain would have no end and fill the memory.
    for (size_t i = 0; i < links.size() && sector < links.size() && bytes.size() < FContent.size();
         ++i) {
      bytes += content(sector);
      sector = links[sector];
    }
    return bytes;
  }
  QByteArray Chain(u32 start) const {
    return Follow(start, FLinks, [this](u32 sector) { return Sector(sector); });
  }

  const QByteArray& FContent;
  int FSectorSize;
  std::vector<u32> FLinks;
};

// --- The workbook

// A record with those that continue it. Texts may go on in the next one, which then says anew
// whether their characters have one byte or two.
class TContent {
 public:
  explicit TContent(TBytes first) : FParts{first} {}
  void Append(TBytes part) { FParts.push_back(part); }
  const TBytes& First() const { return FParts.front(); }

  // Goes to the next part only when this one is used up. A number is not put together from two
  // parts; if it is cut, At gives 0.
  template <class T>
  T Read() {
    if (FPlace >= Part().Size()) NextPart();
    const T value = Part().template At<T>(FPlace);
    FPlace += sizeof(T);
    return value;
  }
  bool IsAtEnd() const { return FPart + 1 >= FParts.size() && FPlace >= FParts[FPart].Size(); }
  void Skip(qsizetype count) {
    while (count > 0 && !IsAtEnd()) {
      if (FPlace >= Part().Size()) NextPart();
      const qsizetype step = std::min(count, Part().Size() - FPlace);
      FPlace += step;
      count -= step;
    }
  }
  // The caller has read the length already. The sizes of fonts and readings come before the
  // characters but their data behind them, so it is skipped last to reach the next text. A text
  // that breaks off is returned as far as it goes.
  QString ReadText(int length) {
    constexpr u8 isWide = 1, hasReadings = 4, hasFonts = 8;
    u8 flags = Read<u8>();
    const qsizetype fonts = flags & hasFonts ? 4 * Read<u16>() : 0;
    const qsizetype readings = flags & hasReadings ? Read<u32>() : 0;
    QString text;
    while (text.size() < length && !IsAtEnd()) {
      // Has to come before Read changes the part by itself, which would take the flag byte for a
      // character.
      if (FPlace >= Part().Size()) {
        NextPart();
        flags = Read<u8>();
      }
      text += QChar(flags & isWide ? Read<u16>() : u16(Read<u8>()));
    }
    Skip(fonts + readings);
    return text;
  }

 private:
  const TBytes& Part() const { return FParts[FPart]; }
  void NextPart() {
    if (FPart + 1 >= FParts.size()) return;
    ++FPart;
    FPlace = 0;
  }

  std::vector<TBytes> FParts;
  size_t FPart = 0;
  qsizetype FPlace = 0;
};

// Unpacks a number from 32 bits. Bit 1 marks an integer in the upper 30 bits, otherwise they are
// the top of a double; bit 0 divides by 100. For example, 4939 is 1234 * 4 + 3 and gives 1234 /
// 100 = 12.34.
double RkNumber(u32 value) {
  const double number =
      value & 2 ? double(qint32(value) >> 2) : std::bit_cast<double>(quint64(value & ~3u) << 32);
  return value & 1 ? number / 100 : number;
}

class TXlsReader {
 public:
  TXlsReader(const QByteArray& book, const TSheetLimits& limits) : FBook(book), FLimits(limits) {}

  // Gives false when the version is another one or no sheet is found. Call it once for each
  // object, since the lists of fonts, looks and texts only grow.
  bool Read(TSheet& sheet) {
    constexpr u16 version = 0x0600;
    qsizetype start = -1;
    bool isKnown = false;
    ForEachRecord(0, [&](u16 record, TContent& content) {
      if (record == rBof) isKnown = content.First().At<u16>(0) == version;
      // Byte 5 is the kind of sheet: 0 is an ordinary one with cells, others such as charts are
      // passed over. The first match stays.
      if (record == rBoundSheet && start < 0 && content.First().At<u8>(5) == 0)
        start = content.First().At<u32>(0);
      ReadGlobal(record, content);
    });
    if (!isKnown || start < 0) return false;
    // Waits for the end of the first pass, as a look needs fonts, formats and palette. One look
    // for each rXf record keeps the indexes that the cells use.
    for (const TXf& xf : FXfs) sheet.Looks.push_back(LookOf(xf));
    FSheet = &sheet;
    ForEachRecord(start, [&](u16 record, TContent& content) { ReadCells(record, content); });
    return true;
  }

 private:
  using TPlace = TSheet::TPlace;
  struct TXf {
    int Font = 0, Format = 0, Align = 0, Options = 0, Pattern = 0, Color = 0;
  };
  struct TFontLook {
    double Size = 10;
    bool IsBold = false, IsItalic = false;
    int Color = 0;
  };

  // Hands each record to the action together with those that continue it, up to rEof or the end of
  // the bytes. The place moves on by at least 4, so records without content cannot hold up the
  // loop.
  template <class TAction>
  void ForEachRecord(qsizetype place, TAction action) {
    const TBytes book(FBook.constData(), FBook.size());
    const auto contentAt = [&](qsizetype at) {
      const qsizetype size = std::min<qsizetype>(book.At<u16>(at + 2), FBook.size() - at - 4);
      return TBytes(FBook.constData() + at + 4, size);
    };
    while (place >= 0 && place + 4 <= FBook.size()) {
      const u16 record = book.At<u16>(place);
      if (record == rEof) break;
      TContent content(contentAt(place));
      place += 4 + content.First().Size();
      while (place + 4 <= FBook.size() && book.At<u16>(place) == rContinue) {
        const TBytes more = contentAt(place);
        content.Append(more);
        place += 4 + more.Size();
      }
      action(record, content);
    }
  }

  void ReadGlobal(u16 record, TContent& content) {
    const TBytes& data = content.First();
    switch (record) {
      case rFont:
        FFonts.push_back({data.At<u16>(0) / 20.0, data.At<u16>(6) >= 600,
                          (data.At<u16>(2) & 2) != 0, data.At<u16>(4)});
        break;
      case rFormat: {
        const int id = content.Read<u16>();
        FFormats.insert(id, content.ReadText(content.Read<u16>()));
        break;
      }
      case rPalette:
        for (int i = 0; i < std::min<int>(data.At<u16>(0), 56); ++i)
          FPalette.insert(8 + i, QColor(data.At<u8>(2 + 4 * i), data.At<u8>(3 + 4 * i),
                                        data.At<u8>(4 + 4 * i)));
        break;
      case rXf:
        FXfs.push_back({data.At<u16>(0), data.At<u16>(2), data.At<u8>(6), data.At<u8>(8),
                        int(data.At<u32>(14) >> 26), data.At<u16>(18) & 0x7F});
        break;
      case rSst: {
        // Passes over the number of uses. The count of texts behind it may be too high, so the end
        // of the content stops the loop, too.
        content.Skip(4);
        for (u32 left = content.Read<u32>(); left > 0 && !content.IsAtEnd(); --left)
          FTexts.append(content.ReadText(content.Read<u16>()));
        break;
      }
      default:
        break;
    }
  }

  QColor ColorOf(int index) const {
    return index < 64 ? FPalette.value(index, IndexedSheetColor(index)) : QColor();
  }

  TSheet::TLook LookOf(const TXf& xf) const {
    TSheet::TLook look;
    const size_t font = size_t(xf.Font > 4 ? xf.Font - 1 : xf.Font);  // there is no fourth
    if (font < FFonts.size()) {
      look.FontSize = FFonts[font].Size;
      look.IsBold = FFonts[font].IsBold;
      look.IsItalic = FFonts[font].IsItalic;
      if (const QColor color = ColorOf(FFonts[font].Color); color.isValid()) look.TextColor = color;
    }
    if (xf.Pattern != 0) look.Fill = ColorOf(xf.Color);
    look.NumberFormat = FFormats.value(xf.Format, BuiltInNumberFormat(xf.Format));
    // Bits 0 to 2 go across, bits 4 to 6 down: 0x12 is centred both ways. An across of 0 sets no
    // flag and leaves the side open.
    const int across = xf.Align & 7;
    const int down = xf.Align >> 4 & 7;
    look.Align = (across == 1                  ? Qt::AlignLeft
                  : across == 2 || across == 6 ? Qt::AlignHCenter
                  : across == 3                ? Qt::AlignRight
                                               : Qt::Alignment()) |
                 (down == 0   ? Qt::AlignTop
                  : down == 1 ? Qt::AlignVCenter
                              : Qt::AlignBottom);
    look.Wraps = xf.Align & 8;
    look.Shrinks = xf.Options & 16;
    return look;
  }

  void Set(TPlace place, int look, const QVariant& value = {}) {
    if (place.first < FLimits.Rows && place.second < FLimits.Columns)
      FSheet->Cells[place] = {value, look};
  }

  // The first three fields are read ahead for all records, though they are row, column and look
  // only for cells. In rColumns they are the first column, the last column and the width; in rRow
  // the first is the row.
  void ReadCells(u16 record, TContent& content) {
    const TBytes& data = content.First();
    const TPlace place(data.At<u16>(0), data.At<u16>(2));
    const int look = data.At<u16>(4);
    switch (record) {
      case rNumber:
        return Set(place, look, std::bit_cast<double>(data.At<quint64>(6)));
      case rRk:
        return Set(place, look, RkNumber(data.At<u32>(6)));
      case rLabelSst:
        return Set(place, look, FTexts.value(qsizetype(data.At<u32>(6))));
      case rLabel:
        content.Skip(6);
        return Set(place, look, content.ReadText(content.Read<u16>()));
      case rBoolErr:
        return Set(place, look, data.At<u8>(7) ? QVariant() : QVariant(data.At<u8>(6) != 0));
      case rBlank:
        return Set(place, look);
      case rMulRk:
        // Each cell has six bytes, look and number. The last column closes the record, hence the
        // 8: two cells take 18 bytes, and at takes the values 4 and 10, but not 16.
        for (qsizetype at = 4, i = 0; at + 8 <= data.Size(); at += 6, ++i)
          Set({place.first, place.second + int(i)}, data.At<u16>(at),
              RkNumber(data.At<u32>(at + 2)));
        return;
      case rMulBlank:
        for (qsizetype at = 4, i = 0; at + 4 <= data.Size(); at += 2, ++i)
          Set({place.first, place.second + int(i)}, data.At<u16>(at));
        return;
      case rFormula: {
        FFormula = place;
        // The result has eight bytes. If the last two are 0xFFFF it is no number, and byte 6 tells
        // its kind. A text follows in rString, which finds its cell through FFormula; errors stay
        // empty.
        const bool isNumber = data.At<u16>(12) != 0xFFFF;
        const bool isBoolean = data.At<u8>(6) == 1;
        return Set(place, look,
                   isNumber    ? QVariant(std::bit_cast<double>(data.At<quint64>(6)))
                   : isBoolean ? QVariant(data.At<u8>(8) != 0)
                               : QVariant());
      }
      case rString:  // what the formula before it gives
        // Set may have dropped the formula's cell because of the limits, so it is looked up and
        // not created.
        if (const auto cell = FSheet->Cells.find(FFormula); cell != FSheet->Cells.end())
          cell->second.Value = content.ReadText(content.Read<u16>());
        return;
      case rDefaultWidth:
        FSheet->Width = data.At<u16>(0) + 0.7;
        return;
      case rColumns:
        if (++FWidthCount > 256) return;  // each column has one
        // Widths are in 256ths of a character, 2560 for 10; hidden columns get 0. The limit of 255
        // ends a damaged range.
        for (int i = place.first; i <= std::min(place.second, 255); ++i)
          FSheet->Widths.insert(i, data.At<u16>(8) & 1 ? 0 : look / 256.0);
        return;
      case rRow: {
        constexpr u32 isHidden = 0x20, isSet = 0x40;
        const u32 options = data.At<u32>(12);
        if (options & isHidden)
          FSheet->Heights.insert(place.first, 0);
        else if (options & isSet)
          FSheet->Heights.insert(place.first, (data.At<u16>(6) & 0x7FFF) / 20.0);
        return;
      }
      case rMerged:
        for (int i = 0; i < data.At<u16>(0); ++i) {
          // The file has first and last row, then first and last column, but a place is row and
          // column, so the fields are crossed.
          const qsizetype at = 2 + 8 * i;
          FSheet->Merge({data.At<u16>(at), data.At<u16>(at + 4)},
                        {data.At<u16>(at + 2), data.At<u16>(at + 6)});
        }
        return;
      default:
        return;
    }
  }

  const QByteArray& FBook;
  const TSheetLimits FLimits;
  int FWidthCount = 0;
  TSheet* FSheet = nullptr;
  std::vector<TFontLook> FFonts;
  std::vector<TXf> FXfs;
  QHash<int, QString> FFormats;
  QHash<int, QColor> FPalette;
  QStringList FTexts;
  TPlace FFormula;
};

}  // namespace

// Tells the container alone. Other kinds of documents may begin with the same eight bytes; without
// a workbook in them they fail in ReadXlsSheet.
bool IsXlsFile(const QByteArray& content) {
  return content.startsWith(QByteArray::fromHex("D0CF11E0A1B11AE1"));
}

// The name is for the message. A missing stream, another version or no sheet throws; a sheet that
// breaks off does not, and the cells before that point are returned.
TSheet ReadXlsSheet(const QByteArray& content, const QString& name, const TSheetLimits& limits) {
  TSheet sheet;
  const TContainer container(content);
  if (!TXlsReader(container.Workbook, limits).Read(sheet))
    throw TError("_ErrReadXls",
                 "The workbook %1 is damaged or of a form that is too old. Save it as .xlsx in a "
                 "spreadsheet program.",
                 {name});
  return sheet;
}
