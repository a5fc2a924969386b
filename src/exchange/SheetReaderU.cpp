#include "exchange/SheetReaderU.h"

#include <QRegularExpression>
#include <QXmlStreamReader>
#include <algorithm>
#include <array>
#include <cmath>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"
#include "platform/ZipU.h"

namespace {

constexpr int MostRows = TSheetLimits().Rows;
constexpr int MostColumns = TSheetLimits().Columns;
constexpr int LongestFormat = 255;
constexpr size_t MostLooks = 1 << 16;
constexpr int LargestHeight = 409;  // of rows and letters, in points
constexpr int LargestWidth = 255;   // of columns, in characters

QString Attribute(const QXmlStreamReader& reader, const char* name) {
  return reader.attributes().value(QLatin1String(name)).toString();
}
bool IsOn(const QXmlStreamReader& reader, const char* name) {
  const QString value = Attribute(reader, name);
  return value == "1" || value == "true";
}

// Nothing for what is no size.
double Size(const QXmlStreamReader& reader, const char* name, int largest) {
  const double size = Attribute(reader, name).toDouble();
  return size > 0 ? std::min<double>(size, largest) : 0;
}

QColor ReadColor(const QXmlStreamReader& reader, const std::vector<QColor>& theme) {
  QColor color;
  if (const QString rgb = Attribute(reader, "rgb"); !rgb.isEmpty())
    color = QColor(u'#' + rgb.right(6));
  else if (const QString index = Attribute(reader, "indexed"); !index.isEmpty())
    color = IndexedSheetColor(index.toInt());
  else if (const QString place = Attribute(reader, "theme"); !place.isEmpty())
    color = place.toUInt() < theme.size() ? theme[place.toUInt()] : QColor();
  const double tint = Attribute(reader, "tint").toDouble();
  if (!color.isValid() || tint == 0) return color;
  float hue = 0, saturation = 0, lightness = 0;
  color.getHslF(&hue, &saturation, &lightness);
  const double tinted = tint < 0 ? lightness * (1 + tint) : lightness * (1 - tint) + tint;
  return QColor::fromHslF(hue, saturation, float(std::clamp(tinted, 0.0, 1.0)));
}

// What is before and behind the digits of a format, and how these are written.
struct TNumberLook {
  QString Before, Behind;
  int Decimals = 0;
  int Thousandths = 0;  // commas behind the last digit: each divides by 1000
  bool HasDigits = false, HasThousands = false, IsPercent = false, IsExponent = false;
  bool IsRatio = false;  // "# ?/?"
  bool HasDate = false, HasTime = false;

  explicit TNumberLook(const QString& format) {
    bool isFraction = false;
    for (qsizetype i = 0; i < format.size() && format[i] != u';'; ++i) {
      QString& text = HasDigits ? Behind : Before;
      const QChar sign = format[i].toLower();
      if (sign == u'"') {
        const qsizetype end = format.indexOf(u'"', i + 1);
        if (end < 0) break;
        text += format.mid(i + 1, end - i - 1);
        i = end;
      } else if (sign == u'[') {  // a colour, a condition, or a currency as [$€-407]
        const qsizetype end = format.indexOf(u']', i);
        if (end < 0) break;
        if (format.mid(i + 1, 1) == "$") text += format.mid(i + 2, end - i - 2).section(u'-', 0, 0);
        i = end;
      } else if (sign == u'\\' || sign == u'_' || sign == u'*') {
        ++i;
        if (sign == u'\\' && i < format.size()) text += format[i];
      } else if (sign == u'0' || sign == u'#' || sign == u'?') {
        HasDigits = true;
        HasThousands |= Thousandths > 0;
        Thousandths = 0;
        if (isFraction && !IsExponent) ++Decimals;
      } else if (sign == u'.') {
        isFraction = true;
      } else if (sign == u',') {
        if (HasDigits) ++Thousandths;
      } else if (sign == u'/' && HasDigits) {
        IsRatio = true;
      } else if (sign == u'%') {
        IsPercent = true;
        text += sign;
      } else if (sign == u'e' && HasDigits) {
        IsExponent = true;
      } else if (sign == u'd' || sign == u'y') {
        HasDate = true;
      } else if (sign == u'h' || sign == u's') {
        HasTime = true;
      } else if (sign != u'm' && sign != u'+') {
        text += format[i];
      }
    }
  }
};

// "General" stands for as many digits as a number has. What follows it is behind them.
std::optional<QString> BehindGeneral(const QString& format) {
  constexpr QLatin1String general("General");
  if (!format.startsWith(general, Qt::CaseInsensitive)) return {};
  return TNumberLook(format.mid(general.size())).Before;
}

QString NumberText(double value, const QString& format) {
  if (format == "@") return FormatFloat(value, TFloatFormat::General, 10, 0);
  if (const auto behind = BehindGeneral(format))
    return FormatFloat(value, TFloatFormat::General, 10, 0) + *behind;
  const TNumberLook look(format);
  if (look.HasDate || look.HasTime) {
    const QDateTime time = DaysToDateTime(value);
    QStringList parts;
    if (look.HasDate) parts += time.toString(UserFormat().ShortDate);
    if (look.HasTime) parts += time.toString(UserFormat().LongTime);
    return parts.join(u' ');
  }
  if (!look.HasDigits) return look.Before;
  const TFloatFormat kind = look.IsExponent     ? TFloatFormat::Exponent
                            : look.HasThousands ? TFloatFormat::Number
                                                : TFloatFormat::Fixed;
  if (look.IsRatio) return FormatFloat(value, TFloatFormat::General, 10, 0);
  const double shown = (look.IsPercent ? 100 * value : value) / std::pow(1000, look.Thousandths);
  return look.Before +
         FormatFloat(shown, kind, look.IsExponent ? look.Decimals + 1 : 15,
                     look.IsExponent ? 2 : look.Decimals) +
         look.Behind;
}

// Signs that XML cannot hold are written by their codes: "_x000D_" ends a line that was typed on
// Windows.
QString Decoded(QString text) {
  static const QRegularExpression code("_x([0-9A-Fa-f]{4})_");
  for (qsizetype at = 0; (at = text.indexOf(code, at)) >= 0; ++at)
    text.replace(at, 7, QChar(text.mid(at + 2, 4).toUShort(nullptr, 16)));
  return text;
}

}  // namespace

