// The player's buttons for car and pits, as far as the physics model does not read them itself.
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/driverchange.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "vehicle/vehicle.h"

namespace {

using Model = AdvancedVehicleModelBase;

void AdjustModel(Model& model) {
    constexpr struct {
        Control more, less;
        void (Model::*adjust)(int);
    } adjustments[] = {
        {CC_BiasRearward, CC_BiasForward, &Model::AdjustBrakeBias},
        {CC_IncrementBoost, CC_DecrementBoost, &Model::AdjustEngineBoost},
        {CC_IncrementFrontAntiSway, CC_DecrementFrontAntiSway, &Model::AdjustFrontAntiSway},
        {CC_IncrementRearAntiSway, CC_DecrementRearAntiSway, &Model::AdjustRearAntiSway},
    };
    // Both controls together cancel out: the difference is 0 and nothing is called. Otherwise the
    // model gets 1 or -1.
    for (const auto& [more, less, adjust] : adjustments)
        if (const int steps = IsControlActive(more) - IsControlActive(less)) (model.*adjust)(steps);
    if (IsControlActive(CC_SpeedLimiter)) model.ToggleSpeedLimiter();
    if (IsControlActive(CC_Ignition)) model.ToggleEngine();
    if (IsControlActive(CC_Starter)) model.RequestEngineStart();
}

// Each press of an aid's button selects its next allowed level, and after the highest one switches it off.
void CycleAids(Model& model) {
    using P = ProfileSettings;
    constexpr struct {
        Control control;
        DrivingAid aid;
        PFLong P::*setting;
        const char* name;
    } aids[] = {
        {CC_SteeringHelp, aidSteeringHelp, &P::steeringHelp, "Steering Help"},
        {CC_OppositeLock, aidOppositeLock, &P::oppositeLock, "Opposite Lock"},
        {CC_BrakingHelp, aidBrakeHelp, &P::brakeHelp, "Braking Help"},
        {CC_StabilityControl, aidStabilityControl, &P::stabilityControl, "Stability Control"},
        {CC_SpinRecovery, aidSpinRecovery, &P::spinRecovery, "Spin Recovery"},
        {CC_Invulnerability, aidInvulnerability, &P::invulnerability, "Invulnerability"},
        {CC_AutoShifting, aidShiftMode, &P::shiftMode, "Auto Shifting"},
        {CC_TractionControl, aidThrottleControl, &P::throttleControl, "Traction Control"},
        {CC_AntiLockBrakes, aidAntilockBrakes, &P::antilockBrakes, "Anti-lock Brakes"},
        {CC_AutoPit, aidAutopit, &P::autopit, "Auto Pit"},
        {CC_AutoClutch, aidAutoClutch, &P::autoClutch, "Auto Clutch"},
    };
    for (const auto& [control, aid, setting, name] : aids) {
        if (!IsControlActive(control)) continue;
        PFLong& level = playerFile->*setting;
        // With an allowance of 2 the level runs 0, 1, 2, 0. An allowance of 0 keeps it at 0, and a
        // level above the allowance falls to 0 as well.
        level.SetClamped(level < playerFile->GetAidAllowance(aid) ? level + 1 : 0);
        // Gets no level as an argument, so the new one has to stand in the profile before this
        // call.
        model.ApplyDriverAids();
        const std::string label = TranslateText(name) + ":";
        // The label without a level is common to the messages of all levels, so the one from the
        // last press can be removed before the new one is added.
        PostRemoveMessageEvent(label, true);
        // Reads the level back after clamping, so the message shows what was really stored.
        PostAddMessageEvent(label + " " + (level == 0 ? TranslateText("Off") : std::to_string(int(level))));
    }
}

void CycleWipers(VehicleSlot& slot) {
    constexpr int states = 3;
    // UpdateVehicleFrame holds the same lock while it hands the frame state to graphics and sound.
    const std::lock_guard lock(slot.vehicle->frameStateLock);
    // Runs 0, 1, 2 and back to 0.
    slot.wiperState = (slot.wiperState + 1) % states;
}

// Moves a setting while one of its two controls is held. Gives whether it has moved.
bool Slide(PFFloat& setting, Control more, Control less, float minimum = -FLT_MAX, float maximum = FLT_MAX) {
    constexpr float speed = 0.05f;  // m/s
    const float direction = GetControlValue(more) - GetControlValue(less), before = setting;
    if (direction == 0) return false;
    // A control held fully for one second moves the setting by 0.05 m, spread over the steps. The
    // limits given by the caller apply first, then the setting's own range.
    setting.SetClamped(
        std::max(minimum, std::min(before + direction * speed * float(Game::stepLength), maximum)));
    // False at a limit even while the control is held, so the sound of moving stops there.
    return setting != before;
}

void ToggleDriver(VehicleSlot& slot) {
    Model& model = *slot.vehicle->model;
    const KeyboardDevice& keys = hwInput->keyboard;
    const bool special = model.IsUnderSpecialControl();
    const bool asked = keys.IsKeyDown(ScanCode::leftCtrl) && keys.IsKeyDown(ScanCode::leftShift);
    // Left Ctrl and left Shift are needed only to switch special control on, and only outside
    // network games. Once it is on, the toggle control alone ends it.
    if (slot.GetControlMode() == localPhysics && (special || (asked && !IsNetworkGame()))) {
        model.SetUnderSpecialControl(!special);
        // `special` still holds the state from before the switch, so the message appears only when
        // special control begins.
        if (!special) PostAddMessageEvent("HDVehicle under Special Control");
    } else if (slot.GetControlMode() == localPhysics && IsNetworkGame() && !netComm->IsAIToggleAllowed()) {
        PostAddMessageEvent(TranslateText("Server has disallowed toggling to AI control"));
    } else {
        // Reached also from every mode other than localPhysics. The server's ban therefore stops a
        // change to AI control but not the way back from it.
        slot.ToggleAIControl();
    }
}

}  // namespace

