// Sounds of a vehicle that follow from its speed alone, also where no model moves it.
#pragma once

struct FrameState;

void AddWindNoise(FrameState& frame, float airSpeed);  // m/s
