// The fog of a scene, and its light from all sides.
#include "scene/scene.h"

void Scene::SetAmbientColor(int r, int g, int b) { ambient = Vec3{float(r), float(g), float(b)} * byteScale; }
void Scene::SetFogColor(int r, int g, int b) { SetFogColorF(Vec3{float(r), float(g), float(b)} * byteScale); }

void Scene::SetFogColorF(const Vec3& color) {
    fogColor = color;
    flags |= fogChanged;
}

uint32_t Scene::GetFogColorRGB() const {
    const auto byte = [](float part) { return uint32_t(std::clamp(part, 0.0f, 1.0f) * 255); };
    return byte(fogColor.x) << 16 | byte(fogColor.y) << 8 | byte(fogColor.z);
}

void Scene::SetFogIn(float distance) {
    if (distance >= 0) fogIn = distance;
    flags |= fogChanged;
}

void Scene::SetFogOut(float distance) {
    fogOut = std::max(distance, fogIn);
    flags |= fogChanged;
}

void Scene::SetFogDensity(float density) {
    if (!(density >= 0 && density <= 1)) return;
    fogDensity = density;
    flags |= fogChanged;
}

void Scene::SetFogMode(int32_t mode) {
    fogMode = mode;
    flags |= fogChanged;
}
