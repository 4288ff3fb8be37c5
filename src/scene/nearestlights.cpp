// Which of a scene's lamps shine on an instance or a mesh, where there are more than the shaders take.
#include "scene/scene.h"

namespace {

// Spot lights beyond the first half of the limit fade with the angle at which the eye sees them.
void FadeSpotLights(std::vector<Light*>& lights, size_t limit, const Vec3& eye) {
    constexpr float widestAngle = -0.707f, scale = 1.4144272f;
    lights.resize(std::min(lights.size(), limit));
    for (size_t i = limit / 2; i < lights.size();) {
        Light& light = *lights[i];
        const float facing = Dot(light.worldDirection, (eye - light.worldPosition).Normalized());
        if (facing <= widestAngle) {
            lights.erase(lights.begin() + std::ptrdiff_t(i));
            continue;
        }
        light.intensityScale2 = std::min(1.0f, (facing - widestAngle) * scale);
        light.flags |= Light::colorChanged;
        ++i;
    }
}

bool IsNearer(const Light* a, const Light* b) { return a->sortValue < b->sortValue; }

}  // namespace

void Scene::SelectInstanceLights(const View& view, Instance& instance, Light::Type type) {
    std::vector<Light*>& chosen = type == Light::spot ? instance.spotLights : instance.omniLights;
    chosen.clear();
    const Vec3 position = instance.GetPosition();
    for (const auto& light : Lights(type)) {
        if (!light->IsActive() || light->parent == &instance) continue;
        if (type == Light::spot &&
            (!(light->flags & Light::inView) || (light->parent && !light->parent->IsVisible())))
            continue;
        const float squared = DistanceSquared(light->worldPosition, position);
        const float reach = instance.radius + light->GetReach();
        if (squared > reach * reach) continue;
        light->sortValue = squared;
        if (type == Light::spot) {
            const Vec3 from = light->parent ? light->parent->GetPosition() : light->worldPosition;
            light->sortValue = DistanceSquared(view.eyePoint, from);
            light->intensityScale2 = 1;
            light->flags |= Light::colorChanged;
        }
        chosen.push_back(light.get());
    }
    const size_t limit = size_t(type == Light::spot ? std::min(spotLimit, maxLights) : omniLimit);
    if (chosen.size() <= limit) return;
    std::sort(chosen.begin(), chosen.end(), IsNearer);
    if (type == Light::spot) FadeSpotLights(chosen, limit, view.eyePoint);
}

void Scene::SelectMeshLights(Instance& instance, Mesh& mesh, Light::Type type) {
    std::vector<Light*>& chosen = type == Light::spot ? instance.spotLights : mesh.lamps;
    chosen.clear();
    const Vec3 centre = mesh.GetWorldCenter();
    for (const auto& light : Lights(type)) {
        const float reach = light->GetReach();
        const auto reaches = [&](const Vec3& point, float radius) {
            return DistanceSquared(light->worldPosition, point) <= (radius + reach) * (radius + reach);
        };
        if (!reaches(centre, mesh.radius)) continue;
        light->partsReached = 0;
        for (const MeshTriangle& triangle : mesh.triangles)
            light->partsReached += reaches(triangle.centre, triangle.radius);
        if (mesh.triangles.empty())
            mesh.ForEachDrawnTriangle([&](const Vec3& a, const Vec3& b, const Vec3& c) {
                const Vec3 middle = (a + b + c) / 3;
                const float squared = std::max(
                    {DistanceSquared(a, middle), DistanceSquared(b, middle), DistanceSquared(c, middle)});
                light->partsReached += reaches(middle, std::sqrt(squared));
            });
        if (light->partsReached > 0) chosen.push_back(light.get());
    }
    if (chosen.size() > size_t(type == Light::spot ? spotLimit : omniLimit))
        std::stable_sort(chosen.begin(), chosen.end(),
                         [](const Light* a, const Light* b) { return a->partsReached > b->partsReached; });
}
