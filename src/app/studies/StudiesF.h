// The windows of the studies of the Tools menu.
#pragma once

#include <QString>
#include <functional>

class QWidget;
class TDocument;
class TFlowsheet;

// A table of cases, with other inputs each.
void ShowMultiCalcForm(TFlowsheet& flowsheet, QWidget* parent);
// The input that brings a result to its target.
void ShowBackCalcInputForm(TFlowsheet& flowsheet, QWidget* parent);

// Runs the script of a study before each of its cases, which are numbered from 1. Set by whoever
// runs scripts; studies with a script are refused without it.
inline std::function<void(TDocument& document, const QString& script, int number, int count)>
    OnRunStudyScript;
