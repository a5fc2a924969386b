// A valve's resistance K over its opening as the export for surge analysis reads it: the shares
// open from 0 to 1, each with 1/√K.
#pragma once

#include <QString>
#include <functional>

// The coefficient at an opening in per cent.
QString SurgeCurve(const std::function<double(double)>& coefficientAt);
