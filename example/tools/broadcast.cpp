// What makes a race look televised: the helicopter over Larkfield with its flight, and the logos in the
// corner.
#include <numbers>
#include <stdexcept>

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "kit/fontsheet.h"
#include "kit/generator.h"
#include "kit/person.h"
#include "kit/picture.h"
#include "scene/animation.h"

namespace {

// Writes the files for a race's television look: the rotor's pictures, the helicopter's mesh, its
// flight round the track and three logos. MakeContent makes both folders first, because the
// functions after it save into them. Mesh, animation and track are tied together by the name
// HELICOPTER, and the rotor's pictures reach the mesh through its material HELI.
constexpr float turn = 2 * std::numbers::pi_v<float>;
// PaintRotor writes this many pictures, ROTOR00.TGA to ROTOR03.TGA, and the material HELI plays as
// many, so both take the number from here.
constexpr int rotorFrames = 4;

// Four blades that trail a blur.
void PaintRotor(const std::string& folder) {
    for (int frame = 0; frame < rotorFrames; ++frame) {
        Picture picture(128, 128);
        picture.Fill([&](float u, float v) {
            // The angle in turns, times four, gives four equal sectors, one for each blade. Each
            // frame moves them on by a quarter of a sector, 22.5 degrees, so a fifth frame would
            // equal the first and the loop has no jump.
            const float blades = 4 * std::atan2(v - 0.5f, u - 0.5f) / turn + float(frame) / rotorFrames;
            const float blade = Smooth(0.6f, 0.95f, blades - std::floor(blades));
            const float within = 1 - Smooth(0.47f, 0.5f, std::hypot(u - 0.5f, v - 0.5f));
            return Paint{0.08f, 0.08f, 0.1f, (0.18f + 0.6f * blade) * within};
        });
        picture.Save(folder + FormatText("\\ROTOR%02d.TGA", frame));
    }
}

void AddDisc(MeshBuilder& mesh, const Vec3& centre, const Vec3& across, const Vec3& along) {
    // The disc is a single square, and only the picture's alpha makes it round. Across and along
    // are half sizes: lengths of 5 give a square of 10 by 10.
    mesh.Quad({centre - across - along, {0, 0}, {}}, {centre - across + along, {0, 1}, {}},
              {centre + across + along, {1, 1}, {}}, {centre + across - along, {1, 0}, {}});
}

// The helicopter faces -z.
void BuildHelicopter(const std::string& folder) {
    MeshBuilder mesh("HELICOPTER");
    mesh.SetMaterial("HELIGLASS");
    AddRod(mesh, {0, -0.25f, -2.6f}, {0, 0, -1.3f}, 0.4f, 1);
    mesh.SetMaterial("HELIBODY");
    AddRod(mesh, {0, 0, -1.3f}, {0, 0, 0.8f}, 1, 1);
    AddRod(mesh, {0, 0, 0.8f}, {0, 0.4f, 2.2f}, 1, 0.3f);
    AddRod(mesh, {0, 0.4f, 2.2f}, {0, 0.6f, 6.2f}, 0.3f, 0.12f);
    mesh.Box({-0.05f, 0.1f, 5.8f}, {0.05f, 1.7f, 6.4f});
    mesh.SetMaterial("HELIMETAL");
    AddRod(mesh, {0, 0.9f, 0}, {0, 1.7f, 0}, 0.3f, 0.1f);
    for (const float x : {-1.f, 1.f}) {
        AddRod(mesh, {x, -1.4f, -1.9f}, {x, -1.4f, 1.3f}, 0.06f, 0.06f);
        for (const float z : {-1.f, 0.6f}) AddRod(mesh, {x / 2, -0.8f, z}, {x, -1.4f, z}, 0.05f, 0.05f);
    }
    mesh.SetMaterial("HELI");  // the game animates this material's texture while time moves
    AddDisc(mesh, {0, 1.7f, 0}, {5, 0, 0}, {0, 0, 5});
    // The tail rotor stands upright beside the fin: its x of 0.2 keeps it clear of the fin's side
    // at 0.05.
    AddDisc(mesh, {0.2f, 0.9f, 6.1f}, {0, 0.9f, 0}, {0, 0, 0.9f});
    mesh.SmoothNormals(50);
    mesh.Save(folder, {{"HELIBODY", {.shader = "L2SPECULART0", .color = 0xE8B018, .gloss = 0xFFFFFF}},
                       {"HELIGLASS", {.shader = "L2SPECULART0", .color = 0x203040, .gloss = 0xFFFFFF}},
                       {"HELIMETAL", {.color = 0x303034}},
                       {"HELI",
                        {.texture = "ROTOR.TGA",
                         .shader = "L2DIFFUSENOSHADOWT0",
                         .frames = rotorFrames,
                         .framePeriod = 0.03f,
                         .blended = true,
                         .twoSided = true}}});
}

// The helicopter flies round the infield, nose down and leaning into the bend.
void WriteFlight(const std::string& folder) {
    constexpr Vec3 centre{190, 45, -40}, reach{215, 0, 330};  // m
    AnimationFile file;
    file.name = "HELICOPTER";
    file.kind = AnimationFile::boneTracks;
    file.frameTime = 0.5f;
    file.frameCount = 140;
    file.duration = file.frameTime * float(file.frameCount);
    AnimTrack& track = file.tracks.emplace_back(AnimTrack{"HELICOPTER", "", 0, {}});
    for (int frame = 0; frame < file.frameCount; ++frame) {
        // The angle stops one step short of a full turn: the last key is at 69.5 s of 70, and its
        // place is not yet that of the first key, which would otherwise come twice in a loop.
        const float angle = turn * float(frame) / float(file.frameCount);
        const Vec3 place = centre + Vec3(-reach.x * std::cos(angle), 0, reach.z * std::sin(angle));
        // This is the direction of flight, the derivative of place, with both signs turned because
        // the model faces -z. At frame 0 the flight goes towards +z, and the heading is half a
        // turn.
        const float heading = std::atan2(-reach.x * std::sin(angle), -reach.z * std::cos(angle));
        const Quaternion q = EulerToQuaternion(-0.12f, heading, 0.15f);
        track.keys.push_back({file.frameTime * float(frame), place, {}, {q.x, q.y, q.z, q.w}});
    }
    if (file.Save(folder + "\\HELICOPTER.ANM") != 0) throw std::runtime_error(GetEngineError().text);
}

void PaintLogo(const std::string& path, const Paint& ring, std::string_view large, std::string_view small) {
    constexpr Paint navy{0.05f, 0.1f, 0.26f}, white{0.96f, 0.96f, 0.94f};
    constexpr float middle = 64;
    Picture picture = MakeClearPicture(128, 128);
    PaintDisc(picture, middle, middle, 48, ring);
    // Painted over the larger disc, this leaves only a narrow ring of the first colour, so the
    // order of the two matters.
    PaintDisc(picture, middle, middle, 44, navy);
    Lettering(38, 0.92f).PaintCentred(picture, large, middle, 54, white);
    Lettering(14, 0.92f).PaintCentred(picture, small, middle, 83, ring);
    picture.Save(path);
}

}  // namespace

void MakeContent(const std::string& root) {
    const std::string track = root + "\\Forgeyard\\Locations\\Larkfield";
    const std::string shared = root + "\\Installed\\Shared";
    MakeDirectoryTree(track), MakeDirectoryTree(shared);
    PaintRotor(track);
    BuildHelicopter(track);
    WriteFlight(track);
    PaintLogo(shared + "\\KELVANE_LOGO.TGA", {0.95f, 0.72f, 0.1f}, "K2", "KELVANE");
    PaintLogo(shared + "\\AICONTROL_LOGO.TGA", {0.3f, 0.8f, 0.5f}, "AI", "DRIVES");
    PaintLogo(shared + "\\PLUGIN_LOGO.TGA", {0.95f, 0.3f, 0.2f}, "P", "PLUGIN");
}
