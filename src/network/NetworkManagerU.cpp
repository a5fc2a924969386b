#include "network/NetworkManagerU.h"

#include <QFileInfo>
#include <algorithm>

#include "platform/FilesU.h"

QVector<TPropertiesClipboard::TProperty> TPropertiesClipboard::CheckedProperties() const {
  QVector<TProperty> checked;
  std::copy_if(FProperties.begin(), FProperties.end(), std::back_inserter(checked),
               [](const TProperty& property) { return property.Checked; });
  return checked;
}

void TPropertiesClipboard::Check(const QVector<int>& ids) {
  for (TProperty& property : FProperties) property.Checked = ids.contains(property.Id);
}

TNetworkManager& AppNetworkManager() {
  static TNetworkManager manager;
  return manager;
}

void TNetworkManager::SetCallbackProc(const TRVCallbackProc& callback) {
  FCallbackProc = callback;
  for (const auto& network : FNetworks) network->FCallbackProc = callback;
}

void TNetworkManager::SetActiveIndex(int index) {
  if (index >= 0 && index < Count()) FActiveIndex = index;
}

TNetwork* TNetworkManager::GetItem(int index) const {
  return index >= 0 && index < Count() ? FNetworks[index].get() : nullptr;
}

TNetwork* TNetworkManager::GetItem(const QString& fileName) const {
  // A new network has no file yet, only a name.
  const auto pathOf = [](const QString& name) {
    const QString path = QFileInfo(FindPath(name)).canonicalFilePath();
    return path.isEmpty() ? name : path;
  };
  const QString path = pathOf(fileName);
  for (const auto& network : FNetworks)
    if (pathOf(network->FFilename) == path) return network.get();
  return nullptr;
}

int TNetworkManager::GetIndex(const TNetwork* network) const {
  for (int i = 0; i < Count(); ++i)
    if (FNetworks[i].get() == network) return i;
  return -1;
}

TNetwork& TNetworkManager::New(const QString& fileName) {
  FNetworks.push_back(std::make_unique<TNetwork>(fileName, FCallbackProc));
  FActiveIndex = Count() - 1;
  return *FNetworks.back();
}

TNetwork* TNetworkManager::Open(const QString& fileName, const TOpenOptions& options,
                                TOpenResult* result) {
  auto network = std::make_unique<TNetwork>(QString(), FCallbackProc);
  const TOpenResult opened = network->Open(fileName, options);
  if (result) *result = opened;
  if (!opened) return nullptr;
  FNetworks.push_back(std::move(network));
  FActiveIndex = Count() - 1;
  return FNetworks.back().get();
}

TOpenResult TNetworkManager::OpenEx(int index, const QString& fileName,
                                    const TOpenOptions& options) {
  TNetwork* network = GetItem(index);
  if (!network) return {};
  const TOpenResult result = network->Open(fileName, options);
  if (result) FActiveIndex = index;
  return result;
}

std::unique_ptr<TNetwork> TNetworkManager::OpenSimple(const QString& fileName,
                                                      const TOpenOptions& options) {
  auto network = std::make_unique<TNetwork>();
  if (!network->Open(fileName, options)) return nullptr;
  return network;
}

void TNetworkManager::SaveAll() {
  for (const auto& network : FNetworks) network->Save();
}

int TNetworkManager::Close(int index) {
  if (index == -1) index = FActiveIndex;
  if (!GetItem(index)) return -1;
  FNetworks.erase(FNetworks.begin() + index);
  if (index <= FActiveIndex) --FActiveIndex;
  if (FActiveIndex < 0 && Count() > 0) FActiveIndex = 0;
  return FActiveIndex;
}

void TNetworkManager::CloseAll() {
  FNetworks.clear();
  FActiveIndex = -1;
}

void TNetworkManager::Copy() {
  if (TNetwork* network = ActiveNetwork()) network->InternalGetClipDataEx(FClipboard, true);
}

QVector<int> TNetworkManager::Cut() {
  Copy();
  TNetwork* network = ActiveNetwork();
  return network ? network->DeleteSelectedElements() : QVector<int>();
}

void TNetworkManager::InternalSaveAsTemplateData(bool selectedOnly) {
  if (TNetwork* network = ActiveNetwork()) network->InternalGetClipDataEx(FTemplate, selectedOnly);
}
