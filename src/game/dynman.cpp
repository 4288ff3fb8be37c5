/*
 * Fills the slots with the session's vehicles, loads, restarts and unloads them, and writes their
 * times as text. The slots are a fixed array, so pointers to them stay good; the slot map lists
 * those in use except the safety car and has to be rebuilt whenever a vehicle comes or goes. Init
 * builds the field and loads it, Restart puts the loaded vehicles back to the start, and Post
 * undoes the loading. What changes the map expects its caller to hold the steps.
 */
#include "game/dynman.h"

#include "ai/path/aidatabase.h"
#include "camera/replay/replayman.h"
#include "collision/objects/looseobjects.h"
#include "content/contentfile.h"
#include "content/opponentfield.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/readouts/timing.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"
#include "vehicledata/setup/setupfolders.h"
#include "world/vidman.h"

DynMan::DynMan() {
    // Makes room once, so that rebuilding the map needs no new memory up to this number of
    // vehicles.
    slotMap.reserve(VehicleSlot::fieldCount);
    for (int i = 0; i < VehicleSlot::count; ++i) slots[size_t(i)].index = i;
}
DynMan::~DynMan() = default;

// --- slots ----------------------------------------------------------------------------------------
VehicleSlot* DynMan::GetSlot(int i) const {
    // Here i is a position in the map, not a slot's index: with slots 0, 2 and 5 in use, 1 gives
    // slot 2.
    return i >= 0 && i < GetActiveCount() ? slotMap[size_t(i)] : nullptr;
}

void DynMan::BuildSlotMap() {
    Expect(HoldsSteps());
    slotMap.clear();
    for (VehicleSlot& slot : slots)
        if (slot.IsInUse() && !slot.IsSafetyCar()) slotMap.push_back(&slot);
}

void DynMan::ResetAllSlots() {
    Expect(HoldsSteps());
    // Sets the mode of unused slots too, so each slot must have its vehicle object even when
    // nothing is loaded in it.
    for (VehicleSlot& slot : slots) {
        if (slot.IsInUse()) slot.Unload();
        slot.vehicle->SetControlMode(unloadedVehicle);
    }
    BuildSlotMap();
}

int DynMan::FindMapIndex(const VehicleSlot* slot) const {
    // Null and the safety car are never in the map, so both give noSlot.
    const auto found = std::find(slotMap.begin(), slotMap.end(), slot);
    return found == slotMap.end() ? noSlot : int(found - slotMap.begin());
}

bool IsPlayerVehicleActive() {
    const VehicleSlot* player = dynMan->GetPlayerSlot();
    if (!game->PlayerVehicleFlag || !player) return false;
    // A vehicle in a replay still counts as active here, which is why ControlPass tests for
    // playback itself.
    return player->GetControlMode() != unloadedVehicle && player->GetControlMode() != remoteVehicle;
}

// --- life -----------------------------------------------------------------------------------------
namespace {

// Without a place in the pits the safety car would be parked on the road, where the field runs into it.
bool HasSafetyCarPlace() {
    constexpr int32_t inPits = 1;
    return AIDatabase::IsLocationSet(aiDatabase->GetAuxLocation(inPits));
}

bool IsSafetyCarAvailable() {
    const KeyValueNode* key = FindSeasonKey("SafetyCarAvailable");
    // Only these words, in upper or lower case, forbid the car. A missing key or one without a
    // value leaves it allowed.
    for (const char* word : {"0", "false", "off", "no"})
        if (key && key->value && TextEqualNoCase(*key->value, word)) return false;
    return !playerFile->IsSafetyCarDisabled() && HasSafetyCarPlace();
}

// An opponent may be set up for qualifying in another way than for the race.
void SelectSetupForSession(VehicleSlot& slot) {
    if (slot.IsPlayer() || !slot.vehicle->IsLoaded()) return;
    const VehicleArchives archives(slot.vehicleFolder);
    GarageSetup::SelectSetupFile(slot);
}

}  // namespace

