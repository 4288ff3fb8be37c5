// How a mesh part looks: colours, blending, a shader by name, texture stages and perhaps a reflection mapper.
// Materials live in libraries; meshes draw with those of the one engine-wide library, so that parts of
// different meshes share a material and its textures.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "foundation/transform.h"
#include "scene/colorkind.h"
#include "scene/renderpass.h"

class ByteReader;
class ByteWriter;
class Instance;
class Light;
class ReflectionMapper;
class Scene;
class Texture;
class TextureStage;
struct MeshPart;

struct Color4 {
    float r = 0, g = 0, b = 0, a = 1;
};

struct EnvCoefficients {
    float a = 0.1f, b = 0.9f, c = 5;
};

// What shaders get of a material under the current sun: 16 floats, in this order.
struct MaterialLighting {
    Color4 color1{0, 0, 0, 0};  // alpha as in the ambient colour
    Color4 color2{0, 0, 0, 0};
    Vec3 direction;
    float shadow = 0;
    Vec3 color3;
    float specularPower = 0;
};

class Material : public EngineObject {
  public:
    static constexpr int maxStages = 16;

    static constexpr uint32_t inLibrary = 0x1;
    static constexpr uint32_t notLoaded = 0x2;
    static constexpr uint32_t blended = 0x20;
    static constexpr uint32_t specular = 0x40;  // the specular colour is not black
    static constexpr uint32_t background = 0x100;
    static constexpr uint32_t local = 0x200;  // `code` tells it from others of its name
    static constexpr uint32_t hasEnvStage = 0x400;
    static constexpr uint32_t twoSided = 0x800;
    static constexpr uint32_t hasSpecularStage = 0x1000;
    static constexpr uint32_t relight = 0x2000;      // the lighting must be computed again
    static constexpr uint32_t readsScreen = 0x4000;  // drawn last, from a copy of the image behind
    static constexpr uint32_t overlay = 0x10000;
    static constexpr uint32_t blendedSolid = 0x40000;  // blended, but written to depth
    static constexpr uint32_t useLightingFactor = 0x80000;
    static constexpr uint32_t fullAmbient = 0x200000;   // the scene's ambient light counts as white
    static constexpr uint32_t sunColored = 0x40000000;  // without it the sun counts as white

    Material();
    Material(const Material& other);  // copies the definition, without loaded textures and lists
    Material& operator=(const Material&) = delete;
    ~Material() override;

    uint32_t flags = 0x48900002;
    std::string name;
    std::string code;  // four characters; only local materials have one
    MaterialLighting lighting;
    // What this frame draws with the material in each pass. Filled by the scene, emptied by
    // Scene::ClearPassList.
    struct Pass {
        std::vector<MeshPart*> parts;
        float nearest = 1e12f;  // squared distance of the nearest mesh
        bool listed = false;
    };
    std::array<Pass, RenderPass::count> passes;
    int32_t loadCount = 0;
    int32_t sourceBlend = 2, destinationBlend = 1;  // blend codes of the device: one, zero
    float lightingFactor = 1;
    float specularPower = 1;
    EnvCoefficients env;
    int32_t sortBias = 0;  // -8 to 8; not 0: draws in another pass than the flags choose
    std::vector<TextureStage> stages;
    std::string shaderName;
    uint32_t renderFlags = 0;
    std::string reflectionMapperName;
    ReflectionMapper* reflectionMapper = nullptr;
    int32_t reflectionStage = -1;  // the stage that shows reflections

    void SetName(std::string_view text) { name = text.substr(0, 63); }
    // `kind` is a `ColorKind`. For other numbers the setters do nothing and the getters return black.
    int SetColor(int kind, uint32_t rgb);  // returns the red byte
    void SetAlpha(int kind, int alpha);
    Color4 GetColor(int kind) const;
    Color4& ColorSet(int kind) { return colors[size_t(kind - 1)]; }
    float GetAlpha(int kind) const { return GetColor(kind).a; }
    int GetAlphaByte(int kind) const { return int(GetAlpha(kind) * 255); }
    uint32_t GetColorPacked(int kind) const;  // 0xAARRGGBB
    void SetBlend(int32_t source, int32_t destination);

