// One element's properties, as code sees them that knows no network: rows of the input editor and
// the results list, node fluids, reports. The rows of a network implement it.
#pragma once

#include <QVariant>
#include <QVector>
#include <utility>

// Property ids with the values to write, in this order.
using TPropertyValues = QVector<std::pair<int, QVariant>>;

class TElementProperties {
 public:
  virtual ~TElementProperties() = default;

  // By property id (PropertyIdsU.h); a null variant for a value that is not set.
  virtual QVariant GetPropFromId(int propertyId) const = 0;
  // Also brings the values up to date that depend on the one written. What is written is the
  // element, not this view of it.
  virtual void SetPropFromId(int propertyId, const QVariant& value) const = 0;

 protected:
  TElementProperties() = default;
  TElementProperties(const TElementProperties&) = default;
  TElementProperties& operator=(const TElementProperties&) = default;
};
