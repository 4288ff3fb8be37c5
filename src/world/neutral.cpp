// Answers for what is not built yet: the pieces that stand here are missing.
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

#include "foundation/tracelog.h"
