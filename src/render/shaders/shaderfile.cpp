// Shader description files: which shaders there are, their levels and passes, and for each pass the sources,
// defines, constants and texture stages of its two objects.
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/shaders/shadersystem.h"
#include "render/textures/texturestage.h"
#include "scene/files/scenefilereader.h"

namespace {

struct Word {
    std::string_view text;
    uint32_t value;
};
template <size_t count>
const uint32_t* FindWord(const Word (&words)[count], std::string_view text) {
    for (const Word& word : words)
        if (word.text == text) return &word.value;
    return nullptr;
}

constexpr Word vertexConstantWords[] = {{"NONE", 0},
                                        {"VIEWPROJ", viewProjConstants},
                                        {"MATLIGHT", materialLightConstants},
                                        {"DEFAULT", defaultConstants},
                                        {"FOG", fogConstants},
                                        {"OMNILIGHT", omniLightConstants},
                                        {"SPOTLIGHT", spotLightConstants},
                                        {"BONES", boneConstants},
                                        {"BUMPMAP", bumpMapConstants},
                                        {"SHADOWDRAW", shadowDrawConstants},
                                        {"SHADOWPROJECT", shadowProjectConstants},
                                        {"TEXTUREPROJECT", textureProjectConstants},
                                        {"STAMPWORLD", stampWorldConstants},
                                        {"USERDEFINED", userDefinedConstants}};
constexpr Word pixelConstantWords[] = {{"NONE", 0},
                                       {"LIGHTING", lightingConstants},
                                       {"SHADOWPROJECT", pixelShadowProjectConstants},
                                       {"SPECPOWER", specularPowerConstants},
                                       {"FRESNEL", fresnelConstants},
                                       {"CUBEMAPBLEND", cubeMapBlendConstants},
                                       {"BUMPSCALE", bumpScaleConstants},
                                       {"REFENHANCE", reflectionEnhanceConstants},
                                       {"TEXALPHASCALE", textureAlphaScaleConstants},
                                       {"SPECIAL1", special1Constants}};
constexpr Word mapWords[] = {{"DIFFUSEMAP", TextureStage::diffuseMap},
                             {"SPECULARMAP", TextureStage::specularMap},
                             {"OPACITYMAP", TextureStage::opacityMap},
                             {"REFLECTIONMAP", TextureStage::reflectionMap},
                             {"BUMPMAP", TextureStage::bumpMap},
                             {"SPECULARPOWERMAP", TextureStage::specularPowerMap},
                             {"SPHEREMAP", TextureStage::sphereMap},
                             {"CUBEMAP", TextureStage::cubeMap},
                             {"NORMALIZER", TextureStage::normalizerMap},
                             {"COMPUTATIONAL", TextureStage::computed},
                             {"MATH", TextureStage::computed},
                             {"FRAMEBUFFER", TextureStage::frameBuffer},
                             {"PROJECTEDMAP", TextureStage::projectedMap}};
constexpr uint32_t lerpBlend = 5;
constexpr Word blendWords[] = {{"DEFAULT", 0},      {"REPLACE", 1},         {"ADD", 2},
                               {"MULTIPLY", 3},     {"MODULATE", 3},        {"SHADER", 4},
                               {"LERP", lerpBlend}, {"DIFFUSE", 6},         {"BLEND", 7},
                               {"MULTIPLYADD", 9},  {"LERPVERTEXALPHA", 11}};
constexpr Word addressWords[] = {{"WRAP", 0}, {"CLAMP", 1}, {"MIRROR", 2}};

// What a SHADERLEVEL stands for, and whether the device can draw with it.
struct Level {
    int code = 1;
    std::string_view vertexProfile = "vs_1_1", pixelProfile;
    bool vertexSupported = true, pixelSupported = true;
};
constexpr std::string_view alternativeProfile = "ps_1_1";

// What the blocks of vertex and of pixel shader objects have in common.
struct ObjectBlock {
    ShaderObjectSource source;
    std::string description;
    std::vector<std::string> constants;
    bool hasAlternative = false;

