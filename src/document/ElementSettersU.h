// Inputs that name an entry of a database: writing one also takes the data of the entry over into
// the element. What the user edits, pastes, scripts and imports write goes through these.
//
// They answer false, and change nothing, when there is no such element or entry. Names are found in
// any case.
#pragma once

#include <functional>

#include "network/NetworkIntf.h"

class TRVEnvironmentDataSet;

// Any input, by its property id; inputs of the kinds above as their own routines do, others as they
// are. "material;size" sets both of a pipe. False when the value does not exist.
bool SetElementPropertyValue(TNetwork& network, int id, int propertyId, const QVariant& value);
// For scripts, pasted inputs and several elements at once, which reach inputs that the editor would
// hide: whether an element has a value of its own or one from the databases follows what was set
// last. Else a pipe of 4 inch would be calculated with another diameter, until its data are
// refreshed, and a component that was named would have no effect. False also when a pipe keeps its
// size.
bool SetInputAndSource(TNetwork& network, int id, int propertyId, const QVariant& value);
// The second half of it alone.
void ChooseSource(const TElementRow& element, int property);

// With isBurstingDisk the disk that a relief valve has beside its valve.
bool SetElementComponentByName(TNetwork& network, int id, const QString& name,
                               bool isBurstingDisk = false);
// Only within the range of the component, where it has one.
bool SetPumpImpellerDiameter(TNetwork& network, int id, double diameter);
bool SetPumpOperatingSpeed(TNetwork& network, int id, double speed);
// A nominal size, such as "2 inch", and its class, such as "Schedule 40". The other of the two
// stays, so the pair must exist.
bool SetPipeMaterialByName(TNetwork& network, int id, const QString& name);
bool SetPipeSizeByName(TNetwork& network, int id, const QString& className);
// By the number of the nominal size within the kind of pipe, as a list of sizes gives it.
bool SetPipeDimension(TNetwork& network, int id, int nominalSize, const QString& className);
bool SetPipeUseDatabaseRoughness(TNetwork& network, int id, int use);
bool SetPipeRoughnessByName(TNetwork& network, int id, const QString& name);
bool SetPipeUseDatabaseScaling(TNetwork& network, int id, int use);
bool SetPipeScalingByName(TNetwork& network, int id, const QString& name);
bool SetPipeInsulationByName(TNetwork& network, int id, const QString& name);
bool SetNodeFluidByName(TNetwork& network, int id, const QString& name);
bool SetSlurrySolidByName(TNetwork& network, int id, const QString& name);

// A file is linked, or its picture is taken into the network.
bool SetImageElementFile(TNetwork& network, int id, const QString& fileName, bool isLinked);
bool SetSheetElementFile(TNetwork& network, int id, const QString& fileName, bool isLinked);
// For a picture that a user chooses now: a frame that had none shrinks to its proportions.
bool SetNewImageElementFile(TNetwork& network, int id, const QString& fileName, bool isLinked);
// Double quotes become single ones, which files need.
bool SetTextElementText(TNetwork& network, int id, const QString& text);
// The font is that at 100 %; it is drawn at the size of the zoom.
bool SetTextElementFont(TNetwork& network, int id, const QString& font);
// The height of a text follows its lines, and the width until the user has sized the box.
void FitTextElementToText(TNetwork& network, int id);
// A text of several lines or any length, with its corner at the point.
int AddFittedText(TNetwork& network, QPoint corner, const QString& font, const QString& text);

// The defaults of a kind are chosen in the same way: `choose` writes into an element that has them,
// and these are the defaults that differ then, such as a model with the speed of its own.
TPropertyValues GetChangedDefaults(const TRVEnvironmentDataSet& defaults, int kind,
                                   const std::function<void(TNetwork&, int id)>& choose);
