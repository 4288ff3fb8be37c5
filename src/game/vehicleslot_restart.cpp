// The start of a session for a slot's vehicle: its files are read anew, and it is put in its place.
#include "ai/driver/aidriver.h"
#include "camera/replay/replayman.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "hud/onscreen.h"
#include "racecontrol/pits/pitcrew.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"
#include "tyre/tirebrand.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/setupselection.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// Vehicles that a session hides are shown in its replay, and to an instance without a vehicle of its own.
void ShowForSession(VehicleSlot& slot) {
    const bool seen = slot.SharesTrack() || !dynMan->GetPlayerSlot() || replayMan->replayLoaded;
    if (seen != slot.shown) slot.SetShown(seen);
}

// A player who has not chosen any tyres starts on those for the weather, as the AI drivers do, and the garage
// shows them. Not on somebody else's server: there the weather is not known yet, and the plan on this machine
// is the player's own.
void ChooseTyresForWeather(VehicleSlot& slot) {
    SetupSelection& selection = setupSelection;
    const TireBrand* const brand = slot.vehicle->tireBrand;
    if (!brand || !game->HasAuthority() || replayMan->replayLoaded || !selection.CurrentSetupFile.empty() ||
        selection.ImposedSetupFreeSettings != SetupSelection::everythingFree)
        return;
    const std::array tyres{&PlayerGarageSetup.general[GarageSetup::FrontTireCompound],
                           &PlayerGarageSetup.general[GarageSetup::RearTireCompound]};
    std::optional<int>& wetTyres = selection.wetTyres;
    for (const GarageParameter* tyre : tyres)
        if (tyre->chosen != wetTyres.value_or(tyre->defaultChoice)) return;
    slot.aiDriver->ChooseCompoundSlots();
    const int32_t suited = slot.aiDriver->ChooseStartCompound();
    const TireCompound* const compound = brand->GetCompound(suited);
    wetTyres.reset();
    if (compound && compound->WetWeather) wetTyres = suited;
    for (GarageParameter* tyre : tyres) tyre->Choose(wetTyres.value_or(tyre->defaultChoice));
}

// Reads the vehicle's files again, since they may have changed. A vehicle with a fault in its files stays out
// of the session until they are mended.
void ReloadVehicle(VehicleSlot& slot, bool fullReset) {
    constexpr int asWarning = 1;
    if (slot.IsPlayer() && fullReset) ChooseTyresForWeather(slot);
    if (slot.IsPlayer()) SaveTempGarageSetup();
    if (slot.vehicle->Load(fullReset)) {
        if (std::exchange(slot.lacksVehicle, false) && !fullReset) slot.inSession = true;
        return;
    }
    const std::string text = GetEngineError().text;
    TRACE(1, "%s", text.c_str());
    if (slot.IsPlayer()) AddMessageCenterMessage(text, asWarning);
    slot.lacksVehicle = slot.inSession || (slot.lacksVehicle && !fullReset);
    slot.inSession = false;
}

}  // namespace

void VehicleSlot::Restart(bool fullReset, bool reload) {
    Expect(HoldsSteps());
    if (fullReset) {
        scoring->StartSession();
        statusBits = 0;
        vehicle->odometer = 0;
    } else {
        scoring->Reset();
    }
    vehicle->graphics->Reset(fullReset);
    if (fullReset && vehicle->IsLoaded() && GetControlMode() != remoteVehicle) ShowForSession(*this);
    if (reload && (vehicle->IsLoaded() || GetVehicleEntry(vehicleIndex))) ReloadVehicle(*this, fullReset);
    receivedTime = -1;
    if (!vehicle->IsLoaded()) return;
    aiDriver->Restart(reload);
    if (aiDriver->estimates.predictedLapTime <= 0) vehicle->ComputeAIPathSpeeds();
    ResetToStart(true);
}

void VehicleSlot::ResetToStart(bool force) {
    Expect(HoldsSteps());
    const ControlMode mode = GetControlMode();
    const bool movedHere = mode == localPhysics || mode == aiKinematic;
    if (!vehicle->IsLoaded() || (!movedHere && !force)) return;
    const Place start = GetStartLocation();
    vehicle->SetReferencePose(start.angles, start.position, true);
    vehicle->StopMotion();
    vehicle->StartEngine(true);
    const bool inGarage = vehicle->IsInGarage();
    if (inGarage)
        pitState->SetInGarage();
    else
        pitState->SetDriving();
    // Called after the pit state has changed: the crew of an interrupted stop then lets go of the car, which
    // would undo the hold.
    vehicle->HoldAtStart();
    // A crew that is still out would repeat its last stop when the next session reaches the time of that
    // stop.
    if (pitState->activeCrew) pitState->activeCrew->Hide();
    if (inGarage != vehicle->IsSpeedLimiterOn()) vehicle->SetPitLimiter(inGarage);
    aiDriver->ResetForSession();

    const std::lock_guard lock(vehicle->frameStateLock);
    vehicle->FillFrameState();
}
