// The library behind windows, keyboard and pointer, started when the first of them needs it.
#pragma once

#include "platform/window.h"

union SDL_Event;

namespace platform {

bool StartVideo();  // false without a display
WindowMessage TranslateEvent(const SDL_Event& event);

}  // namespace platform
