// How rubber, marbles and water look on the road: colours of its vertices, and what its shaders make of them.
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "scene/scene.h"
#include "world/road/roadsurface.h"

uint32_t GetRoadColor(const RoadCell& cell) {
    const uint32_t water = cell[RoadChannel::water];
    const uint32_t blue = water < 128 ? 255 - 2 * water : 0, alpha = water < 128 ? 255 : 2 * (255 - water);
    return alpha << 24 | (255u - cell[RoadChannel::groove]) << 16 | (255u - cell[RoadChannel::marbles]) << 8 |
           blue;
}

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

// Sets or removes the road's callbacks in its shaders. They must be removed, because the shaders may outlive
// the road.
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
