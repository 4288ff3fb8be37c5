// Leaves that move in the wind.
#include "render/renderdevice.h"
#include "world/sky/skyrenderer.h"

void SkyRenderer::InstallLeafWind() {
    leafShaders = renderDevice->FindShadersByVertexConstants(stampWorldConstants);
    for (Shader* shader : leafShaders) {
        ++shader->references;
        VertexShader& vertex = *shader->passes[0].vertex;
        // Mesh files give a material no wind of its own: each has the usual one.
        vertex.SetCallback(vertex.constants | userDefinedConstants,
                           [this](VertexShader&, View*, MeshPart*) { LeafWindPassCallback({}); });
    }
}

void SkyRenderer::LeafWindPassCallback(const LeafWind& own) const {
    constexpr int firstRegister = 11;
    const LeafWind& wind = useGlobalLeafWind ? leafWind : own;
    const auto phase = float((own.velocity != 0 ? own.velocity : leafWind.velocity) * frameTime);
    const auto& [a, b, c, d] = wind.coefficients;
    const float values[] = {wind.pitch, wind.yaw, wind.displacement, phase, a, b, c, d};
    SetVertexShaderConstants(firstRegister, values, 2);
}
