// Answers for what is not built yet: the tool bar.
#include "world/postfx/postfx.h"

void PostFX::CreateBar() {}
void PostFX::DeleteBar() {}
bool PostFX::IsBarOpen() const { return false; }
