// What stands in a workbook (".xlsx") as a spreadsheet program saved it: values, and the looks that
// a picture of the sheet needs.
#pragma once

#include <QColor>
#include <QHash>
#include <QSize>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <map>
#include <memory>
#include <vector>

class QXmlStreamReader;
class TError;
class TZipReader;

// How much of a workbook is read: what lies beyond is left out.
struct TSheetLimits {
  int Rows = 1 << 20;
  int Columns = 1 << 14;
  qint64 Bytes = qint64(1) << 29;  // of all parts, unpacked
};

struct TSheet {
  struct TLook {
    bool IsBold = false;
    bool IsItalic = false;
    bool Wraps = false;
    bool Shrinks = false;
    double FontSize = 11;  // points
    QColor TextColor = Qt::black;
    QColor Fill = {};  // invalid: none
    Qt::Alignment Align = {};
    QString NumberFormat = "General";
  };
  struct TCell {
    QVariant Value;  // number, text or Boolean; invalid for an empty cell with a look
    int Look = 0;
    bool IsUncalculated = false;  // a formula that was saved without its value
  };
  // Row and column, from 0.
  using TPlace = std::pair<int, int>;

  std::map<TPlace, TCell> Cells;
  std::vector<TLook> Looks;
  QHash<int, double> Widths;   // of columns, in characters; hidden ones have 0
  QHash<int, double> Heights;  // of rows, in points
  double Width = 8.43;
  double Height = 15;
  std::map<TPlace, QSize> Merged;  // from its first cell on

  void Merge(TPlace first, TPlace last);
  const TCell* Find(TPlace place) const;  // null for none
  const TLook& LookOf(const TCell& cell) const;
  // As the sheet shows it.
  QString TextOf(const TCell& cell) const;
  // What it shows behind a number; "" for nothing.
  QString UnitOf(const TCell& cell) const;
  // Whether its number stands for a date, a time or a percentage.
  bool IsConverted(const TCell& cell) const;

 private:
  qint64 FMergedArea = 0;
};

class TWorkbookReader {
 public:
  // Throws for a file that is no workbook of this form.
  explicit TWorkbookReader(const QString& fileName);
  TWorkbookReader(const QByteArray& workbook, const QString& name, const TSheetLimits& limits = {});
  ~TWorkbookReader();

  const QStringList& SheetNames() const { return FNames; }
  TSheet Read(int sheet) const;

 private:
  // Calls `element` for each element, which may read on within it.
  void ForEachElement(const QString& part,
                      const std::function<void(QXmlStreamReader&)>& element) const;
  void ReadParts();
  QString PartOfType(const QString& type) const;  // "" for none
  void ReadTexts();
  void ReadLooks();
  std::vector<QColor> ReadTheme(const QString& part) const;

  struct TPart {
    QString Type;
    QString Path;
  };
  QHash<QString, TPart> ReadRelations(const QString& part) const;

  QString FFileName;
  std::unique_ptr<TZipReader> FZip;
  mutable TSheetLimits FLimits;  // what is left of them
  QHash<QString, TPart> FParts;  // by the id that the workbook gives them
  QStringList FNames;
  QStringList FPaths;
  QStringList FTexts;
  std::vector<TSheet::TLook> FLooks;
};

// The place of an address such as "B7"; -1, -1 for what is none.
TSheet::TPlace PlaceOfAddress(QStringView address);

// --- For those who read the parts of a workbook themselves
// Tells what to do, too.
TError DamagedWorkbook(const QString& fileName, const QString& why);
// The path of what a part refers to.
QString SheetPartPath(const QString& part, const QString& target);
// Of the element in hand, without its fonts.
QString ReadRichText(QXmlStreamReader& reader);

// What every workbook knows by number: colours, invalid for none, and the ways to write numbers.
QColor IndexedSheetColor(int index);
QString BuiltInNumberFormat(int id);