// With Shift the seat's controls move the mirror.
void DynMan::AdjustSeatOrMirror() {
    PlayerFile& profile = *playerFile;
    // The player's slot is not null here: ControlPass has checked it before the call.
    const auto& seat = playerSlot->seatLimits;
    const bool mirror = hwInput->keyboard.IsKeyDown(ScanCode::leftShift);
    const bool slides = mirror ? Slide(profile.mirrorAdjustmentHoriz, CC_AdjustSeatAft, CC_AdjustSeatFore)
                               : Slide(profile.seatAdjustmentAft, CC_AdjustSeatAft, CC_AdjustSeatFore,
                                       seat.aftMinimum, seat.aftMaximum);
    const bool rises = mirror ? Slide(profile.mirrorAdjustmentVert, CC_AdjustSeatUp, CC_AdjustSeatDown)
                              : Slide(profile.seatAdjustmentUp, CC_AdjustSeatUp, CC_AdjustSeatDown,
                                      seat.upMinimum, seat.upMaximum);
    // Both directions were evaluated above, so a sideways move does not suppress a vertical one in
    // the same pass. At most one of the two flags is true; UpdateVehicleFrame reads them on
    // another thread, hence the atomics.
    mirrorMoving = (slides || rises) && mirror;
    seatMoving = (slides || rises) && !mirror;
}

void DynMan::ControlPass() {
    Expect(HoldsSteps());
    // Stands before the check below, so it also works while the player's own vehicle is inactive
    // or driven remotely.
    if (IsNetworkGame() && IsControlActive(CC_PassengerSelect)) netComm->SelectNextPassenger();
    // IsPlayerVehicleActive is false without a player slot, so the slot can be used from here on.
    if (!IsPlayerVehicleActive() || playerSlot->GetControlMode() == replayPlayback) return;
    VehicleSlot& slot = *playerSlot;
    Vehicle& car = *slot.vehicle;
    // These controls act on the physics model and need local physics. Lights, wipers and seat
    // below also work while the AI drives.
    if (slot.GetControlMode() == localPhysics) {
        AdjustModel(*car.model);
        CycleAids(*car.model);
        if (IsControlActive(CC_PitRequest)) slot.pitState->TogglePitRequest();
    }
    if (IsControlActive(CC_Headlights)) car.headlightsOn = !car.headlightsOn;
    if (IsControlActive(CC_Wipers)) CycleWipers(slot);
    AdjustSeatOrMirror();

    if (IsControlActive(CC_ToggleAIControl)) ToggleDriver(slot);
    if (IsControlActive(CC_DriverHotSwap)) {
        if (IsNetworkGame()) DriverChanges::ExplainRefusal(slot);
        // A moment of the simulation's clock, not a duration.
        const auto time = float(game->GetSimTime()) + mpFile->driverHotswapDelay;
        // Asks the drivers who ride along in the car, one after the other, until one can take over.
        for (int i = 1; i < slot.driversUsed; ++i) {
            // With 3 drivers and driver 2 at the wheel, this asks 0 and then 1. The current driver
            // is never asked, and with a single driver the loop does not run.
            const int driver = (slot.currentDriver + i) % slot.driversUsed;
            if (!netComm->SendDriverChangeNotify(driver, time)) continue;
            // Stored only for the first driver whose request was sent; if none was, the earlier
            // state stays.
            pendingDriverChange = {true, time, driver};
            break;
        }
    }
}
