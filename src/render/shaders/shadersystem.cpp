// The render device's shaders: registry, shared objects, built-in ones, and the shader of a material.
#include "render/shaders/shadersystem.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/effects/cascadedshadowmap.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "scene/scene.h"

namespace {

// Cuts the name before raising it, so names that agree in their first maxNameLength characters
// share one registry entry. The sets of faulty and unknown names use the same key, so lookups in
// them must go through here too.
std::string RegistryKey(std::string_view name) { return UpperCase(name.substr(0, Shader::maxNameLength)); }

// A linear search in which the first match wins, so the order of the list decides between objects
// whose functions share a name.
template <class T>
T* FindByName(const std::vector<std::unique_ptr<T>>& list, std::string_view name) {
    const bool anyFile = name.find('@') == std::string_view::npos;
    for (const auto& one : list) {
        const std::string_view whole = one->name;
        // "blur" matches "Blur@POST", because the part from '@' on is cut off first, while
        // "blur@SKY" is compared with the whole name and does not match it. An object without '@'
        // keeps its whole name, since a length of npos cuts nothing.
        if (TextEqualNoCase(anyFile ? whole.substr(0, whole.find('@')) : whole, name)) return one.get();
    }
    return nullptr;
}

// Gives back one reference and destroys the object with the last one, after which the caller's
// pointer is dead. A null object is ignored.
template <class T>
void ReleaseObject(std::vector<std::unique_ptr<T>>& list, T* object) {
    if (object && --object->references <= 0)
        std::erase_if(list, [&](const auto& one) { return one.get() == object; });
}

// Adds the objects that the default shaders are made of. Names already found are skipped, so a
// second call adds nothing. The search ignores "@FILE", so an object from a source file whose
// function is called "default" also counts as present.
void AddBuiltInObjects(ShaderSystem& system) {
    constexpr int modulate = 3, diffuseMap = 1;
    const auto addVertex = [&](const char* name, const char* description, int level) {
        if (system.FindVertexShader(name)) return;
        auto object = std::make_unique<VertexShader>();
        object->name = name;
        object->description = description;
        object->level = level;
        object->references = 1;  // never released: the object stays
        system.vertexShaders.push_back(std::move(object));
    };
    const auto addPixel = [&](const char* name, const char* description, uint32_t constants) {
        if (system.FindPixelShader(name)) return;
        auto object = std::make_unique<PixelShader>();
        object->name = name;
        object->description = description;
        object->constants = constants;
        object->references = 1;
        // An object with constants also describes one sampler stage. One without them, such as
        // "none", keeps its list of stages empty, and BindMaterialShader then has no addressing to
        // copy from it.
        if (constants) {
            object->stages.resize(1);
            object->stages[0].map = diffuseMap;
            object->stages[0].blend = modulate;
        }
        system.pixelShaders.push_back(std::move(object));
    };
    addVertex("fvf_screenT0", "Screen space", 0);
    addVertex("default", "Level 0 default", 1);
    addPixel("default", "Level 0 default", lightingConstants);
    addPixel("none", "Level 1/2 default", 0);
}

// One row for each shader that must exist after initialization. `wanted` is looked up first and
// may come from a description file; `name` is what gets built from the built-in objects if neither
// is there. The two differ for level 0: L0LIGHTING is wanted, L0NOLIGHTING is made.
struct DefaultShader {
    const char *wanted, *name, *description;
    int level;
    const char *vertexName, *pixelName, *longDescription;
    bool isPublic;
    const char* error;
};
constexpr DefaultShader defaultShaders[] = {
    {"L0SCREENT0", "L0SCREENT0", "Screen space", 0, "fvf_screenT0", "default", "Screen space shader", false,
     "Error creating screen space shader"},
    {"L0LIGHTING", "L0NOLIGHTING", "Default", 1, "default", "default", "Level 0 multitexture - one texture.",
     true, "Error creating level 0 default shader"},
    {"L1USEVERTEXONLY", "L1USEVERTEXONLY", "Default", 2, "default", "none", "Default to Level 0.", true,
     "Error creating level 1 default shader"},
    {"L2USEVERTEXPIXEL", "L2USEVERTEXPIXEL", "Default", 3, "default", "none", "Default to Level 1.", true,
     "Error creating level 2 default shader"},
};

}  // namespace

