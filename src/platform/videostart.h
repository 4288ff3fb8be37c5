// The library behind windows, keyboard and pointer, started when the first of them needs it.
#pragma once

namespace platform {

bool StartVideo();  // false without a display

}  // namespace platform
