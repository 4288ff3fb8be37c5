// Scene files: the text description of a scene, block by block.
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "render/renderdevice.h"
#include "render/textures/missingfiles.h"
#include "render/textures/texturestage.h"
#include "scene/files/scenefilereader.h"
#include "scene/scene.h"

namespace {

constexpr int deepestInclude = 16;

template <class T>
struct Word {
    std::string_view text;
    T value;
};
template <class T, size_t n>
T FindWord(const Word<T> (&words)[n], std::string_view text, T otherwise) {
    for (const Word<T>& word : words)
        if (word.text == text) return word.value;
    return otherwise;
}

// True when the key is there with TRUE, false with anything else, none without the key.
std::optional<bool> ReadTrue(SceneFileReader& reader, std::string_view key) {
    std::string word;
    if (!reader.ReadWord(key, word)) return std::nullopt;
    return word == "TRUE";
}
void ReadTrue(SceneFileReader& reader, std::string_view key, bool& value) {
    value = ReadTrue(reader, key).value_or(value);
}
// Reads TRUE or FALSE. Any other word, or a missing key, changes nothing.
void ReadSwitch(SceneFileReader& reader, std::string_view key, bool& value) {
    std::string word;
    if (reader.ReadWord(key, word) && (word == "TRUE" || word == "FALSE")) value = word == "TRUE";
}

void ReadVector(SceneFileReader& reader, std::string_view key, Vec3& out) {
    reader.ReadFloats(key, out.x, out.y, out.z);
}
void ReadColor(SceneFileReader& reader, std::string_view key, uint32_t& rgb) {
    int r = 0, g = 0, b = 0;
    if (reader.ReadInts(key, r, g, b)) rgb = uint32_t(r) << 16 | uint32_t(g) << 8 | uint32_t(b);
}

// Calls `read` for every line of a block, until it returns anything but 0.
template <class Read>
int ReadBlock(SceneFileReader& reader, Read read) {
    constexpr int deepestBlock = 64;
    if (reader.openBlocks == deepestBlock) {
        SetEngineError(-1, "Blocks of a scene file are nested too deeply in line %d", reader.LineNumber());
        return -1;
    }
    ++reader.openBlocks;
    const int firstLine = reader.LineNumber();
    int result = 0;
    while (result == 0) {
        const SceneFileReader::Kind kind = reader.ReadLine();
        if (kind == SceneFileReader::endOfFile && reader.openBlocks == 1) reader.ReportOpenBlock(firstLine);
        if (kind == SceneFileReader::blockEnd || kind == SceneFileReader::endOfFile) break;
        if (kind == SceneFileReader::empty) continue;
        result = read();
        if (result == 0) reader.ReportUnknownKeys();  // after a nested block, those of its last line
    }
    --reader.openBlocks;
    return result;
}

void SetFlag(uint32_t& flags, uint32_t bits, bool on) { flags = on ? flags | bits : flags & ~bits; }

}  // namespace

// --- files -------------------------------------------------------------------------------------------------

int Scene::LoadSceneFile(std::string_view fileName, uint32_t options) {
    constexpr uint32_t kept = keepArchives | mirrorPlane | animateTextures | shadowOptions | 0x200000 |
                              0x800000 | ignoreArchives | ignoreSearchPaths | convertMeshes;
    const bool packageMode = MasIsPackageMode();
    MasSelectPackageMode(!(options & loosePackage));
    flags |= (options & (kept | looseFiles)) | fromFile;

    const size_t archivesBefore = archives.size();
    const int result = ReadSceneFile(std::string(fileName), 0);
    if (result == 0) {
        LinkReflections();
        SetReflectionTimers(0);
    }
    if (flags & keepArchives) {
        MasSelectPackageMode(true);
    } else {
        ReleaseArchives(archivesBefore);
        MasSelectPackageMode(packageMode);
    }
    if (result != 0) {
        NotifyEngineError();
        return -1;
    }
    if (!(options & keepUnprepared)) PrepareResources(true, true);
    return 0;
}