// A text may have parts in several fonts, and readings of its signs that are not shown.
QString ReadRichText(QXmlStreamReader& reader) {
  QString text;
  for (int depth = 1; depth > 0 && !reader.atEnd();) {
    const auto token = reader.readNext();
    if (token == QXmlStreamReader::EndElement) --depth;
    if (token != QXmlStreamReader::StartElement) continue;
    if (reader.name() == u"t")
      text += Decoded(reader.readElementText());
    else if (reader.name() == u"rPh")
      reader.skipCurrentElement();
    else
      ++depth;
  }
  return text;
}

QString SheetPartPath(const QString& part, const QString& target) {
  if (target.startsWith(u'/')) return target.mid(1);
  QStringList folders = part.split(u'/');
  folders.removeLast();
  for (const QString& step : target.split(u'/')) {
    if (step == ".." && !folders.isEmpty())
      folders.removeLast();
    else if (step != ".")
      folders.append(step);
  }
  return folders.join(u'/');
}

QColor IndexedSheetColor(int index) {
  constexpr std::array<QRgb, 56> colors = {
      0x000000, 0xFFFFFF, 0xFF0000, 0x00FF00, 0x0000FF, 0xFFFF00, 0xFF00FF, 0x00FFFF,
      0x800000, 0x008000, 0x000080, 0x808000, 0x800080, 0x008080, 0xC0C0C0, 0x808080,
      0x9999FF, 0x993366, 0xFFFFCC, 0xCCFFFF, 0x660066, 0xFF8080, 0x0066CC, 0xCCCCFF,
      0x000080, 0xFF00FF, 0xFFFF00, 0x00FFFF, 0x800080, 0x800000, 0x008080, 0x0000FF,
      0x00CCFF, 0xCCFFFF, 0xCCFFCC, 0xFFFF99, 0x99CCFF, 0xFF99CC, 0xCC99FF, 0xFFCC99,
      0x3366FF, 0x33CCCC, 0x99CC00, 0xFFCC00, 0xFF9900, 0xFF6600, 0x666699, 0x969696,
      0x003366, 0x339966, 0x003300, 0x333300, 0x993300, 0x993366, 0x333399, 0x333333};
  const int place = index >= 8 ? index - 8 : index;  // the first eight stand there twice
  return place >= 0 && place < int(colors.size()) ? QColor(QRgb(0xFF000000 | colors[place]))
                                                  : QColor();
}

