// A car seen from its front left, without a graphics device. What each pixel shows is found once; it is then
// coloured for one livery after the other.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "kit/meshbuilder.h"
#include "kit/picture.h"

class Portrait {
  public:
    static constexpr int width = 1120, height = 560;

    explicit Portrait(const MaterialTable& materials) : looks(materials), pixels(width * height) {}

    void Add(const MeshBuilder& mesh, const Vec3& place = {});
    // Paints the car in a livery, with its shadow, on a transparent ground. The livery's pictures are named
    // like the default one's.
    Picture Develop(const std::string& folder, const std::string& livery);

  private:
    struct Pixel {
        const MaterialLook* look = nullptr;
        float nearness = 0;  // 1/m
        Uv uv;
        Vec3 normal;
        bool shadowed = false;  // the ground there lies in the car's shadow
    };

    const std::vector<float>& GetShadow();

    const MaterialTable& looks;
    std::vector<Pixel> pixels;
    std::vector<float> shadow;
};
