// The libraries of materials, and the material section of mesh files.
#include "foundation/bytestream.h"
#include "foundation/text.h"
#include "render/textures/texturestage.h"
#include "scene/instance.h"
#include "scene/material.h"

MaterialLibrary::MaterialLibrary() = default;
MaterialLibrary::~MaterialLibrary() { Clear(); }

// Never destroyed: materials that are left at the end of the program would release textures of a device that
// no longer exists.
MaterialLibrary& GetMaterialLibrary() {
    static MaterialLibrary& library = *new MaterialLibrary;
    return library;
}

Material* MaterialLibrary::Add(std::unique_ptr<Material> material) {
    material->flags |= Material::inLibrary;
    return materials.emplace_back(std::move(material)).get();
}

bool MaterialLibrary::RemoveAnimatedStage(const TextureStage* stage) {
    return std::erase(animatedStages, stage) > 0;
}

int MaterialLibrary::IndexOf(const Material* material) const {
    const auto found = std::find_if(materials.begin(), materials.end(),
                                    [&](const auto& item) { return item.get() == material; });
    return found == materials.end() ? -1 : int(found - materials.begin());
}

void MaterialLibrary::RemoveMaterial(const Material* material) {
    const int n = IndexOf(material);
    if (n >= 0) materials.erase(materials.begin() + n);
}

Material* MaterialLibrary::FindMaterial(std::string_view name, const Instance* user, bool recursive) const {
    const std::string wanted = UpperCase(name);
    for (const auto& material : materials)
        if (material->name == wanted && (!user || user->UsesMaterial(material.get(), recursive)))
            return material.get();
    return nullptr;
}

Material* MaterialLibrary::FindByFullName(const Material& other) const {
    const std::string wanted = other.FullName();
    for (const auto& material : materials) {
        const bool coded = material->flags & Material::local;
        if (coded ? TextEqualNoCase(material->FullName(), wanted) : TextEqualNoCase(material->name, wanted))
            return material.get();
    }
    return nullptr;
}

Material* MaterialLibrary::CreateMaterial(std::string_view name, uint32_t materialFlags, uint32_t stageFlags,
                                          std::string_view textureName, std::string_view shaderName) {
    if (!(stageFlags & TextureStage::local))
        if (Material* existing = FindMaterial(name)) return existing;
    auto material = std::make_unique<Material>();
    material->SetName(UpperCase(name));
    material->shaderName = shaderName.substr(0, 63);
    material->flags |= materialFlags | Material::inLibrary | Material::notLoaded | Material::relight;
    TextureStage& stage = material->stages.emplace_back();
    stage.mode = 3;
    stage.kind = textureName.empty() ? TextureStage::noTexture : TextureStage::diffuseMap;
    stage.textureName = textureName.substr(0, 63);
    stage.flags |= stageFlags;
    return Add(std::move(material));
}

std::vector<Material*> MaterialLibrary::Merge(const MaterialLibrary& other) {
    std::vector<Material*> added;
    for (const auto& material : other.materials)
        if (!FindByFullName(*material)) added.push_back(Add(std::make_unique<Material>(*material)));
    return added;
}

void MaterialLibrary::RemoveUnused(const std::vector<Material*>& candidates) {
    std::erase_if(materials, [&](const auto& material) {
        return material->loadCount == 0 &&
               std::find(candidates.begin(), candidates.end(), material.get()) != candidates.end();
    });
}

void MaterialLibrary::ReleaseMaterial(Material* material, bool force) {
    if (IndexOf(material) < 0) return;
    if (force) material->loadCount = 1;
    if (material->Unload() == 0) RemoveMaterial(material);
}

void MaterialLibrary::Clear() {
    materials.clear();
    animatedStages.clear();
    fileOrder.clear();
}

// --- the material section of mesh files --------------------------------------------------------------------