QString BuiltInNumberFormat(int id) {
  switch (id) {
    case 1:
      return "0";
    case 2:
      return "0.00";
    case 3:
    case 37:
    case 38:
      return "#,##0";
    case 4:
    case 39:
    case 40:
      return "#,##0.00";
    case 9:
      return "0%";
    case 10:
      return "0.00%";
    case 11:
    case 48:
      return "0.00E+00";
    case 14:
    case 15:
    case 16:
    case 17:
      return "dd/mm/yyyy";
    case 18:
    case 19:
    case 20:
    case 21:
    case 45:
    case 46:
    case 47:
      return "hh:mm:ss";
    case 22:
      return "dd/mm/yyyy hh:mm:ss";
    default:
      return "General";
  }
}

TSheet::TPlace PlaceOfAddress(QStringView address) {
  int column = 0;
  qsizetype i = 0;
  for (; i < address.size() && i < 3 && address[i].isLetter(); ++i)
    column = column * 26 + (address[i].toUpper().unicode() - u'A' + 1);
  bool isNumber = false;
  const int row = address.mid(i).toInt(&isNumber);
  const bool isPlace =
      isNumber && row > 0 && row <= MostRows && column > 0 && column <= MostColumns;
  return isPlace ? TSheet::TPlace(row - 1, column - 1) : TSheet::TPlace(-1, -1);
}

const TSheet::TCell* TSheet::Find(TPlace place) const {
  const auto found = Cells.find(place);
  return found == Cells.end() ? nullptr : &found->second;
}

void TSheet::Merge(TPlace first, TPlace last) {
  const QSize size(last.second - first.second + 1, last.first - first.first + 1);
  if (size.isEmpty()) return;
  // Ranges do not overlap, but in a damaged file any number of them may.
  constexpr qint64 largestArea = 1 << 24;
  FMergedArea += qint64(size.width()) * size.height();
  if (FMergedArea > largestArea) return;
  Merged[first] = size;
  // Some programs keep what the first cell covers.
  for (auto cell = Cells.upper_bound(first); cell != Cells.end() && cell->first <= last;) {
    const auto [row, column] = cell->first;
    if (column < first.second)
      cell = Cells.lower_bound({row, first.second});
    else if (column > last.second)
      cell = Cells.lower_bound({row + 1, first.second});
    else
      cell = Cells.erase(cell);
  }
}

const TSheet::TLook& TSheet::LookOf(const TCell& cell) const {
  static const TLook usual;
  return cell.Look >= 0 && cell.Look < int(Looks.size()) ? Looks[size_t(cell.Look)] : usual;
}

QString TSheet::TextOf(const TCell& cell) const {
  if (VarIsNumber(cell.Value)) return NumberText(VarToFloat(cell.Value), LookOf(cell).NumberFormat);
  return VarToText(cell.Value);
}

QString TSheet::UnitOf(const TCell& cell) const {
  const QString& format = LookOf(cell).NumberFormat;
  const auto behind = BehindGeneral(format);
  return (behind ? *behind : TNumberLook(format).Behind).trimmed();
}

bool TSheet::IsConverted(const TCell& cell) const {
  const QString& format = LookOf(cell).NumberFormat;
  if (!VarIsNumber(cell.Value) || BehindGeneral(format)) return false;
  const TNumberLook look(format);
  return look.HasDate || look.HasTime || look.IsPercent;
}

TError DamagedWorkbook(const QString& fileName, const QString& why) {
  return TError("_ErrReadWorkbook",
                "The workbook %1 is damaged or of another form (%2). Save it again in the "
                "spreadsheet program, as an Excel workbook (.xlsx) without a password.",
                {fileName, why});
}

TWorkbookReader::TWorkbookReader(const QString& fileName)
    : TWorkbookReader(ReadWholeFile(fileName), fileName) {}

TWorkbookReader::TWorkbookReader(const QByteArray& workbook, const QString& name,
                                 const TSheetLimits& limits)
    : FFileName(name),
      FZip(std::make_unique<TZipReader>(workbook, name, DamagedWorkbook)),
      FLimits(limits) {
  ReadParts();
}

TWorkbookReader::~TWorkbookReader() = default;

void TWorkbookReader::ForEachElement(const QString& part,
                                     const std::function<void(QXmlStreamReader&)>& element) const {
  bool isCut = false;
  // Something is left for the parts behind it.
  const QByteArray xml = FZip->Read(part, FLimits.Bytes / 2, &isCut);
  FLimits.Bytes -= xml.size();
  QXmlStreamReader reader(xml);
  while (!reader.atEnd())
    if (reader.readNext() == QXmlStreamReader::StartElement) element(reader);
  if (reader.hasError() && !isCut) throw DamagedWorkbook(FFileName, reader.errorString());
}

