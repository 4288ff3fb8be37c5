// Sounds of a vehicle that follow from its speed alone, so that a replayed vehicle has them too.
#pragma once

struct FrameState;

void AddWindNoise(FrameState& frame, float airSpeed);  // m/s
