// How much of the sun the scene hides, measured on the graphics card.
#pragma once

class Texture;

struct SunOcclusion {
    Texture* target = nullptr;     // what the occluders are drawn into
    Texture* intensity = nullptr;  // what follows from it
    bool debugView = false;
};
[[nodiscard]] SunOcclusion* GetSunOcclusion();  // none while the weather has none