void TWorkbookReader::ReadParts() {
  QString book;
  for (const TPart& part : ReadRelations({}))
    if (part.Type == "officeDocument") book = part.Path;
  FParts = ReadRelations(book);
  ForEachElement(book, [&](QXmlStreamReader& reader) {
    if (reader.name() != u"sheet") return;
    for (const QXmlStreamAttribute& attribute : reader.attributes())
      if (attribute.name() == u"id" && !attribute.namespaceUri().isEmpty()) {
        FNames.append(Attribute(reader, "name"));
        FPaths.append(FParts.value(attribute.value().toString()).Path);
      }
  });
  ReadTexts();
  ReadLooks();
}

QHash<QString, TWorkbookReader::TPart> TWorkbookReader::ReadRelations(const QString& part) const {
  const QString folder = part.contains(u'/') ? part.section(u'/', 0, -2) + u'/' : QString();
  QHash<QString, TPart> parts;
  const QString relations = folder + "_rels/" + part.section(u'/', -1) + ".rels";
  ForEachElement(relations, [&](QXmlStreamReader& reader) {
    if (reader.name() == u"Relationship")
      parts.insert(Attribute(reader, "Id"), {Attribute(reader, "Type").section(u'/', -1),
                                             SheetPartPath(part, Attribute(reader, "Target"))});
  });
  return parts;
}

QString TWorkbookReader::PartOfType(const QString& type) const {
  for (const TPart& part : FParts)
    if (part.Type == type) return part.Path;
  return {};
}

void TWorkbookReader::ReadTexts() {
  const QString path = PartOfType("sharedStrings");
  if (path.isEmpty()) return;
  ForEachElement(path, [&](QXmlStreamReader& reader) {
    if (reader.name() == u"si") FTexts.append(ReadRichText(reader));
  });
}

std::vector<QColor> TWorkbookReader::ReadTheme(const QString& part) const {
  std::vector<QColor> colors;
  bool isScheme = false;
  ForEachElement(part, [&](QXmlStreamReader& reader) {
    if (reader.name() == u"clrScheme") isScheme = true;
    if (reader.name() == u"fontScheme") isScheme = false;
    if (!isScheme) return;
    if (reader.name() == u"srgbClr") colors.emplace_back(u'#' + Attribute(reader, "val"));
    if (reader.name() == u"sysClr") colors.emplace_back(u'#' + Attribute(reader, "lastClr"));
  });
  // Dark and light change places where cells name them.
  if (colors.size() >= 4) {
    std::swap(colors[0], colors[1]);
    std::swap(colors[2], colors[3]);
  }
  return colors;
}

void TWorkbookReader::ReadLooks() {
  const QString path = PartOfType("styles");
  if (path.isEmpty()) return;
  std::vector<QColor> theme;
  if (const QString themePath = PartOfType("theme"); !themePath.isEmpty())
    theme = ReadTheme(themePath);

  QHash<int, QString> numberFormats;
  std::vector<TSheet::TLook> fonts;
  std::vector<QColor> fills;
  QString section;
  const auto at = [](const auto& items, const QString& index) {
    using TItem = std::decay_t<decltype(items[0])>;
    return index.toUInt() < items.size() ? items[index.toUInt()] : TItem();
  };
  ForEachElement(path, [&](QXmlStreamReader& reader) {
    const QString name = reader.name().toString();
    if (name == "fonts" || name == "fills" || name == "borders" || name == "cellStyleXfs" ||
        name == "cellXfs" || name == "cellStyles" || name == "dxfs") {
      section = name;
    } else if (name == "numFmt") {
      numberFormats.insert(Attribute(reader, "numFmtId").toInt(),
                           Attribute(reader, "formatCode").left(LongestFormat));
    } else if (section == "fonts") {
      if (name == "font") fonts.emplace_back();
      if (fonts.empty()) return;
      const bool isSet = Attribute(reader, "val") != "0" && Attribute(reader, "val") != "false";
      if (name == "b") fonts.back().IsBold = isSet;
      if (name == "i") fonts.back().IsItalic = isSet;
      if (name == "sz") fonts.back().FontSize = Size(reader, "val", LargestHeight);
      if (name == "color")
        if (const QColor color = ReadColor(reader, theme); color.isValid())
          fonts.back().TextColor = color;
    } else if (section == "fills") {
      if (name == "fill") fills.emplace_back();
      if (name == "fgColor" && !fills.empty()) fills.back() = ReadColor(reader, theme);
    } else if (section == "cellXfs") {
      if (FLooks.size() > MostLooks) return;
      if (name == "xf") {
        TSheet::TLook look = at(fonts, Attribute(reader, "fontId"));
        look.Fill = at(fills, Attribute(reader, "fillId"));
        const int format = Attribute(reader, "numFmtId").toInt();
        look.NumberFormat = numberFormats.value(format, BuiltInNumberFormat(format));
        FLooks.push_back(look);
      }
      if (name == "alignment" && !FLooks.empty()) {
        TSheet::TLook& look = FLooks.back();
        const QString across = Attribute(reader, "horizontal");
        const QString down = Attribute(reader, "vertical");
        look.Align = (across == "center" || across == "centerContinuous" ? Qt::AlignHCenter
                      : across == "right"                                ? Qt::AlignRight
                      : across == "left"                                 ? Qt::AlignLeft
                                                                         : Qt::Alignment()) |
                     (down == "center" ? Qt::AlignVCenter
                      : down == "top"  ? Qt::AlignTop
                                       : Qt::AlignBottom);
        look.Wraps = IsOn(reader, "wrapText");
        look.Shrinks = IsOn(reader, "shrinkToFit");
      }
    }
  });
}

