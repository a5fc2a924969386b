// The fluid with which new elements begin. Component Defaults keeps its name alone, and the fluid
// may be renamed or deleted by others who share the data.
#pragma once

#include <QString>
#include <optional>

#include "platform/ErrorU.h"

class TDocumentMessages;

// Whether new elements of a kind begin with it, by itself or in a mixture.
bool IsDefaultFluid(const QString& name);
// Lets them begin with the fluid under its new name. False when they begin with others.
bool RenameDefaultFluid(const QString& name, const QString& newName);
// Lets new elements that would begin with a fluid which is gone begin with one that exists, and
// returns what the user must know of that.
std::optional<TError> ReplaceMissingDefaultFluids();
// The same where a document is about to get new elements, which tells its user.
void ReplaceMissingDefaultFluids(TDocumentMessages& messages);
