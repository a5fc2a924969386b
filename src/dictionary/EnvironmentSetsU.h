// Environment sets are files in the user's preferences folder. Each holds the property definitions
// with the user's own default values, outputs and result units; the user switches between them. Two
// standard sets, one for each unit system, are written when they are missing.
#pragma once

#include <optional>

#include "dictionary/EnvironmentDataSetU.h"
#include "foundation/Environment.Settings.h"
#include "platform/ErrorU.h"

constexpr char StandardSetSI[] = "System International.rvs";
constexpr char StandardSetUS[] = "US Basic.rvs";

// The file names of the sets in a folder, sorted; with namesOnly without their extension.
QStringList GetEnvironmentSetFiles(const QString& folder, bool namesOnly);

// Loads a set by its name in the folder or by its path; the settings then name it as the one in
// use. What the user chose in it goes into the definitions of today; a set of an earlier version is
// written back so, the old file staying beside it as ".bak". Throws when the file is missing,
// damaged or something else; the set in use and the settings stay as they were.
void LoadEnvironmentSetFile(TRVEnvironmentSettings& settings, TRVEnvironmentDataSet& dataset,
                            const QString& folder, const QString& nameOrPath);

// The same at start-up: writes the standard sets where they are missing, and when the set cannot be
// loaded takes a standard one, of the same unit system if it can, which is written anew if need be.
// Returns what the user must know of that. Throws when none can be had.
std::optional<TError> LoadEnvironmentSet(TRVEnvironmentSettings& settings,
                                         TRVEnvironmentDataSet& dataset, const QString& folder,
                                         const QString& nameOrPath);

// Saves the set in use under its name; its file as it was stays beside it as ".bak". Of a set that
// came from this file only what was chosen since is written: what another window stored meanwhile
// stays.
void SaveEnvironmentSet(const TRVEnvironmentSettings& settings, TRVEnvironmentDataSet& dataset,
                        const QString& folder);

void WriteStandardEnvironmentSet(const QString& fileName, TUnitSystem system);

// The unit system that a set was made for: the one that has more of its default units.
TUnitSystem UnitSystemOfSet(const TRVEnvironmentDataSet& set);

// The definitions of today with what the user chose in a set.
std::unique_ptr<TRVEnvironmentDataSet> UpgradeEnvironmentSet(const TRVEnvironmentDataSet& old,
                                                             TUnitSystem system, int oldVersion);
