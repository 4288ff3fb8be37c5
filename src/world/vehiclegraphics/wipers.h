// Wipers, and the rain on the glass that they wipe.
#pragma once

#include <array>
#include <vector>

#include "world/cockpit/cockpitinfo.h"

class Animation;
class Instance;
class Material;
class Mesh;
struct MeshPart;

enum WiperState { wiperOff, wiperNormal, wiperFast };

// One wiper, as it is seen from outside and from the cockpit.
struct WiperSlot {
    std::vector<Animation*> animations;
    std::array<float, 2> rates{};  // normal, fast
    int state = wiperOff;
    float speed = 0;  // the present rate, which rises slowly

    void Find(const Instance* own, const Instance* cockpit);
    void Update(float frameTime);
};

// The rain on the panes of the cockpit, or on those of the body: meshes named "rain_plane". The material's
// stage 1 shows how wet they are and the wiper's sweep, stage 2 the drops.
class RainGlassZone {
  public:
    enum Rain { none, light, heavy };

    void Find(Instance* owner, const CockpitInfo& info, size_t zone);
    void SetRain(Rain rain);  // each frame
    void SetWiperMode(int mode);

    bool restart = false;                        // the rain has changed: its animation begins again
    std::array<float, 2> textureRates{0.5f, 1};  // of the sweep's texture: normal, fast

  private:
    struct RainMaterialState {
        Material* material = nullptr;
        std::vector<MeshPart*> parts;
    };
    void ShowRain(MeshPart& part, Rain rain) const;

    Mesh* rainPlane = nullptr;
    std::vector<RainMaterialState> materials;
    std::array<RainFrames, 4> frames;
    int wiperMode = wiperOff;
};
