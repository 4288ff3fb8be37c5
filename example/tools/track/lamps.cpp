/*
 * Sets masts evenly along the left side of a track and writes their meshes along with the scene
 * text for lights and instances. FindMasts gives the distances; for each, a frame at the foot
 * leads to a tilted frame at the head, in which both the lamp box and its glow are built. All
 * masts gather in one mesh that is saved after the loop, while each glow is a mesh of its own,
 * named after its light.
 */
#include "track/lamps.h"

#include <stdexcept>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "track/fittings.h"
#include "track/looks.h"

namespace {

constexpr float spacing = 62, height = 21;  // m
constexpr float leaning = 0.6f;             // of the lamps towards the road, radians
constexpr float halfWidth = 1.7f, halfHeight = 0.8f;

// The foot of a mast: behind the left rail, or behind the grandstand where there is one.
Frame FindFoot(const TrackLine& track, float distance) {
    return StandingAt(track, distance, track.LeftEnd() - (track.IsAtStand(distance) ? 18 : 2));
}

// The frame of the lamps on a mast, which shine along its x axis.
Frame FindHead(const Frame& foot) {
    const float sine = std::sin(leaning), cosine = std::cos(leaning);
    // The x axis leans down towards the road, about 0.83 across for 0.56 down. The y axis turns by
    // the same angle, so the two stay at right angles.
    return {foot.Place({0.4f, height, 0}), foot.Turn({cosine, -sine, 0}), foot.Turn({sine, cosine, 0}),
            foot.z};
}

void AddMast(MeshBuilder& mesh, const Frame& foot) {
    mesh.frame = foot;
    mesh.SetMaterial("WALLMETAL");
    // The post starts 3 m below the foot, so that uneven ground shows no gap under it.
    mesh.Box({-0.2f, -3, -0.2f}, {0.2f, height / 2, 0.2f}, 6);
    mesh.Box({-0.12f, height / 2, -0.12f}, {0.12f, height, 0.12f}, 6);
    mesh.frame = FindHead(foot);
    mesh.Box({-0.3f, -halfHeight, -halfWidth}, {0, halfHeight, halfWidth}, 6);
}

void SaveGlow(const std::string& folder, const std::string& name, const Frame& head) {
    constexpr int columns = 4, rows = 2;
    constexpr float side = 0.66f;
    MeshBuilder mesh(name);
    mesh.frame = head;
    mesh.SetMaterial("LAMPGLOW");
    for (int lamp = 0; lamp < columns * rows; ++lamp) {
        // Centres the lamps in equal cells of the box: rows at y = -0.4 and 0.4, columns 0.85 m
        // apart from z = -1.275 to 1.275.
        const float y = (float(lamp / columns) + 0.5f) * 2 * halfHeight / rows - halfHeight;
        const float z = (float(lamp % columns) + 0.5f) * 2 * halfWidth / columns - halfWidth;
        mesh.Box({0, y - side / 2, z - side / 2}, {0.25f, y + side / 2, z + side / 2});
    }
    mesh.Save(folder, looks);
}

std::string DescribeLight(const std::string& name, const Vec3& place, const char* look) {
    return FormatText("LIGHT=%s {\n  TYPE=OMNI\n  POS=(%.1f,%.1f,%.1f)\n  %s\n  ACTIVE=FALSE\n}\n",
                      name.c_str(), place.x, place.y, place.z, look);
}

std::string DescribeInstance(const std::string& name) {
    return FormatText("INSTANCE=%s {\n  MESHFILE=%s.GMT\n}\n", name.c_str(), name.c_str());
}

}  // namespace

std::vector<float> FindMasts(const TrackLine& track) {
    const int count = int(track.length / spacing);
    std::vector<float> masts;
    // Each mast stands in the middle of an equal share of the lap, so the gap across the start
    // line matches the others: 1000 m gives 16 masts 62.5 m apart, the first at 31.25 m.
    for (int i = 0; i < count; ++i) masts.push_back(track.length * (float(i) + 0.5f) / float(count));
    return masts;
}

void BuildFloodlights(const std::string& folder, const TrackLine& track) {
    std::string lights =
        DescribeLight("LIGHTNING0", track.At(0).position + Vec3{0, 400, 0}, "RANGE=(0,4000)");
    std::string instances = DescribeInstance("MASTS");
    MeshBuilder masts("MASTS");
    for (int i = 0; const float distance : FindMasts(track)) {
        const std::string name = FormatText("NIGHTLIGHT%02d", i++);
        const Frame foot = FindFoot(track, distance);
        AddMast(masts, foot);
        SaveGlow(folder, name + "GLOW", FindHead(foot));
        instances += DescribeInstance(name + "GLOW");
        // The light shines all around, so it hangs where the lamps aim: over the road.
        lights += DescribeLight(name, track.At(distance).position + Vec3{0, height, 0},
                                "RANGE=(0,105) COLOR=(255,244,222)");
    }
    masts.Save(folder, looks);
    if (!WriteBinaryFile(folder + "\\NIGHTLIGHTS.INC", lights + instances))
        throw std::runtime_error("cannot write NIGHTLIGHTS.INC");
}