VertexShader* ShaderSystem::FindVertexShader(std::string_view name) const {
    return FindByName(vertexShaders, name);
}
PixelShader* ShaderSystem::FindPixelShader(std::string_view name) const {
    return FindByName(pixelShaders, name);
}

// Looks in the registry first, and compiles from the description files only if `load` allows it
// and the name has not failed before. The result carries no new reference. Null means empty, not
// loaded, faulty or not described; only a failed load puts the name among the faulty ones.
Shader* RenderDevice::FindShader(std::string_view name, bool load) {
    const std::string key = RegistryKey(name);
    const auto found = shaders->registry.find(key);
    if (found != shaders->registry.end()) return found->second.get();
    if (!load || name.empty() || shaders->faulty.contains(key)) return nullptr;
    if (LoadCoreShaders({}, name, nullptr, shaderFlags) != 0) {
        shaders->faulty.insert(key);
        // A copy of the text, from which only the first line is logged: for "Bad sampler\nline 3"
        // the length is 11.
        const std::string reason = GetEngineError().text;
        const int firstLine = int(std::strcspn(reason.c_str(), "\n"));  // a message has shown the other lines
        TRACE(1, "Shader %s is faulty: %.*s", key.c_str(), firstLine, reason.c_str());
    }
    // Looks again without loading, which ends the recursion after one step. A load can succeed and
    // still bring no shader of this name; then this gives null.
    return FindShader(name, false);
}

// Builds a shader with a single pass and registers it. If the pass cannot be added, the registry
// stays as it was and the error of AddShaderPass stands. If the name is already registered, the
// older shader stays in place and is returned.
Shader* RenderDevice::CreateShader(std::string_view name, int level, std::string_view description,
                                   std::string_view vertexName, std::string_view pixelName,
                                   std::string_view longDescription, bool isPublic,
                                   std::string_view alternativeDescription) {
    constexpr size_t length = Shader::maxNameLength;
    auto shader = std::make_unique<Shader>();
    shader->name = name.substr(0, length);
    shader->level = level;
    shader->description = description.substr(0, length);
    shader->alternativeDescription =
        (alternativeDescription.empty() ? description : alternativeDescription).substr(0, length);
    shader->longDescription = longDescription;
    shader->isPublic = isPublic;
    if (AddShaderPass(*shader, 0, vertexName, pixelName) != 0) return nullptr;
    auto [place, added] = shaders->registry.try_emplace(RegistryKey(name));
    if (added) place->second = std::move(shader);
    int index = 0;
    // The map is sorted by name, so a new entry can move the ones behind it: adding B between A
    // and C gives B index 1 and moves C from 1 to 2.
    for (auto& [key, one] : shaders->registry) one->registryIndex = index++;
    return place->second.get();
}

// Ties a vertex and a pixel object, both already in the lists, to the shader and takes a reference
// on each. The pass goes to the end of the list whatever its number, so the order of calls decides
// its place.
int RenderDevice::AddShaderPass(Shader& shader, int pass, std::string_view vertexName,
                                std::string_view pixelName) {
    VertexShader* vertex = shaders->FindVertexShader(vertexName);
    PixelShader* pixel = shaders->FindPixelShader(pixelName);
    if (pass < 0 || !vertex || !pixel) {
        // If both objects are missing, the message names the vertex shader.
        SetEngineError(-1, "%s",
                       pass < 0 ? "Invalid shader pass"
                       : vertex ? "Invalid pixel shader"
                                : "Invalid vertex shader");
        return -1;
    }
    // The references are taken before linking, so that a refusal can give them back through
    // ReleaseObject. An object that nobody else holds goes from 0 to 1 and back, and is erased.
    ++vertex->references;
    ++pixel->references;
    // Linking needs a drawing device and pixel code. Without either, as with the built-in objects,
    // which get no code here, the pass is accepted unlinked.
    if (std::string log; drawing && pixel->code && !drawing->LinkShaders(vertex->code, pixel->code, log)) {
        // The message reads both names, so it must be made before the objects are released.
        SetEngineError(-1, "The graphics driver refuses %s with %s: %s", pixel->name.c_str(),
                       vertex->name.c_str(), log.c_str());
        ReleaseObject(shaders->vertexShaders, vertex);
        ReleaseObject(shaders->pixelShaders, pixel);
        return -1;
    }
    shader.passes.push_back({vertex, pixel});
    return 0;
}

