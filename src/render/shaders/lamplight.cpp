// The lamps that shine on what is drawn: on a mesh those that reach it, on smoke and spray those around the
// eye.
#include <cmath>

#include "render/shaders/constantregisters.h"

namespace shaderconstants {

namespace {

// The instance whose lamps a part has: the topmost, or the topmost that moves.
const Instance* GetLitInstance(const MeshPart& part, bool moving = false) {
    const Instance* instance = part.mesh->instance;
    while (instance && instance->parent && (!moving || instance->parent->IsMoveable()))
        instance = instance->parent;
    return instance;
}

void SendPointLights(std::span<Light* const> lights, const Matrix44* mirror) {
    std::array<Registers4, maxPointLights> positions, colors;
    int count = 0;
    for (const Light* const each : lights.first(std::min(lights.size(), size_t(maxPointLights)))) {
        const Light& light = *each;
        if (!light.IsActive()) continue;
        Vec3 position = light.GetPosition();
        if (mirror) position = TransformPoint(position, *mirror);
        constexpr float colorRest = 0.005f;
        positions[size_t(count)] = Make(position, light.outerRange);
        colors[size_t(count++)] = Make(light.GetColor(ColorKind::diffuse), colorRest);
    }
    const int loop[] = {count, 0, 1, 0};
    SetVertexShaderConstantsI(0, loop, 1);
    SetVertexShaderConstants(vertexRegister::lightPositions, positions[0].v, count);
    SetVertexShaderConstants(vertexRegister::lightColors, colors[0].v, count);
    state.noPointLights = false;
}

}  // namespace

void SetNoPointLights() {
    if (state.noPointLights) return;
    constexpr int none[] = {0, 0, 1, 0};
    SetVertexShaderConstantsI(0, none, 1);
    state.noPointLights = true;
}

void SetPointLights(const MeshPart& part, bool mirrored) {
    if (!state.scene || state.scene->omniLightCount <= 0) return;
    const Instance* instance = GetLitInstance(part);
    if (!(part.mesh->flags & Mesh::lit) || !instance) return SetNoPointLights();
    const bool reflected = mirrored && part.flags & MeshPart::mirrored;
    const Matrix44 mirror = reflected ? ReflectAt(nullptr, instance, state.scene) : Matrix44();
    SendPointLights(part.mesh->IsMoveable() ? GetLitInstance(part, true)->omniLights : part.mesh->lamps,
                    reflected ? &mirror : nullptr);
}

// Smoke, spray and rain belong to no instance: the lamps around the eye shine on them, the nearest first.
void SetPointLightsAround(const Vec3& eye) {
    if (!state.scene || state.scene->omniLightCount <= 0) return;
    std::vector<Light*>& lights = state.lightsAround;
    lights.clear();
    for (const auto& light : state.scene->omniLights)
        if (light->IsActive()) lights.push_back(light.get());
    const auto sent = lights.begin() + ptrdiff_t(std::min(lights.size(), size_t(maxPointLights)));
    std::ranges::partial_sort(lights, sent, {},
                              [&](const Light* light) { return DistanceSquared(light->GetPosition(), eye); });
    SendPointLights(lights, nullptr);
}

// Sends the lamps that reach the part: their number, then four registers for each.
void SetPixelLights(const MeshPart* part) {
    const bool lit = part && part->mesh && part->mesh->flags & Mesh::pixelLit;
    const Instance* instance = lit ? GetLitInstance(*part) : nullptr;
    if (!instance || !state.scene) {
        if (state.noPixelLights) return;
        constexpr int none[] = {0, 0, 1, 0};
        SetPixelShaderConstantsI(0, none, 1);
        SetPixel(pixelRegister::noLights, {{0, 0, 0, 0}});
        state.noPixelLights = true;
        return;
    }
    constexpr int registersOfLight = 4;
    constexpr int mostLights = (pixelRegisters - pixelRegister::lights - 1) / registersOfLight;
    const int limit = std::min(state.scene->spotLimit, mostLights);
    int count = 0;
    std::vector<float>& table = state.pixelLights;
    table.assign(4, 0);
    const auto add = [&](const Vec3& v, float w) { table.insert(table.end(), {v.x, v.y, v.z, w}); };
    for (const Light* light : instance->spotLights) {
        if (count >= limit) break;
        if (!light->IsActive()) continue;
        add(light->GetPosition(), std::cos(light->coneAngle / 2));
        add(light->GetColor(ColorKind::diffuse) * light->intensityScale2, light->falloff);
        add(light->GetDirection(), std::cos(light->hotspotAngle / 2));
        add(light->attenuation, light->outerRange);
        ++count;
    }
    table[0] = float(count);
    SetPixelShaderConstants(pixelRegister::lights, table.data(), registersOfLight * count + 1);
    SetPixel(pixelRegister::noLights, {{float(count), 0, 0, 0}});
    state.noPixelLights = false;
}

}  // namespace shaderconstants
