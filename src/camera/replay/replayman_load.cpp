// A replay file becomes the session: its mod, track, field and settings.
#include <set>

#include "camera/cameramanager.h"
#include "camera/replay/checkpoints.h"
#include "camera/replay/recorder.h"
#include "camera/replay/recording.h"
#include "camera/replay/replayman.h"
#include "camera/replay/replayview.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/automode.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "game/settings/racechoice.h"
#include "hud/onscreen.h"
#include "screens/gamemessage.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

bool LoadModOf(const ReplayHeader& header) {
    const bool loaded = TextEqualNoCase(header.mod, playerFile->gameDescription.current) &&
                        header.season == playerFile->season.current;
    return loaded || game->LoadMod(header.mod, {}, header.season);
}

// Removes the entrants whose vehicles are not installed. The log names all of these vehicles; the returned
// text has as many names as fit into a line of the menus.
std::string RemoveMissingVehicles(ReplayHeader& header) {
    constexpr size_t mostShown = 3;
    std::set<std::string, LessNoCase> missing;
    for (auto& entries : header.entries)
        std::erase_if(entries, [&](const ReplaySlotEntry& entry) {
            return FindVehicleIndex(entry.vehicle) < 0 && (missing.insert(entry.vehicle), true);
        });
    std::string names, shown;
    for (size_t count = 0; const std::string& name : missing) {
        names += (names.empty() ? "" : ", ") + name;
        if (++count == mostShown) shown = names + (missing.size() > mostShown ? ", ..." : "");
    }
    if (!names.empty()) TRACE(1, "The replay has missing vehicles: %s", names.c_str());
    return shown.empty() ? names : shown;
}

void NameDrivers(VehicleSlot& slot, const ReplaySlotEntry& entry) {
    for (int driver = 0; driver < VehicleSlot::driverCount; ++driver)
        slot.SetDriverName(entry.driver, driver);
}

void Assign(VehicleSlot& slot, const ReplaySlotEntry& entry) {
    slot.vehicle->SetControlMode(aiKinematic);
    slot.driverKind = DriverKind::ai;
    slot.SetVehicleFile(entry.vehicle);
    slot.vehicle->graphics->skinName = entry.skin;
    slot.SetUpgradeCode(entry.upgradeCode);
    NameDrivers(slot, entry);
}

void ApplySettings(const ReplayHeader& header) {
    playerFile->SetGameMode(replayMode);
    GameModeSettings& settings = playerFile->Current();
    settings.opponents.SetClamped(dynMan->GetActiveCount());
    for (PFLong* start : {&settings.reconnaissance, &settings.gridWalkthrough, &settings.formationLap})
        start->SetClamped(0);
    settings.raceStartingTime.SetClamped(header.raceStartingTime);
    settings.privateQualifying.SetClamped(header.privateQualifying);
}

VehicleSlot* GetFocusSlot(const ReplayHeader& header) {
    VehicleSlot& named = dynMan->slots[std::min<size_t>(header.focusSlot, VehicleSlot::safetyCar)];
    return named.IsInUse() ? &named : dynMan->GetSlot(0);
}

bool HasVehicleOf(const VehicleSlot& slot, const ReplaySlotEntry& entry) {
    return slot.IsInUse() &&
           TextEqualNoCase(GetPathFileName(slot.vehicleFile), GetPathFileName(entry.vehicle));
}

bool ChangeVehicle(VehicleSlot& slot, const ReplaySlotEntry& entry) {
    if (slot.IsInUse()) slot.Unload();
    Assign(slot, entry);
    dynMan->BuildSlotMap();
    const bool loaded = slot.Init();
    if (loaded) slot.Restart(true, true);
    slot.vehicle->SetControlMode(loaded ? replayPlayback : unloadedVehicle);
    dynMan->BuildSlotMap();
    dynMan->safetyCarCount = dynMan->GetSafetyCar().IsInUse();
    if (&slot == dynMan->GetViewedSlot()) cameraManager->ReloadViewedCameras();
    return loaded;
}

}  // namespace

bool ReplayMan::IsValidReplayFile(std::string_view name) {
    SmartFile file;
    return file.OpenRead(name) && ReplayHeader::ReadTagAndVersion(file);
}

