// The air that moving vehicles drag along, and that others drive through: the slipstream.
#pragma once

struct DraftingParams;

// A point as a vehicle passes it: metres ahead of its nose, behind its tail, and beside its middle.
struct WakePoint {
    float ahead, behind, beside;
};

// The share of the vehicle's velocity that the air has there; below 0 where it is pushed backwards.
[[nodiscard]] float GetWakeShare(const DraftingParams& params, const WakePoint& point);

// Gives every vehicle that is moved here the wind at its two ends. Simulation thread.
void UpdateWakes();