int Scene::ReadSceneFile(const std::string& fileName, int depth) {
    if (fileName.empty()) {
        SetEngineError(-1, "Invalid scene file name %s", "");
        return -1;
    }
    SceneFileReader reader;
    if (depth > deepestInclude || !reader.Open(fileName, flags & looseFiles)) {
        SetEngineError(-1, "Error opening scene file name %s", fileName.c_str());
        return -1;
    }
    SceneLoadProgressStep(true);
    return ParseSceneFile(reader, depth);
}

int Scene::ParseSceneFile(SceneFileReader& reader, int depth) {
    for (;;) {
        const SceneFileReader::Kind kind = reader.ReadLine();
        if (kind == SceneFileReader::endOfFile) return 0;
        if (kind == SceneFileReader::empty) continue;
        if (ParseSettings(reader, depth) != 0) return -1;
        std::string name;
        int result = 0;
        if (reader.ReadWord("VIEW", name))
            result = ParseView(name, nullptr, reader);
        else if (reader.ReadWord("GROUP", name))
            result = ParseGroup(name, reader);
        else if (reader.ReadWord("INSTANCE", name))
            result = ParseInstance(name, nullptr, reader);
        else if (reader.ReadWord("LIGHT", name))
            result = ParseLight(name, nullptr, reader);
        else if (reader.ReadWord("REFLECTIONMAPPER", name))
            result = ParseReflectionMapper(name, reader);
        else
            reader.ReportUnknownKeys();
        if (result != 0) return -1;
    }
}

int Scene::ParseSettings(SceneFileReader& reader, int depth) {
    std::string text;
    if (reader.ReadQuoted("INCLUDEFILE", text) && ReadSceneFile(text, depth + 1) != 0) return -1;
    if (reader.ReadQuoted("SEARCHPATH", text) && !(flags & ignoreSearchPaths) &&
        MasAddSearchPath(text, true) != -1)
        searchPaths.push_back(text);
    if (reader.ReadWord("MASFILE", text) && !(flags & ignoreArchives)) {
        MasArchive* archive = nullptr;
        if (MasOpenArchive(archive, text, true) != 0) return -1;
        archives.push_back(archive);
    }
    if (reader.ReadWord("GROUPMETHOD", text)) {
        if (text.starts_with("DYNAMIC")) SetGroupMethod(groupDynamic);
        if (text.starts_with("LINKSINGLE")) SetGroupMethod(groupLinkSingle);
    }
    int r = 0, g = 0, b = 0;
    if (reader.ReadInts("AMBIENTCOLOR", r, g, b)) SetAmbientColor(r, g, b);
    if (reader.ReadWord("FOGMODE", text)) {
        static constexpr Word<int32_t> modes[] = {
            {"CONSTANT", fogConstant}, {"LINEAR", fogLinear}, {"EXP", fogExp}, {"EXP2", fogExp2}};
        SetFogMode(FindWord(modes, text, fogMode));
    }
    if (reader.ReadInts("FOGCOLOR", r, g, b)) SetFogColor(r, g, b);
    reader.ReadFloats("FOGIN", fogIn);
    reader.ReadFloats("FOGOUT", fogOut);
    reader.ReadFloats("FOGDENSITY", fogDensity);
    Plane plane;
    if (reader.ReadFloats("REFLECTPLANE", plane.normal.x, plane.normal.y, plane.normal.z, plane.d))
        SetReflectPlane(plane.normal.x, plane.normal.y, plane.normal.z, plane.d);
    reader.ReadFloats("MAXSHADOWRANGE", maxShadowRange);
    return 0;
}

