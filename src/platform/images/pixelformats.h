// Pictures as colours, read from the pixels of any format and written to them.
#pragma once

#include <cstring>

#include "platform/opengl/private.h"

namespace platform {

template <class T>
T Load(const uint8_t* from, int index = 0) {
    T value;
    std::memcpy(&value, from + size_t(index) * sizeof(T), sizeof(T));
    return value;
}

struct Picture {  // of one depth slice
    int width, height;
    std::vector<Color> colors;
    Color& At(int x, int y) { return colors[size_t(y) * size_t(width) + size_t(x)]; }
};

bool CanConvert(SurfaceFormat format);
void Encode(SurfaceFormat format, const Color& c, uint8_t* p);
Picture ReadPicture(DeviceImage& image, int level, const uint8_t* pixels, const Rect& part);
void WritePicture(DeviceImage& image, int level, uint8_t* pixels, const Rect& part, Picture& picture);

}  // namespace platform
