#include "scene/light.h"

#include "foundation/text.h"
#include "render/renderdevice.h"
#include "scene/scene.h"

namespace {

bool IsSet(int set) { return set >= 1 && set <= 3; }

}  // namespace

Light::Light(Scene* owner, std::string_view lightName, Type lightType) : type(lightType), scene(owner) {
    SetName(lightName);
}

void Light::SetOuterRange(float range) {
    outerRange = range;
    if (type == spot) innerRange = GetReach();
}
void Light::SetAttenuation(const Vec3& values) {
    if (type == spot) attenuation = values;
}
void Light::SetHotspot(float angle) {
    if (type == spot) hotspotAngle = angle;
}
void Light::SetConeAngle(float angle) {
    if (type != spot) return;
    coneAngle = angle;
    innerRange = GetReach();
}
void Light::SetFalloff(float value) {
    if (type == spot) falloff = value;
}
void Light::SetClipPlane(int n, float a, float b, float c, float d) {
    if (n >= 0 && n < 6) clipPlanes[n] = {{a, b, c}, -d};
}

float Light::GetReach() const {
    return type == spot ? outerRange / std::max(std::cos(coneAngle / 2), 0.01f) : outerRange;
}

void Light::SetColor(int set, const Vec3& color) {
    if (!IsSet(set)) return;
    colors[set - 1].color = color;
    flags |= colorChanged;
}
void Light::SetColorBytes(int set, int r, int g, int b) {
    SetColor(set, Vec3{float(r), float(g), float(b)} * byteScale);
}
void Light::SetColorRGB(int set, uint32_t rgb) {
    SetColorBytes(set, int(rgb >> 16 & 0xFF), int(rgb >> 8 & 0xFF), int(rgb & 0xFF));
}
void Light::SetIntensity(int set, float value) {
    if (!IsSet(set)) return;
    colors[set - 1].intensity = value;
    flags |= colorChanged;
}

Vec3 Light::GetColor(int set) const {
    return IsSet(set) ? colors[set - 1].color * colors[set - 1].intensity : Vec3();
}
float Light::GetIntensity(int set) const { return IsSet(set) ? colors[set - 1].intensity : 0; }
float Light::GetIntensityScale(int set) const {
    return set == 1 ? intensityScale1 : set == 2 ? intensityScale2 : set == 3 ? 1 : 0;
}

void Light::SetActive(bool on) {
    if (on == IsActive()) return;
    flags = on ? flags | active : flags & ~active;
    if (!scene) return;
    scene->ActiveLights(type) += on ? 1 : -1;
    if (type == omni) scene->flags |= Scene::omniLightsChanged;
    if (type == spot) scene->flags |= Scene::spotLightsChanged;
}

void Light::SetPosition(const Vec3& position) {
    localPosition = position;
    flags |= positionChanged;
    UpdateTransform(nullptr, true);
}

void Light::SetDirection(const Vec3& direction) {
    localDirection = direction.Normalized();
    flags |= directionChanged;
    UpdateTransform(nullptr, true);
}

void Light::UpdateTransform(const Matrix44* matrix, bool force) {
    if (!force && !(flags & (changeBits | active))) return;
    if (!matrix && parent) matrix = &parent->worldMatrix;
    worldPosition = matrix ? TransformPoint(localPosition, *matrix) : localPosition;
    worldDirection = matrix ? RotateVector(localDirection, *matrix) : localDirection;
    static const Matrix44 identity;
    bounds.Transform(matrix ? *matrix : identity);
    bounds.ComputeMinMax();
}

void Light::UpdateBounds() {
    if (type == omni) {
        const Vec3 reach{outerRange, outerRange, outerRange};
        bounds.SetFromMinMax(localPosition - reach, localPosition + reach);
    } else if (type == spot) {
        // The pyramid around the cone: the first four corners are its tip, the others lie at its far side.
        const float side = outerRange * std::tan(coneAngle / 2);
        EngineTransform facing;
        const Vec3& d = localDirection;
        facing.SetAngles(-std::asin(std::clamp(d.y, -1.0f, 1.0f)), -std::atan2(-d.x, d.z), 0);
        for (int i = 0; i < 8; ++i) {
            const int corner = i & 3;
            const Vec3 local{corner >= 2 ? side : -side, corner == 1 || corner == 2 ? side : -side,
                             outerRange};
            bounds.corners[i] = localPosition + (i < 4 ? Vec3() : RotateVector(local, facing.matrix));
        }
    }
    UpdateTransform(nullptr, true);
}

static bool IsOneOfSeveralScreens(const View& view) {
    const auto drawsOnScreen = [](const auto& child) { return !child->renderTarget; };
    const View& main = view.parent ? *view.parent : view;
    return !view.renderTarget && std::ranges::any_of(main.children, drawsOnScreen);
}

bool Light::IsVisible(const View& view) {
    if (type != spot) return true;
    flags |= inView;
    // Only the nearest visible lamps shine. When the picture spans several screens, every lamp counts as
    // visible in all of them: else each screen would choose other lamps, and the light would change at their
    // edges.
    if (IsOneOfSeveralScreens(view)) return true;
    for (const Plane& plane : view.worldPlanes) {
        const auto isOutside = [&](const Vec3& corner) { return plane.Distance(corner) > 0; };
        if (std::all_of(std::begin(bounds.transformed), std::end(bounds.transformed), isOutside))
            flags &= ~inView;
    }
    return flags & inView;
}

bool Light::CommitChanges() {
    const bool changed = flags & changeBits;
    flags &= ~changeBits;
    return changed;
}

// --- the scene's lights ------------------------------------------------------------------------------------

std::vector<std::unique_ptr<Light>>& Scene::Lights(Light::Type type) {
    return type == Light::directional ? dirLights
           : type == Light::omni      ? omniLights
           : type == Light::spot      ? spotLights
                                      : volumeLights;
}

int32_t& Scene::ActiveLights(Light::Type type) {
    return type == Light::directional ? dirLightCount
           : type == Light::omni      ? omniLightCount
           : type == Light::spot      ? spotLightCount
                                      : volumeLightCount;
}

Light* Scene::CreateLight(std::string_view name, int32_t type, uint32_t options) {
    if (type < Light::directional || type > Light::spot) return nullptr;
    const auto kind = Light::Type(type);
    if (kind == Light::directional && !dirLights.empty() && dirLights.front()->name == "DefaultDirLight")
        DestroyLight(dirLights.front().get());
    Light* const light = Lights(kind).emplace_back(std::make_unique<Light>(this, name, kind)).get();
    if (options & lightActive) light->SetActive(true);
    if (options & lightCastsShadow) light->SetCastShadow(true);
    return light;
}

void Scene::DestroyLight(Light* light) {
    if (!light) return;
    light->SetActive(false);
    ForgetLight(light);
    std::erase_if(Lights(light->type), [&](const auto& entry) { return entry.get() == light; });
}

Light* Scene::FindLight(std::string_view name, const Instance* instance) const {
    for (const auto* lights : {&dirLights, &omniLights, &spotLights, &volumeLights})
        for (const auto& light : *lights)
            if (TextEqualNoCase(light->name, name) && (!instance || light->parent == instance))
                return light.get();
    return nullptr;
}
