// The windows of the studies of the Tools menu.
#pragma once

class TFlowsheet;
class TRVMain;

// A table of cases, with other inputs each.
void ShowMultiCalcForm(TFlowsheet& flowsheet, TRVMain& main);
// The input that brings a result to its target.
void ShowBackCalcInputForm(TFlowsheet& flowsheet, TRVMain& main);