    template <size_t count>
    uint32_t GetConstants(const Word (&words)[count]) const {
        uint32_t kinds = 0;
        for (const std::string& word : constants)
            if (const uint32_t* kind = FindWord(words, word)) kinds |= *kind;
        return kinds;
    }
};

// The texture stages of a pixel object, filled in the order of their lines.
struct StageBlock {
    using Stage = TextureStage;
    static constexpr size_t maxEntries = 16;
    std::array<ShaderStage, maxEntries> entries;
    size_t stageLines = 0, samplerLines = 0;
    int samplerCount = 1;
    int lerpStage = 0, bumpStage = 0, reflectionStage = 0;
    bool hasLerp = false;

    void AddStage(int number, const std::vector<std::string>& words) {
        samplerCount = std::max(samplerCount, number < INT32_MAX ? number + 1 : number);
        if (stageLines >= maxEntries) return;
        const int place = int(stageLines++);
        ShaderStage& entry = entries[size_t(place)];
        const uint32_t* map = words.size() > 0 ? FindWord(mapWords, words[0]) : nullptr;
        const uint32_t* blend = words.size() > 1 ? FindWord(blendWords, words[1]) : nullptr;
        if (map) {
            entry.map = int(*map);
            if (entry.map == Stage::reflectionMap) reflectionStage = place;
            if (entry.map == Stage::bumpMap) bumpStage = place;
            if (entry.map == Stage::reflectionMap || entry.map == Stage::cubeMap)
                lerpStage = place, hasLerp = true;
            if (entry.map == Stage::normalizerMap || entry.map == Stage::specularPowerMap) entry.filter = 0;
        }
        if (blend) {
            entry.blend = int(*blend);
            if (*blend == lerpBlend)
                lerpStage = entry.map == Stage::cubeMap ? place : std::max(place - 1, 0), hasLerp = true;
        }
    }
    void AddSampler(int number, const std::vector<std::string>& words) {
        samplerCount = std::max(samplerCount, number < INT32_MAX ? number + 1 : number);
        if (samplerLines >= maxEntries) return;
        ShaderStage& entry = entries[samplerLines++];
        int* const addresses[] = {&entry.addressU, &entry.addressV, &entry.addressW};
        for (size_t i = 0; i < std::min(words.size(), std::size(addresses)); ++i) {
            const uint32_t* mode = FindWord(addressWords, words[i]);
            *addresses[i] = mode ? int(*mode) : -1;
        }
    }
};

class ShaderFileParser {
  public:
    ShaderFileParser(RenderDevice& newDevice, std::string_view newFile,
                     const ShaderDefineList* newExtraDefines, uint32_t newOptions)
        : device(newDevice), file(newFile), extraDefines(newExtraDefines), options(newOptions) {}

    int Run(std::string_view wanted, Shader** out) {
        const std::unique_ptr<MasFile> contents = MasOpenFile(file, {.keep = true});
        if (!contents) {
            SetEngineError(-1, "Error opening shader file %s", file.c_str());
            return -1;
        }
        reader.OpenText(
            std::string(reinterpret_cast<const char*>(contents->Data()), size_t(contents->Size())));
        int result = -3;
        for (auto kind = reader.ReadLine(); kind != SceneFileReader::endOfFile; kind = reader.ReadLine()) {
            std::string name;
            if (!reader.ReadWord("SHADERNAME", name)) continue;
            if (!wanted.empty() && !TextEqualNoCase(name, wanted)) {
                if (kind == SceneFileReader::blockStart) reader.SkipBlock();
                continue;
            }
            if (!ReadShader(name)) return -1;
            result = shader ? 0 : -3;
            if (shader && out) *out = shader;
        }
        return result;
    }

  private:
    // Calls the function with each line of a block, until its end.
    template <class Function>
    bool ReadBlock(Function readLine) {
        for (;;) {
            const auto kind = reader.ReadLine();
            if (kind == SceneFileReader::blockEnd || kind == SceneFileReader::endOfFile) return true;
            if (kind != SceneFileReader::empty && !readLine()) return false;
        }
    }
    void TakeWord(std::string_view key, std::string& text) {  // unchanged when the line lacks the key
        if (std::string word; reader.ReadWord(key, word)) text = word;
    }

