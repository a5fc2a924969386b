// The whole JSON library, which takes seconds to compile: include it in sources only, and only
// where a TJson is built or walked.
#pragma once

#include <nlohmann/json.hpp>

#include "foundation/JsonU.h"
