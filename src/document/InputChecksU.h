// Inputs that no element can have, such as a pipe shorter than nothing. Typed numbers are kept
// within limits; scripts, files and earlier versions may bring others.
#pragma once

#include <vector>

#include "document/DocumentMessagesU.h"

class TDocument;

// A message for each, of the elements that are switched on, as far as the input is in use.
std::vector<TMessageItem> FindImpossibleInputs(TDocument& document);
// The same for what counts only where fluid flows in. At a known pressure the calculation tells
// whether it does, so ask this after it.
std::vector<TMessageItem> FindImpossibleInflows(TDocument& document);