    bool ReadShader(const std::string& name) {
        shader = nullptr;
        shaderName = name;
        description = alternativeDescription = longDescription = downgradeName = upgradeName = "";
        isPublic = true;
        existedBefore = false;
        const bool complete = ReadBlock([this] {
            std::ignore = reader.ReadQuoted("SHADERDESC", description) ||
                          reader.ReadQuoted("SHADERALTDESC", alternativeDescription) ||
                          reader.ReadQuoted("SHADERLONGDESC", longDescription);
            TakeWord("SHADERDOWNGRADE", downgradeName);
            TakeWord("SHADERUPGRADE", upgradeName);
            std::string word;
            if (reader.ReadWord("SHADERPUBLIC", word)) isPublic = word == "TRUE";
            int level = 0;
            return !reader.ReadInts("SHADERLEVEL", level) || (SetLevel(level) && ReadLevel());
        });
        if (!complete) return false;
        if (shader && !downgradeName.empty()) shader->downgradeName = downgradeName;
        if (shader && !upgradeName.empty()) shader->upgradeName = upgradeName;
        return true;
    }

    bool SetLevel(int number) {
        const int vertexClass = device.shaderCaps.vertexLevel, pixelClass = device.shaderCaps.pixelLevel;
        const bool any = vertexClass != 1 && pixelClass != 256;
        if (number == 0) {
            level = {1, "vs_1_1", {}, true, true};
        } else if (number == 1) {
            level = {2, "vs_1_1", "ps_1_2", vertexClass != 1, pixelClass != 256};
        } else if (number == 2) {
            level = {3, "vs_2_0", "ps_2_0", any && vertexClass != 2, any && pixelClass != 512};
            if (options & pixelProfile2a)
                level.pixelProfile = "ps_2_a";
            else if (options & pixelProfile2b)
                level.pixelProfile = "ps_2_b";
            else if (options & profile3)
                level.pixelProfile = "ps_3_0";
            if (options & profile3) level.vertexProfile = "vs_3_0";
        } else {
            SetEngineError(-1, "Invalid shader level %d in %s, line %d", number, file.c_str(),
                           reader.LineNumber());
            return false;
        }
        return true;
    }

    bool ReadLevel() {
        return ReadBlock([this] {
            int number = 0;
            return !reader.ReadInts("PASS", number) || ReadPass(number);
        });
    }

    bool ReadPass(int number) {
        std::string vertexName, pixelName;
        const bool complete = ReadBlock([&] {
            if (reader.ReadQuoted("VERTEXSHADER", vertexName)) return ReadVertexObject(vertexName);
            if (reader.ReadQuoted("PIXELSHADER", pixelName)) return ReadPixelObject(pixelName);
            return true;  // other lines, such as CONDITIONAL, mean nothing here
        });
        if (!complete) return false;
        if (options & checkOnly || !level.vertexSupported || !level.pixelSupported) return true;
        if (number == 0) {
            shader = device.FindShader(shaderName, false);
            existedBefore = shader != nullptr;
            if (!shader)
                shader = device.CreateShader(shaderName, level.code, description, vertexName, pixelName,
                                             longDescription, isPublic, alternativeDescription);
            return shader != nullptr;
        }
        if (existedBefore || (vertexName.empty() && pixelName.empty())) return true;
        if (!shader) {  // a further pass before pass 0
            SetEngineError(-1, "Invalid shader pass");
            return false;
        }
        return device.AddShaderPass(*shader, number, vertexName, pixelName) == 0;
    }

    // Reads a line that the blocks of vertex and of pixel shader objects can both have.
    void ReadObjectLine(ObjectBlock& block) {
        if (options & publicOnly && !isPublic) return;
        if (reader.ReadWord("FILE", block.source.file)) {
            if (block.source.file == "ASM") block.source.language = ShaderObjectSource::assembler;
            if (block.source.file == "HLSL") block.source.language = ShaderObjectSource::highLevel;
        }
        std::string word;
        if (reader.ReadWord("LANGUAGE", word))
            block.source.language = word == "ASM"   ? ShaderObjectSource::assembler
                                    : word == "OBJ" ? ShaderObjectSource::compiled
                                                    : ShaderObjectSource::highLevel;
        TakeWord("DESC", block.description);
        if (reader.ReadWord("ALTPROFILE", word)) block.hasAlternative = word == "TRUE";
        if (const auto words = reader.ReadTuple("DEFINE"); !words.empty())
            block.source.defines.Set(words[0], words.size() > 1 ? words[1] : "");
        const auto words = reader.ReadTuple("SHADERCONSTANTS");
        if (words.size() > block.constants.size()) block.constants.resize(words.size());
        std::copy(words.begin(), words.end(), block.constants.begin());
    }

