#include "elements/ElementModelsU.h"

#include <vector>

#include "elements/BendsU.h"
#include "elements/BoostersU.h"
#include "elements/ControlValvesU.h"
#include "elements/JunctionsU.h"
#include "elements/ProcessEquipmentU.h"
#include "elements/ReliefDevicesU.h"
#include "elements/ResistancesU.h"
#include "elements/RestrictionsU.h"
#include "elements/SprinklersU.h"
#include "elements/UserResistanceU.h"
#include "elements/ValvesU.h"
#include "elements/VesselsU.h"

TElementModels ElementModels() {
  static const std::vector<TElementModel> models = [] {
    std::vector<TElementModel> all;
    const TElementModels families[] = {
        // One line for each file of this folder.
        BendModels(),              //
        BoosterModels(),           //
        ControlValveModels(),      //
        JunctionModels(),          //
        ProcessEquipmentModels(),  //
        ReliefDeviceModels(),      //
        ResistanceModels(),        //
        RestrictionModels(),       //
        SprinklerModels(),         //
        UserResistanceModels(),    //
        ValveModels(),             //
        VesselModels(),            //
    };
    for (const TElementModels family : families)
      all.insert(all.end(), family.begin(), family.end());
    return all;
  }();
  return models;
}
