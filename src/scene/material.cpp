#include "scene/material.h"

#include <algorithm>

#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/effects/reflectionmapper.h"
#include "scene/instance.h"
#include "scene/light.h"
#include "scene/mesh.h"
#include "scene/scene.h"

namespace {

const TextureStage* FindEnvironmentStage(const std::vector<TextureStage>& stages) {
    const auto found = std::find_if(stages.begin(), stages.end(),
                                    [](const TextureStage& stage) { return stage.ShowsSurroundings(); });
    return found == stages.end() ? nullptr : &*found;
}

}  // namespace

Material::Material() : colors{{{1, 1, 1, 1}, {1, 1, 1, 1}, {0, 0, 0, 1}, {0, 0, 0, 1}}} {}

Material::Material(const Material& other)
    : flags(other.flags),
      name(other.name),
      code(other.code),
      sourceBlend(other.sourceBlend),
      destinationBlend(other.destinationBlend),
      lightingFactor(other.lightingFactor),
      specularPower(other.specularPower),
      env(other.env),
      sortBias(other.sortBias),
      stages(other.stages),
      shaderName(other.shaderName),
      reflectionMapperName(other.reflectionMapperName),
      colors(other.colors) {
    lighting.specularPower = other.specularPower;
    for (TextureStage& stage : stages) stage.textures = nullptr;
}

Material::~Material() { Release(); }

int Material::SetColor(int kind, uint32_t rgb) {
    const int red = int(rgb >> 16 & 0xFF);
    if (kind < 1 || kind > 4) return red;
    Color4& color = ColorSet(kind);
    color.r = float(red) * byteScale;
    color.g = float(rgb >> 8 & 0xFF) * byteScale;
    color.b = float(rgb & 0xFF) * byteScale;
    flags |= relight;
    return red;
}

void Material::SetAlpha(int kind, int alpha) {
    if (kind < 1 || kind > 4) return;
    ColorSet(kind).a = float(alpha) * byteScale;
    if (kind == ColorKind::ambient) lighting.color1.a = ColorSet(kind).a;
}

Color4 Material::GetColor(int kind) const {
    return kind < ColorKind::ambient || kind > ColorKind::emissive ? Color4{0, 0, 0, 0}
                                                                   : colors[size_t(kind - 1)];
}

uint32_t Material::GetColorPacked(int kind) const {
    const Color4 color = GetColor(kind);
    const auto byte = [](float part) { return uint32_t(std::clamp(part, 0.0f, 1.0f) * 255); };
    return byte(color.a) << 24 | byte(color.r) << 16 | byte(color.g) << 8 | byte(color.b);
}

void Material::SetBlend(int32_t source, int32_t destination) {
    sourceBlend = source, destinationBlend = destination;
    if ((source != 2 || destination != 1) && !(flags & blendedSolid)) flags |= blended;
}

TextureStage* Material::GetStage(int n) {
    return n >= 0 && n < GetStageCount() ? &stages[size_t(n)] : nullptr;
}
const TextureStage* Material::GetStage(int n) const {
    return n >= 0 && n < GetStageCount() ? &stages[size_t(n)] : nullptr;
}
int Material::GetStageCount() const { return int(stages.size()); }

int Material::SetStageCount(int n) {
    if (n > maxStages) {
        SetEngineError(-1, "Too many textures stages specified for material %s", name.c_str());
        return -1;
    }
    if (n < 0) return 0;
    // The library lists animated stages by their address, which changes when `stages` is resized. So they are
    // taken off the list before that and listed again afterwards.
    std::vector<int> animated;
    for (int i = 0; i < GetStageCount(); ++i)
        if (GetMaterialLibrary().RemoveAnimatedStage(&stages[size_t(i)])) animated.push_back(i);
    for (int i = n; i < GetStageCount(); ++i) stages[size_t(i)].Unload();
    stages.resize(size_t(n));
    for (const int i : animated)
        if (i < n) GetMaterialLibrary().AddAnimatedStage(&stages[size_t(i)]);
    return 0;
}

