// Answers for what is not built yet: the pieces that stand here are missing.
#include "platform/tweakbar.h"

namespace platform {

bool StartToolBars(void*) { return false; }
void SetToolBarArea(int, int) {}
void DrawToolBars() {}
void EndToolBars() {}

}  // namespace platform
