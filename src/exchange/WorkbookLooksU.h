// How cells of a workbook look, by the numbers that cells have for it, and variants of these.
#pragma once

#include <map>
#include <set>
#include <tuple>

#include "exchange/WorkbookPartsU.h"

class TWorkbookLooks {
 public:
  // Of the part with the styles.
  TWorkbookLooks(const QByteArray& styles, const QString& workbook);

  bool Wraps(int look) const;
  // The same look, but with so many decimals and at the right where it leaves that open. Less than
  // 0 decimals: as it is.
  int Variant(int look, int decimals, bool isAtRight);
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
  std::set<int> FDecimals;
  std::map<std::tuple<int, int, bool>, int> FVariants;
};
