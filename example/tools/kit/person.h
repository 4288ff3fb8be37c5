// A person of rigid limbs, and the animations that move them. He stands at the origin and looks along -z; his
// left is +x.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "kit/meshbuilder.h"

// Where hands and feet are; elbows and knees follow. Metres and radians, in the person's own axes.
struct Posture {
    Vec3 place;  // the origin of these axes in the mesh
    float turn = 0;
    Vec3 hips{0, 0.93f, 0};
    float lean = 0;                                                                // rad, forwards
    std::array<Vec3, 2> hands{{{0.26f, 0.84f, -0.04f}, {-0.26f, 0.84f, -0.04f}}};  // left, right
    std::array<Vec3, 2> ankles{{{0.13f, 0.07f, 0}, {-0.13f, 0.07f, 0}}};
    Vec3 tool, toolAngles;  // of what he carries
};

struct PostureAt {
    float time;  // s
    Posture posture;
};

struct Outfit {
    uint32_t suit = 0x1C3F94, trim = 0xF2B81A, helmet = 0xECECE8;
};

// `addTool` may add what he carries, around an origin of its own and with materials from `toolLooks`.
void SavePerson(const std::string& folder, std::string_view name, const Outfit& outfit,
                const std::function<void(MeshBuilder&)>& addTool = {}, MaterialTable toolLooks = {});

// Eases from each posture to the next; the last one's time is the length. The file is `name` with ".ANM".
void SaveAnimation(const std::string& folder, std::string_view name, const std::vector<PostureAt>& postures);

// A closed, round piece from one point to another.
void AddRod(MeshBuilder& mesh, const Vec3& from, const Vec3& to, float fromRadius, float toRadius);
