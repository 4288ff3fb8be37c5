// Answers for what is not built yet: the pieces that stand here are missing.
#include "world/effects/reaction.h"
#include "world/postfx/hdrstate.h"
#include "world/postfx/postfx.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

#include "foundation/tracelog.h"

void SpecialFX::AddWallSkid(const Vec3&, const Vec3&, float) {}
const HdrState* GetHdrState() { return nullptr; }
void SpecialFX::EmitTireEffects(const VehicleEffects::Wheel&, const TerrainMaterial&, const Emission&) {}
void SpecialFX::EmitEngineEffects(const std::array<float, 3>&, const Emission&) {}
void SpecialFX::UpdateSkids(int, int, const TerrainMaterial&, const Vec3&, const Vec3&) {}
void Reaction::Parse(const ConfigLine&) {}
bool Reaction::Equals(const Reaction&) { return false; }
void Reaction::CreateParticles(int, bool) {}
void Reaction::Update() {}
void Reaction::ReleaseAllParticles() {}
void Reaction::Release() {}
void PostFX::Init(Scene*, bool, bool, const std::vector<FoundFile>&) {}
void PostFX::Restart() {}
void PostFX::Update(double) {}
void PostFX::ResetHistory() {}
void PostFX::Release() {}
