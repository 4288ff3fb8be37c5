#include "world/road/roadsurface.h"

#include <algorithm>
#include <numeric>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "scene/scene.h"
#include "world/road/griplinemessage.h"
#include "world/weather/weather.h"

namespace {

// For each position the one that stands for all at its place. Those that are near have nearly the same sum of
// coordinates, so only neighbours in the order of that sum are compared.
std::vector<uint32_t> FindSurvivors(std::span<const Vec3> positions) {
    constexpr float window = 0.035f, nearSquared = 0.0001f;  // m, m²
    std::vector<std::pair<float, uint32_t>> sorted;
    sorted.reserve(positions.size());
    for (uint32_t n = 0; n < positions.size(); ++n)
        if (const Vec3& p = positions[n]; p.IsFinite()) sorted.emplace_back(p.x + p.y + p.z, n);
    std::ranges::sort(sorted);

    std::vector<uint32_t> survivors(positions.size());
    std::iota(survivors.begin(), survivors.end(), 0);
    for (auto one = sorted.begin(); one != sorted.end(); ++one) {
        const auto [sum, n] = *one;
        if (survivors[n] != n) continue;
        for (auto other = one + 1; other != sorted.end() && other->first <= sum + window; ++other)
            if (const uint32_t k = other->second;
                survivors[k] == k && (positions[k] - positions[n]).LengthSquared() <= nearSquared)
                survivors[k] = n;
    }
    return survivors;
}

}  // namespace

uint32_t GetRoadColor(const RoadCell& cell) {
    const uint32_t water = cell[RoadChannel::water];
    const uint32_t blue = water < 128 ? 255 - 2 * water : 0, alpha = water < 128 ? 255 : 2 * (255 - water);
    return alpha << 24 | (255u - cell[RoadChannel::groove]) << 16 | (255u - cell[RoadChannel::marbles]) << 8 |
           blue;
}

WetRoad::WetRoad(Scene& trackScene)
    : cells(weather->roadCells), scene(trackScene), triangles(weather->wetTriangles) {}
WetRoad::~WetRoad() { HookShaders(false); }

// --- the tables -----------------------------------------------------------------------------------

int WetRoad::Init() {
    Clear();
    for (const auto& material : GetMaterialLibrary().materials)
        if (ContainsNoCase(material->name, "_WET")) wetMaterials.push_back(material.get());

    const std::vector<Mesh*> meshes = TakeRaceSurfaces();
    std::vector<MeshVertexRef> all;
    for (Mesh* mesh : meshes)
        for (int n = 0; n < mesh->GetVertexCount(); ++n) all.push_back({mesh, n});
    const std::vector<int32_t> pointOfVertex = MergeVertices(all);
    if (points.size() > size_t(1) << GriplineBlock::startBits) {
        TRACE(1, "The race surface has too many vertices: %zu", points.size());
        Clear();
        return -1;
    }
    ListTriangles(meshes, pointOfVertex);
    cells.assign(points.size(), cleanRoadCell);
    replayCells = cells;
    ApplyVertexBytes(allPoints, 0, cells);

    mapper = scene.FindReflectionMapper("REFLECTEDENV");
    if (mapper) mapper->Enable();
    HookShaders(true);
    return 0;
}

std::vector<Mesh*> WetRoad::TakeRaceSurfaces() {
    std::vector<Mesh*> meshes;
    for (int i = 0; i < scene.GetInstanceCount(); ++i) {
        const Instance& instance = *scene.GetInstance(i);
        if (!ContainsNoCase(instance.name, "RACESURFACE")) continue;
        for (const auto& mesh : instance.meshes) {
            if (!(mesh->flags & Mesh::deformable)) mesh->SetDeformable(true);
            meshes.push_back(mesh.get());
        }
    }
    return meshes;
}

// The points keep the order of their vertices, which is that of the file. Gives the point of each vertex.
std::vector<int32_t> WetRoad::MergeVertices(std::span<const MeshVertexRef> all) {
    std::vector<Vec3> positions;
    positions.reserve(all.size());
    for (const auto& [mesh, index] : all) positions.push_back(mesh->GetVertexPosition(index));
    const std::vector<uint32_t> survivors = FindSurvivors(positions);

    std::vector<int32_t> pointOfVertex(all.size());
    for (size_t n = 0; n < all.size(); ++n) {
        if (survivors[n] != n) continue;
        pointOfVertex[n] = int32_t(points.size());
        points.push_back(positions[n]);
    }
    firstVertices.assign(points.size() + 1, 0);
    for (size_t n = 0; n < all.size(); ++n) {
        pointOfVertex[n] = pointOfVertex[survivors[n]];
        ++firstVertices[size_t(pointOfVertex[n])];
    }
    std::partial_sum(firstVertices.begin(), firstVertices.end(), firstVertices.begin());
    vertices.resize(all.size());
    for (size_t n = 0; n < all.size(); ++n) vertices[--firstVertices[size_t(pointOfVertex[n])]] = all[n];
    return pointOfVertex;
}