// Materials find the mappers that they name; others with a cube stage show the nearest one.
void Scene::LinkReflections() {
    const bool anyUntracked = CountReflectionMappers(true, false) > 0;
    for (const auto& material : GetMaterialLibrary().materials) {
        const auto isCube = [](const TextureStage& stage) { return stage.kind == TextureStage::cubeMap; };
        const auto cube = std::find_if(material->stages.begin(), material->stages.end(), isCube);
        if (!material->reflectionMapperName.empty() && !material->reflectionMapper)
            material->SetReflectionMapper(FindReflectionMapper(material->reflectionMapperName));
        else if (anyUntracked && !material->reflectionMapper && cube != material->stages.end())
            cube->flags |= TextureStage::reflection;
        for (int i = 0; i < material->GetStageCount(); ++i) {
            const TextureStage& stage = material->stages[size_t(i)];
            if (stage.ShowsSurroundings() && stage.kind != TextureStage::reflectionMap)
                material->reflectionStage = i;
        }
    }
}

int CountSceneMeshes(std::string_view fileName) {
    const std::string name(fileName);
    SceneFileReader reader;
    if (name.empty() || !reader.Open(name, true)) {
        SetEngineError(-1, name.empty() ? "Invalid scene file name %s" : "Error opening scene file name %s",
                       name.c_str());
        return -1;
    }
    int meshes = 0, depth = 0;     // `depth` counts open INSTANCE blocks
    std::vector<bool> blocks;      // true: an INSTANCE block
    bool instanceFollows = false;  // after an INSTANCE line: its brace may stand on the next one
    for (;;) {
        const SceneFileReader::Kind kind = reader.ReadLine();
        if (kind == SceneFileReader::endOfFile) return meshes;
        if (reader.FindKey("INSTANCE")) instanceFollows = true;
        if (kind == SceneFileReader::blockStart) {
            blocks.push_back(std::exchange(instanceFollows, false));
            depth += blocks.back();
        } else if (kind == SceneFileReader::blockEnd && !blocks.empty()) {
            depth -= blocks.back();
            blocks.pop_back();
        } else if (kind == SceneFileReader::content && depth > 0 && reader.FindKey("MESHFILE")) {
            ++meshes;
        }
    }
}

// --- views and lights --------------------------------------------------------------------------------------

int Scene::ParseView(std::string_view name, View* parent, SceneFileReader& reader) {
    View* const view = CreateView(name);
    Vec3 position, angles;
    float hFov = 90, vFov = 75, nearClip = 1, farClip = 1000;
    float width = 0, height = 0, centerX = 0, centerY = 0;
    uint32_t color = 0x484848;
    bool clear = false;
    const int result = ReadBlock(reader, [&] {
        std::string child;
        if (reader.ReadWord("VIEW", child)) return ParseView(child, view, reader);
        ReadVector(reader, "POS", position);
        reader.ReadFloats("FOV", hFov, vFov);
        ReadColor(reader, "COLOR", color);
        reader.ReadFloats("CLIPPLANES", nearClip, farClip);
        ReadVector(reader, "ORIENT", angles);
        reader.ReadFloats("SIZE", width, height);
        reader.ReadFloats("CENTER", centerX, centerY);
        ReadTrue(reader, "CLEAR", clear);
        return 0;
    });
    if (result != 0) return -1;
    const auto scale = [](float& value, int whole) {
        if (value <= 1) value *= float(whole);
    };
    scale(width, renderDevice->backBufferWidth), scale(centerX, renderDevice->backBufferWidth);
    scale(height, renderDevice->backBufferHeight), scale(centerY, renderDevice->backBufferHeight);
    view->SetViewport(centerX - width / 2, centerY - height / 2, width, height);
    view->SetFOV(hFov * radiansPerDegreeF, vFov * radiansPerDegreeF);
    view->SetClipPlanes(nearClip, farClip);
    view->SetClearColor(color);
    view->flags = View::particles | View::shadowMaps | (clear ? View::clearAll : 0);
    view->SetPositionAndOrientation(position, angles);
    if (parent) parent->AddChild(view);
    return 0;
}

