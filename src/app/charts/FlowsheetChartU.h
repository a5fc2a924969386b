// The charts that lie on a flowsheet among its elements. What they hold is a TChartObject, stored
// with the element as JSON.
#pragma once

#include <QSize>
#include <optional>

#include "document/ChartsU.h"
#include "platform/PictureU.h"

class QWidget;
class TDocument;
class TFlowsheet;

// With the curves of its source as they are now. Where there are none the title says why.
TChart ChartOfObject(TDocument& document, const TChartObject& object);

// As it lies on the sheet at 100 %. Empty without a content.
TPicture CreateChartBitmap(TDocument& document, const QString& properties, QSize size);

// Puts a chart beside what the window shows, in a size that can be read, and lets the user change
// it.
void InsertChartInFlowsheet(TFlowsheet& flowsheet, const TChartObject& object);

// The new content after OK.
std::optional<QString> EditChartProperties(TDocument& document, const QString& properties,
                                           QWidget* parent);
