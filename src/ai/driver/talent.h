// The talents of the AI drivers: the trees of all talent files of the loaded mod.
#pragma once

#include "foundation/keyvalue.h"

inline KeyValueTree talentTree;