// Searches by address, so a pointer that the registry does not hold is ignored. With the last
// reference, the objects of the passes are given back first, while the list of passes still
// exists, and then the shader is destroyed.
void RenderDevice::ReleaseShader(Shader* shader) {
    const auto found = std::find_if(shaders->registry.begin(), shaders->registry.end(),
                                    [&](const auto& entry) { return entry.second.get() == shader; });
    if (found == shaders->registry.end() || --shader->references > 0) return;
    for (const ShaderPass& pass : shader->passes) {
        ReleaseObject(shaders->vertexShaders, pass.vertex);
        ReleaseObject(shaders->pixelShaders, pass.pixel);
    }
    shaders->registry.erase(found);
}

// Looks at the first pass only, and asks for each bit of the mask: constants 0x6 match mask 0x2,
// but not 0x3. A mask of 0 matches each shader.
std::vector<Shader*> RenderDevice::FindShadersByVertexConstants(uint32_t mask) const {
    std::vector<Shader*> result;
    for (const auto& [key, shader] : shaders->registry)
        if ((shader->passes[0].vertex->constants & mask) == mask) result.push_back(shader.get());
    return result;
}

int RenderDevice::InitShaderSystem(std::string_view file, const ShaderDefineList* extraDefines,
                                   uint32_t options) {
    return InitShaderObjects(file, extraDefines, options);
}

// Readies the device's shaders in a fixed order: options, built-in objects, default shaders, then
// the description files. CreateShader finds its objects by name, so they must be there before the
// loop. With `checkOnly` just the last step runs.
int RenderDevice::InitShaderObjects(std::string_view file, const ShaderDefineList* extraDefines,
                                    uint32_t options) {
    if (!(options & checkOnly)) {
        ResetShaderConstantCaches();
        // Options add up over several calls. They must be set before the first FindShader below,
        // which compiles with them.
        shaderFlags |= options;
        AddBuiltInObjects(*shaders);
        // A device that never draws needs no description files.
        const bool mayLoad = !(flags & nullDevice);
        for (const DefaultShader& one : defaultShaders) {
            // For level 0 this asks for L0LIGHTING, from the files if allowed, and then for an
            // L0NOLIGHTING that is already registered. Only if both fail is a plain one built.
            if (FindShader(one.wanted, mayLoad) || FindShader(one.name, false)) continue;
            Shader* shader = CreateShader(one.name, one.level, one.description, one.vertexName, one.pixelName,
                                          one.longDescription, one.isPublic, {});
            if (!shader) {
                SetEngineError(-1, "%s", one.error);
                NotifyEngineError();
                return -1;
            }
            // A reference of the system's own, so that balanced releases elsewhere do not erase
            // the default shader.
            ++shader->references;
        }
        // No row of the table makes this shader, so a device that draws cannot start without its
        // description.
        if (mayLoad && !FindShader("L2DEFAULT", true)) {
            SetEngineError(-1, "Error creating standard default shader");
            NotifyEngineError();
            return -1;
        }
    }
    return options & withoutScan ? 0 : LoadCoreShaders(file, {}, extraDefines, options);
}

// Empties the system whatever the reference counts say. The device lets go of its current shaders
// first, and the registry goes before the objects, since its passes point to them. Shader pointers
// kept in mesh parts are dead afterwards, and the parts must be bound again. Clearing the faulty
// names lets them be compiled anew.
void RenderDevice::ReleaseShaderSystem() {
    if (drawing) {
        drawing->SetVertexShader(nullptr);
        drawing->SetPixelShader(nullptr);
    }
    shaders->registry.clear();
    shaders->faulty.clear();
    shaders->vertexShaders.clear();
    shaders->pixelShaders.clear();
}

