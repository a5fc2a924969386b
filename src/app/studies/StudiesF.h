// The windows of the studies of the Tools menu.
#pragma once

class TFlowsheet;
class TPanelHost;

// A table of cases, with other inputs each.
void ShowMultiCalcForm(TFlowsheet& flowsheet, TPanelHost& host);
// The input that brings a result to its target.
void ShowBackCalcInputForm(TFlowsheet& flowsheet, TPanelHost& host);
