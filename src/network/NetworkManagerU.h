// The open networks, which of them is the active one, and the clipboards that they share.
#pragma once

#include <QStringList>
#include <memory>
#include <vector>

#include "network/Network.Clipboard.h"
#include "network/NetworkIntf.h"

// Input values on their way from one element to others, with a mark on those to be taken along.
class TPropertiesClipboard {
 public:
  struct TProperty {
    int Id = 0;
    QString Name;
    QString Value;
    bool Checked = true;
    int Kind = 0;  // of the element that it was copied from
  };

  void ClearEx() {
    FProperties.clear();
    FMayRunScripts = false;
  }
  // As TNetworkClipboard has it.
  bool MayRunScripts() const { return FMayRunScripts; }
  void AllowScripts(bool mayRun) { FMayRunScripts = mayRun; }
  void AddProperty(const TProperty& property) { FProperties.append(property); }
  const QVector<TProperty>& Properties() const { return FProperties; }
  QVector<TProperty> CheckedProperties() const;
  void Check(const QVector<int>& ids);  // these and no others

 private:
  QVector<TProperty> FProperties;
  bool FMayRunScripts = false;
};

class TNetworkManager {
 public:
  // Installed in every open network and in those to come.
  void SetCallbackProc(const TRVCallbackProc& callback);

  int Count() const { return int(FNetworks.size()); }
  int ActiveIndex() const { return FActiveIndex; }  // -1 for none
  void SetActiveIndex(int index);                   // ignored when there is no such network
  TNetwork* ActiveNetwork() const { return GetItem(FActiveIndex); }
  TNetwork* GetItem(int index) const;  // null when there is none
  // The one that holds this file, whatever way leads there.
  TNetwork* GetItem(const QString& fileName) const;
  int GetIndex(const TNetwork* network) const;  // -1 when it is not open here

  // A new network becomes the active one, and so does one that was opened.
  TNetwork& New(const QString& fileName);
  // Null, and nothing changed, when it fails; `result` then tells why.
  TNetwork* Open(const QString& fileName, const TOpenOptions& options = {},
                 TOpenResult* result = nullptr);
  // Opens the file into a network in place of its content, which stays when that fails.
  TOpenResult OpenEx(int index, const QString& fileName, const TOpenOptions& options = {});
  // A network outside the list; null when it cannot be opened.
  std::unique_ptr<TNetwork> OpenSimple(const QString& fileName, const TOpenOptions& options = {});

  void SaveAll();
  // -1 is the active network. An active one stays active while it is open; otherwise the one before
  // it follows. Returns the new active index, -1 also when there is no such network.
  int Close(int index);
  void CloseAll();

  // --- Clipboards. The first three work on the active network.
  void Copy();
  // Returns the nodes whose pipes changed.
  QVector<int> Cut();
  // Fills the template holder with all or the selected elements.
  void InternalSaveAsTemplateData(bool selectedOnly);
  bool HasClipboardData() const { return !FClipboard.IsEmpty(); }
  TNetworkClipboard& Clipboard() { return FClipboard; }
  TNetworkClipboard& Template() { return FTemplate; }
  TPropertiesClipboard& InputsClipboard() { return FInputsClipboard; }

 private:
  std::vector<std::unique_ptr<TNetwork>> FNetworks;
  int FActiveIndex = -1;
  TRVCallbackProc FCallbackProc;
  TNetworkClipboard FClipboard;
  TNetworkClipboard FTemplate;
  TPropertiesClipboard FInputsClipboard;
};

// The program's own manager.
TNetworkManager& AppNetworkManager();