void ReplayMan::LoadForPlayback() {
    TRACE(2, "Entered ReplayMan::Init()");
    replayLoaded = false;
    CloseRecording();
    if (state != playback) {
        state = ReplayRecorder::IsWanted() && !autoMode->IsQuickRaceOrReplay() ? recording : 0;
        return;
    }
    loadFault = LoadReplay();
    if (loadFault.empty()) {
        replayLoaded = viewRequested = true;
        game->SetPaused(true);
        if (GetGameMessage() == TranslateText("Prepping Replay")) ShowGameMessage("", false);
        return;
    }
    ReportReplayFault("The replay cannot be played:", playbackFile + ": " + loadFault);
    CloseRecording();
    state = 0;
    dynMan->keepCurrentField = false;
    if (game->GameMode() == replayMode) playerFile->SetGameMode(grandPrixMode);
    ReturnToOwnRace(true);  // back to the player's own mod, since the replay's mod may have nothing to load
}

std::string ReplayMan::LoadReplay() {
    TRACE(2, "Loading VCR File for playback");
    SmartFile file;
    if (!file.OpenRead(playbackFile)) return "it cannot be opened";
    ShowGameMessage(TranslateText("Prepping Replay"), true);
    checkPoints->Clear();
    current = std::make_unique<ReplayRecording>(TempFileName());
    if (std::string fault = current->ReadFile(file, *checkPoints); !fault.empty()) return fault;
    if (!LoadModOf(current->header)) return "the mod " + current->header.mod + " is missing";
    clock.start = shownTime = current->GetStart();
    clock.end = current->GetEnd();
    clock.Reset(clock.start, ReplayClock::stand);
    return ApplyToSession();
}

std::string ReplayMan::ApplyToSession() {
    ReplayHeader& header = current->header;
    if (FindTrackIndexByFile(header.trackScene) < 0) return "the track " + header.trackScene + " is missing";
    const std::string missing = RemoveMissingVehicles(header);
    // The replay's field is that of the first moment with an entrant. A session that was paused at its
    // beginning has recorded events before that.
    float start = HUGE_VALF;
    for (const auto& entries : std::span(header.entries).first(VehicleSlot::fieldCount))
        for (const ReplaySlotEntry& entry : entries)
            if (const float from = std::max(entry.start, current->GetStart()); entry.Covers(from))
                start = std::min(start, from);
    if (start == HUGE_VALF)
        return missing.empty() ? "it has no vehicles" : "its vehicles are missing: " + missing;
    if (!missing.empty()) ShowGameMessage(TranslateText("Missing vehicles:") + " " + missing, false);

    SelectTrackByFile(header.trackScene);
    SetCurrentTrackFiles(*playerFile);
    dynMan->ResetAllSlots();
    for (VehicleSlot& slot : dynMan->slots)
        if (const ReplaySlotEntry* entry = header.FindSlotEntryAt(slot.index, start)) Assign(slot, *entry);
    dynMan->BuildSlotMap();
    for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i) slot->gridNumber = i + 1;
    dynMan->safetyCarCount = dynMan->sessionHasSafetyCar = dynMan->GetSafetyCar().IsInUse();
    dynMan->keepCurrentField = true;
    dynMan->SetViewedSlot(GetFocusSlot(header));
    dynMan->SetPlayerSlot(GetFocusSlot(header));
    ApplySettings(header);
    game->SetRaceGridPlaces(header.session);
    return "";
}

// Gives entrants who join in the course of a loaded replay their vehicles and names. The main thread does it,
// since it loads the vehicles.
void ReplayMan::SyncSlotsToReplay() {
    const auto findNewcomer = [this](const VehicleSlot& slot) {
        const ReplaySlotEntry* entry = current->header.FindSlotEntryAt(slot.index, float(shownTime));
        return entry && (!HasVehicleOf(slot, *entry) || slot.GetDriverName() != entry->driver) ? entry
                                                                                               : nullptr;
    };
    if (syncPending || std::ranges::none_of(dynMan->slots, findNewcomer)) return;
    syncPending = true;
    game->RunOnMainThread([this, findNewcomer] {
        syncPending = false;
        if (!current) return;
        for (VehicleSlot& slot : dynMan->slots) {
            const ReplaySlotEntry* entry = findNewcomer(slot);
            if (entry && HasVehicleOf(slot, *entry))
                NameDrivers(slot, *entry);
            else if (entry && !ChangeVehicle(slot, *entry))
                current->header.entries[size_t(slot.index)].clear();  // so that it is not tried again
        }
    });
}