EnvCoefficients Material::GetEnvCoefficients(bool ofStage) const {
    const TextureStage* stage = ofStage ? FindEnvironmentStage(stages) : nullptr;
    return stage ? EnvCoefficients{stage->envA, stage->envB, stage->envC} : env;
}

int Material::LoadTextures() {
    if (!(flags & inLibrary) || !(flags & notLoaded)) return 0;
    for (int i = 0; i < GetStageCount(); ++i) {
        TextureStage& stage = stages[size_t(i)];
        stage.flags |= TextureStage::libraryStage;
        stage.index = i;
        if (stage.Load(this, code, specularPower, false) != 0) {
            // The stages that were loaded before it are unloaded again, so that a later try begins anew.
            for (int j = 0; j < i; ++j) UnloadStage(stages[size_t(j)], true);
            return -1;
        }
    }
    flags &= ~notLoaded;
    return 0;
}

void Material::LoadStageToVideo(int n) {
    constexpr uint32_t wanted = Texture::systemTexture | Texture::libraryStage;
    const TextureStage* const stage = GetStage(n);
    if (!stage || !stage->textures || (stage->textures->flags & wanted) != wanted) return;
    for (int i = 0; i < stage->textures->frameCount; ++i)
        renderDevice->LoadTextureToVideo(&stage->textures[i]);
}

void Material::UnloadStage(TextureStage& stage, bool keepSequence) {
    GetMaterialLibrary().RemoveAnimatedStage(&stage);
    stage.Unload(keepSequence);
}

int Material::Unload() {
    if (loadCount > 0) --loadCount;
    if (flags & notLoaded || loadCount > 0) return -2;
    for (TextureStage& stage : stages) UnloadStage(stage, true);
    flags |= inLibrary | notLoaded;
    return 0;
}

void Material::Release() {
    // The pass lists of the last frame may still point to this material, for example when a car leaves the
    // session.
    if (std::ranges::any_of(passes, &Pass::listed))
        for (const auto& scene : GetSceneList())
            for (PassList& list : scene->passLists) list.Clear();
    for (Pass& pass : passes) pass = Pass();
    for (TextureStage& stage : stages) UnloadStage(stage, false);
    stages.clear();
    SetReflectionMapper(nullptr);
}

int Material::ReplaceTexture(int n, std::string_view textureName) {
    TextureStage* stage = GetStage(n);
    if (!stage) return -1;
    // The new picture is loaded in a copy, so that a failure leaves the stage as it was.
    TextureStage fresh(*stage);
    fresh.textures = nullptr;
    fresh.textureName = textureName;
    const int result = fresh.Load(this, code, specularPower, false);
    const bool animated = GetMaterialLibrary().RemoveAnimatedStage(&fresh);
    if (result != 0) return -1;
    UnloadStage(*stage, true);
    *stage = std::move(fresh);
    if (animated) GetMaterialLibrary().AddAnimatedStage(stage);
    return 0;
}

void Material::SetReflectionMapper(ReflectionMapper* mapper) {
    if (reflectionMapper) --reflectionMapper->boundMaterials;
    reflectionMapper = mapper;
    if (!mapper) return;
    ++mapper->boundMaterials;
    for (TextureStage& stage : stages) {
        if (!(stage.flags & TextureStage::reflection) || !stage.textures) continue;
        if (stage.kind == TextureStage::diffuseMap || stage.kind == TextureStage::reflectionMap)
            stage.kind = TextureStage::drawnPicture;
        else if (stage.kind == TextureStage::cubeMap)
            stage.kind = TextureStage::drawnCube;
        break;
    }
}

const MaterialLighting& Material::SetLightDirection(const Light& light, const Matrix44* rotation) {
    const Vec3 direction = -light.GetDirection();
    lighting.direction = (rotation ? RotateVector(direction, *rotation) : direction).Normalized();
    return lighting;
}