bool DynMan::Init() {
    Expect(HoldsSteps());
    if (!keepCurrentField && !IsNetworkGame()) BuildSinglePlayerField(playerFile->GetVehicleFilter());
    if (!replayMan->replayLoaded) {  // a replay has its own safety car, or none
        // The bool becomes a count of 0 or 1.
        safetyCarCount = sessionHasSafetyCar = IsSafetyCarAvailable();
        SetUpSafetyCar();
    }
    if (IsNetworkGame() && game->IsRaceSession())
        SetPlacesFromGridNumbers();
    else if (!keepCurrentField)
        InitStartingPlaces();
    InitSettingsFolders();
    LoadCollisionObjects();  // runs before the vehicles are loaded, since they activate entries that it makes
    int loaded = 0;
    for (VehicleSlot& slot : slots) {
        if (!slot.IsInUse()) continue;
        // Set before the vehicle is loaded: its collision body depends on it.
        slot.playerControl = &slot == playerSlot || slot.driverKind == DriverKind::remote;
        // Repeated for each slot right before its vehicle is loaded, so the place is the grid
        // number at that moment.
        if (IsNetworkGame() && game->IsRaceSession()) slot.scoring->SetPlace(slot.gridNumber);
        // The bar runs from 0.79 towards 0.99. With 3 active vehicles it shows 0.79, 0.84 and
        // 0.89; the added 1 leaves a step for the safety car, which the active count lacks.
        VidMan::LoadingScreen(0.79f + 0.2f * float(loaded++) / float(GetActiveCount() + 1), false);
        // All that follows in the loop handles a failure. Only the player's own vehicle ends Init
        // with false.
        if (slot.Init()) continue;
        if (&slot == playerSlot) {
            std::string log = MakePath(Folder::log, "trace.txt");
            std::ranges::replace(log, '\\', '/');
            ShowMessage(GetEngineError().text + "\n\nMore may stand in " + log, "Error");
            return false;
        }
        // An opponent that cannot be loaded is left out of the session.
        TRACE(1, "%s", GetEngineError().text.c_str());
        slot.vehicle->SetControlMode(unloadedVehicle);
        // With the count at 0 IsSafetyCarInUse gives false, and UpdateFrame leaves the car out.
        if (slot.IsSafetyCar()) safetyCarCount = 0, sessionHasSafetyCar = false;
        if (&slot == viewedSlot) viewedSlot = playerSlot;
        // The active count can shrink here in the middle of loading. The loop is not disturbed,
        // since it walks the slots and not the map.
        BuildSlotMap();
    }
    return true;
}

void DynMan::Restart() {
    Expect(HoldsSteps());
    PlaceCollisionObjects();
    for (VehicleSlot& slot : slots) {
        if (!slot.IsInUse()) continue;
        SelectSetupForSession(slot);
        slot.Restart(true, true);
    }
    // Waits until each slot in use has been restarted.
    trackOrder.BuildFromGrid();
}

void DynMan::Post() {
    // Vehicles go before the collision objects, the reverse of Init, because they activate entries
    // among those objects.
    for (VehicleSlot& slot : slots)
        if (slot.IsInUse()) slot.Unload();
    ReleaseCollisionObjects();
}

// --- rules ----------------------------------------------------------------------------------------

std::string DynMan::FormatVehicleTime(const VehicleSlot& slot) const {
    const VehicleScoring& scoring = *slot.scoring;
    const bool race = game->IsRaceSession();
    std::string text = "--:--.---";
    // A client that joined after the chequered flag knows neither laps nor finish time of those who have
    // finished.
    if (race && scoring.finishStatus == finishedVehicle && scoring.laps > 0 && scoring.finishTime > 0) {
        // 3723.5 s becomes 1:02:03.500.
        const SplitTime time = SplitHours(scoring.finishTime);
        text = FormatText("%d:%02d:%06.3f", time.hours, time.minutes, time.seconds);
    } else if (!race && scoring.bestLap > 0) {
        const SplitTime time = SplitMinutes(scoring.bestLap);
        // The seconds are padded to two digits before the point: 62.5 s becomes 1:02.500.
        text = FormatText("%d:%06.3f", time.minutes, time.seconds);
    }
    // The mark is added to the time and does not replace it. In practice a car with a best lap
    // shows both, while in a race it follows the dashes, since a disqualified car does not count
    // as finished.
    if (scoring.finishStatus == disqualifiedVehicle) text += " " + TranslateText("DQ");
    if (race && scoring.finishStatus == retiredVehicle)
        text += " " + TranslateText(VehicleScoring::GetDNFReasonName(scoring.retirementReason));
    return text;
}
