// The mirrors of a cockpit: the meshes that show the rear view, and the plane in which the eye is reflected.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "foundation/vector.h"

class Instance;
class Mesh;

class CockpitMirror {
  public:
    // Which part of the rear view the mirror shows, and how far it is moved from its place (m).
    struct Setting {
        float horizontal = 0, vertical = 0, size = 1;
        Vec3 offset;
        bool operator==(const Setting&) const = default;
    };

    void Find(Instance& cockpit, std::string_view name);
    void Apply(const Setting& setting);

  private:
    struct RestVertex {
        Vec3 position;
        float u = 0, v = 0;
        bool isGlass = false;
    };
    void RememberVertices();

    Mesh* mesh = nullptr;
    Setting applied;
    std::vector<RestVertex> rest;
};

// The plane that mirrors the driver's eye, in the vehicle's axes.
struct MirrorPlane {
    Vec3 point, normal;         // a normal of zero: there is no plane
    std::array<Vec3, 4> edges;  // the middles of its edges: left, right, top, bottom

    // Lays the plane so that the eye's image is at the mirror's position, and the edges so that the eye sees
    // that width and height between them (rad).
    void Setup(const Vec3& eye, const Vec3& mirror, float width, float height);
    Vec3 Reflect(const Vec3& eye) const { return eye + normal * (2 * Dot(normal, point - eye)); }
};

[[nodiscard]] float GetAngleBetween(const Vec3& eye, const Vec3& a, const Vec3& b);  // rad
