// How many samples a pixel may have, and how a request for several is written.
#pragma once

// The number of samples that a bit of the driver's mask stands for. The bits for 3 and 4 samples have changed
// places.
constexpr int SamplesOfRequestBit(int bit) { return bit == 1 ? 4 : bit == 2 ? 3 : bit + 2; }
constexpr int mostSamples = 16;
