// The pictures with which the path editor shows waypoints: unselected, selected and newly recorded.
#include <cmath>
#include <cstdio>

#include "foundation/smartfile.h"
#include "picture.h"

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

}  // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 2) {
        std::puts("make_waypointmarkers FOLDER: writes the path editor's markers below the folder");
        return 2;
    }
    try {
        const std::string folder = std::string(arguments[1]) + "\\DevFiles";
        MakeDirectoryTree(folder);
        SaveMarker(folder + "\\WP1.TGA", {0.1f, 0.9f, 1});
        SaveMarker(folder + "\\WP2.TGA", {1, 0.15f, 0.1f});
        SaveMarker(folder + "\\WP3.TGA", {1, 0.9f, 0.1f});
    } catch (const std::exception& error) {
        std::fprintf(stderr, "make_waypointmarkers: %s\n", error.what());
        return 1;
    }
    return 0;
}
