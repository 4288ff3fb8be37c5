// The objects of the track's scene that race control works.
#pragma once

#include <string_view>

#include "foundation/vector.h"

class Animation;
class Instance;

[[nodiscard]] Instance* FindTrackObject(std::string_view name);  // none when the track lacks it
[[nodiscard]] Vec3 GetPlaceOfObject(Instance& object);           // also of one that is modelled in place
void SwitchAnimation(Animation* from, Animation* to);            // either may be missing
