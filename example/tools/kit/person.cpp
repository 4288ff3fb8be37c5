#include "kit/person.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "foundation/engineerror.h"
#include "foundation/units.h"
#include "scene/animation.h"

namespace {

// The limbs come in pairs, the left one first. In the mesh each hangs straight down from its joint.
enum Bone {
    torso,
    tool,
    upperArms,
    forearms = upperArms + 2,
    thighs = forearms + 2,
    shins = thighs + 2,
    feet = shins + 2,
    boneCount = feet + 2
};
constexpr const char* boneNames[boneCount] = {"TORSO",     "TOOL",      "ARM_L",   "ARM_R",
                                              "FOREARM_L", "FOREARM_R", "THIGH_L", "THIGH_R",
                                              "SHIN_L",    "SHIN_R",    "FOOT_L",  "FOOT_R"};
// The lengths of upper and lower arm, and of thigh and shin, in m.
constexpr float armPiece = 0.3f, legPiece = 0.435f;
constexpr Vec3 standingHips{0, 0.94f, 0};

constexpr float GetSign(int side) { return side == 0 ? 1.f : -1.f; }
// The joints' places, seen from the hips.
constexpr Vec3 GetShoulder(int side) { return {0.22f * GetSign(side), 0.5f, 0}; }
constexpr Vec3 GetHipJoint(int side) { return {0.1f * GetSign(side), 0, 0}; }

Vec3 GetJointInMesh(int bone) {
    const int side = bone % 2;
    if (bone == torso) return standingHips;
    if (bone == tool) return {};
    if (bone < thighs) return standingHips + GetShoulder(side) - Vec3(0, bone >= forearms ? armPiece : 0, 0);
    return standingHips + GetHipJoint(side) - Vec3(0, legPiece * float((bone - thighs) / 2), 0);
}

// --- the mesh -------------------------------------------------------------------------------------

struct Ring {
    float along, radius;
};

// A body of rings around the line from `origin` in a direction; `depth` flattens it from front to back.
void AddTurned(MeshBuilder& mesh, const Vec3& origin, const Vec3& direction, const std::vector<Ring>& rings,
               float depth = 1) {
    constexpr int sides = 10;
    const Vec3 across =
        Cross(direction, std::abs(direction.z) < 0.9f ? Vec3(0, 0, 1) : Vec3(0, 1, 0)).Normalized();
    const Vec3 deep = Cross(across, direction) * depth;
    const auto corner = [&](const Ring& ring, int side) {
        const float angle = 2 * piF * float(side % sides) / sides;
        const Vec3 outwards = across * std::cos(angle) + deep * std::sin(angle);
        return Corner{origin + direction * ring.along + outwards * ring.radius, {}, {}};
    };
    for (size_t i = 0; i + 1 < rings.size(); ++i)
        for (int side = 0; side < sides; ++side)
            mesh.Quad(corner(rings[i], side), corner(rings[i], side + 1), corner(rings[i + 1], side + 1),
                      corner(rings[i + 1], side));
}

void AddBall(MeshBuilder& mesh, const Vec3& centre, float radius) {
    constexpr int slices = 6;
    std::vector<Ring> rings;
    for (int i = 0; i <= slices; ++i)
        rings.push_back(
            {-radius * std::cos(piF * float(i) / slices), radius * std::sin(piF * float(i) / slices)});
    AddTurned(mesh, centre, {0, 1, 0}, rings);
}

void BeginBone(MeshBuilder& mesh, int bone) {
    mesh.bone = uint8_t(bone);
    mesh.frame = {GetJointInMesh(bone)};
}

void AddLimb(MeshBuilder& mesh, int bone, float length, float upperRadius, float lowerRadius) {
    BeginBone(mesh, bone);
    mesh.SetMaterial("SUIT");
    AddBall(mesh, {}, upperRadius);
    AddRod(mesh, {}, {0, -length, 0}, upperRadius, lowerRadius);
}

void AddBody(MeshBuilder& mesh) {
    constexpr Vec3 up{0, 1, 0};
    constexpr float flat = 0.68f;
    BeginBone(mesh, torso);
    mesh.SetMaterial("SUIT");
    AddTurned(mesh, {}, up, {{-0.11f, 0}, {-0.07f, 0.16f}, {0.02f, 0.185f}, {0.16f, 0.17f}, {0.32f, 0.195f}},
              flat);
    AddTurned(mesh, {}, up, {{0.42f, 0.21f}, {0.53f, 0.2f}, {0.58f, 0.08f}, {0.64f, 0.07f}}, flat);
    mesh.SetMaterial("TRIM");
    AddTurned(mesh, {}, up, {{0.32f, 0.195f}, {0.42f, 0.21f}}, flat);
    mesh.SetMaterial("CREWHELMET");
    AddBall(mesh, {0, 0.73f, 0}, 0.135f);
    mesh.SetMaterial("LEATHER");
    AddBall(mesh, {0, 0.73f, -0.055f}, 0.098f);  // the visor

    for (int side = 0; side < 2; ++side) {
        AddLimb(mesh, upperArms + side, armPiece, 0.062f, 0.05f);
        AddLimb(mesh, forearms + side, armPiece - 0.04f, 0.05f, 0.04f);
        mesh.SetMaterial("TRIM");
        AddBall(mesh, {0, -armPiece, 0}, 0.052f);
        AddLimb(mesh, thighs + side, legPiece, 0.092f, 0.068f);
        AddLimb(mesh, shins + side, legPiece, 0.068f, 0.05f);
        BeginBone(mesh, feet + side);
        mesh.SetMaterial("LEATHER");
        mesh.Box({-0.05f, -0.07f, -0.19f}, {0.05f, 0.02f, 0.07f});
    }
}

// --- postures -------------------------------------------------------------------------------------

struct BonePose {
    Vec3 joint;
    Matrix33 axes;
};
using Pose = std::array<BonePose, boneCount>;

BonePose Point(const Vec3& from, const Vec3& to) {
    BonePose pose{from, {}};
    const Vec3 y = (from - to).Normalized();
    const Vec3 z = Cross(std::abs(y.x) < 0.99f ? Vec3(1, 0, 0) : Vec3(0, -y.x, 0), y).Normalized();
    pose.axes.SetColumn(0, Cross(y, z));
    pose.axes.SetColumn(1, y);
    pose.axes.SetColumn(2, z);
    return pose;
}

// Two pieces of one length reach for a target, the joint between them giving way to one side. Returns how far
// they get.
Vec3 Reach(BonePose& upper, BonePose& lower, const Vec3& root, const Vec3& target, float piece,
           const Vec3& bend) {
    const Vec3 direction = (target - root).Normalized();
    const float half = std::min((target - root).Length() / 2, piece);
    const Vec3 aside = (bend - direction * Dot(bend, direction)).Normalized();
    const Vec3 middle = root + direction * half + aside * std::sqrt(piece * piece - half * half);
    const Vec3 end = root + direction * (2 * half);
    upper = Point(root, middle);
    lower = Point(middle, end);
    return end;
}

Pose Solve(const Posture& posture) {
    Pose pose;
    pose[torso].joint = posture.hips;
    pose[torso].axes.SetEuler(-posture.lean, 0, 0);
    pose[tool].joint = posture.tool;
    pose[tool].axes.SetEuler(posture.toolAngles);
    for (size_t side = 0; side < 2; ++side) {
        const float out = GetSign(int(side));
        Reach(pose[upperArms + side], pose[forearms + side],
              posture.hips + pose[torso].axes * GetShoulder(int(side)), posture.hands[side], armPiece,
              {0.6f * out, -0.6f, 0.5f});
        pose[feet + side].joint =
            Reach(pose[thighs + side], pose[shins + side], posture.hips + GetHipJoint(int(side)),
                  posture.ankles[side], legPiece, {0.3f * out, 0, -1});
    }
    Matrix33 turned;
    turned.SetEuler(0, posture.turn, 0);
    for (BonePose& bone : pose) bone = {posture.place + turned * bone.joint, turned * bone.axes};
    return pose;
}

Posture GetPosture(const std::vector<PostureAt>& postures, float time) {
    const auto next = std::ranges::find_if(postures, [&](const PostureAt& at) { return at.time > time; });
    if (next == postures.begin() || next == postures.end())
        return next == postures.end() ? postures.back().posture : next->posture;
    const Posture &a = next[-1].posture, &b = next->posture;
    const float share = (time - next[-1].time) / (next->time - next[-1].time);
    const float eased = share * share * (3 - 2 * share);
    const auto mix = [&](auto from, auto to) { return from + (to - from) * eased; };
    Posture mixed{mix(a.place, b.place),
                  mix(a.turn, b.turn),
                  mix(a.hips, b.hips),
                  mix(a.lean, b.lean),
                  {},
                  {},
                  mix(a.tool, b.tool),
                  mix(a.toolAngles, b.toolAngles)};
    // The feet take turns when the person walks to another place.
    const float stride = std::min((b.place - a.place).Length(), 1.f) * 0.14f * std::sin(4 * piF * share);
    for (size_t side = 0; side < 2; ++side) {
        mixed.hands[side] = mix(a.hands[side], b.hands[side]);
        mixed.ankles[side] = mix(a.ankles[side], b.ankles[side]);
        mixed.ankles[side].y += std::max(stride * GetSign(int(side)), 0.f);
    }
    return mixed;
}

}  // namespace

