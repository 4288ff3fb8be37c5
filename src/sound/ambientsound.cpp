// The list of the track's emitters, and its blocks in the camera file.
#include "sound/ambientsound.h"

#include "content/catalogue/trackcatalogue.h"
#include "foundation/keywordfile.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackside/trackobjects.h"
#include "scene/instance.h"
#include "scene/mesh.h"
#include "scene/scene.h"
#include "sound/ambient/crowdexcitement.h"
#include "sound/ambient/crowdsandhorns.h"
#include "sound/samplefiles.h"
#include "ui/options.h"
#include "world/vidman.h"

namespace {

constexpr std::string_view kindNames[AmbientKind::count] = {"invalid",   "crowd",   "airhorn", "flare",
                                                            "announcer", "pithorn", "generic"};

std::vector<std::unique_ptr<AmbientSoundEmitterBase>> emitters;
// Blocks of the camera file that make no emitter here, because their sample or instance is missing. Saving
// the file must not lose them.
std::vector<std::string> silentBlocks;
std::string boundAtStart;  // an instance that had a sound when the track was loaded; empty when none had
CrowdExcitement excitement;

std::vector<Instance*> ListTopInstances() {
    return vidMan->trackScene ? vidMan->trackScene->ListInstances() : std::vector<Instance*>();
}

Instance* FindTopInstance(std::string_view name) {
    for (Instance* instance : ListTopInstances())
        if (TextEqualNoCase(instance->name, name)) return instance;
    return nullptr;
}

// An emitter's block for the camera file. `place` is its line with the position or the instance.
std::string FormatBlock(std::string_view kind, const std::string& sample, const Attenuation& law,
                        const std::string& place) {
    std::string text = FormatText("AMBIENTSOUND=%s\n{\n", std::string(kind).c_str());
    if (!sample.empty()) text += FormatText("  FILE=%s\n", sample.c_str());
    text += FormatText("  ATTENUATION=(%f, %f, %f)\n", law.range, law.shape, law.ambient);
    return text + "  " + place + "\n}\n";
}

// Creates the emitters that the file lists. True when a block has named an instance that the scene has.
bool ReadAmbientSoundBlocks(std::string_view fileName) {
    KeywordFile file;
    if (!file.Open(fileName)) return false;
    struct Block {
        int32_t kind = AmbientKind::invalid;
        std::string kindName;
        Attenuation attenuation;
        std::string file;
        bool awaitsPlace = false;
    } block;
    const auto finish = [&block, &file](AmbientSoundEmitterBase* emitter) {
        const Attenuation& law = block.attenuation;
        if (emitter)
            emitter->SetAttenuation(law.range, law.shape, law.ambient);
        else
            silentBlocks.push_back(FormatBlock(block.kindName, block.file, law, file.Text()));
        block.awaitsPlace = false;
    };

    bool matched = false;
    while (file.NextLine()) {
        const ConfigLine& line = file.Line();
        std::string text;
        if (line.ReadTextPair("AMBIENTSOUND", text)) {
            const int32_t kind = AmbientKindFromName(text);
            block = {kind, text, GetDefaultAttenuation(kind), "", true};
        }
        if (!block.awaitsPlace) continue;
        if (Vec3 position; file.Floats("POSITION", position))
            finish(CreateAmbientEmitterAt(block.kind, position, block.file));
        if (line.ReadTextPair("FILE", text)) block.file = text;
        file.Floats("ATTENUATION", block.attenuation.range, block.attenuation.shape,
                    block.attenuation.ambient);
        if (line.ReadTextPair("INSTANCE", text)) {
            Instance* const instance = FindTopInstance(text);
            matched = matched || instance;
            finish(CreateAmbientEmitterForInstance(block.kind, instance, block.file));
        }
    }
    return matched;
}

// Adds the track's own folder: the camera file, and samples of the track's own, may lie in an archive there.
void AddTrackFolder(SampleFolders& folders) {
    if (const TrackEntry* track = GetCurrentTrackEntry())
        folders.Add(std::string(StripToFolder(track->path)));
}

void CreateEmittersOfMeshes() {
    if (Instance* light = steward->lights.pitIn.light; light && !light->meshes.empty())
        light->meshes.front()->ambientSound = AmbientKind::pitHorn;
    for (Instance* instance : ListTopInstances())
        if (!instance->meshes.empty())
            CreateAmbientEmitterForInstance(instance->meshes.front()->ambientSound, instance);
}

}  // namespace

// --- life -----------------------------------------------------------------------------------------

void AddAmbientFolders(SampleFolders& folders) {
    if (!soundSystem) return;
    for (const std::string& folder : MasListFolders(MakeAmbientPath(""), -1)) folders.Add(folder);
}

void LoadAmbientEmitters() {
    DeleteAmbientSounds();
    const TrackEntry* track = GetCurrentTrackEntry();
    SampleFolders folders;
    AddTrackFolder(folders);
    if (!track || !ReadAmbientSoundBlocks(track->path + ".cam")) CreateEmittersOfMeshes();
    for (const auto& emitter : emitters)
        if (emitter->instance) boundAtStart = emitter->instance->name;
}

void ResetAmbientEmitters() {
    SampleFolders folders;
    AddAmbientFolders(folders);
    AddTrackFolder(folders);
    excitement.timer = 0;
    for (const auto& emitter : emitters) emitter->Reset();
}

