// The point tables from which the curves of components were fitted, as the component databases keep
// them in bytes: a table of points (x, y) as a whole dataset, or the curves of a booster one after
// the other.
#pragma once

#include <QByteArray>
#include <QString>
#include <memory>
#include <optional>

#include "foundation/RegressionFitU.h"
#include "platform/ClientDataSetU.h"

class TExtVariantList;

// An open table with the float columns "XX" and "YY", filled from the bytes unless they are empty.
std::unique_ptr<TClientDataSet> CreateXYDataSetFromBlob(const QByteArray& bytes = {});
QByteArray XYPointsToBlob(const TPtsArray& points);
TPtsArray XYPointsFromBlob(const QByteArray& bytes);
// x;y;x;y ... in the user's number format.
QString XYPointsToText(const TPtsArray& points);

struct TBoosterCurves {
  TPtsArray Capacity;    // head or pressure over flow
  TPtsArray Efficiency;  // percent over flow
  TPtsArray NPSH;        // of pumps only

  bool operator==(const TBoosterCurves&) const = default;
};
// Nothing when the bytes hold no such tables: positive-displacement machines keep a single table of
// points there. Of fans and compressors the third table is passed over.
std::optional<TBoosterCurves> ReadBoosterCurvesFromBlob(int kind, const QByteArray& bytes);
QByteArray WriteBoosterCurvesToBlob(const TBoosterCurves& curves);

// The tables of a component as named values, for scripts. The group is the hundreds of its kind.
void BlobDataToVariantList(int group, const QByteArray& bytes, TExtVariantList& list);
