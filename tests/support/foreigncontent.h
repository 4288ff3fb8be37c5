// Content of another maker, who names things as he likes and leaves out what he may: a track that is just a
// road with the path of its lap, no grid, pits or weather of its own, and a car with front-wheel drive. Their
// names have accents, and both lie in archives. Made of the example's files, which it replaces.
#pragma once

#include "support/dataroot.h"

// To be passed to `Session` as its `prepare`.
void UseForeignContent(const StartFolder& folder);

inline constexpr const char foreignTrack[] = "Älvsjö", foreignClass[] = "ÉTÉ";
