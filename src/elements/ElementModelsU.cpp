#include "elements/ElementModelsU.h"

#include <vector>

#include "elements/BoostersU.h"
#include "elements/ControlValvesU.h"
#include "elements/ProcessEquipmentU.h"
#include "elements/SprinklersU.h"
#include "elements/BendsU.h"
#include "elements/ControlValvesU.h"
#include "elements/JunctionsU.h"
#include "elements/ReliefDevicesU.h"
#include "elements/ResistancesU.h"
#include "elements/RestrictionsU.h"
#include "elements/UserResistanceU.h"
#include "elements/ValvesU.h"

TElementModels ElementModels() {
  static const std::vector<TElementModel> models = [] {
    std::vector<TElementModel> all;
    const TElementModels families[] = {
        // One line for each file of this folder.
        BoosterModels(),   ControlValveModels(), ProcessEquipmentModels(),
        SprinklerModels(), ValveModels(),
        BendModels(),       ControlValveModels(),   JunctionModels(),
        ResistanceModels(), UserResistanceModels(), ValveModels(),
        BendModels(),       ControlValveModels(), JunctionModels(),       ReliefDeviceModels(),
        ResistanceModels(), RestrictionModels(),  UserResistanceModels(), ValveModels(),
    };
    for (const TElementModels family : families)
      all.insert(all.end(), family.begin(), family.end());
    return all;
  }();
  return models;
}
