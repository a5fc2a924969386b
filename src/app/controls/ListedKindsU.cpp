#include "app/controls/ListedKindsU.h"

#include "datastore/PaletteU.h"
#include "foundation/ElementKindsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

QIcon KindIconOf(const TPicture& picture) {
  constexpr int iconSize = 18;
  if (picture.IsEmpty()) return {};
  QIcon icon;
  // Those that desktops offer: the lines of another size would be blurred.
  for (const double fineness : {1.0, 1.25, 1.5, 1.75, 2.0, 3.0}) {
    QImage image = picture.ToImage(QSize(iconSize, iconSize) * fineness);
    image.setDevicePixelRatio(fineness);
    icon.addPixmap(QPixmap::fromImage(image));
  }
  return icon;
}

std::vector<TListedKind> ListedKinds() {
  TPalette& palette = AppRDBDatabase().Palette();
  const TClientDataSet& data = palette.Data();
  const int kind = data.FieldIndexOrThrow(u"Kind");
  const int parent = data.FieldIndexOrThrow(u"Parent");
  const int name = data.FieldIndexOrThrow(u"Name");
  const int available = data.FieldIndexOrThrow(u"Available");
  std::vector<TListedKind> kinds;
  for (const auto row : data.VisibleRows()) {
    const int code = data.RowInteger(row, kind);
    const int group = data.RowInteger(row, parent);
    const bool isGroup = group == -1;
    // A palette that was saved with another icon calls all kinds available.
    const bool isListed = data.RowBoolean(row, available) && !IsUnlistedElementKind(code) &&
                          !IsDeprecatedElementKind(code);
    if (isGroup || !isListed) continue;
    kinds.push_back({code, code == ekGasRegulator ? egControllers : group,
                     LanguageMgr().GetKindName(code, data.RowString(row, name)),
                     KindIconOf(palette.GetMetaFile(code))});
  }
  return kinds;
}

QString GroupCaption(int group) {
  return LanguageMgr().GetGroupName(group, ElementGroupName(group));
}
