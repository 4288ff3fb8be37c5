// The objects of the track's scene that race control moves and switches.
#pragma once

#include <string_view>

#include "foundation/vector.h"

class Animation;
class Instance;

[[nodiscard]] Instance* FindTrackObject(std::string_view name);  // none when the track lacks it
[[nodiscard]] Vec3 GetPlaceOfObject(Instance& object);  // the middle of its mesh, wherever its origin is
void SwitchAnimation(Animation* from, Animation* to);   // either may be missing
