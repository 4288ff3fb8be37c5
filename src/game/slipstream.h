// The air that moving vehicles drag along, and that others drive through: the slipstream.
#pragma once

struct DraftingParams;

// Where a point lies from a vehicle: metres ahead of its nose, behind its tail, and beside its middle line.
struct WakePoint {
    float ahead, behind, beside;
};

// The share of the vehicle's velocity that the air has at the point; below 0 where it flows backwards.
[[nodiscard]] float GetWakeShare(const DraftingParams& params, const WakePoint& point);

// Sets the wind at the nose and at the tail of every vehicle that this process moves. Simulation thread.
void UpdateWakes();
