// Moves nodes apart that lie on top of each other, as those of a plant do that is seen from one
// side.
#pragma once

class TNetwork;

// In steps, until nothing touches or so many further passes were made.
void RemoveNodeOverlaps(TNetwork& network, int passLimit);
