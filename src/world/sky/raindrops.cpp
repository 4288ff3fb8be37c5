#include "world/sky/raindrops.h"

#include <numbers>

#include "foundation/masmanager.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "world/sky/mountedfiles.h"

namespace {

constexpr const char* dropPicture = "RAINDROP.DDS";
constexpr const char* dropShader = "L2RAINDROPS";
constexpr size_t farLayers = 3;

namespace rainRegister {
constexpr int viewProjection = 0, lastViewProjection = 4, boxCorner = 8, color = 10, camera = 11, size = 12,
              light = 13, boxCentre = 14, streak = 15, zonePlanes = 84;
constexpr int zoneLoop = 3;  // the number of a register for integers
}  // namespace rainRegister

void SetRegister(int n, const Vec3& xyz, float w) {
    const float values[] = {xyz.x, xyz.y, xyz.z, w};
    SetVertexShaderConstants(n, values, 1);
}

Vec3 RandomPoint() {  // in the unit cube
    Vec3 point;
    for (int i = 0; i < 3; ++i) point[i] = float(RandomInt() / 4294967296.0 + 0.5);
    return point;
}

VertexShader* GetVertexShader(const ParticleSystem& system) {
    const ShaderPass* const pass = system.shader ? system.shader->GetPass(0) : nullptr;
    return pass && system.shader->name == dropShader ? pass->vertex : nullptr;
}

}  // namespace

float SmoothNoise1D(int32_t position) {
    const auto hash = [](uint32_t n) {
        const uint32_t m = n << 13 ^ n;
        return double((m * (m * m * 19379 + 819233) - 881360749) & 0x7FFFFFFF) / (1 << 30) - 1;
    };
    const auto cell = uint32_t(position >> 16);
    const double weight = (1 - std::cos((position & 0xFFFF) / 65536.0 * std::numbers::pi)) / 2;
    return float(std::lerp(hash(cell), hash(cell + 1), weight));
}

BoxPlanes BuildFrustumPlanes(const Vec3 (&corners)[8]) {
    constexpr int sides[6][3] = {{0, 4, 1}, {3, 2, 7}, {0, 3, 4}, {1, 5, 2}, {0, 1, 3}, {4, 7, 5}};
    BoxPlanes planes;
    for (size_t i = 0; const auto& [a, b, c] : sides) {
        const Vec3 normal = Cross(corners[b] - corners[a], corners[c] - corners[a]).Normalized();
        planes[i++] = {normal, -Dot(normal, corners[a])};
    }
    return planes;
}

// --- set-up ---------------------------------------------------------------------------------------

RainDrops::~RainDrops() {
    if (!system) return;
    if (VertexShader* vertex = GetVertexShader(*system))
        vertex->SetCallback(vertex->constants | userDefinedConstants, nullptr);
    scene.DestroyParticleSystem(system);
}

int RainDrops::Init(std::string_view rainFolder) {
    {
        MountedFiles mounted;
        mounted.AddFolder(rainFolder);
        if (!MasOpenFile(dropPicture)) mounted.AddArchives("COMMONMAPS.MAS");
        ParticleSystemDesc description;
        description.flags =
            ParticleSystemDesc::plane | ParticleSystemDesc::editable | ParticleSystemDesc::ownShader;
        description.name = "RainDrops";
        description.count = particleCount;
        description.materialFlags = Material::blended;
        description.color = 0x80FFFFFF;
        description.texture = dropPicture;
        description.shader = dropShader;
        system = scene.CreateParticleSystem(description);
    }
    VertexShader* const vertex = system ? GetVertexShader(*system) : nullptr;
    if (!system || (!vertex && renderDevice->GetD3DDevice())) {
        TRACE(1, "%s is missing: rain will not be seen", system ? dropShader : dropPicture);
        return 1;
    }
    if (vertex)
        vertex->SetCallback(vertex->constants | userDefinedConstants,
                            [this](VertexShader&, View* view, MeshPart*) {
                                if (view) PassCallback(*view);
                            });

    PlaceDrops();
    SetLayerScales();
    for (Layer& layer : layers) {
        layer.speedFactor = 0.75f + 0.5f * NextRandomSigned();
        layer.start = RandomPoint() * (layer.sizeFactor * boxSize);
    }
    for (int i = 0; i < scene.GetInstanceCount(); ++i)
        if (Instance* zone = scene.GetInstance(i); ContainsNoCase(zone->name, "norainzone"))
            noRainZones.push_back(zone);
    dryZones.reserve(maxZones);
    Show(false);
    return 0;
}

// The four corners of a drop lie at one point; their texture coordinates tell the shader which is which.
void RainDrops::PlaceDrops() {
    system->SetActiveCount(particleCount);
    for (int n = 0; n < particleCount; ++n) {
        const Vec3 point = RandomPoint();
        for (int corner = 0; corner < 4; ++corner) system->SetVertex(n, corner, point, 0x40FFFFFF);
        system->SetVertexUV(n, 0, 0, 0, 1);
        system->SetVertexUV(n, 1, 0, 1, 1);
        system->SetVertexUV(n, 2, 1, 1, 0);
        system->SetVertexUV(n, 3, 1, 0, 0);
    }
}

void RainDrops::SetLayerScales() {
    layersInUse = size_t(std::clamp(std::rint(layerCount + 0.499f), 0.0f, float(maxLayers)));
    float size = 1, drop = 1, streak = 1, alpha = 1, motion = 1;
    for (size_t i = 0; i < layersInUse; ++i) {
        if (i + farLayers >= layersInUse)
            size *= 1.3f, drop *= 2.5f, streak *= 2, alpha *= 2.0f / 3, motion *= 0.5f;
        Layer& layer = layers[i];
        layer.sizeFactor = size, layer.dropSizeFactor = drop, layer.streakFactor = streak;
        layer.alphaFactor = alpha, layer.cameraMotionFactor = motion;
    }
}