    [[nodiscard]] TextureStage* GetStage(int n);
    [[nodiscard]] const TextureStage* GetStage(int n) const;
    int GetStageCount() const;
    int SetStageCount(int n);  // 0, or -1 for more than 16
    const std::string& GetShaderName() const { return shaderName; }
    // The coefficients of the first environment stage, or those of the material when there is none or
    // `ofStage` is false.
    EnvCoefficients GetEnvCoefficients(bool ofStage) const;

    int LoadTextures();            // 0, or -1 when a texture fails
    void LoadStageToVideo(int n);  // the textures of stage n
    int AddRef() { return ++loadCount; }
    int Unload();  // 0 when the textures were released, -2 while they are in use or not loaded
    void Release();
    int ReplaceTexture(int stage, std::string_view textureName);  // 0, or -1 with the old texture kept
    void SetReflectionMapper(ReflectionMapper* mapper);
    // The texture to bind for a stage, for one part of a mesh or for all (textureanimation.cpp).
    [[nodiscard]] Texture* GetStageTexture(MeshPart* part, TextureStage& stage);
    const MaterialLighting& SetLightDirection(const Light& light, const Matrix44* rotation);
    void UpdateLighting(Scene& scene, const Light* light);
    void MakeCode();
    void RemovePartState(const MeshPart* part);

    std::string FullName() const;  // name and, for local materials, code

    // The path's extension in upper case, ".BMP" when it has none. With `cut` it is removed from the path.
    static std::string GetFileExtension(std::string& path, bool cut);

  private:
    static void UnloadStage(TextureStage& stage, bool keepSequence);

    std::array<Color4, 4> colors;  // of `ColorKind` 1 to 4
};

// The colours that the lighting of a material is made of; each argument may be null.
Color4 ComputeLightColor1(const Scene* scene, const Light* light, const Material* material);
Color4 ComputeLightColor2(const Scene* scene, const Light* light, const Material* material);
Color4 ComputeLightColor3(const Scene* scene, const Light* light, const Material* material);

class MaterialLibrary {
  public:
    MaterialLibrary();
    ~MaterialLibrary();
    MaterialLibrary(const MaterialLibrary&) = delete;
    MaterialLibrary& operator=(const MaterialLibrary&) = delete;

    std::vector<std::unique_ptr<Material>> materials;  // in the order of their file
    std::vector<TextureStage*> animatedStages;         // stages with more than one frame
    std::vector<int> fileOrder;  // for each material of the file its index in `materials`; some occur twice

    Material* Add(std::unique_ptr<Material> material);
    void AddAnimatedStage(TextureStage* stage) { animatedStages.push_back(stage); }
    bool RemoveAnimatedStage(const TextureStage* stage);  // false when it was not listed
    int Count() const { return int(materials.size()); }
    Material* GetMaterial(int n) const { return materials[size_t(n)].get(); }
    int IndexOf(const Material* material) const;  // -1 when absent
    void RemoveMaterial(const Material* material);
    [[nodiscard]] Material* GetFileMaterial(int n) const;  // material n of the file; none past its end
    // The upper-cased name must equal a material's; with an instance only a material that it uses counts.
    [[nodiscard]] Material* FindMaterial(std::string_view name, const Instance* user = nullptr,
                                         bool recursive = false) const;
    [[nodiscard]] Material* FindByFullName(const Material& material) const;
    // Returns the existing material of that name, or a new one with one stage; never null.
    Material* CreateMaterial(std::string_view name, uint32_t materialFlags, uint32_t stageFlags,
                             std::string_view textureName, std::string_view shaderName);
    std::vector<Material*> Merge(const MaterialLibrary& other);  // gives those that were added
    void RemoveUnused(const std::vector<Material*>& candidates);
    void ReleaseMaterial(Material* material, bool force);
    void Clear();

    // Reads the materials of a mesh file. 0, or -1 after an engine error.
    int ReadSection(ByteReader& file);
    int ReadOldSection(ByteReader& file);
    void WriteSection(ByteWriter& file) const;

  private:
    void AddFromFile(std::unique_ptr<Material> material);
};

MaterialLibrary& GetMaterialLibrary();  // the engine-wide one

// Replaces a stage's texture by the first of the files that loads, and returns the index of that file: -1
// when there is no such material, 3 when no file loads.
int AdjustMaterialTexture(const Instance* user, std::string_view materialName, int stage,
                          const std::vector<std::string>& textures);
int RenameMaterial(std::string_view newName);  // renames "WCCLOUD"; 1 when there is none
