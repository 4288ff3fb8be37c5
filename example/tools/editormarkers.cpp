// What the editors put into the scene: the pictures of waypoints, unselected, selected and newly recorded,
// and the meshes of cameras, activation zones and control points.
#include <cmath>

#include "foundation/smartfile.h"
#include "kit/generator.h"
#include "kit/meshbuilder.h"
#include "kit/picture.h"

namespace {

// A diamond with a dark rim that stands on the picture's middle, which is where the waypoint lies.
void SaveMarker(const std::string& path, const Paint& paint) {
    Picture picture(64, 64);
    picture.Fill([&](float u, float v) {
        const float out = std::abs(u - 0.5f) / 0.2f + std::abs(v - 0.26f) / 0.24f;
        Paint marker = Mix(paint, paint * 0.15f, Smooth(0.68f, 0.78f, out));
        marker.a = 1 - Smooth(0.92f, 1, out);
        return marker;
    });
    picture.Save(path);
}

// Markers are drawn without light, so each face brings its shade in its corners' colour.
class Marker {
  public:
    Marker(const char* name, const Paint& colour) : mesh(name), material(name), paint(colour) {
        mesh.SetMaterial(material);
    }

    // A body between two squares around the z axis, each given by its place and half its side.
    void Prism(float fromZ, float fromSize, float toZ, float toSize) {
        const auto corner = [](int i, float z, float size) {
            return Vec3((i + 1) & 2 ? size : -size, i & 2 ? size : -size, z);
        };
        const auto from = [&](int i) { return corner(i, fromZ, fromSize); };
        const auto to = [&](int i) { return corner(i, toZ, toSize); };
        for (int i = 0; i < 4; ++i) Face(from(i), to(i), to(i + 1), from(i + 1));
        Face(from(0), from(1), from(2), from(3));
        Face(to(3), to(2), to(1), to(0));
    }

    // A band around the origin, of radius 1, seen from both sides.
    void Ring() {
        constexpr int pieces = 48;
        const auto at = [](int i, float y) {
            const float angle = 6.2831853f * float(i) / pieces;
            return Vec3(std::cos(angle), y, std::sin(angle));
        };
        for (int i = 0; i < pieces; ++i)
            for (const auto& [a, b] : {std::pair{i, i + 1}, {i + 1, i}})
                Face(at(a, 0.3f), at(a, 0.38f), at(b, 0.38f), at(b, 0.3f));
    }

    void Save(const std::string& folder) const { mesh.Save(folder, {{material, {}}}); }

  private:
    void Face(const Vec3& a, const Vec3& b, const Vec3& c, const Vec3& d) {
        const Vec3 normal = Cross(c - a, d - b).Normalized();
        const Paint lit = paint * (0.7f + 0.3f * std::abs(normal.y) - 0.15f * std::abs(normal.z));
        const uint32_t color =
            0xFF000000 | uint32_t(lit.r * 255) << 16 | uint32_t(lit.g * 255) << 8 | uint32_t(lit.b * 255);
        mesh.Quad({a, {}, {}, color}, {b, {}, {}, color}, {c, {}, {}, color}, {d, {}, {}, color});
    }

    MeshBuilder mesh;
    std::string material;
    Paint paint;
};

// The marker of a camera that looks along +z. All of it lies behind the camera's eye, so that it is not in
// the camera's own picture.
void SaveCamera(const std::string& folder, const char* name, const Paint& paint, float length) {
    Marker marker(name, paint);
    marker.Prism(-length, 0.22f * length, -0.35f * length, 0.22f * length);
    marker.Prism(-0.35f * length, 0.08f * length, 0, 0.25f * length);
    marker.Save(folder);
}

void SaveCameraMarkers(const std::string& folder) {
    constexpr Paint selected{1, 0.15f, 0.1f};
    constexpr float onboard = 0.3f, trackside = 2.5f;  // m
    SavePlainPicture(folder);
    SaveCamera(folder, "localCAM", {0.2f, 1, 0.4f}, onboard);
    SaveCamera(folder, "localCAMsel", selected, onboard);
    SaveCamera(folder, "staticCAM", {0.1f, 0.9f, 1}, trackside);
    SaveCamera(folder, "staticCAMsel", selected, trackside);
    SaveCamera(folder, "trackCAM", {1, 0.9f, 0.1f}, trackside);
    SaveCamera(folder, "trackCAMsel", selected, trackside);
    for (const auto& [name, paint] :
         {std::pair{"activation", Paint{0.2f, 1, 0.4f}}, {"activationb", {1, 1, 1}}}) {
        Marker zone(name, paint);
        zone.Ring();
        zone.Save(folder);
    }
    for (const auto& [name, paint] :
         {std::pair{"ctrlpoint", Paint{0.3f, 0.4f, 1}}, {"ctrlpointsel", selected}}) {
        Marker point(name, paint);
        point.Prism(-0.25f, 0.25f, 0.25f, 0.25f);
        point.Save(folder);
    }
}

}  // namespace

void MakeContent(const std::string& root) {
    const std::string folder = root + "\\DevFiles";
    MakeDirectoryTree(folder);
    SaveMarker(folder + "\\WP1.TGA", {0.1f, 0.9f, 1});
    SaveMarker(folder + "\\WP2.TGA", {1, 0.15f, 0.1f});
    SaveMarker(folder + "\\WP3.TGA", {1, 0.9f, 0.1f});
    SaveCameraMarkers(folder);
}
