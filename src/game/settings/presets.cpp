#include "game/settings/presets.h"

#include <algorithm>
#include <memory>

#include "game/settings/config.h"
#include "game/settings/profilesettings.h"
#include "multiplayer/netcomm.h"

// --- the three kinds ------------------------------------------------------------------------------

Preset Preset::OfRules(ProfileSettings& profile, int level) {
    Preset preset;
    if (level == 0) return preset;
    GameModeSettings& grandPrix = profile.mode[grandPrixMode];
    const bool strict = level == 2;
    preset.Add(grandPrix.fuelConsumptionMultiplier, strict);
    preset.Add(grandPrix.tireWearMultiplier, strict);
    preset.Add(grandPrix.failureRate, strict ? 2 : 0);
    preset.Add(grandPrix.flagRules, strict ? 2 : 1);
    preset.Add(grandPrix.raceLength, strict ? 0.5f : 0.05f);
    preset.Add(grandPrix.opponents, 9);
    preset.Add(profile.startingPos, 0);
    preset.Add(grandPrix.privatePractice, 1);
    return preset;
}

Preset Preset::OfDifficulty(ProfileSettings& profile, int level) {
    constexpr int veteran = 5;
    Preset preset;
    if (level < 1 || level > veteran) return preset;
    struct Row {
        PFLong& entry;
        int levels[veteran];
    };
    const Row rows[] = {
        {profile.steeringHelp, {3, 2, 1, 0, 0}},    {profile.oppositeLock, {1, 1, 0, 0, 0}},
        {profile.brakeHelp, {2, 1, 0, 0, 0}},       {profile.stabilityControl, {2, 2, 1, 0, 0}},
        {profile.spinRecovery, {1, 1, 0, 0, 0}},    {profile.invulnerability, {1, 1, 1, 0, 0}},
        {profile.shiftMode, {3, 3, 3, 3, 0}},       {profile.autoClutch, {1, 1, 1, 1, 1}},
        {profile.throttleControl, {3, 3, 2, 1, 0}}, {profile.antilockBrakes, {2, 2, 2, 1, 0}},
        {profile.autopit, {1, 1, 0, 0, 0}},
    };
    for (const Row& row : rows) preset.Add(row.entry, row.levels[level - 1]);
    constexpr int damage[] = {25, 25, 50, 75, 100}, strength[] = {75, 85, 95, 100, 110};
    for (GameModeSettings& set : profile.mode) {
        if (netComm && IsNetworkGame() && (set.mode == currentMode || set.mode == multiplayerMode))
            continue;  // the host of the network game sets the values of this mode
        const bool isCopy = set.mode == currentMode || set.mode == replayMode;
        preset.Add(set.damageMultiplier, damage[level - 1], isCopy);
        preset.Add(set.aiDriverStrength, strength[level - 1], isCopy);
    }
    preset.Add(profile.aiAggression, level == veteran ? 0.5f : 0.25f);
    return preset;
}

Preset Preset::OfDisplay(ProfileSettings& profile, int level) {
    constexpr int automatic = 5;
    Preset preset;
    if (level < 1 || level > automatic) return preset;
    // The automatic preset follows the level of detail that the machine was found able to show.
    const size_t objects = size_t(level == automatic ? std::clamp(config->ObjDetail, 0, 3) : level - 1);
    const size_t textures = size_t(level == automatic ? std::clamp(config->TexDetail, 0, 3) : level - 1);
    struct Row {
        PFLong& entry;
        int levels[4];
    };
    const Row rows[] = {
        {profile.messageCenterDetail, {3, 3, 3, 3}},
        {profile.playMovies, {0, 1, 1, 1}},
        {profile.opponentDetail, {0, 1, 2, 3}},
        {profile.playerDetail, {1, 2, 3, 3}},
        {profile.verticalFOVDegrees, {10, 10, 10, 10}},
        {profile.shadows, {0, 1, 3, 4}},
        {profile.specialFX, {0, 2, 3, 4}},
        {profile.startingView, {1, 1, 1, 1}},
        {profile.trackDetail, {0, 1, 2, 3}},
        {profile.rearview, {0, 2, 1, 1}},
        {profile.maxVisibleVehicles, {8, 12, 20, 40}},
        {profile.autoDetailFramerate, {30, 30, 0, 0}},
    };
    for (const Row& row : rows) preset.Add(row.entry, row.levels[objects]);
    preset.Add(profile.shadowBlur, objects >= 2);
    constexpr int filters[] = {0, 1, 3, 5};
    preset.Add(profile.textureDetail, int(textures));
    preset.Add(profile.textureFilter, filters[textures]);
    return preset;
}

// --- a preset and the profile ---------------------------------------------------------------------

void Preset::Apply() const {
    for (const Member& member : members)
        std::visit([&]<class T>(PFData<T>* entry) { entry->SetClamped(T(member.value)); }, member.entry);
}

bool Preset::Holds() const {
    return std::ranges::all_of(members, [](const Member& member) {
        const auto hasValue = [&]<class T>(PFData<T>* entry) { return entry->current == T(member.value); };
        return member.isCopy || std::visit(hasValue, member.entry);
    });
}

bool Preset::IsUntouched() const {
    const auto fresh = std::make_unique<ProfileSettings>();
    const auto isAsNew = [&]<class T>(PFData<T>* entry) {
        const auto* usual = dynamic_cast<const PFData<T>*>(fresh->settings.Find(entry->key));
        return usual && usual->current == entry->current;
    };
    return std::ranges::all_of(
        members, [&](const Member& member) { return member.isCopy || std::visit(isAsNew, member.entry); });
}
