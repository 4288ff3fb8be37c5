#include "world/sky/skydome.h"

#include <cstring>

#include "foundation/tracelog.h"
#include "foundation/transform.h"
#include "foundation/units.h"
#include "render/renderdevice.h"

namespace {

constexpr float ringElevations[] = {-90, 0, 1.5f, 3, 5, 7.5f, 11, 15, 20, 27, 36, 47, 60, 74, 90};  // degrees
constexpr size_t rings = std::size(ringElevations), segments = 24;

Shader* TakeShader(const char* name) {
    Shader* const shader = renderDevice->FindShader(name, renderDevice->GetD3DDevice() != nullptr);
    if (shader)
        ++shader->references;
    else if (renderDevice->GetD3DDevice())
        TRACE(1, "The shader %s is missing: the sky does without it", name);
    return shader;
}

}  // namespace

SkyDome::SkyDome() : dayShader(TakeShader("L2SKY")), nightShader(TakeShader("L2SKYNIGHT")) {}

SkyDome::~SkyDome() {
    for (Shader* shader : {dayShader, nightShader})
        if (shader) renderDevice->ReleaseShader(shader);
}

// The corners stand closest at the horizon and towards the sun, where the light changes most.
void SkyDome::Shade(const platform::Atmosphere& atmosphere) {
    const Vec3d& sun = atmosphere.GetEphemeris().sun;
    const auto sunHeading = float(std::atan2(sun.x, sun.z));
    corners.clear(), triangles.clear();
    for (size_t segment = 0; segment < segments; ++segment) {
        const float even = 2 * piF * float(segment) / segments;
        const float heading = sunHeading + even - 0.5f * std::sin(even);
        for (const float degrees : ringElevations) {
            const float elevation = degrees * piF / 180, level = std::cos(elevation);
            WorldVertex& corner = corners.emplace_back();
            corner.position = {level * std::sin(heading), std::sin(elevation), level * std::cos(heading)};
            // The normal carries the light of the sky, which is too fine for a packed colour.
            corner.normal = atmosphere.GetSkyLight(corner.position);
        }
    }
    for (size_t segment = 0; segment < segments; ++segment)
        for (size_t ring = 0; ring + 1 < rings; ++ring) {
            const size_t left = segment * rings + ring, right = (segment + 1) % segments * rings + ring;
            for (const size_t n : {left, left + 1, right, right, left + 1, right + 1})
                triangles.push_back(corners[n]);
        }
    shadedRevision = atmosphere.GetRevision();
}

void SkyDome::Draw(const platform::Atmosphere& atmosphere, const Matrix44& viewProjection) {
    const bool night = atmosphere.GetEphemeris().sun.y < 0;
    Shader* const shader = night && nightShader ? nightShader : dayShader;
    if (!shader) return;
    if (shadedRevision != atmosphere.GetRevision()) Shade(atmosphere);
    const auto count = int(triangles.size());
    const VertexRange range = renderDevice->AllocDynamicVertices(nullptr, 4 * count, count, worldVertices);
    if (!range) return;
    VertexBuffer& buffer = *range.buffer;
    std::memcpy(buffer.data + size_t(range.first - buffer.lockStart) * sizeof(WorldVertex), triangles.data(),
                triangles.size() * sizeof(WorldVertex));
    renderDevice->UnlockVertexBuffer(buffer);

    SetVertexShaderConstants(0, viewProjection.Data(), 4);
    const platform::CullMode culling = renderDevice->GetCullMode();
    renderDevice->SetCullMode(platform::cullNone);
    renderDevice->SetZWrite(false);
    renderDevice->DrawTexturedTriangles(
        {.buffer = &buffer, .firstVertex = range.first, .vertexCount = count, .shader = shader}, nullptr, 0);
    renderDevice->SetZWrite(true);
    renderDevice->SetCullMode(culling);
}

void LoadSkyConstants(const platform::Atmosphere& atmosphere, bool forSun) {
    constexpr int firstRegister = 48;
    constexpr double groundFogDepth = 70;  // m
    struct Register {
        Vec3 xyz;
        float w = 0;
    };
    const platform::Ephemeris& places = atmosphere.GetEphemeris();
    const platform::Atmosphere::Haze& haze = atmosphere.haze;
    const double opticalDepth = haze.density * haze.depth + atmosphere.GetFog().density * groundFogDepth;
    const Register values[] = {
        {Vec3(places.sun), atmosphere.IsToneMapping() ? 1.0f : 0.0f},
        {atmosphere.GetSunDiscLight(), float(atmosphere.GetNumber("glare-brightness"))},
        {Vec3(places.moon), forSun ? 1.0f : 0.0f},
        {atmosphere.GetMoonDiscLight(), atmosphere.GetStarLight()},
        {platform::ColorToLight(haze.color), float(opticalDepth)},
        {Vec3(places.toStars.Row(0)), float(atmosphere.GetNumber("star-point-size"))},
        {Vec3(places.toStars.Row(1))},
        {Vec3(places.toStars.Row(2))}};
    SetPixelShaderConstants(firstRegister, &values[0].xyz.x, int(std::size(values)));
}

void LoadAmbientConstant(const Vec3* sceneAmbient) {
    constexpr int ambientRegister = 56;
    const Vec3 color = sceneAmbient ? *sceneAmbient : Vec3();
    const float values[] = {color.x, color.y, color.z, sceneAmbient ? 1.0f : 0.0f};
    SetPixelShaderConstants(ambientRegister, values, 1);
}
