#include "camera/definitions/basecam.h"

#include <algorithm>

#include "camera/definitions/cameraentry.h"
#include "foundation/folderregistry.h"
#include "scene/scene.h"
#include "sound/ambientsound.h"
#include "sound/samplefiles.h"
#include "sound/soundsystem.h"

namespace {

Scene* GetFirstScene() { return GetSceneList().empty() ? nullptr : GetSceneList().front().get(); }

}  // namespace

float EaseShare(float rate, float time) {
    constexpr float partsPerSecond = 512, longestTime = 60;
    time = std::min(std::fabs(time), longestTime);
    const int parts = RoundFloatToInt(time * partsPerSecond) + 1;
    const float share = rate * time / float(parts);
    return 1 - std::pow(1 - std::clamp(share, 0.0f, 1.0f), float(parts));
}

float MoveToward(float value, float goal, float step) {
    return goal > value ? std::min(value + step, goal) : std::max(value - step, goal);
}

namespace oxaCam {

oxaBaseCam::oxaBaseCam() {
    const Scene* scene = GetFirstScene();
    if (!scene) return;
    shadows.minRange = scene->minShadowRange, shadows.maxRange = scene->maxShadowRange;
    const CascadedShadowMap* map = scene->shadowMaps.get();
    if (!map) return;
    shadows.splitRatio = map->splitRatio;
    for (int i = 0; Shadows::Cascade & cascade : shadows.cascades) {
        cascade = {map->GetCascadeBias(i), map->GetCascadeBiasScale(i), map->GetCascadeFar(i)};
        ++i;
    }
}

void oxaBaseCam::StartSound() {
    if (sound.name.empty() || running.sound || !soundSystem) return;
    SampleFolders folders;
    AddAmbientFolders(folders);
    const SoundRequest request{MakePath(Folder::sounds, "Ambient\\" + sound.name), sound.volume};
    running.sound = soundSystem->CreateSound(request, sound.loop, sound.flags);
    if (running.sound && running.sound->Load() != 0) StopSound();
}

void oxaBaseCam::SetFarShadowCasters(bool moveables) {
    constexpr int32_t nearCascades = 4;
    const Scene* scene = GetFirstScene();
    CascadedShadowMap* map = scene ? scene->shadowMaps.get() : nullptr;
    if (map && map->cascadeCount > nearCascades) map->SetCascadeFlag(moveables, map->cascadeCount - 1);
}

// --- camera files ---------------------------------------------------------------------------------

void oxaBaseCam::Parse(KeywordFile& file, std::string_view cameraName) {
    name = cameraName;
    lens = {.baseFov = {}, .nearClip = 0, .farClip = 0, .size = {}, .center = {}, .clear = true};
    flags1 = flags2 = 0;
    BeginEntry();
    for (CameraEntryReader entry(file); entry.NextLine();) {
        ReadCommonKey(entry);
        ReadKey(entry);
    }
    fov = lens.baseFov;
    shadows.splitRatio = std::clamp(shadows.splitRatio, 0.0f, 1.0f);
}

void oxaBaseCam::ReadCommonKey(CameraEntryReader& entry) {
    entry.Read("Fov", lens.baseFov.horizontal, lens.baseFov.vertical);
    if (std::string word; entry.ReadWord("Clear", word)) lens.clear = word != "FALSE";
    entry.Read("Color", lens.color[0], lens.color[1], lens.color[2]);
    entry.Read("ClipPlanes", lens.nearClip, lens.farClip);
    entry.Read("LODMultiplier", lens.lodMultiplier);
    entry.Read("Size", lens.size[0], lens.size[1]);
    entry.Read("Center", lens.center[0], lens.center[1]);
    entry.Read("MipmapLODBias", lens.mipmapLodBias);
    entry.Read("Flags1", flags1);
    entry.Read("Flags2", flags2);

    entry.file.Quoted("SoundName", sound.name);
    if (float loop = 0, flags = 0; entry.Read("SoundParams", sound.volume, loop, flags))
        sound.loop = RoundFloatToInt(loop), sound.flags = RoundFloatToInt(flags);
    entry.Read("ListenerVol", listenerVolume);
    entry.Read("RainVol", rainVolume);

    shadows.own |= entry.Read("MinShadowRange", shadows.minRange);
    shadows.own |= entry.Read("MaxShadowRange", shadows.maxRange);
    shadows.own |= entry.Read("ShadowSplitRatio", shadows.splitRatio);
    Shadows::Cascade cascade;
    if (entry.Read("ShadowParams", cascade.bias, cascade.biasScale, cascade.farDistance) &&
        entry.cascadesRead < shadows.cascades.size()) {
        shadows.cascades[entry.cascadesRead++] = cascade;
        shadows.own = true;
    }
}

void oxaBaseCam::WriteCommonKeys(const CameraEntryWriter& entry, const FieldOfView& writtenFov) const {
    entry.Line("Fov=(%f, %f)", writtenFov.horizontal, writtenFov.vertical);
    entry.Line("Clear=%s", lens.clear ? "TRUE" : "FALSE");
    entry.Line("Color=(%d, %d, %d)", lens.color[0], lens.color[1], lens.color[2]);
    entry.Line("ClipPlanes=(%f, %f)", lens.nearClip, lens.farClip);
    entry.Line("LODMultiplier=(%f)", lens.lodMultiplier);
    entry.Line("Size=(%f, %f)", lens.size[0], lens.size[1]);
    entry.Line("Center=(%f, %f)", lens.center[0], lens.center[1]);
    entry.Line("MipmapLODBias=(%f)", lens.mipmapLodBias);
    entry.Line("Flags1=(%d)", flags1);
    entry.Line("Flags2=(%d)", flags2);
    entry.Line("SoundName=\"%s\"", sound.name.c_str());
    entry.Line("SoundParams=(%.3f,%d,%d)", sound.volume, sound.loop, sound.flags);
    entry.Line("MinShadowRange=(%.3f)", shadows.minRange);
    entry.Line("MaxShadowRange=(%.3f)", shadows.maxRange);
    entry.Line("ShadowSplitRatio=(%.3f)", shadows.splitRatio);
    for (const Shadows::Cascade& cascade : shadows.cascades)
        entry.Line("ShadowParams=(%.6f,%.3f,%.3f)", cascade.bias, cascade.biasScale, cascade.farDistance);
}

}  // namespace oxaCam
