// Makes what the sky draws with: the square that every cloud layer is, two pictures for each cloud, and a
// rain drop.
#include <stdexcept>

#include "foundation/bytestream.h"
#include "foundation/smartfile.h"
#include "kit/generator.h"
#include "kit/picture.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"
#include "scene/mesh.h"

namespace {

void SaveSurface(Picture& picture, const std::string& path) {
    constexpr uint32_t headerSize = 124, hasSizeAndFormat = 0x100F, colorWithAlpha = 0x41, isTexture = 0x1000;
    const auto width = uint32_t(picture.Width()), height = uint32_t(picture.Height());
    ByteWriter file;
    file.Put(uint8_t('D'), uint8_t('D'), uint8_t('S'), uint8_t(' '));
    file.Put(headerSize, hasSizeAndFormat, height, width, 4 * width);
    file.PutZeroes(13 * 4);
    file.Put(32u, colorWithAlpha, 0u, 32u, 0xFF0000u, 0xFF00u, 0xFFu, 0xFF000000u, isTexture);
    file.PutZeroes(4 * 4);
    for (int y = 0; y < picture.Height(); ++y)
        for (int x = 0; x < picture.Width(); ++x) {
            const Paint& pixel = picture.At(x, y);
            for (const float part : {pixel.b, pixel.g, pixel.r, pixel.a})
                file.Put(uint8_t(std::clamp(part, 0.0f, 1.0f) * 255 + 0.5f));
        }
    if (!WriteBinaryFile(path, file.bytes)) throw std::runtime_error("cannot write " + path);
}

// A kind of cloud. The game chooses among the pictures whose names begin alike.
struct Cloud {
    const char* name;
    int side, cells;    // pixels along a side of the picture, and clouds along it
    int stretch;        // how many times longer than wide the clouds are
    float begin, full;  // values of the noise where cloud begins, and where nothing shines through it
    float opacity;
    float rim, core;  // brightness
    float shade;      // the part of the sun that it stops
};
constexpr Cloud clouds[] = {
    {"CloudDarkRain01", 256, 5, 1, -0.2f, 0.0f, 1, 0.75f, 0.10f, 1},
    {"CloudLightRain01", 256, 5, 1, 0.05f, 0.25f, 1, 0.95f, 0.30f, 0.95f},
    {"CloudThickLower01", 512, 6, 1, 0.47f, 0.56f, 1, 1, 0.58f, 0.6f},
    {"CloudThickLower02", 512, 5, 1, 0.46f, 0.55f, 1, 1, 0.55f, 0.6f},
    {"CloudThinLower01", 512, 7, 1, 0.55f, 0.64f, 0.95f, 1, 0.68f, 0.35f},
    {"CloudThinLower02", 512, 8, 1, 0.55f, 0.65f, 0.95f, 1, 0.70f, 0.35f},
    {"CloudThickCirrus01", 256, 3, 3, 0.42f, 0.85f, 0.55f, 1, 1, 0.2f},
    {"CloudThinCirrus01", 256, 2, 4, 0.48f, 0.90f, 0.40f, 1, 1, 0.1f},
};

void PaintCloud(const std::string& folder, const Cloud& cloud, int seed) {
    Picture noise(cloud.side, cloud.side), look(cloud.side, cloud.side), slope(cloud.side, cloud.side);
    const auto cells = float(cloud.cells);
    noise.Fill([&](float u, float v) {
        const float x = u * cells, y = v * cells * float(cloud.stretch);
        return Paint{Noise(x, y, cloud.cells, 6, seed),
                     Noise(x, y, cloud.cells, 4, seed)};  // a sharp noise in red, a soft one in green
    });
    const int reach = cloud.side / 128;
    const auto soft = [&](int x, int y) {
        return noise.At((x + cloud.side) % cloud.side, (y + cloud.side) % cloud.side).g;
    };
    for (int y = 0; y < cloud.side; ++y)
        for (int x = 0; x < cloud.side; ++x) {
            const float amount = noise.At(x, y).r, thin = std::max(cloud.begin, 0.25f);
            const float brightness =
                std::lerp(cloud.rim, cloud.core, Smooth(thin + 0.03f, thin / 2 + 0.5f, amount));
            look.At(x, y) = {brightness - (1 - brightness) * 0.1f, brightness,
                             brightness + (1 - brightness) * 0.14f,
                             Smooth(cloud.begin, cloud.full, amount) * cloud.opacity};
            constexpr float steepness = 4.5f;
            slope.At(x, y) = {0.5f + (soft(x - reach, y) - soft(x + reach, y)) * steepness,
                              0.5f + (soft(x, y - reach) - soft(x, y + reach)) * steepness, cloud.shade};
        }
    SaveSurface(look, folder + cloud.name + ".DDS");
    SaveSurface(slope, folder + cloud.name + "_b.DDS");
}

void PaintSmallPictures(const std::string& folder) {
    Picture none(4, 4), drop(32, 8);
    none.Fill([](float, float) { return Paint{1, 1, 1, 0}; });
    SaveSurface(none, folder + "NOCLOUD.DDS");
    drop.Fill([](float along, float across) {
        return Paint{
            1, 1, 1,
            Smooth(0, 0.15f, along) * Smooth(1, 0.3f, along) * Smooth(0.5f, 0, std::abs(across - 0.5f))};
    });
    SaveSurface(drop, folder + "RAINDROP.DDS");
}

// The square that every cloud layer is. The game moves its four corners and replaces its pictures.
void BuildCloudSquare(const std::string& folder) {
    auto material = std::make_unique<Material>();
    material->SetName("WCCLOUD");
    material->shaderName = "L2CLOUD";
    for (const int set : {1, 2}) material->SetColor(set, 0xFFFFFF);
    material->SetBlend(5, 6);
    material->flags |= Material::blended | Material::background | Material::twoSided;
    for (const int kind : {1, 3}) {  // a texture of colours and one of numbers
        TextureStage& stage = material->stages.emplace_back();
        stage.textureName = "NOCLOUD.DDS";
        stage.kind = kind;
        stage.mode = 3;
        stage.flags = TextureStage::mipmapped | TextureStage::mipMode2 | TextureStage::uncompressed;
        stage.mipLevels = -1;
        stage.lodBias = 1.5f;  // the game asks for two levels sharper, at which they glitter far away
    }
    MaterialLibrary library;
    library.Add(std::move(material));

    Mesh mesh;
    mesh.name = "WCCLOUD";
    for (const float u : {0.0f, 1.0f})
        for (const float v : {0.0f, 1.0f}) {
            MeshVertex& vertex = mesh.vertices.emplace_back();
            vertex.position = {u, 0, v}, vertex.normal = {0, -1, 0}, vertex.color = 0xFFFFFFFF;
            vertex.uv[0][0] = u, vertex.uv[0][1] = v;
        }
    mesh.indices = {0, 1, 2, 2, 1, 3};
    mesh.planes = {{{0, -1, 0}, 0}};
    mesh.triangles.resize(2);
    for (size_t i = 0; i < mesh.indices.size(); ++i) mesh.triangles[i / 3].vertices[i % 3] = mesh.indices[i];
    MeshPart& part = mesh.parts.emplace_back();
    part.vertexCount = 4, part.indexCount = 6;
    mesh.ComputeTriangleBounds();
    mesh.ComputeBounds(true);
    if (mesh.SaveGMTFile(folder, "WCCLOUD", library) != 0) throw std::runtime_error(GetEngineError().text);
}

}  // namespace

void MakeContent(const std::string& root) {
    const std::string folder = root + "\\Core\\slresources";
    MakeDirectoryTree(folder);
    for (int seed = 0; const Cloud& cloud : clouds) PaintCloud(folder + "\\", cloud, seed += 10);
    PaintSmallPictures(folder + "\\");
    BuildCloudSquare(folder);
}
