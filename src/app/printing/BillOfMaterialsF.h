// What has to be bought for the network of a document: to look at, to print and to take along.
#pragma once

class QWidget;
class TFlowsheet;

void ShowBillOfMaterialsForm(TFlowsheet& flowsheet, QWidget* parent);