int Scene::ParseLight(std::string_view name, Instance* owner, SceneFileReader& reader) {
    int32_t type = 0;
    Vec3 position, direction, attenuation;
    uint32_t color = 0;
    float inner = 0, outer = 100, hotspot = 40, cone = 60, falloff = 1, intensity = 1;
    bool active = true, casts = false, moves = false;
    float planes[6][4] = {};
    ReadBlock(reader, [&] {
        std::string word;
        static constexpr Word<int32_t> types[] = {{"DIRECTIONAL", Light::directional},
                                                  {"OMNI", Light::omni},
                                                  {"VOLUME", Light::volume},
                                                  {"SPOT", Light::spot}};
        if (reader.ReadWord("TYPE", word)) type = FindWord(types, word, 0);
        ReadVector(reader, "POS", position);
        ReadVector(reader, "DIR", direction);
        ReadColor(reader, "COLOR", color);
        reader.ReadFloats("RANGE", inner, outer);
        ReadVector(reader, "ATTENUATE", attenuation);
        reader.ReadFloats("HOTSPOTS", hotspot, cone);
        reader.ReadFloats("FALLOFF", falloff);
        reader.ReadFloats("INTENSITY", intensity);
        ReadSwitch(reader, "ACTIVE", active);
        ReadSwitch(reader, "CASTSHADOW", casts);
        ReadSwitch(reader, "MOVEABLE", moves);
        for (int i = 0; i < 6; ++i)
            reader.ReadFloats(FormatText("PLANE%d", i), planes[i][0], planes[i][1], planes[i][2],
                              planes[i][3]);
        return 0;
    });
    Light* const light = CreateLight(name, type, 0);
    if (!light) {
        SetEngineError(-1, "Light %s has no known type", std::string(name).c_str());
        return -1;
    }
    light->parent = owner;
    if (type != Light::directional) light->SetPosition(position);
    if (type == Light::directional || type == Light::spot) light->SetDirection(direction);
    if (type == Light::omni) light->SetInnerRange(inner);
    if (type == Light::omni || type == Light::spot) light->SetOuterRange(outer);
    light->SetHotspot(hotspot * radiansPerDegreeF);
    light->SetConeAngle(cone * radiansPerDegreeF);
    light->SetFalloff(falloff);
    light->SetAttenuation(attenuation);
    if (type == Light::volume)
        for (int i = 0; i < 6; ++i)
            light->SetClipPlane(i, planes[i][0], planes[i][1], planes[i][2], planes[i][3]);
    light->SetCastShadow(type == Light::directional || (type == Light::volume && casts));
    light->SetColorRGB(2, color);
    for (int set = 1; set <= 3; ++set) light->SetIntensity(set, intensity);
    SetFlag(light->flags, Light::moveable, moves);
    light->SetActive(active);
    light->UpdateBounds();
    light->UpdateTransform(nullptr, true);
    return 0;
}

// --- projectors, groups, reflection mappers ----------------------------------------------------------------