namespace {

constexpr size_t reservedStageBytes = 52;
constexpr size_t oldStageTail = 56;
constexpr int maxStageFrames = 127;  // mesh parts keep the number of the current frame in a byte
constexpr EnvCoefficients defaultStageEnv{0.01f, 0.3f, 10};

bool IsUsable(float coefficient) {
    return std::isfinite(coefficient) && std::fabs(coefficient) <= 1000 && coefficient != 0;
}
bool IsUsable(const EnvCoefficients& env) { return IsUsable(env.a) && IsUsable(env.b) && IsUsable(env.c); }

void SetStageEnv(TextureStage& stage, const EnvCoefficients& env) {
    stage.envA = env.a, stage.envB = env.b, stage.envC = env.c;
}

Color4 ReadMaterialColor(ByteReader& file) {
    Color4 color;
    file.Get(color.r, color.g, color.b, color.a);
    return color;
}

void ReadStage(ByteReader& file, TextureStage& stage, bool old) {
    stage.textureName = file.GetText(64);
    const uint32_t flags = file.Get<uint32_t>();
    stage.mipLevels = file.Get<int32_t>();
    stage.frameCount = std::min(file.Get<int32_t>(), maxStageFrames);  // later ones are not shown
    if (stage.frameCount > 1) {
        std::vector<int32_t> sequence;
        file.GetArray(sequence, file.Get<uint32_t>());
        // The last step of a sequence only ends its loop.
        sequence.resize(std::min<size_t>(sequence.size(), maxStageFrames + 1));
        // A frame number outside the stage's frames would show no picture.
        for (int32_t& frame : sequence) frame = std::clamp(frame, 0, stage.frameCount - 1);
        stage.sequence.assign(sequence.begin(), sequence.end());
    }
    if (stage.frameCount > 1 || flags & TextureStage::video)
        file.Get(stage.animationSettings, stage.animationPeriod);
    stage.kind = file.Get<int32_t>();
    stage.mode = file.Get<int32_t>();
    file.Get(stage.factor);
    for (uint32_t& parameter : stage.parameters) file.Get(parameter);
    file.Get(stage.lodBias, stage.bumpScale, stage.mipBias);
    const bool mayReflect = stage.kind != TextureStage::bumpMap && stage.kind != TextureStage::specularMap;
    stage.flags = mayReflect ? flags : flags & ~uint32_t(TextureStage::reflection);
    const float level = std::clamp(stage.factor * 255, 0.0f, 255.0f);
    stage.factorColor = 0x01010101u * uint32_t(level >= 0 ? level : 0);
    if (!(stage.mipBias >= -12 && stage.mipBias <= 12)) stage.mipBias = 0;
    EnvCoefficients env{0.1f, 0.9f, 5};
    if (old) {
        file.Skip(oldStageTail);
    } else {
        file.Get(env.a, env.b, env.c);
        file.Skip(reservedStageBytes);
        if (!IsUsable(env)) env = defaultStageEnv;
    }
    SetStageEnv(stage, env);
}

// Sets the flags of a material that follow from its stages.
void MarkByStages(Material& material, bool old) {
    for (TextureStage& stage : material.stages) {
        if (stage.flags & TextureStage::local) material.flags |= Material::local;
        if (stage.kind == TextureStage::specularMap) material.flags |= Material::hasSpecularStage;
        if (stage.ShowsSurroundings() && !(material.flags & Material::hasEnvStage)) {
            material.flags |= Material::hasEnvStage;
            if (!old) SetStageEnv(stage, defaultStageEnv);
        }
    }
    if (material.flags & Material::local && material.code.empty()) material.MakeCode();
}

int RefuseStages(const Material& material) {
    SetEngineError(-1, "Too many textures stages specified for material %s", material.name.c_str());
    return -1;
}

void ReadColors(ByteReader& file, Material& material) {
    for (int set = 1; set <= 4; ++set) material.ColorSet(set) = ReadMaterialColor(file);
    material.sourceBlend = file.Get<int32_t>();
    material.destinationBlend = file.Get<int32_t>();
    file.Get(material.specularPower);
}

// Reads the beginning of a material, which is the same in old and new files. Whatever flags the file holds,
// the material counts as not loaded.
std::unique_ptr<Material> BeginMaterial(ByteReader& file) {
    auto material = std::make_unique<Material>();
    material->name = file.GetText(64);
    material->flags = file.Get<uint32_t>() | Material::notLoaded | Material::relight;
    ReadColors(file, *material);
    return material;
}

}  // namespace

int MaterialLibrary::ReadSection(ByteReader& file) {
    const uint32_t count = file.Get<uint32_t>();
    for (uint32_t i = 0; i < count && !file.Failed(); ++i) {
        auto material = BeginMaterial(file);
        material->sortBias = file.Get<int32_t>();
        material->shaderName = file.GetText(64);
        EnvCoefficients& env = material->env;
        file.Get(env.c, env.a, env.b);
        if (!IsUsable(env) || (env.c == 1 && env.a == 0 && env.b == 4)) env = EnvCoefficients();
        material->lighting.specularPower = material->specularPower;
        material->reflectionMapperName = file.GetText(32);
        const uint32_t stageCount = file.Get<uint32_t>();
        if (stageCount > Material::maxStages) return RefuseStages(*material);
        material->stages.resize(stageCount);
        for (TextureStage& stage : material->stages) ReadStage(file, stage, false);
        MarkByStages(*material, false);
        AddFromFile(std::move(material));
    }
    return file.Failed() ? -1 : 0;
}

