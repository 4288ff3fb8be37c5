// What VFX::Terrain carries: smoke, dust and brake glow in a few bytes. `VehicleGraphics::PackState` packs
// them.
#pragma once

#include "world/vehiclegraphics/vehiclegraphics.h"

struct GameEvent;

void UnpackGraphicsState(const PackedGraphicsState& packed, VehicleEffects& effects);
void PostGraphicsState(const PackedGraphicsState& packed, int slot, float now);
// False for an event of another length.
bool ReadGraphicsState(const GameEvent& event, PackedGraphicsState& packed);