void WetRoad::ListTriangles(std::span<Mesh* const> meshes, std::span<const int32_t> pointOfVertex) {
    for (const Mesh* mesh : meshes) {
        firstTriangles.emplace_back(mesh, int(triangles.size()));
        for (const MeshTriangle& triangle : mesh->triangles)
            triangles.push_back({pointOfVertex[triangle.vertices[0]], pointOfVertex[triangle.vertices[1]],
                                 pointOfVertex[triangle.vertices[2]]});
        pointOfVertex = pointOfVertex.subspan(mesh->vertices.size());
    }
}

int WetRoad::FindMeshTriangles(const Mesh& mesh) const {
    for (const auto& [known, first] : firstTriangles)
        if (known == &mesh) return first;
    return -1;
}

void WetRoad::ReleaseVertexVectors() {
    std::exchange(triangles, {});
    std::exchange(firstTriangles, {});
}

void WetRoad::Clear() {
    if (const auto last = std::exchange(notify, nullptr)) last(Access::beforeClear);
    HookShaders(false);
    ReleaseVertexVectors();
    wetMaterials.clear();
    points.clear();
    vertices.clear();
    firstVertices.clear();
    cells.clear();
    replayCells.clear();
}

// --- what is drawn --------------------------------------------------------------------------------

void WetRoad::ApplyVertexBytes(int count, size_t first, std::span<const RoadCell> from) {
    const size_t end = count == allPoints ? points.size() : std::min(first + size_t(count), points.size());
    for (size_t point = first; point < end; ++point) {
        const uint32_t color = GetRoadColor(from[point]);
        for (uint32_t n = firstVertices[point]; n < firstVertices[point + 1]; ++n)
            vertices[n].mesh->SetVertexColor(vertices[n].index, color);
    }
}

void WetRoad::ApplyManualValues() {
    constexpr int bumpStage = 2, reflectionStage = 6;
    for (Material* material : wetMaterials) {
        if (TextureStage* stage = material->GetStage(bumpStage))
            stage->bumpScale = look.bumpScale, stage->lodBias = look.mipBias;
        if (TextureStage* stage = material->GetStage(reflectionStage))
            stage->reflectionEnhance = look.enhance;
    }
    manualApplied = manual.groove || manual.marbles || manual.water;
    if (!manualApplied) return;

    const auto toByte = [](float level) { return uint8_t(std::clamp(level, 0.0f, 1.0f) * 255); };
    Notify(Access::beforeManual);
    for (RoadCell& cell : cells) {
        if (manual.groove) cell[RoadChannel::groove] = toByte(manual.grooveLevel);
        if (manual.marbles) cell[RoadChannel::marbles] = toByte(manual.marblesLevel);
        if (manual.water) cell[RoadChannel::water] = toByte(manual.waterLevel);
    }
    ApplyVertexBytes(allPoints, 0, cells);
    Notify(Access::afterManual);
}

void WetRoad::AddRoadReflector(Instance& instance) {
    if (mapper) mapper->AddReflector(&instance, true);
}

// The shaders may live longer than the road.
void WetRoad::HookShaders(bool on) {
    if (std::exchange(hooked, on) == on || !renderDevice) return;
    const auto setMirage = [this](VertexShader&, View*, MeshPart*) {
        constexpr int mirageRegister = 11;
        const float values[] = {look.mirageDistance, look.mirageThreshold, 0, 0};
        SetVertexShaderConstants(mirageRegister, values, 1);
    };
    const auto setWetColor = [this](PixelShader&) {
        constexpr int colorRegister = 7;
        const auto toLight = [&](int shift) {
            return std::pow(float(look.wetColor >> shift & 0xFF) / 255, 2.2f);
        };
        const float values[] = {toLight(16), toLight(8), toLight(0), look.mirageDistance};
        SetPixelShaderConstants(colorRegister, values, 1);
    };
    const auto hook = [on](auto* function, const auto& callback) {
        if (!function) return;
        function->callback = nullptr;
        const uint32_t others = function->constants & ~uint32_t(userDefinedConstants);
        function->SetCallback(on ? others | userDefinedConstants : others, callback);
    };
    for (const char* name :
         {"L2BUMPREFSPECMAPT0MATALPHAVERTEXALPHA", "L2BUMPREFSPECMAPT0xT1MATALPHAVERTEXALPHA",
          "L2BUMPREFSPECMAPT0XT1MATALPHAVERTEXALPHAADDGROOVE", "L2SPECULARMAPFRESNELALPHAT0"})
        if (const Shader* shader = renderDevice->FindShader(name, false))
            for (const ShaderPass& pass : shader->passes)
                hook(pass.vertex, setMirage), hook(pass.pixel, setWetColor);
}
