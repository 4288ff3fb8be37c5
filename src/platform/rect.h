// A rectangle of pixels; right and bottom lie outside.
#pragma once

#include <cstdint>

namespace platform {

struct Rect {
    int32_t left = 0, top = 0, right = 0, bottom = 0;
    int32_t Width() const { return right - left; }
    int32_t Height() const { return bottom - top; }
    friend bool operator==(const Rect&, const Rect&) = default;
};

}  // namespace platform