    ObjectBlock MakeBlock(const std::string& name, std::string_view profile) const {
        ObjectBlock block;
        block.source.name = name;
        block.source.profile = profile;
        block.source.defines = device.shaders->defines;
        return block;
    }
    // Adds the source file to an object's name. An object without a file is built in, or was read before.
    static void AddFile(std::string& name, const ObjectBlock& block) {
        if (!block.source.file.empty()) name += "@" + block.source.file;
    }
    void AddExtraDefines(ShaderObjectSource& source) const {
        if (!extraDefines) return;
        for (const auto& [name, value] : extraDefines->defines) source.defines.Set(name, value);
    }

    // Read the block of an object. `name` becomes the name by which the pass finds it.
    bool ReadVertexObject(std::string& name) {
        ObjectBlock block = MakeBlock(name, level.vertexProfile);
        ReadBlock([&] {
            ReadObjectLine(block);
            return true;
        });
        AddFile(name, block);
        if (!level.vertexSupported || device.shaders->FindVertexShader(name)) return true;
        AddExtraDefines(block.source);
        auto object = std::make_unique<VertexShader>();
        if (!LoadShaderCode(block.source, options, object->code)) return false;
        if (options & checkOnly) return true;
        object->name = name;
        object->description = block.description.substr(0, Shader::maxNameLength);
        object->level = level.code;
        object->constants = block.GetConstants(vertexConstantWords);
        device.shaders->vertexShaders.push_back(std::move(object));
        return true;
    }

    bool ReadPixelObject(std::string& name) {
        ObjectBlock block = MakeBlock(name, level.pixelProfile);
        StageBlock stages;
        ReadBlock([&] {
            ReadObjectLine(block);
            if (options & publicOnly && !isPublic) return true;
            int number = 0;
            std::vector<std::string> words;
            if (reader.ReadCountedTuple("STAGESTATE", number, words)) stages.AddStage(number, words);
            if (reader.ReadCountedTuple("SAMPLERSTATE", number, words)) stages.AddSampler(number, words);
            return true;
        });
        AddFile(name, block);
        if (!level.pixelSupported || device.shaders->FindPixelShader(name)) return true;
        AddExtraDefines(block.source);
        auto object = std::make_unique<PixelShader>();
        if (!LoadShaderCode(block.source, options, object->code) &&
            (!block.hasAlternative || !LoadAlternative(block, object->code)))
            return false;
        if (options & checkOnly) return true;
        object->name = name;
        object->description = block.description.substr(0, Shader::maxNameLength);
        object->level = level.code;
        object->constants = block.GetConstants(pixelConstantWords);
        object->lerpStage = stages.lerpStage;
        object->bumpStage = stages.bumpStage;
        object->reflectionStage = stages.reflectionStage;
        if (stages.hasLerp) stages.entries[size_t(stages.lerpStage)].lerp = true;
        if (stages.samplerCount > PixelShader::maxStages)
            SetEngineError(-1, "Invalid sampler count for pixel shader %s", name.c_str());
        else
            object->stages.assign(stages.entries.begin(), stages.entries.begin() + stages.samplerCount);
        device.shaders->pixelShaders.push_back(std::move(object));
        return true;
    }

    bool LoadAlternative(ObjectBlock& block, std::shared_ptr<const platform::ShaderCode>& code) const {
        const std::string reason = GetEngineError().text;  // why the first try has failed
        block.source.defines.Set("ALTPROFILE", "1");
        block.source.profile = alternativeProfile;
        if (LoadShaderCode(block.source, options, code)) return true;
        SetEngineError(-1,
                       "%s\nFatal error compiling pixel shader %s.  Please compile offline for more info.",
                       reason.c_str(), block.source.name.c_str());
        return false;
    }

    RenderDevice& device;
    const std::string file;
    const ShaderDefineList* extraDefines;
    const uint32_t options;
    SceneFileReader reader;

    // The shader block that is being read.
    Shader* shader = nullptr;
    std::string shaderName, description, alternativeDescription, longDescription, downgradeName, upgradeName;
    bool isPublic = true, existedBefore = false;
    Level level;
};

}  // namespace

int RenderDevice::LoadShaderFile(std::string_view file, const ShaderDefineList* extraDefines,
                                 std::string_view wanted, uint32_t options, Shader** out) {
    return ShaderFileParser(*this, file, extraDefines, options | shaderFlags).Run(wanted, out);
}