int Scene::ParseProjector(std::string_view name, Instance& owner, SceneFileReader& reader) {
    Projector::Placement placement{.position = {}, .direction = {}, .radius = 1, .offset = 25};
    float lodOut = 10000, intensity = 1;
    int sourceBlend = 2, destinationBlend = 1, frames = 1;
    uint32_t options = Projector::fromSceneFile, filter = 0;
    std::string texture;
    bool active = true, moves = false;
    ReadBlock(reader, [&] {
        ReadVector(reader, "POS", placement.position);
        ReadVector(reader, "DIR", placement.direction);
        reader.ReadFloats("RADIUS", placement.radius);
        reader.ReadFloats("OFFSET", placement.offset);
        reader.ReadFloats("LODOUT", lodOut);
        reader.ReadFloats("INTENSITY", intensity);
        reader.ReadFloats("PLANES", placement.nearClip, placement.farClip);
        std::string word;
        if (reader.ReadWord("FILTER", word)) filter = word == "OMNILIGHT" ? Mesh::lit : 0;
        const std::vector<std::string> blend = reader.ReadTuple("BLEND");
        if (blend.size() >= 2) {
            static constexpr Word<int> factors[] = {
                {"ZERO", 1},     {"ONE", 2},         {"SRCCOLOR", 3}, {"INVSRCCOLOR", 4},
                {"SRCALPHA", 5}, {"INVSRCALPHA", 6}, {"DSTALPHA", 7}, {"INVDSTALPHA", 8},
                {"DSTCOLOR", 9}, {"INVDSTCOLOR", 10}};
            sourceBlend = FindWord(factors, blend[0], 2);
            destinationBlend = FindWord(factors, blend[1], 1);
        }
        std::ignore = reader.ReadWord("TEXMAP", texture) || reader.ReadQuoted("TEXMAP", texture);
        reader.ReadInts("FRAMES", frames);
        if (reader.ReadWord("ANIMTYPE", word)) {
            static constexpr Word<bool> kinds[] = {{"CYCLE", true},     {"ONESHOT", true}, {"PENDULUM", true},
                                                   {"TRANSIENT", true}, {"RANDOM", true},  {"MANUAL", true},
                                                   {"VIDEO", true}};
            if (FindWord(kinds, word, false)) options |= Projector::animated;
        }
        if (ReadTrue(reader, "DYN").value_or(false)) options |= Projector::dynamic;
        ReadSwitch(reader, "ACTIVE", active);
        ReadSwitch(reader, "MOVEABLE", moves);
        return 0;
    });
    if (sourceBlend != 2 || destinationBlend != 1) options |= Projector::blended;
    Projector* const projector = CreateProjector(name, placement, texture, frames, options);
    if (!projector) return -1;
    projector->sourceBlend = sourceBlend, projector->destinationBlend = destinationBlend;
    projector->lodOut = lodOut;
    projector->intensity = intensity;
    active ? projector->Activate() : projector->Deactivate();
    SetFlag(projector->flags, Projector::moveable, moves);
    projector->receiverMask = filter;
    projector->parent = &owner;
    return 0;
}

int Scene::ParseGroup(std::string_view name, SceneFileReader& reader) {
    auto group = std::make_unique<Group>(*this);
    int32_t type = Group::plain;
    ReadBlock(reader, [&] {
        std::string word;
        if (reader.ReadWord("TYPE", word))
            type = word == "INSTANCE"  ? Group::instanceGroup
                   : word == "STORAGE" ? Group::storage
                                       : Group::plain;
        if (reader.ReadWord("INSTANCE", word)) group->AddInstanceName(word);
        if (reader.ReadWord("LIGHT", word)) group->AddLightName(word);
        if (reader.ReadWord("LINK", word)) group->AddLinkName(word);
        if (reader.ReadWord("ADJACENT", word)) group->AddAdjacentName(word);
        return 0;
    });
    group->SetName(name, type);
    AddGroup(std::move(group));
    return 0;
}

