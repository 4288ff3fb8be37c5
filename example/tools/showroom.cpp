// The showrooms: one round studio by night and by day, each as an archive with a picture for the menus. Light
// and shade are painted on, so that only the car is lit.
#include <cmath>
#include <numbers>

#include "foundation/smartfile.h"
#include "kit/generator.h"
#include "kit/meshbuilder.h"
#include "kit/packarchive.h"
#include "kit/picture.h"

namespace {

// The scene file and three meshes are made once, and a copy of that list goes to WriteShowroom for
// each entry of `studios`, which adds textures painted in that studio's colours and packs them
// together. The painters work in metres and share these sizes with the mesh builders, so that a
// changed radius or height moves picture and mesh alike. The meshes pass through the output folder
// as loose files, so it has to exist before they are built.
constexpr float fullTurn = 2 * std::numbers::pi_v<float>;
constexpr float tableRadius = 2.75f, roomRadius = 9, wallHeight = 5;  // m
constexpr int segments = 96, wallPanels = 8;
constexpr Paint gold{0.96f, 0.72f, 0.1f};

struct Studio {
    const char* name;
    Paint dark, light;  // of floor and wall, far from the lamps and under them
};
constexpr Studio studios[] = {{"Midnight", {0.035f, 0.06f, 0.125f}, {0.17f, 0.25f, 0.43f}},
                              {"Noon", {0.52f, 0.57f, 0.66f}, {0.88f, 0.9f, 0.94f}}};

// The keys must match the names given to SetMaterial, and the textures the names under which
// WriteShowroom packs its pictures.
const MaterialTable looks = {{"WALL", {.texture = "STUDIO_WALL.TGA", .shader = "L2NOLIGHTINGT0"}},
                             {"FLOOR", {.texture = "STUDIO_FLOOR.TGA", .shader = "L2NOLIGHTINGT0"}},
                             {"TABLE", {.texture = "STUDIO_TABLE.TGA", .shader = "L2NOLIGHTINGT0"}}};

// --- pictures ---------------------------------------------------------------------------------------

// 1 where `value` is within half of `width` from `middle`, else 0, with an edge as wide as `softness`.
float Band(float value, float middle, float width, float softness) {
    // The edges are passed in falling order, so the result is highest at the middle. With a width
    // of 0.016 and a softness of 0.002 a stripe is full up to 0.008 from its middle and gone at
    // 0.010.
    return Smooth(width / 2 + softness, width / 2, std::abs(value - middle));
}

// Paints a picture with a little grain, without which the dark gradients would show steps.
Picture PaintPicture(int width, int height, const std::function<Paint(float u, float v)>& painter) {
    Picture picture(width, height);
    picture.Fill([&](float u, float v) {
        // One grain value serves all three colours, so that it changes the brightness and not the
        // hue.
        const float grain = (Chance(int(u * float(width)), int(v * float(height)), 1) - 0.5f) / 200;
        const Paint paint = painter(u, v);
        return Paint{paint.r + grain, paint.g + grain, paint.b + grain, paint.a};
    });
    return picture;
}

// One panel: light from below, and two stripes that lean like those of the wordmark.
Paint PaintWall(const Studio& studio, float u, float v) {
    // v runs downwards: 0 is the top of the wall at 5 m, 1 its foot. BuildWall lays the picture on
    // the same way.
    const float height = (1 - v) * wallHeight;
    // The cosine makes one whole cycle across the panel, 0.82 at both edges and 0.42 in the middle
    // at the foot, so neighbouring panels meet without a seam.
    const float glow = std::exp(-height * 0.9f) * (0.62f + 0.2f * std::cos(u * fullTurn));
    const float across = u - 0.045f * height;
    const float stripes = Band(across, 0.46f, 0.016f, 0.002f) + Band(across, 0.495f, 0.016f, 0.002f);
    // Half of 1.1 to each side of 1 lets the stripes run from 0.45 to 1.55 m above the floor.
    const Paint wall =
        Mix(Mix(studio.dark, studio.light, glow), gold, stripes * Band(height, 1, 1.1f, 0.01f));
    return Mix(wall, studio.light, Smooth(0.12f, 0, height));
}

// Adds up three lights by distance from the centre in metres: the pool under the lamps, the glow
// of the wall from 5.5 m outwards, and a trace of gold at the table's rim. At 2.75 m the pool is
// 0.68 and gives a mix of 0.58; at 9 m almost all of the 0.43 comes from the wall.
Paint PaintFloor(const Studio& studio, float radius) {
    const float pool = std::exp(-std::pow(radius / 4.4f, 2.0f));
    const float wallGlow = 0.42f * Smooth(5.5f, roomRadius, radius);
    const float rimGlow = 0.1f * std::exp(-std::abs(radius - tableRadius) * 5);
    return Mix(Mix(studio.dark, studio.light, pool * 0.85f + wallGlow), gold, rimGlow);
}

// A gold rim with marks that show the turning, and the soft shadow of a car.
Paint PaintTable(const Studio& studio, float x, float z) {
    const float radius = std::hypot(x, z), turn = std::atan2(x, z) / fullTurn + 0.5f;
    Paint table = Mix(studio.light, studio.dark, 0.3f * Smooth(0.5f, tableRadius, radius));
    // 48 marks, one every 7.5 degrees, from 2.51 to 2.61 m. Each sits in the middle of its step,
    // so none is cut where `turn` jumps from 1 to 0.
    const float mark =
        Band(std::fmod(turn * 48, 1.0f), 0.5f, 0.04f, 0.03f) * Band(radius, 2.56f, 0.1f, 0.01f);
    // The larger of the two, not their sum, keeps the weight of the mix from passing 1.
    table = Mix(table, studio.dark, std::max(mark, Band(radius, 2.69f, 0.03f, 0.01f)));
    // The gold sets in from 2.705 to 2.715 m, just where the dark ring before it fades out.
    table = Mix(table, gold, Smooth(tableRadius - 0.045f, tableRadius - 0.035f, radius));
    // Distance from a rectangle of 0.9 by 3 m, and 0 inside it. The shadow is full there and ends
    // 0.85 m away.
    const float outside = std::hypot(std::max(std::abs(x) - 0.45f, 0.0f), std::max(std::abs(z) - 1.5f, 0.0f));
    const float shade = Smooth(0.85f, 0, outside);
    return table * (1 - 0.8f * shade);
}

// The empty turntable before the wall.
Paint PaintPreview(const Studio& studio, float u, float v) {
    constexpr float horizon = 0.36f;
    // The strip above the horizon shows the lowest 1.8 m of one panel: v = 0 becomes 0.64 on the
    // wall, and the horizon becomes its foot.
    if (v < horizon) return PaintWall(studio, u, 1 - (horizon - v));
    // Unequal scales flatten the circles into ellipses, as if seen from a low angle. In a picture
    // of 320 by 180 the table's rim lies about 119 pixels to each side of its centre and 31 above
    // and below.
    const float radius = std::hypot((u - 0.5f) * 7.4f, (v - 0.7f) * 16);
    return Mix(PaintFloor(studio, radius), gold, Band(radius, tableRadius, 0.04f, 0.06f));
}

// --- meshes -----------------------------------------------------------------------------------------

Vec3 Around(int segment, float radius, float height) {
    const float angle = fullTurn * float(segment) / segments;
    return {radius * std::sin(angle), height, radius * std::cos(angle)};
}

// A ring of the floor, under a picture that reaches to its outer edge.
MeshBuilder BuildRing(std::string_view name, const std::string& material, float inner, float outer,
                      float height) {
    MeshBuilder mesh(name);
    mesh.SetMaterial(material);
    const auto corner = [&](int segment, float radius) {
        const Vec3 place = Around(segment, radius, height);
        // Maps -outer to 0 and outer to 1, the reverse of the 2 * u - 1 with which WriteShowroom
        // paints.
        return Corner{place, {0.5f + place.x / outer / 2, 0.5f + place.z / outer / 2}, {0, 1, 0}};
    };
    // An inner radius of 0 brings both inner corners together, so the quads become the triangles
    // of a disc.
    for (int i = 0; i < segments; ++i)
        mesh.Quad(corner(i, inner), corner(i + 1, inner), corner(i + 1, outer), corner(i, outer));
    return mesh;
}

MeshBuilder BuildWall() {
    MeshBuilder mesh("STUDIO_WALL.GMT");
    mesh.SetMaterial("WALL");
    const auto corner = [](int segment, float height) {
        constexpr float edge = 0.004f;  // the picture's other end must not bleed in
        const float v = std::lerp(1 - edge, edge, height / wallHeight);
        // Slightly inside the floor's outer edge and below its surface, so that no gap shows where
        // they meet. The first texture coordinate counts up to 8, which repeats the picture once
        // for each panel, every 12 segments.
        return Corner{Around(segment, roomRadius - 0.02f, height - 0.01f),
                      {float(segment * wallPanels) / segments, v},
                      {}};
    };
    for (int i = 0; i < segments; ++i)
        mesh.Quad(corner(i, 0), corner(i + 1, 0), corner(i + 1, wallHeight), corner(i, wallHeight));
    return mesh;
}

// --- files ------------------------------------------------------------------------------------------

std::string Read(const std::string& path) {
    if (const auto bytes = ReadWholeFile(path)) return *bytes;
    throw std::runtime_error("cannot read " + path);
}

std::vector<PackedFile> MakeSharedFiles(const std::string& folder) {
    std::vector<PackedFile> files{{"STUDIO.SCN", Read("showroom.scn")}};
    const auto add = [&](const std::string& name, const MeshBuilder& mesh) {
        // Save gets only the folder, so `name` has to equal the name the mesh was built with. The
        // loose file is deleted once its bytes are in the list.
        mesh.Save(folder, looks);
        files.push_back({name, Read(folder + "\\" + name)});
        DeleteFileForced(folder + "\\" + name);
    };
    add("STUDIO_WALL.GMT", BuildWall());
    // The floor reaches 5 cm under the table and lies 4 mm lower, so the joint is covered and the
    // two surfaces don't fight over the same depth.
    add("STUDIO_FLOOR.GMT", BuildRing("STUDIO_FLOOR.GMT", "FLOOR", tableRadius - 0.05f, roomRadius, -0.004f));
    add("STUDIO_TABLE.GMT", BuildRing("STUDIO_TABLE.GMT", "TABLE", 0, tableRadius, 0));
    return files;
}

// `files` is taken by value: each studio adds its pictures to a copy of its own, and the shared
// list stays as it was.
void WriteShowroom(const std::string& folder, const Studio& studio, std::vector<PackedFile> files) {
    const auto wall = [&](float u, float v) { return PaintWall(studio, u, v); };
    const auto floor = [&](float u, float v) {
        return PaintFloor(studio, std::hypot(2 * u - 1, 2 * v - 1) * roomRadius);
    };
    const auto table = [&](float u, float v) {
        return PaintTable(studio, (2 * u - 1) * tableRadius, (2 * v - 1) * tableRadius);
    };
    files.push_back({"STUDIO_WALL.TGA", PaintPicture(1024, 512, wall).Encode()});
    files.push_back({"STUDIO_FLOOR.TGA", PaintPicture(512, 512, floor).Encode()});
    files.push_back({"STUDIO_TABLE.TGA", PaintPicture(1024, 1024, table).Encode()});
    const std::string stem = folder + "\\" + studio.name;
    if (!WriteBinaryFile(stem + ".mas", PackArchive(files))) throw std::runtime_error("cannot write " + stem);
    PaintPicture(320, 180, [&](float u, float v) { return PaintPreview(studio, u, v); }).Save(stem + ".tga");
}

}  // namespace

void MakeContent(const std::string& root) {
    const std::string folder = root + "\\Forgeyard\\Showroom";
    MakeDirectoryTree(folder);
    const std::vector<PackedFile> shared = MakeSharedFiles(folder);
    for (const Studio& studio : studios) WriteShowroom(folder, studio, shared);
}