// Chooses the shader of a part by the name in its material, with plainer ones to fall back on. It
// returns 0 in each case; the result is `part.shader`, which can be null. The part must have a
// material.
int RenderDevice::BindMaterialShader(MeshPart& part, uint32_t sceneFlags) {
    Material& material = *part.material;
    if (flags & nullDevice) {
        part.shader = FindShader("L0NOLIGHTING", false);
        return 0;
    }
    const std::string name =
        material.GetShaderName() == "L0NOLIGHTING" ? "L2NOLIGHTINGT0" : material.GetShaderName();
    Shader* shader = FindShader(name, false);
    if (!shader) {
        // The scene of the part counts, not the current one: the menus may have shown a scene of their own
        // since the track was loaded.
        const Scene* const own = part.mesh && part.mesh->instance ? part.mesh->instance->scene : nullptr;
        const Scene* const scene = own ? own : GetCurrentScene();
        const int cascades = scene && scene->shadowMaps ? scene->shadowMaps->cascadeCount : 0;
        // Both defines must stand before the load below, as compiling starts from them. A shader
        // that is already registered skips this and keeps the values it was compiled with. Without
        // shadow maps the count is "0", with four cascades "4".
        shaders->defines.Replace("NUMSHADOWMAPS", std::string(1, char('0' + cascades % 10)));
        shaders->defines.Replace("BILINEARSAMPLES", sceneFlags & Scene::blurredShadows ? "4" : "1");
        shader = FindShader(name, true);
        const std::string key = RegistryKey(name);
        // FindShader has already logged a faulty shader, so this is for names that are not
        // described, and `insert` lets each through once.
        if (!shader && !shaders->faulty.contains(key) && shaders->unknown.insert(key).second)
            TRACE(1, "Material %s is drawn plainly: no .gfx file has its shader %s", material.name.c_str(),
                  name.c_str());
    }
    // This default has no pixel code of its own, so the material is treated as if its shader had
    // not been found.
    if (shader && TextEqualNoCase(name, "L2USEVERTEXPIXEL")) shader = nullptr;
    if (!shader) {
        shader = FindShader("L2DIFFUSET0", true);
        if (!shader) shader = FindShader("L0NOLIGHTING", true);
        // This changes the material itself, so other parts that use it lose their further stages
        // too.
        if (material.GetStageCount() > 1) material.SetStageCount(1);
    }
    part.shader = shader;
    if (!shader || !shader->passes[0].pixel) return 0;
    // The stages take the addressing of the shader's samplers.
    const std::vector<ShaderStage>& samplers = shader->passes[0].pixel->stages;
    // Only pairs are copied: three samplers and one stage give one copy, and stages beyond the
    // samplers keep their addressing.
    for (size_t i = 0; i < std::min(samplers.size(), material.stages.size()); ++i) {
        material.stages[i].addressU = samplers[i].addressU;
        material.stages[i].addressV = samplers[i].addressV;
        material.stages[i].addressW = samplers[i].addressW;
    }
    return 0;
}

// A null value removes the define. With `replace` false, a value that is already set wins.
// Registered shaders are not compiled again, so a change shows only in later compiles.
int RenderDevice::SetShaderDefine(std::string_view name, const char* value, bool replace) {
    if (!value)
        shaders->defines.Remove(name);
    else if (shaders->defines.Find(name) < 0)
        shaders->defines.Add(name, value);
    else if (replace)
        shaders->defines.Replace(name, value);
    return 0;
}

// Gives a copy of the value, and nullopt for a define that is not set, so that one set to an empty
// text can be told apart.
std::optional<std::string> RenderDevice::GetShaderDefine(std::string_view name) const {
    const int i = shaders->defines.Find(name);
    if (i < 0) return std::nullopt;
    return shaders->defines.defines[size_t(i)].second;
}