void RainDrops::Show(bool on) {
    system->flags = on ? system->flags | ParticleSystem::visible : system->flags & ~ParticleSystem::visible;
}

bool RainDrops::IsShown() const { return system->flags & ParticleSystem::visible; }

// --- each frame -----------------------------------------------------------------------------------

void RainDrops::Update(float step, const Vec3* viewedVehicle) {
    if (!IsShown()) return;
    if (step != 0) lastStep = step;
    system->SetActiveCount(drawnCount);
    SetLayerScales();
    MoveLayers(step);
    if (viewedVehicle) SortZones(*viewedVehicle);
}

void RainDrops::MoveLayers(float step) {
    Vec3 gust;
    const auto advance = uint32_t(int32_t(std::clamp(step * 5000, -1e9f, 1e9f)));
    for (int i = 0; int32_t & phase : phases) {
        phase = int32_t(uint32_t(phase) + advance);
        gust[i++] = 0.25f * fallDrift * SmoothNoise1D(phase);
    }
    gust.y /= 2;
    for (size_t n = 0; n < layersInUse; ++n) {
        Layer& layer = layers[n];
        layer.drift = gust * float((n + 1) % 4);
        layer.offset += (layer.drift + Vec3{0, layer.speedFactor * fallSpeed, 0}) * step;
        const float side = layer.sizeFactor * boxSize;
        for (int i = 0; i < 3; ++i) layer.offset[i] -= std::floor(layer.offset[i] / side) * side;
    }
}

void RainDrops::SortZones(const Vec3& from) {
    struct Zone {
        float distance = 0;
        const BoundingBox* box = nullptr;
    };
    std::array<Zone, maxZones> found;
    size_t count = 0;
    for (size_t i = 0; i < std::min(noRainZones.size(), maxZones); ++i) {
        const BoundingBox& box = noRainZones[i]->box;
        const float distance = DistanceSquared(from, box.GetCentre());
        const auto end = found.begin() + count;
        const auto place = std::ranges::lower_bound(found.begin(), end, distance, {}, &Zone::distance);
        if (place != end && place->distance == distance) continue;
        std::move_backward(place, end, end + 1);
        *place = {distance, &box};
        ++count;
    }
    dryZones.clear();
    for (size_t i = 0; i < count; ++i) dryZones.push_back(BuildFrustumPlanes(found[i].box->transformed));
}

// --- drawing --------------------------------------------------------------------------------------

// Called when the device is about to draw the drops once. That draws the last layer; the others are drawn
// here, before it.
void RainDrops::PassCallback(View& view) {
    if (drawingLayers) return;
    LoadViewConstants(view);
    drawingLayers = true;
    for (size_t n = 0; n + 1 < layersInUse; ++n) {
        LoadLayerConstants(view, n);
        renderDevice->DrawParticleSystem(view, *system);
    }
    drawingLayers = false;
    LoadLayerConstants(view, std::max<size_t>(layersInUse, 1) - 1);
}

void RainDrops::LoadViewConstants(const View& view) {
    const ViewRecord now{&view, view.eyePoint, view.viewProjection};
    auto last = std::ranges::find(lastViews, &view, &ViewRecord::view);
    if (last == lastViews.end()) last = lastViews.insert(last, now);
    cameraMotion = now.eyePoint - last->eyePoint;
    SetVertexShaderConstants(rainRegister::viewProjection, now.viewProjection.Data(), 4);
    SetVertexShaderConstants(rainRegister::lastViewProjection, last->viewProjection.Data(), 4);
    *last = now;
    SetRegister(rainRegister::camera, view.eyePoint, 1);
    SetRegister(rainRegister::light, {1, 1, 1}, 1);

    static_assert(sizeof(BoxPlanes) == 6 * 4 * sizeof(float));
    const int loop[] = {int(dryZones.size()), 0, 1, 0};
    SetVertexShaderConstantsI(rainRegister::zoneLoop, loop, 1);
    if (!dryZones.empty())
        SetVertexShaderConstants(rainRegister::zonePlanes, &dryZones[0][0].normal.x,
                                 6 * int(dryZones.size()));
}

void RainDrops::LoadLayerConstants(const View& view, size_t n) const {
    constexpr float wideScreen = 0.56232184f;  // the inverse of a wide screen's aspect
    const Layer& layer = layers[n];
    const float side = layer.sizeFactor * boxSize;
    const Vec3 ahead = RotateVector({0, 0, side / 2}, view.worldMatrix);
    Vec3 corner = layer.start + layer.offset + view.eyePoint + ahead;
    for (int i = 0; i < 3; ++i) corner[i] = std::fmod(corner[i], side) - 4 * side;
    SetRegister(rainRegister::boxCorner, corner, side);
    SetRegister(rainRegister::boxCentre, ahead, 0);

    // The way back to where the drops were a frame ago, as the camera sees it.
    const Vec3 trail = (layer.drift + Vec3{0, fallSpeed * layer.speedFactor, 0}) * lastStep +
                       cameraMotion * layer.cameraMotionFactor;
    SetRegister(rainRegister::streak,
                trail * (layer.streakFactor * streakScale / std::max(trail.Length(), 0.001f)), 0);
    const float share = std::clamp(layerCount - float(n), 0.0f, 1.0f);
    SetRegister(rainRegister::color, {1, 1, 1}, layer.alphaFactor * alphaScale * share);
    SetRegister(rainRegister::size, {layer.dropSizeFactor * dropSize * view.aspect * wideScreen, 4, 1}, 1);
}
