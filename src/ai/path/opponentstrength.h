// How the opponents' strength setting scales their speed on this track.
#pragma once

struct PathSettings;

[[nodiscard]] float GetStrength();  // percent, as the player has set it
[[nodiscard]] float GetSpeedFactor(const PathSettings& track, float strength);
