#include "elements/ElementModelsU.h"

#include <vector>

TElementModels ElementModels() {
  static const std::vector<TElementModel> models = [] {
    std::vector<TElementModel> all;
    const TElementModels families[] = {
        // One line for each file of this folder.
        TElementModels{},
    };
    for (const TElementModels family : families)
      all.insert(all.end(), family.begin(), family.end());
    return all;
  }();
  return models;
}
