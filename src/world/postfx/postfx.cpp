// The life of the post-processing, and the profile that it follows through the day.
#include "world/postfx/postfx.h"

#include <algorithm>

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "world/postfx/hdrstate.h"
#include "world/render.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"

// The mirror asks before the post-processing is made.
const HdrState* GetHdrState() {
    const PostFX* post = render->postFX.get();
    if (!renderDevice->hdQuad || (post && !post->hdr)) return nullptr;
    static HdrState state;
    const HDRElement defaults, &values = post ? post->current : defaults;
    state = {renderDevice->hdTargets[5], values.blackPoint, values.whitePoint, values.postGamma};
    return &state;
}

void PostFX::Init(Scene* scene, bool usePostFX, bool useHDR, const std::vector<FoundFile>& profileFiles) {
    enabled = usePostFX && renderDevice->alternateQuad && BuildSmoothingChain();
    hdr = useHDR && renderDevice->hdQuad && BuildHdrChain(GetHdrOutput());
    if (weatherGfx && !hdr) weatherGfx->SetHdr(false);
    if (!hdr) return;
    if (enabled) renderDevice->alternateQuad->HideLayer("LumConvert");
    if (scene) HookSideViews(*scene);
    daylightSaving = weatherGfx && weatherGfx->GetTime().daylightSaving;
    LoadProfiles(profileFiles);
}

void PostFX::LoadProfiles(const std::vector<FoundFile>& files) {
    for (const FoundFile& file : files) {
        const std::string path = file.folder + file.name;
        HDRProfile profile;
        if (!profile.Load(path, daylightSaving, true)) continue;
        if (profile.version == HDRProfile::usedVersion)
            profiles.push_back(std::move(profile));
        else
            TRACE(1, "HDR profile %s is not used: its version is not 1.01", path.c_str());
    }
    std::ranges::stable_sort(profiles, {}, &HDRProfile::name);
}

void PostFX::Restart() {
    if (profiles.empty()) return;
    runProfile = true;
    const auto clear = std::ranges::find_if(
        profiles, [](const HDRProfile& profile) { return profile.name.find("clear") != std::string::npos; });
    profileIndex = clear == profiles.end() ? 0 : size_t(clear - profiles.begin());
}

void PostFX::ResetHistory() {
    frameCounter = 0;
    stepHistory.clear();
}

void PostFX::Release() {
    DeleteBar();
    for (Polygon* quad : {renderDevice->hdQuad, renderDevice->alternateQuad})
        if (quad) quad->RemoveAllLayers();
    enabled = hdr = false;
}

void PostFX::Update(double step) {
    frameStep = float(step);
    if (weatherGfx && weatherGfx->sky) FollowSky(*weatherGfx->sky);
    RefreshBar();
    frameCounter = (frameCounter + 1) % period;
}

void PostFX::FollowSky(SkyRenderer& sky) {
    if (std::exchange(reapply, false)) sky.SetTimeOfDaySeconds(current.startTime);
    const float timeOfDay = sky.GetTimeOfDaySeconds();
    if (runProfile && profileIndex < profiles.size())
        elementIndex = profiles[profileIndex].Evaluate(timeOfDay, current);
    else
        current.startTime = timeOfDay;
    if (hdr) SetSkyOptions(sky);  // nothing else could take back so much light
    if (std::exchange(skyChanged, false)) sky.dirty = true;
}

void PostFX::SetSkyOptions(SkyRenderer& sky) {
    constexpr double noticeable = 0.001;
    platform::Atmosphere* atmosphere = sky.GetAtmosphere();
    if (!atmosphere) return;
    const std::pair<std::string_view, float> options[] = {{"sun-transmission-scale", current.sunTransmitted},
                                                          {"sun-scattered-scale", current.sunScattered},
                                                          {"moon-transmission-scale", current.sunTransmitted},
                                                          {"moon-scattered-scale", current.sunScattered},
                                                          {"air-mass-multiplier", current.airMassMultiplier}};
    for (const auto& [key, value] : options) {
        if (std::abs(atmosphere->GetNumber(key) - value) <= noticeable) continue;
        atmosphere->SetOption(key, FormatText("%f", value));
        skyChanged = true;
    }
}
