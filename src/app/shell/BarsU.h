// What the user has made of the bars. Only those that differ from the shipped ones are kept, so
// that all others get the commands of later versions.
#pragma once

#include "app/shell/MenusU.h"

std::vector<TCommandGroup> UserBars();
void StoreUserBars(const std::vector<TCommandGroup>& bars);
// At the start: brings the bars of an earlier version up to date.
void UpgradeToolbarFile();