int Scene::ParseReflectionMapper(std::string_view name, SceneFileReader& reader) {
    const std::string mapperName(name);
    ReflectionMapper* mapper = nullptr;
    int size = -1;
    float rate = 1, staticSwitch = 1;
    Vec3 position;
    Instance* tracked = nullptr;
    bool tracksSomething = false;
    const auto create = [&](ReflectionMapper::Kind kind) {
        if (!mapper) mapper = CreateReflectionMapper(mapperName, kind, size, nullptr);
        if (mapper) return 0;
        SetEngineError(-1, "Error creating reflection mapper %s", mapperName.c_str());
        return -1;
    };
    const int result = ReadBlock(reader, [&] {
        std::string word;
        if (reader.ReadWord("TYPE", word)) {
            static constexpr Word<ReflectionMapper::Kind> kinds[] = {
                {"PLANAR", ReflectionMapper::planar},
                {"SPHERICAL", ReflectionMapper::spherical},
                {"CUBIC", ReflectionMapper::cubic}};
            if (create(FindWord(kinds, word, ReflectionMapper::cubic)) != 0) return -1;
        }
        reader.ReadInts("TEXTURESIZE", size);
        reader.ReadFloats("UPDATERATE", rate);
        reader.ReadFloats("STATICSWITCH", staticSwitch);
        ReadVector(reader, "POS", position);
        if (reader.ReadWord("TRACKINGINS", word)) {
            tracked = FindInstance(word);
            tracksSomething |= word == "TRUE";
        }
        const bool reflects = reader.ReadWord("REFLECTOR", word) || reader.ReadWord("INCLUDEINS", word);
        std::string excluded;
        const bool excludes = reader.ReadWord("EXCLUDEINS", excluded);
        if ((reflects || excludes) && create(ReflectionMapper::cubic) != 0) return -1;
        if (reflects) mapper->AddReflectorByName(word);
        if (excludes) mapper->AddExclusionByName(excluded);
        return 0;
    });
    if (result != 0 || create(ReflectionMapper::cubic) != 0) return -1;
    constexpr int largestSize = 4096;
    if (size > 0) mapper->textureSize = std::min(size, largestSize);
    if (mapper->CreateTarget() != 0) {
        SetEngineError(-1, "Error creating render target(s) for reflection mapper %s", mapperName.c_str());
        return -1;
    }
    mapper->AddAllButExcluded();
    mapper->staticSwitch = staticSwitch;
    mapper->SetTrackingInstance(tracked);
    mapper->position = position;
    if (tracksSomething) mapper->flags &= ~ReflectionMapper::untracked;
    constexpr float onceInFiveMinutes = 0.0033333334f;
    mapper->SetUpdateRate(rate < 1 ? onceInFiveMinutes : rate);
    mapper->Enable();
    return 0;
}

// --- instances ---------------------------------------------------------------------------------------------

// `position` and `angles` keep what the block has given so far: when a line changes only one of them, the
// other is set again, because loading a mesh may have changed it.
void Scene::ParsePlacement(Instance& instance, Vec3& position, Vec3& angles, SceneFileReader& reader) {
    const bool moved = reader.ReadFloats("POS", position.x, position.y, position.z);
    if (reader.ReadFloats("ORIENT", angles.x, angles.y, angles.z) || moved)
        instance.SetPositionAndOrientation(position, angles);
    if (const auto on = ReadTrue(reader, "MOVEABLE")) SetFlag(instance.flags, Instance::moveable, *on);
    for (const auto& [key, bit] :
         {std::pair("STAMP", Instance::stamp), std::pair("BILLBOARD", Instance::billboard)})
        if (const auto on = ReadTrue(reader, key)) {
            SetFlag(instance.flags, bit, *on);
            if (*on) instance.flags |= Instance::moveable;
        }
    if (const auto on = ReadTrue(reader, "RENDER")) SetFlag(instance.flags, Instance::notRendered, !*on);
    Plane plane;
    if (reader.ReadFloats("REFLECTPLANE", plane.normal.x, plane.normal.y, plane.normal.z, plane.d))
        instance.SetReflectPlane(plane.normal.x, plane.normal.y, plane.normal.z, plane.d);
    int special = 0;
    if (reader.ReadInts("SPECIAL1", special)) instance.SetSpecial(special, Instance::hasSpecial1);
    if (reader.ReadInts("SPECIAL2", special)) instance.SetSpecial(special, Instance::hasSpecial2);
}

