// How many samples a pixel may have, and how a request for several is written.
#pragma once

// By its bit in the driver's mask. Two bits are exchanged there.
constexpr int SamplesOfRequestBit(int bit) { return bit == 1 ? 4 : bit == 2 ? 3 : bit + 2; }
constexpr int mostSamples = 16;
