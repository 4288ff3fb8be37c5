// Writes the people of the pit crews with their tools and animations. Who stands where, and at which cue of a
// stop he moves, is in the crews' files, Forgeyard\PitCrew\*\PITCREW.SCR.
#include <exception>

#include "foundation/smartfile.h"
#include "kit/generator.h"
#include "kit/person.h"
#include "kit/picture.h"

namespace {

constexpr float quarterTurn = 1.5707964f;
constexpr float releaseTime = 3.6f;  // s from the cue of the release until the car goes
const MaterialTable toolLooks = {{"STEEL", {.shader = "L2SPECULART0", .color = 0x9A9EA4, .gloss = 0xFFFFFF}},
                                 {"RED", {.shader = "L2SPECULART0", .color = 0xC8201A, .gloss = 0x808080}}};

Posture At(Posture posture, const Vec3& place) {
    posture.place = place;
    return posture;
}

// A posture with both hands on the tool. `left` and `right` are their places on it.
Posture Holding(Posture posture, const Vec3& tool, const Vec3& angles, const Vec3& left, const Vec3& right) {
    Matrix33 axes;
    axes.SetEuler(angles);
    posture.tool = tool, posture.toolAngles = angles;
    posture.hands = {tool + axes * left, tool + axes * right};
    return posture;
}

Posture Kneeling(float lean) {
    Posture posture;
    posture.hips = {0, 0.48f, 0.1f};
    posture.lean = lean;
    posture.ankles = {{{0.2f, 0.07f, -0.2f}, {-0.14f, 0.09f, 0.42f}}};
    return posture;
}

Posture Braced(float hipHeight, float lean) {
    Posture posture;
    posture.hips = {0, hipHeight, 0.08f};
    posture.lean = lean;
    posture.ankles = {{{0.2f, 0.07f, -0.12f}, {-0.2f, 0.07f, 0.18f}}};
    return posture;
}

// The wheel changer kneels before a wheel, takes off the nut and the wheel, tightens the new one and raises a
// hand.
void SaveWheelChanger(const std::string& folder) {
    SavePerson(
        folder, "CREWWHEEL", {},
        [](MeshBuilder& mesh) {
            mesh.SetMaterial("RED");
            AddRod(mesh, {0, 0, 0.1f}, {0, 0, -0.1f}, 0.055f, 0.05f);
            AddRod(mesh, {0, 0, 0.06f}, {0, -0.15f, 0.09f}, 0.025f, 0.025f);
            mesh.SetMaterial("STEEL");
            AddRod(mesh, {0, 0, -0.1f}, {0, 0, -0.24f}, 0.025f, 0.04f);
        },
        toolLooks);
    const auto withGun = [](float lean, const Vec3& gun) {
        return Holding(Kneeling(lean), gun, {}, {0.06f, 0, -0.04f}, {-0.02f, -0.1f, 0.08f});
    };
    const auto atWheel = [](float lean, float reach) {
        Posture posture = Kneeling(lean);
        posture.tool = {-0.42f, 0.06f, -0.2f};
        posture.hands = {{{0.27f, 0.42f, -reach}, {-0.27f, 0.42f, -reach}}};
        return posture;
    };
    const Posture ready = withGun(0.25f, {0, 0.62f, -0.36f}), onNut = withGun(0.85f, {0, 0.38f, -0.5f});
    Posture done = withGun(0.05f, {-0.1f, 0.6f, -0.25f});
    done.hands[0] = {0.32f, 1.55f, 0};
    SaveAnimation(folder, "WHEELCHANGE",
                  {{0, ready},
                   {0.5f, onNut},
                   {1.2f, onNut},
                   {1.7f, atWheel(0.9f, 0.7f)},
                   {2.4f, atWheel(0.3f, 0.35f)},
                   {3.3f, atWheel(0.9f, 0.7f)},
                   {3.9f, onNut},
                   {4.9f, onNut},
                   {5.4f, done},
                   {5.6f, done}});
}

// The jack's origin is the axle of its wheels. The operator steps in from the side.
void SaveJackOperator(const std::string& folder) {
    constexpr Vec3 grip{0, 0.85f, 0.65f};
    SavePerson(
        folder, "CREWJACK", {},
        [&](MeshBuilder& mesh) {
            mesh.SetMaterial("STEEL");
            AddRod(mesh, {}, grip, 0.022f, 0.022f);
            AddRod(mesh, grip - Vec3(0.24f, 0, 0), grip + Vec3(0.24f, 0, 0), 0.018f, 0.018f);
            mesh.SetMaterial("RED");
            AddRod(mesh, {-0.22f, 0, 0}, {0.22f, 0, 0}, 0.05f, 0.05f);
            mesh.Box({-0.2f, -0.02f, -0.3f}, {0.2f, 0.01f, 0});
        },
        toolLooks);
    const auto withJack = [&](const Posture& posture, float tilt) {
        return Holding(posture, {0, 0.05f, -1.05f}, {tilt, 0, 0}, grip + Vec3(0.18f, 0, 0),
                       grip - Vec3(0.18f, 0, 0));
    };
    const Posture upright = withJack(Braced(0.88f, 0.35f), 0), lifting = withJack(Braced(0.7f, 0.75f), 0.33f);
    for (const auto& [side, x] : {std::pair{"LEFT", 1.7f}, {"RIGHT", -1.7f}}) {
        const Posture aside = At(upright, {x, 0, 0.2f});
        SaveAnimation(folder, std::string("JACKUP") + side,
                      {{0, aside}, {0.6f, upright}, {1.1f, lifting}, {1.2f, lifting}});
        SaveAnimation(folder, std::string("JACKDOWN") + side,
                      {{0, lifting},
                       {releaseTime - 1.1f, lifting},
                       {releaseTime - 0.7f, upright},
                       {releaseTime, aside},
                       {releaseTime + 0.2f, aside}});
    }
}

void SaveRefueller(const std::string& folder) {
    SavePerson(
        folder, "CREWFUEL", {},
        [](MeshBuilder& mesh) {
            mesh.SetMaterial("RED");
            AddRod(mesh, {0, -0.25f, 0}, {0, 0.2f, 0}, 0.14f, 0.14f);
            AddRod(mesh, {0, 0.2f, 0}, {0, 0.34f, 0}, 0.14f, 0.04f);
            mesh.SetMaterial("STEEL");
            AddRod(mesh, {0, 0.34f, 0}, {0, 0.62f, 0}, 0.035f, 0.03f);
        },
        toolLooks);
    const auto withCan = [](const Posture& posture, const Vec3& can, float tilt) {
        return Holding(posture, can, {-tilt, 0, 0}, {0.17f, 0.05f, 0}, {-0.17f, -0.1f, 0});
    };
    const Posture waiting = At(withCan({}, {0, 1, -0.32f}, 0), {0, 0, 0.6f});
    const Posture pouring = withCan(Braced(0.86f, 0.3f), {0, 1.08f, -0.55f}, 2.3f);
    SaveAnimation(folder, "FUELON", {{0, waiting}, {0.9f, pouring}, {1, pouring}});
    SaveAnimation(folder, "FUELOFF", {{0, pouring}, {1.6f, pouring}, {2.4f, waiting}, {2.5f, waiting}});
}

// The chief holds a sign before the driver's eyes, and swings it up to let him go.
void SaveChief(const std::string& folder) {
    SavePerson(
        folder, "CREWCHIEF", {.suit = 0xE8E8E4, .trim = 0x1C3F94},
        [](MeshBuilder& mesh) {
            mesh.SetMaterial("STEEL");
            AddRod(mesh, {0, 0, 0.3f}, {0, 0, -1.15f}, 0.014f, 0.014f);
            mesh.SetMaterial("RED");
            AddRod(mesh, {-0.01f, 0, -1.32f}, {0.01f, 0, -1.32f}, 0.19f, 0.19f);
        },
        toolLooks);
    const auto withSign = [](float raised) {
        return Holding(Braced(0.9f, 0.15f), {0, 1.08f + 0.15f * raised, -0.35f}, {raised, 0, 0},
                       {0, 0, -0.12f}, {0, 0, 0.14f});
    };
    const Posture stop = withSign(-0.12f), go = withSign(quarterTurn - 0.2f);
    SaveAnimation(folder, "SIGNUP",
                  {{0, stop}, {releaseTime - 0.4f, stop}, {releaseTime, go}, {releaseTime + 0.2f, go}});
}

// The worker holds a hand towards the garage at his right, then waves the car out. The game puts him in the
// car's way, so the animations move him aside, up the lane: backwards when the garages are on the right, else
// forwards.
void SaveExitWorker(const std::string& folder) {
    constexpr float aside = 2.2f;  // m
    SavePerson(folder, "PITEXITWORKER", {});
    for (const auto& [side, back] : {std::pair{"LEFT", -aside}, {"RIGHT", aside}}) {
        const auto signal = [&](float out, float y, float z) {
            Posture posture = At({}, {0, 0, back});
            posture.hands[1] = {-out, y, z};
            return posture;
        };
        const Posture hold = signal(0.7f, 1.62f, -0.1f), outwards = signal(0.75f, 1.3f, -0.2f),
                      inwards = signal(-0.1f, 1.35f, -0.4f);
        SaveAnimation(folder, std::string("HOLD") + side,
                      {{0, hold}, {1, signal(0.7f, 1.56f, -0.14f)}, {2, hold}});
        SaveAnimation(folder, std::string("PITEXIT") + side,
                      {{0, hold},
                       {0.4f, inwards},
                       {0.8f, outwards},
                       {1.2f, inwards},
                       {1.6f, outwards},
                       {2, inwards},
                       {2.4f, outwards}});
    }
}

// The object that the crew is attached to: tape on the ground at both sides of each axle. Its origin is 0.4 m
// above the ground.
void SaveMarks(const std::string& folder) {
    MeshBuilder mesh("STARTBOX");
    mesh.SetMaterial("CREWTAPE");
    for (const float x : {-1.2f, 1.2f})
        for (const float z : {-1.23f, 1.32f})
            mesh.Box({x - 0.2f, -0.4f, z - 0.04f}, {x + 0.2f, -0.385f, z + 0.04f});
    mesh.Save(folder, {{"CREWTAPE", {.color = 0xF2B81A}}});
}

}  // namespace

void MakeContent(const std::string& root) {
    const std::string folder = root + "\\Forgeyard\\PitCrew";
    MakeDirectoryTree(folder);
    for (const auto save : {SaveWheelChanger, SaveJackOperator, SaveRefueller, SaveChief, SaveExitWorker,
                            SaveMarks, SavePlainPicture})
        save(folder);
}