int Scene::ParseInstance(std::string_view name, Instance* parent, SceneFileReader& reader) {
    constexpr int discarded = 1;
    auto instance = std::make_unique<Instance>(this);
    instance->Init(name, 0);
    instance->parent = parent;
    Vec3 position, angles;
    int planeCount = 6;
    bool lastMeshSkipped = false, lacksMesh = false;
    const int result = ReadBlock(reader, [&] {
        std::string word;
        if (reader.FindKey("MESHFILE")) {
            const size_t missing = MissingFiles::Count();
            const int parsed = ParseMesh(*instance, reader, planeCount, lastMeshSkipped);
            lacksMesh |= lastMeshSkipped && MissingFiles::Count() > missing;
            return parsed;
        }
        int groupBits = 0;
        if (reader.ReadInts("VISGROUPS", groupBits)) {
            if (uint32_t(groupBits) & ~GetLoadVisGroups()) {
                reader.SkipBlock();
                return discarded;
            }
            instance->visGroups = uint32_t(groupBits);
        }
        if (reader.ReadWord("INSTANCE", word)) return ParseInstance(word, instance.get(), reader);
        if (reader.ReadWord("LIGHT", word)) return ParseLight(word, instance.get(), reader);
        if (reader.ReadWord("PROJECTOR", word)) return ParseProjector(word, *instance, reader);
        if (reader.ReadWord("ANIMFILE", word) && ParseAnimation(*instance, word, reader) != 0 &&
            !MissingFiles::Note(word))
            return -1;
        ParsePlacement(*instance, position, angles, reader);
        reader.ReadInts("PLANES", planeCount);
        if (reader.ReadWord("ACTOR", word)) SetInstanceActor(*instance, word);
        const std::vector<std::string> pair = reader.ReadTuple("RESPONSE");
        if (pair.size() >= 2) AddInstanceResponse(*instance, pair[0], pair[1]);
        if (reader.ReadWord("VISLINKINS", word)) {
            if (Instance* const linked = FindInstance(word, parent)) {
                instance->AddVisLink(linked);
            } else {
                SetEngineError(-2,
                               "Could not locate vis link instance %s for instance %s (parent: %s).\n\r"
                               "Check scene file entries for errors.",
                               word.c_str(), instance->name.c_str(), parent ? parent->name.c_str() : "NULL");
                NotifyEngineError();
            }
        }
        return 0;
    });
    if (result == discarded) return 0;
    if (result != 0) return -1;
    // An instance without its own mesh stays, since it holds its children together.
    if (instance->meshes.empty() && (!lacksMesh || instance->children.empty())) {
        if (!lastMeshSkipped) {
            const std::string above = parent ? " (parent: " + parent->name + ")" : "";
            SetEngineError(-1, "Instance %s%s has no meshes.\n\rCheck scene file entries for errors.",
                           instance->name.c_str(), above.c_str());
            NotifyEngineError();
        }
        return 0;
    }
    instance->FinishLoading();
    if (parent)
        parent->children.push_back(std::move(instance));
    else
        AddInstance(std::move(instance));
    return 0;
}

int Scene::ParseAnimation(Instance& instance, std::string_view fileName, SceneFileReader& reader) {
    int autoStart = -1;
    float rate = 1;
    reader.ReadInts("AUTOSTART", autoStart);
    reader.ReadFloats("PLAYBACKRATE", rate);
    AnimationFile* const file = LoadAnimation(fileName);
    if (!file) return -1;
    for (const auto& mesh : instance.meshes) {
        if (mesh->BindAnimation(*file) != 0 || autoStart < 0) continue;
        Animation* const animation = mesh->FindAnimation(file->name);
        animation->startValue = autoStart;
        animation->rate = rate;
        animation->Stop();
        animation->Start();
    }
    return 0;
}