// Older files keep three sets of stages for three classes of hardware. The best that is there is taken.
int MaterialLibrary::ReadOldSection(ByteReader& file) {
    struct StageSet {
        uint32_t first = 0, count = 0;
        std::string shader;
    };
    const auto readSet = [&] {
        StageSet set;
        file.Get(set.first, set.count);
        set.shader = file.GetText(64);
        return set;
    };
    const uint32_t count = file.Get<uint32_t>();
    for (uint32_t i = 0; i < count && !file.Failed(); ++i) {
        auto material = BeginMaterial(file);
        const StageSet set1 = readSet();
        file.Skip(192);
        const StageSet set2 = readSet();
        material->sortBias = file.Get<int32_t>();
        file.Skip(188);
        StageSet chosen = readSet();
        file.Skip(180 + 3 * sizeof(float));  // the old environment coefficients are not used
        material->reflectionMapperName = file.GetText(32);
        material->lighting.specularPower = material->specularPower;

        if (TextEqualNoCase(chosen.shader, "L2UseVertexPixel") ||
            TextEqualNoCase(chosen.shader, "L2UseVertexOnly")) {
            chosen = set2;
            if (TextEqualNoCase(chosen.shader, "L1UseVertexOnly")) chosen = set1;
        }
        material->shaderName = chosen.shader;
        if (chosen.count > Material::maxStages) return RefuseStages(*material);
        const uint32_t stageCount = file.Get<uint32_t>();
        std::vector<TextureStage> stages;
        for (uint32_t j = 0; j < stageCount && !file.Failed(); ++j)
            ReadStage(file, stages.emplace_back(), true);
        if (chosen.count == 0) chosen.first = 0;  // without stages a file may have any number there
        if (chosen.first > stages.size() || chosen.count > stages.size() - chosen.first) return -1;
        material->stages.assign(stages.begin() + chosen.first, stages.begin() + chosen.first + chosen.count);
        MarkByStages(*material, true);
        AddFromFile(std::move(material));
    }
    return file.Failed() ? -1 : 0;
}

void MaterialLibrary::AddFromFile(std::unique_ptr<Material> material) {
    const Material* twin = FindByFullName(*material);
    fileOrder.push_back(twin ? IndexOf(twin) : Count());
    if (!twin) Add(std::move(material));
}

Material* MaterialLibrary::GetFileMaterial(int n) const {
    if (fileOrder.empty()) return n >= 0 && n < Count() ? GetMaterial(n) : nullptr;
    return n >= 0 && n < int(fileOrder.size()) ? GetMaterial(fileOrder[size_t(n)]) : nullptr;
}

namespace {

void WriteStage(ByteWriter& file, const TextureStage& stage) {
    file.PutText(stage.textureName, 64);
    file.Put(stage.flags, int32_t(stage.mipLevels), int32_t(stage.frameCount));
    if (stage.frameCount > 1) {
        file.Put(uint32_t(stage.sequence.size()));
        for (const int frame : stage.sequence) file.Put(int32_t(frame));
    }
    if (stage.frameCount > 1 || stage.flags & TextureStage::video)
        file.Put(stage.animationSettings, stage.animationPeriod);
    file.Put(int32_t(stage.kind), int32_t(stage.mode), stage.factor);
    for (const uint32_t parameter : stage.parameters) file.Put(parameter);
    file.Put(stage.lodBias, stage.bumpScale, stage.mipBias, stage.envA, stage.envB, stage.envC);
    file.PutZeroes(reservedStageBytes);
}

}  // namespace

void MaterialLibrary::WriteSection(ByteWriter& file) const {
    file.Put(uint32_t(materials.size()));
    for (const auto& material : materials) {
        file.PutText(material->name, 64);
        file.Put(material->flags);
        for (int set = 1; set <= 4; ++set) {
            const Color4 color = material->GetColor(set);
            file.Put(color.r, color.g, color.b, color.a);
        }
        file.Put(material->sourceBlend, material->destinationBlend, material->specularPower,
                 material->sortBias);
        file.PutText(material->shaderName, 64);
        file.Put(material->env.c, material->env.a, material->env.b);
        file.PutText(material->reflectionMapperName, 32);
        file.Put(int32_t(material->stages.size()));
        for (const TextureStage& stage : material->stages) WriteStage(file, stage);
    }
}
