// Shaders: named drawing recipes of one or more passes, each a pair of a vertex and a pixel shader object.
// Shaders share these objects by name. The engine fills the constants that an object asks for.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/engineerror.h"
#include "scene/renderpass.h"

namespace platform {
struct ShaderCode;
}
class Material;
class Scene;
class View;
struct MeshPart;

// What SHADERCONSTANTS in a description file asks the engine to fill.
enum VertexConstantKind : uint32_t {
    viewProjConstants = 0x1,
    materialLightConstants = 0x8,
    defaultConstants = 0xF,
    fogConstants = 0x10,
    omniLightConstants = 0x20,
    spotLightConstants = 0x40,
    boneConstants = 0x80,
    bumpMapConstants = 0x100,
    shadowDrawConstants = 0x200,
    shadowProjectConstants = 0x400,
    textureProjectConstants = 0x800,
    stampWorldConstants = 0x1000,  // its parts turn to face the view
    userDefinedConstants = 0x8000,
};
enum PixelConstantKind : uint32_t {
    lightingConstants = 0x10000,
    pixelShadowProjectConstants = 0x20000,
    specularPowerConstants = 0x40000,
    fresnelConstants = 0x80000,
    cubeMapBlendConstants = 0x100000,
    bumpScaleConstants = 0x200000,
    reflectionEnhanceConstants = 0x400000,
    textureAlphaScaleConstants = 0x800000,
    special1Constants = 0x1000000,
};

struct VertexShader {
    int level = 0;
    uint32_t constants = 0;                            // bits of `VertexConstantKind`
    std::shared_ptr<const platform::ShaderCode> code;  // none: the fixed vertex side
    std::string name, description;
    std::function<void(VertexShader&, View*, MeshPart*)> callback;
    int references = 0;  // one for each pass that uses it

    void SetCallback(uint32_t kinds, std::function<void(VertexShader&, View*, MeshPart*)> newCallback = {});
};

// What the pixel shader says of one texture stage.
struct ShaderStage {
    int map = 0;  // kind of texture
    int blend = 4;
    int addressU = 0, addressV = 0, addressW = 1;  // 0 wrap, 1 clamp, 2 mirror, -1 not known
    int filter = 2;                                // 0 point, 1 bilinear, 2 trilinear
    bool lerp = false;
};

struct PixelShader {
    static constexpr int maxStages = 8;

    int level = 0;
    uint32_t constants = 0;                            // `PixelConstantKind` and `userDefinedConstants`
    std::vector<ShaderStage> stages;                   // as many as it has samplers
    std::shared_ptr<const platform::ShaderCode> code;  // none: the fixed texture stages
    int lerpStage = 0, bumpStage = 0, reflectionStage = 0;
    std::string name, description;
    std::function<void(PixelShader&)> callback;
    int references = 0;

    void SetCallback(uint32_t kinds, std::function<void(PixelShader&)> newCallback = {});
};

struct ShaderPass {
    VertexShader* vertex = nullptr;
    PixelShader* pixel = nullptr;
};

class Shader : public EngineObject {
  public:
    static constexpr size_t maxNameLength = 63;

    std::string name, description, alternativeDescription, longDescription;
    std::string downgradeName, upgradeName;
    int level = 0;  // 0 for the screen shader, else the description's level + 1
    int registryIndex = 0;
    std::vector<ShaderPass> passes;
    int references = 0;
    bool isPublic = true;
    // Whether each pass list of the scene has this shader, and for which materials. Kept by the scene.
    std::array<bool, RenderPass::count> listed = {};
    std::array<std::vector<Material*>, RenderPass::count> passMaterials;

    // The pass to draw with in that scene: the first, or the last when point lights are on.
    int GetPassRange(const Scene* scene) const;
    const ShaderPass* GetPass(int n) const {
        return n >= 0 && n < int(passes.size()) ? &passes[size_t(n)] : nullptr;
    }
};

// Names with values for the shader compiler. Names are compared exactly.
class ShaderDefineList {
  public:
    std::vector<std::pair<std::string, std::string>> defines;

    int Find(std::string_view name) const;  // -1 when absent
    void Add(std::string_view name, std::string_view value);
    void Replace(std::string_view name, std::string_view value);
    void Remove(std::string_view name);
    void Set(std::string_view name, std::string_view value);  // adds or replaces
};

// --- constants --------------------------------------------------------------------------------------
// A register has four values. Values that are in place already are not sent again.
void SetVertexShaderConstants(int first, const float* values, int registers);
void SetPixelShaderConstants(int first, const float* values, int registers);
void SetVertexShaderBoolConstants(int first, const bool* values, int count);
void SetPixelShaderBoolConstants(int first, const bool* values, int count);
void SetVertexShaderConstantsI(int first, const int* values, int registers);
void SetPixelShaderConstantsI(int first, const int* values, int registers);
void GetVertexShaderConstants(int first, float* values, int registers);
void GetPixelShaderConstants(int first, float* values, int registers);
bool GetVertexShaderBoolConstant(int n);

// Set the constants of a whole scene, when a view begins to draw it.
void SetSceneVertexConstants(Scene* scene, View* view);
void SetScenePixelConstants(Scene* scene, View* view);
// A flag for ApplyVertexConstants and ApplyPixelConstants, which set the constants of a mesh part after its
// pass was selected. Their other flags are constant kinds that replace the object's own.
constexpr uint32_t mirroredDraw = 0x80000000;
void ApplyVertexConstants(VertexShader& shader, View* view, MeshPart* part, uint32_t flags = 0);
void ApplyPixelConstants(PixelShader& shader, Material* material, MeshPart* part);