void AddRod(MeshBuilder& mesh, const Vec3& from, const Vec3& to, float fromRadius, float toRadius) {
    const float length = (to - from).Length();
    AddTurned(mesh, from, (to - from) / length, {{0, 0}, {0, fromRadius}, {length, toRadius}, {length, 0}});
}

void SavePerson(const std::string& folder, std::string_view name, const Outfit& outfit,
                const std::function<void(MeshBuilder&)>& addTool, MaterialTable looks) {
    MeshBuilder mesh(name);
    for (int i = 0; i < boneCount; ++i) {
        MeshBone& bone = mesh.bones.emplace_back();
        bone.name = boneNames[i];
        bone.rest.flags = bone.bind.flags = 0;
        const Vec3 joint = GetJointInMesh(i);
        for (int axis = 0; axis < 3; ++axis)
            bone.rest.m[3][axis] = joint[axis], bone.bind.m[3][axis] = -joint[axis];
    }
    // Materials are known by their names throughout a scene, so the person's materials get his name.
    mesh.materialSuffix = "_" + std::string(name);
    looks["SUIT"].color = outfit.suit;
    looks["TRIM"].color = outfit.trim;
    looks["CREWHELMET"] = {.shader = "L2SPECULART0", .color = outfit.helmet, .gloss = 0xFFFFFF};
    looks["LEATHER"] = {.shader = "L2SPECULART0", .color = 0x18181C, .gloss = 0x808080};
    AddBody(mesh);
    BeginBone(mesh, tool);
    if (addTool) addTool(mesh);
    mesh.SmoothNormals(50);
    mesh.Save(folder, looks);
}

void SaveAnimation(const std::string& folder, std::string_view name, const std::vector<PostureAt>& postures) {
    constexpr float frameRate = 15;
    AnimationFile file;
    file.name = name;
    file.kind = AnimationFile::boneTracks;
    file.frameTime = 1 / frameRate;
    file.frameCount = std::max(RoundFloatToInt(postures.back().time * frameRate), 1);
    file.duration = file.frameTime * float(file.frameCount);
    for (int i = 0; i < boneCount; ++i) file.tracks.push_back({boneNames[i], "", i, {}});
    for (int frame = 0; frame < file.frameCount; ++frame) {
        const float time = file.frameTime * float(frame);
        const Pose pose = Solve(GetPosture(postures, time));
        for (size_t i = 0; i < pose.size(); ++i) {
            const Quaternion q = pose[i].axes.ToQuaternion();
            file.tracks[i].keys.push_back({time, pose[i].joint, {}, {q.x, q.y, q.z, q.w}});
        }
    }
    if (file.Save(folder + "\\" + std::string(name) + ".ANM") != 0)
        throw std::runtime_error(GetEngineError().text);
}