void Material::UpdateLighting(Scene& scene, const Light* light) {
    if (!(flags & relight)) return;
    lighting.color1 = ComputeLightColor1(&scene, light, this);
    lighting.color2 = ComputeLightColor2(&scene, light, this);
    const Color4 color3 = ComputeLightColor3(&scene, light, this);
    lighting.color3 = {color3.r, color3.g, color3.b};
    lighting.specularPower = specularPower;
    if (scene.shadowMaps) lighting.shadow = scene.shadowMaps->diffusion;
    flags &= ~relight;
}

// Codes are counted up instead of drawn at random, so that no two materials share one.
void Material::MakeCode() {
    static uint32_t made = 0;
    code.clear();
    constexpr std::string_view digits = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";  // codes ignore letter case
    for (size_t rest = ++made; code.size() < 4; rest /= digits.size()) code += digits[rest % digits.size()];
}

void Material::RemovePartState(const MeshPart* part) {
    for (TextureStage& stage : stages) stage.RemovePartState(part);
}

namespace {

Color4 Combine(const Color4& material, const Vec3& light) {
    return {material.r * light.x, material.g * light.y, material.b * light.z, material.a};
}

Vec3 SunColor(const Light* light, const Material* material) {
    if (!light || (material && !(material->flags & Material::sunColored))) return {1, 1, 1};
    return light->GetColor(ColorKind::diffuse) * light->GetIntensityScale(ColorKind::diffuse);
}

float LightingFactor(const Material* material) {
    return material && material->flags & Material::useLightingFactor ? material->lightingFactor : 1;
}

}  // namespace

// The colour by ambient light, with what the material emits itself.
Color4 ComputeLightColor1(const Scene* scene, const Light* light, const Material* material) {
    Vec3 ambient{1, 1, 1};
    if (scene && !(material && material->flags & Material::fullAmbient)) ambient = scene->ambient;
    if (light) ambient += light->GetColor(ColorKind::ambient) * light->GetIntensityScale(ColorKind::ambient);
    ambient *= LightingFactor(material);
    if (!material) return {ambient.x, ambient.y, ambient.z, 1};
    Color4 color = Combine(material->GetColor(ColorKind::ambient), ambient);
    const Color4 own = material->GetColor(ColorKind::emissive);
    color.r += own.r, color.g += own.g, color.b += own.b;
    return color;
}

Color4 ComputeLightColor2(const Scene*, const Light* light, const Material* material) {
    const Vec3 sun = SunColor(light, material) * LightingFactor(material);
    return Combine(material ? material->GetColor(ColorKind::diffuse) : Color4{1, 1, 1, 1}, sun);
}

// The highlight has the sun's colour, and what the light adds for highlights alone.
Color4 ComputeLightColor3(const Scene*, const Light* light, const Material* material) {
    Vec3 sun = SunColor(light, material);
    if (light) sun += light->GetColor(ColorKind::specular);
    return Combine(material ? material->GetColor(ColorKind::specular) : Color4{0, 0, 0, 1},
                   sun * LightingFactor(material));
}

std::string Material::FullName() const { return flags & local ? name + code : name; }

std::string Material::GetFileExtension(std::string& path, bool cut) {
    const size_t point = path.rfind('.');
    if (point == std::string::npos) return ".BMP";
    const std::string extension = UpperCase(std::string_view(path).substr(point));
    if (cut) path.resize(point);
    return extension;
}

int AdjustMaterialTexture(const Instance* user, std::string_view materialName, int stage,
                          const std::vector<std::string>& textures) {
    Material* material = GetMaterialLibrary().FindMaterial(materialName, user, true);
    if (!material) return -1;
    for (size_t i = 0; i < textures.size(); ++i)
        if (material->ReplaceTexture(stage, textures[i]) == 0) return int(i);
    SetEngineError(-1, "Unable to adjust texture for material: %s, tex0=%s", material->name.c_str(),
                   textures.empty() ? "" : textures.front().c_str());
    return 3;
}

int RenameMaterial(std::string_view newName) {
    Material* material = GetMaterialLibrary().FindMaterial("WCCLOUD");
    if (!material) return 1;
    material->SetName(newName);
    return 0;
}
