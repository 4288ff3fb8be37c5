// The registers of the shader constants, and what was last sent to them.
#pragma once

#include <array>

#include "render/renderdevice.h"
#include "scene/scene.h"

namespace shaderconstants {

constexpr int vertexRegisters = 256, pixelRegisters = 224, boolRegisters = 16;

namespace vertexRegister {
constexpr int viewProjection = 0, world = 4, eye = 8, fog = 9, facing = 10, pi = 13, materialDirection = 14,
              view = 16, textureMatrix = 36, lightPositions = 44, lightColors = 64, bones = 84;
constexpr int skinned = 0;  // a boolean register
}  // namespace vertexRegister
namespace pixelRegister {
constexpr int lighting = 0, stages = 4, environment = 5, fog = 6, materialEnvironment = 8, shadowFilter = 9,
              screen = 10, shadowFade = 11, cascades = 12, ambientCascade = 44, noLights = 64, lights = 82;
constexpr int jitter = 1, shadows = 3;  // boolean registers
}  // namespace pixelRegister
constexpr int maxPointLights = 20, maxBones = 40;

struct Registers4 {
    float v[4];
};

// The constants that the device has now, and the scene and objects that they are for.
struct ConstantState {
    std::array<Registers4, vertexRegisters> vertex = {};
    std::array<Registers4, pixelRegisters> pixel = {};
    std::array<bool, boolRegisters> vertexBools = {}, pixelBools = {};
    std::vector<float> pixelLights;
    std::vector<Light*> lightsAround;
    const Material* material = nullptr;
    Scene* scene = nullptr;
    Light* light = nullptr;
    bool skipWind = false;
    // True when the device has the constants for no lamps or no skin already, so that they need not be sent
    // again.
    bool noPointLights = false, noPixelLights = false, noSkinning = false;
};
extern ConstantState state;

inline void SetVertex(int first, const Registers4& value) { SetVertexShaderConstants(first, value.v, 1); }
inline void SetPixel(int first, const Registers4& value) { SetPixelShaderConstants(first, value.v, 1); }
inline void SetVertexMatrix(int first, const Matrix44& matrix) {
    SetVertexShaderConstants(first, matrix.Data(), 4);
}
inline void SetPixelMatrix(int first, const Matrix44& matrix) {
    SetPixelShaderConstants(first, matrix.Data(), 4);
}
inline void SetVertexBool(int n, bool value) { SetVertexShaderBoolConstants(n, &value, 1); }
inline void SetPixelBool(int n, bool value) { SetPixelShaderBoolConstants(n, &value, 1); }
inline Registers4 Make(const Vec3& v, float w) { return {{v.x, v.y, v.z, w}}; }

// The matrix, if any, mirrored at the instance's own reflection plane, or else at the scene's.
Matrix44 ReflectAt(const Matrix44* matrix, const Instance* instance, const Scene* scene);

// Tells the vertex shaders that no lamp shines.
void SetNoPointLights();
void SetPointLights(const MeshPart& part, bool mirrored);
void SetPointLightsAround(const Vec3& eye);
void SetPixelLights(const MeshPart* part);

}  // namespace shaderconstants