void UpdateAmbientSounds() {
    if (emitters.empty()) return;
    const auto step = float(vidMan->graphicsStep);
    excitement.Update(step);
    for (const auto& emitter : emitters) emitter->Tick(step, GetAmbientVolume());
}

void DeleteAmbientSounds() {
    emitters.clear();
    silentBlocks.clear();
    boundAtStart.clear();
}

void TriggerPitHorn() {
    const Instance* light = steward->lights.pitIn.light;
    const auto horn = std::ranges::find(emitters, light, &AmbientSoundEmitterBase::instance);
    if (light && horn != emitters.end()) (*horn)->countdown = 0;
}

float GetAmbientVolume() {
    constexpr float atTheMonitor = 0.65f;
    return playerFile->soundFXVolume * (options->monitorMode ? atTheMonitor : 1);
}

float GetCrowdExcitement() { return excitement.level; }

// --- the list -------------------------------------------------------------------------------------

const Instance* AmbientSoundEmitterBase::GetInstance() const {
    return std::ranges::count(ListTopInstances(), instance) ? instance : nullptr;
}

AmbientSoundEmitterBase* CreateAmbientEmitterAt(int32_t kind, const Vec3& position,
                                                std::optional<std::string_view> file) {
    std::unique_ptr<AmbientSoundEmitterBase> emitter = CreateAmbientEmitter(kind);
    if (!emitter) return nullptr;
    if (file) emitter->file = *file;
    emitter->kind = kind;
    emitter->position = position;
    emitter->attenuation = GetDefaultAttenuation(kind);
    // Without sound the emitter is listed all the same, or saving the camera file would lose its block.
    if (soundSystem && emitter->LoadFiles() != 0) return nullptr;
    return emitters.emplace_back(std::move(emitter)).get();
}

AmbientSoundEmitterBase* CreateAmbientEmitterForInstance(int32_t kind, Instance* instance,
                                                         std::optional<std::string_view> file) {
    if (!instance || kind == AmbientKind::invalid) return nullptr;
    AmbientSoundEmitterBase* const emitter =
        CreateAmbientEmitterAt(kind, instance->meshes.empty() ? Vec3() : GetPlaceOfObject(*instance), file);
    if (emitter) emitter->instance = instance;
    return emitter;
}

void RemoveAmbientEmitter(const AmbientSoundEmitterBase* emitter) {
    std::erase_if(emitters, [emitter](const auto& listed) { return listed.get() == emitter; });
}

int32_t CountAmbientEmitters() { return int32_t(emitters.size()); }

int32_t IndexOfAmbientEmitter(const AmbientSoundEmitterBase* emitter) {
    const auto found = std::ranges::find(emitters, emitter, [](const auto& listed) { return listed.get(); });
    return found == emitters.end() ? -1 : int32_t(found - emitters.begin());
}

AmbientSoundEmitterBase* GetAdjacentAmbientEmitter(const AmbientSoundEmitterBase* emitter, int32_t step) {
    const int32_t count = CountAmbientEmitters(), index = IndexOfAmbientEmitter(emitter);
    if (count == 0 || step < -count) return nullptr;
    return emitters[index < 0 ? 0 : size_t((index + step % count + count) % count)].get();
}

Attenuation GetDefaultAttenuation(int32_t kind) {
    const PlayerFile& profile = *playerFile;
    switch (kind) {
        case AmbientKind::airHorn:
            return {profile.airhornRange, profile.airhornShape, profile.airhornAmbient};
        case AmbientKind::announcer:
            return {profile.publicAddressRange, profile.publicAddressShape, profile.publicAddressAmbient};
        case AmbientKind::pitHorn:
            return {profile.pithornRange, profile.pithornShape, profile.pithornAmbient};
        default:
            return {profile.crowdRange, profile.crowdShape, profile.crowdAmbient};
    }
}

std::string_view AmbientKindName(int32_t kind) {
    return kindNames[kind >= 0 && kind < AmbientKind::count ? kind : AmbientKind::invalid];
}

int32_t AmbientKindFromName(std::string_view name) {
    int32_t kind = AmbientKind::count - 1;
    while (kind != AmbientKind::invalid && !TextEqualNoCase(name, kindNames[kind])) --kind;
    return kind;
}

void WriteAmbientSoundBlocks(SmartFile& file) {
    for (const auto& emitter : emitters) {
        const Vec3& at = emitter->position;
        const Instance* const instance = emitter->GetInstance();
        file.Puts(FormatBlock(
            AmbientKindName(emitter->kind), emitter->file, emitter->attenuation,
            instance ? "INSTANCE=" + instance->name : FormatText("POSITION=(%f, %f, %f)", at.x, at.y, at.z)));
    }
    for (const std::string& block : silentBlocks) file.Puts(block);
    // A file that names no instance would bring back the sounds of the scene's meshes.
    if (!boundAtStart.empty() && std::ranges::none_of(emitters, &AmbientSoundEmitterBase::GetInstance))
        file.Puts(FormatBlock(AmbientKindName(AmbientKind::invalid), "",
                              GetDefaultAttenuation(AmbientKind::invalid), "INSTANCE=" + boundAtStart));
}
