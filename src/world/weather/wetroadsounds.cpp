// A wet road sounds different under the tyres.
#include "game/game.h"
#include "world/specialfx.h"
#include "world/weather/weatherparts.h"

namespace {

// Decides from the water on the road whether tyres should sound wet, then has the main thread swap
// the dry and wet sound numbers of the ground materials; other numbers stay.
void Exchange(int32_t& sound, int32_t from, int32_t to) {
    if (sound == from) sound = to;
}

}  // namespace

// The steps read these sounds, so they must not run meanwhile.
void Weather::SwitchSurfaceSounds() {
    constexpr double noticeable = 0.01, splashing = 0.03;
    constexpr int32_t drySkid = 41, wetSkid = 42;
    const double water = frameSample.GetSurfaceWater(), before = parts->lastSurfaceWater;
    // The old value is kept here, so slow changes add up until they exceed 0.01.
    if (std::fabs(water - before) <= noticeable) return;
    parts->lastSurfaceWater = water;
    const bool wet = water > splashing;
    // With a negative earlier value no side is known yet, so the sounds are set regardless.
    if (before >= 0 && wet == (before > splashing)) return;

    game->RunOnMainThread([wet] {
        constexpr int32_t dryRoll = TerrainMaterial::dry, wetRoll = TerrainMaterial::wet;
        for (TerrainMaterial& ground : specialFX->materials) {
            Exchange(ground.roadSound, wet ? dryRoll : wetRoll, wet ? wetRoll : dryRoll);
            Exchange(ground.secondSound, wet ? drySkid : wetSkid, wet ? wetSkid : drySkid);
        }
    });
}
