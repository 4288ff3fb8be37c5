// Answers for what is not built yet: the pieces that stand here are missing.
#include "world/postfx/hdrstate.h"
#include "world/postfx/postfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

#include "foundation/tracelog.h"

const HdrState* GetHdrState() { return nullptr; }
void PostFX::Init(Scene*, bool, bool, const std::vector<FoundFile>&) {}
void PostFX::Restart() {}
void PostFX::Update(double) {}
void PostFX::ResetHistory() {}
void PostFX::Release() {}
