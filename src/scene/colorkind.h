// The colours of a material, and those that a light gives (all but the last).
#pragma once

struct ColorKind {
    enum : int {
        ambient = 1,
        diffuse = 2,
        specular = 3,
        emissive = 4
    };  // the ambient colour's alpha is the opacity
};

inline constexpr float byteScale = 0.003921569f;  // 1 / 255: a byte of a colour as a part of full light
