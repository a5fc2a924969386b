// How cells of a workbook look, by the numbers that cells have for it, and variants of these.
#pragma once

#include <compare>
#include <map>
#include <set>
#include <tuple>

#include "exchange/WorkbookPartsU.h"

class TWorkbookLooks {
 public:
  // Of the part with the styles.
  TWorkbookLooks(const QByteArray& styles, const QString& workbook);

  bool Wraps(int look) const;
  // How numbers look where the cell leaves that open.
  struct TNumbers {
    int Decimals = -1;  // as many as they have
    QString Unit = {};
    std::strong_ordering operator<=>(const TNumbers&) const = default;
  };
  // The same look for such numbers, and at the right where it leaves that open.
  int Variant(int look, TNumbers numbers, bool isAtRight);
  QByteArray Xml() const;  // with all variants

 private:
  struct TLook {
    QXmlStreamAttributes Format, Alignment, Protection;
  };
  const QXmlStreamAttributes& AlignmentOf(int look) const;

  QByteArray FStyles;
  QString FWorkbook;
  std::vector<TLook> FLooks;
  int FOwnCount = 0;
  int FLargestFormat = 163;          // below are those that every program knows
  std::set<int> FOpenFormats = {0};  // that leave the decimals to the program
  std::map<TNumbers, int> FFormats;  // with their numbers
  std::map<std::tuple<int, TNumbers, bool>, int> FVariants;
};
