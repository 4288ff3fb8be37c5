// How the picture is exposed at the moment, for what is drawn over it with the scene's own light.
#pragma once

class Texture;

struct HdrState {
    Texture* luminance = nullptr;
    float blackPoint = 0, whitePoint = 1, postGamma = 1;  // of the profile's current element
};

[[nodiscard]] const HdrState* GetHdrState();  // null without HDR processing
