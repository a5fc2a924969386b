// "Data Connection": the user picks the folder of the component data from those used before or by
// browsing, sets how often it is backed up, and may open it read-only. OK closes it only for a
// folder that can be used.
#pragma once

#include "app/controls/DialogU.h"

class QCheckBox;
class QComboBox;
class QSpinBox;
class TDataConnection;

class TDataConnectionForm : public TDialog {
 public:
  TDataConnectionForm(TDataConnection& connection, QWidget* parent);

  void accept() override;

 private:
  void Browse();
  void RemoveFromHistory();

  TDataConnection& FConnection;
  QComboBox* FDataPaths;
  QSpinBox* FBackupDataDays;
  QCheckBox* FReadOnly;
};
