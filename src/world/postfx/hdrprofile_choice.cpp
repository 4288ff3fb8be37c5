// Which profile of brightness and exposure counts, and how the picture follows it through the day.
#include "content/catalogue/trackcatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "world/postfx/postfx.h"
#include "world/render.h"
#include "world/sky/skyrenderer.h"
#include "world/vidman.h"

namespace {

// Opens the archives beside a track's scene. A track that is a single archive lies among those of other
// tracks. Their profiles must not count, so only its own archive is opened then.
class TrackArchives {
  public:
    explicit TrackArchives(const TrackEntry& track) {
        const std::string_view folder = StripToFolder(track.path);
        if (!TextEqualNoCase(folder, MakePath(Folder::locations)))
            all.emplace(folder);
        else if (MasOpenArchive(own, track.archive) != 0)
            own = nullptr;
    }
    ~TrackArchives() {
        if (own) MasReleaseArchive(own);
    }
    TrackArchives(const TrackArchives&) = delete;
    TrackArchives& operator=(const TrackArchives&) = delete;

  private:
    std::optional<FolderArchives> all;
    MasArchive* own = nullptr;
};

}  // namespace

// The profiles lie with the track, and with the player's settings for it.
void Render::CreatePostFX() {
    std::vector<std::string> folders;
    std::optional<TrackArchives> archives;
    const bool diskFiles = MasAreDiskFilesOn();
    if (const TrackEntry* track = GetCurrentTrackEntry()) {
        archives.emplace(*track);
        MasSetDiskFiles(true);
        folders = {playerFile->GetProfileFolder() + "Settings\\" + track->name + "\\",
                   std::string(StripToFolder(track->path))};
    }
    for (const std::string& folder : folders) MasAddSearchPath(folder);
    std::vector<FoundFile> profiles = MasFindFilesWithDisk("*.hdp");
    // Of profiles with the same name the first one counts: the player's own, then the track's, then the
    // general one.
    std::ranges::stable_sort(profiles, {}, [&](const FoundFile& file) {
        const auto isFrom = [&](const std::string& folder) { return EndsWithNoCase(file.folder, folder); };
        return std::ranges::find_if(folders, isFrom) - folders.begin();
    });
    postFX = std::make_unique<PostFX>();
    postFX->Init(vidMan->trackScene, config->UsePostFX, config->UseHDRProcess, profiles);
    postProcessing = postFX->enabled;
    MasSetDiskFiles(diskFiles);
    for (const std::string& folder : folders) MasRemoveSearchPath(folder);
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

void PostFX::FollowSky(SkyRenderer& sky) {
    if (std::exchange(reapply, false)) sky.SetTimeOfDaySeconds(current.startTime);
    const float timeOfDay = sky.GetTimeOfDaySeconds();
    if (runProfile && profileIndex < profiles.size())
        elementIndex = profiles[profileIndex].Evaluate(timeOfDay, current);
    else
        current.startTime = timeOfDay;
    if (hdr) SetSkyOptions(sky);  // without HDR they would make the picture far too bright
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
