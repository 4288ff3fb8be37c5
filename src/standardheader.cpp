// Carries the precompiled standard header.
#include "standardheader.h"