TSheet TWorkbookReader::Read(int sheet) const {
  TSheet result;
  result.Looks = FLooks;
  TSheet::TPlace place(-1, -1);  // cells may leave out their address
  QString type;
  TSheet::TCell* cell = nullptr;
  int widths = 0;
  const auto isWithin = [&](TSheet::TPlace at) {
    return at.first < FLimits.Rows && at.second < FLimits.Columns;
  };
  ForEachElement(FPaths.value(sheet), [&](auto& reader) {
    const QStringView name = reader.name();
    if (name == u"row") {
      const int row = Attribute(reader, "r").toInt();
      place = {std::min(row > 0 ? row - 1 : place.first + 1, MostRows - 1), -1};
      if (!isWithin(place)) return;
      if (IsOn(reader, "hidden"))
        result.Heights.insert(place.first, 0);
      else if (IsOn(reader, "customHeight"))  // others only remember what fitted there
        result.Heights.insert(place.first, Size(reader, "ht", LargestHeight));
    } else if (name == u"c") {
      const TSheet::TPlace stated = PlaceOfAddress(Attribute(reader, "r"));
      place = stated.first >= 0 ? stated : TSheet::TPlace(place.first, place.second + 1);
      type = Attribute(reader, "t");
      cell = nullptr;
      if (!isWithin(place)) return;
      cell = &result.Cells[place];
      cell->Look = Attribute(reader, "s").toInt();
    } else if (name == u"f" && cell) {
      cell->IsUncalculated = true;  // unless a value follows
    } else if (name == u"v" && cell) {
      cell->IsUncalculated = false;
      const QString text = reader.readElementText();
      if (type == "s")
        cell->Value = FTexts.value(text.toInt());
      else if (type == "b")
        cell->Value = text == "1";
      else if (type.isEmpty() || type == "n") {
        if (const auto number = TextToFloat(text, DotFormat())) cell->Value = *number;
      } else if (!text.isEmpty()) {
        cell->Value = text;
      }
    } else if (name == u"is" && cell) {
      cell->Value = ReadRichText(reader);
    } else if (name == u"col") {
      if (++widths > FLimits.Columns) return;  // each column has one
      const int last = std::min(Attribute(reader, "max").toInt(), FLimits.Columns);
      const double width = IsOn(reader, "hidden") ? 0 : Size(reader, "width", LargestWidth);
      for (int i = std::max(1, Attribute(reader, "min").toInt()); i <= last; ++i)
        result.Widths.insert(i - 1, width);
    } else if (name == u"sheetFormatPr") {
      if (const double width = Size(reader, "defaultColWidth", LargestWidth); width > 0)
        result.Width = width;
      if (const double height = Size(reader, "defaultRowHeight", LargestHeight); height > 0)
        result.Height = height;
    } else if (name == u"mergeCell") {
      const QString range = Attribute(reader, "ref");
      const TSheet::TPlace first = PlaceOfAddress(range.section(u':', 0, 0));
      const TSheet::TPlace last = PlaceOfAddress(range.section(u':', 1, 1));
      cell = nullptr;  // it may be covered, and gone
      if (first.first >= 0 && isWithin(first))
        result.Merge(first, {std::min(last.first, FLimits.Rows - 1),
                             std::min(last.second, FLimits.Columns - 1)});
    }
  });
  return result;
}