namespace {

// What the shadow keywords of a mesh line ask for.
struct ShadowUse {
    uint32_t flags = 0;
    bool onlyShadow = false;  // the mesh is there for nothing but shadows
};
ShadowUse ReadShadowUse(SceneFileReader& reader) {
    struct Key {
        std::string_view key;
        uint32_t flag;
        bool onlyShadow;
        bool kinds;  // STATIC and DYNAMIC count as TRUE
    };
    static constexpr Key keys[] = {{"SHADOWCASTER", Mesh::shadowCaster, false, true},
                                   {"SHADOWOBJECT", Mesh::shadowObject, true, true},
                                   {"AMBIENTCASTER", Mesh::ambientCaster, false, false},
                                   {"AMBIENTOBJECT", Mesh::ambientObject, true, false}};
    ShadowUse use;
    for (const Key& key : keys) {
        const std::vector<std::string> value = reader.ReadTuple(key.key);
        if (value.empty()) continue;
        const bool on = value[0] == "TRUE" || (key.kinds && (value[0] == "STATIC" || value[0] == "DYNAMIC"));
        if (!on) continue;
        use.flags |= key.flag;
        if (value.size() >= 2 && value[1] == "TEXTURE") use.flags |= Mesh::texturedShadow;
        use.onlyShadow |= key.onlyShadow;
    }
    return use;
}

}  // namespace

int Scene::ParseMesh(Instance& instance, SceneFileReader& reader, int planeCount, bool& skipped) {
    std::string file, word;
    if (!reader.ReadWord("MESHFILE", file)) return 0;
    float lodIn = -1, lodOut = -1;
    int depthBias = 0, shadowGroups = 0;
    reader.ReadFloats("LODIN", lodIn);
    reader.ReadFloats("LODOUT", lodOut);
    reader.ReadInts("ZBIAS", depthBias);
    reader.ReadInts("SHADOWGROUPS", shadowGroups);

    uint32_t meshFlags = 0;
    if (const auto on = ReadTrue(reader, "VISIBLE"); on && !*on) meshFlags |= Mesh::hidden;
    if (const auto on = ReadTrue(reader, "RENDER")) SetFlag(meshFlags, Mesh::hidden, !*on);
    struct Key {
        const char* key;
        uint32_t meshFlag, instanceFlag;
    };
    for (const Key& key : {Key{"DEFORMABLE", Mesh::deformable, 0},
                           Key{"HATTARGET", Mesh::groundTarget, Instance::hasGroundMesh},
                           Key{"COLLTARGET", Mesh::collisionTarget, Instance::hasCollisionMesh},
                           Key{"ZBUFFER", Mesh::background, 0}}) {
        if (!ReadTrue(reader, key.key).value_or(false)) continue;
        meshFlags |= key.meshFlag;
        instance.flags |= key.instanceFlag;
    }
    if (reader.ReadWord("REFLECT", word) && (word == "TRUE" || word == "NOLOD")) {
        meshFlags |= Mesh::reflected | (word == "NOLOD" ? Mesh::reflectNoLod : 0);
        instance.flags |= Instance::reflected;
    }
    const ShadowUse shadows = ReadShadowUse(reader);
    skipped = false;
    if (flags & shadowOptions) {
        meshFlags |= shadows.flags;
    } else if (shadows.onlyShadow) {
        if (!(meshFlags & Mesh::collisionTarget)) {
            skipped = true;
            return 0;
        }
        meshFlags |= Mesh::hidden;
    }

    MissingFiles::SetMesh(file);
    const bool loaded = instance.LoadGMTFile(file, meshFlags) == 0;
    MissingFiles::SetMesh({});
    if (!loaded) {
        skipped = MissingFiles::Note(file);
        if (!skipped) SetEngineError(-256, "\nLine %d of the scene file asks for it.", reader.LineNumber());
        return skipped ? 0 : -1;
    }
    Mesh& mesh = *instance.meshes.back();
    mesh.planeCount = std::clamp(planeCount, 0, 6);
    if (lodIn > -1) mesh.lodIn = lodIn;
    if (lodOut > -1) mesh.lodOut = lodOut;
    mesh.SetDepthBias(float(depthBias));
    mesh.shadowGroups |= uint32_t(shadowGroups);
    if (mesh.flags & Mesh::reflected) mesh.SetReflected(true);
    return 0;
}
