// The two halves of a simulation step.
#include "ai/driver/aidriver.h"
#include "ai/path/aidatabase.h"
#include "camera/replay/replayman.h"
#include "collision/objects/collisionpass.h"
#include "collision/objects/looseobjects.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/game.h"
#include "game/pluginmanager.h"
#include "game/slipstream.h"
#include "hud/onscreen.h"
#include "input/controls.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/rules/drivingchecks.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/soundman.h"
#include "vehicle/vehicle.h"
#include "world/weather/weather.h"

namespace {

// The number of steps from one pass of each kind to the next.
constexpr int32_t slowPass = 8, recoveryPass = 40, wearPass = 200, telemetryPass = 4;
// The road is updated this many steps after the slow pass: no step has to do both.
constexpr int32_t surfacePhase = 4;

template <class Function>
void ForActiveSlots(Function function) {
    // The count is read again on each turn, so a slot that becomes active during the loop is still
    // visited.
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) function(*dynMan->GetSlot(i));
}
template <class Function>
void ForSafetyCarAndSlots(Function function) {
    // The safety car comes before the active slots, and only while it is in use.
    if (dynMan->IsSafetyCarInUse()) function(dynMan->GetSafetyCar());
    ForActiveSlots(function);
}

// Four separate loops, each finished for all cars before the next begins. By the time the first
// driver runs `Update`, every car has registered its waypoints from its new position. In a single
// loop the first drivers would decide on a mix of this step's occupancy and the last one's.
void StepDrivers() {
    ForSafetyCarAndSlots([](VehicleSlot& slot) { slot.aiDriver->ClearWaypointOccupancy(); });
    ForSafetyCarAndSlots([](VehicleSlot& slot) { slot.aiDriver->UpdatePathPosition(); });
    ForSafetyCarAndSlots([](VehicleSlot& slot) { slot.aiDriver->RegisterWaypointOccupancy(); });
    ForSafetyCarAndSlots([](VehicleSlot& slot) { slot.aiDriver->Update(); });
}

// Cars in other modes than these two get no check here. Track limits are for `localPhysics` alone,
// blue flags for both modes.
void CheckRules(VehicleSlot& slot) {
    const ControlMode mode = slot.GetControlMode();
    if (mode == localPhysics) slot.scoring->CheckTrackLimits();
    if (mode == aiKinematic && slot.IsPlayer()) CheckWhatPlayerBegan(*slot.scoring);
    if (mode == localPhysics || mode == aiKinematic) slot.scoring->CheckBlueFlags();
}

// `StepB` calls this only on multiples of `slowPass`, so the other intervals should be multiples
// of 8 too. Step 48 runs just the collisions and the rules, step 40 adds the recovery, and step
// 200 runs everything. An interval of 100 would come round only every 200 steps.
void RunSlowPasses(int32_t step) {
    CollisionImpulsePass();
    ForActiveSlots(CheckRules);
    if (step % wearPass == 0)
        ForActiveSlots([](VehicleSlot& slot) { slot.vehicle->UpdateWearAndFailures(); });
    // Everything below belongs to the recovery pass. Work with another interval has to stand above
    // this line.
    if (step % recoveryPass != 0) return;
    ForActiveSlots([](VehicleSlot& slot) { slot.vehicle->UpdateRecovery(); });
    ForActiveSlots([](VehicleSlot& slot) {
        if (slot.GetControlMode() == aiKinematic) slot.vehicle->UpdateBrakeTemperatures();
    });
}

// There may be no player slot, and a player's car in another mode than `localPhysics` is not
// stepped here.
void StepPlayer(double time) {
    const VehicleSlot* player = dynMan->GetPlayerSlot();
    if (player && player->GetControlMode() == localPhysics) player->vehicle->Step(time);
}

void PostVehicleStates(int32_t step, double time) {
    ForSafetyCarAndSlots([&](VehicleSlot& slot) {
        const ControlMode mode = slot.GetControlMode();
        // Leaves only the lambda: the loop goes on with the next vehicle.
        if (mode != localPhysics && mode != aiKinematic) return;
        slot.vehicle->PostTerrainEvent();
        if (!IsNetworkGame()) return;
        // The interval in seconds becomes a whole number of steps, and the lower bound of 1 below
        // keeps the remainder from dividing by zero. With an interval of 10 steps, slot 3 sends at
        // steps 7, 17 and 27, slot 4 at steps 6, 16 and 26.
        const auto interval =
            int32_t(std::lround(netComm->GetLocationSendInterval(slot.index) * Game::stepsPerSecond));
        // The vehicles take turns, so that no step has to send all of them.
        if ((step + slot.index) % std::max(interval, 1) == 0) PostEventCopy(slot.PackState(time));
    });
    PostCollisionObjectStates();
}

void ShowVehicles() {
    // There are three cases: the replay has a pose to show, the live vehicles are shown, or a
    // playback has nothing new and the last poses stay as they are. `RestoreLive` follows in each
    // of them.
    if (replayMan->Update()) {
        ForActiveSlots([](VehicleSlot& slot) { replayMan->PoseSlot(slot.index); });
        if (dynMan->IsSafetyCarInUse()) replayMan->PoseSlot(VehicleSlot::safetyCar);
    } else if (!replayMan->IsPlayingBack()) {
        ForSafetyCarAndSlots([](VehicleSlot& slot) {
            // Held for one vehicle at a time, so a reader of the frame state waits for one fill at
            // most, not for the whole field.
            const std::lock_guard lock(slot.vehicle->frameStateLock);
            slot.vehicle->FillFrameState();
        });
    }
    replayMan->RestoreLive();
}

}  // namespace

void Game::StepA() {
    // Read once for the whole step: a pause that took effect half-way would move the cars without the clock.
    pausedInStep = paused;
    // Multiplied out from the counter instead of summed up, so rounding errors do not grow with
    // the length of a session. `StepB` arrives at the same value, because the counter moves on
    // only at its end.
    const double time = stepCounter * stepLength;
    RunSpotter();
    netComm->StepReceive();
    replayMan->StepA();
    eventQueues->Process(eventQueues->stepA);
    steward->UpdateStep();
    dynMan->ControlPass();

    const bool live = !pausedInStep && !replayMan->IsPlayingBack();
    if (live) weather->SampleStep(time);
    if (live && stepCounter % slowPass == 0) {
        // `StepB` tests for the same steps before `CollisionImpulsePass`, so the contact pass here
        // and the impulse pass there come in pairs.
        UpdateWakes();
        StepDrivers();
        CollisionContactPass(time);
    }
    // Runs at steps 4, 12, 20 and so on. Only a pause stops it, a playback does not.
    if (!pausedInStep && stepCounter % slowPass == surfacePhase) aiDatabase->UpdateRoadStates();
}

void Game::StepB() {
    // A copy, because the counter is advanced further down while this step's number is still the
    // one that counts.
    const int32_t step = stepCounter;
    const double time = step * stepLength;
    if (!pausedInStep) {
        const bool slow = step % slowPass == 0;
        if (slow && !replayMan->IsPlayingBack()) RunSlowPasses(step);
        constexpr int griplinePhases = 50;
        // Evaluated from left to right: step 408 gives 51, then phase 1. The phases repeat after
        // 400 steps, and they go on during a playback.
        if (slow) weather->GriplineStep(time + stepLength, step / slowPass % griplinePhases);
        StepPlayer(time);
        if (step % telemetryPass == 0) {
            dynMan->SendPluginTelemetry();
            dynMan->ProcessPluginCommentary();
        }
    }
    StepForceFeedback();
    if (!pausedInStep) PostVehicleStates(step, time);

    // Takes in the events that other threads have posted, so that they are sent and recorded in this step.
    eventQueues->stepB.MergePending();
    // From here to the display of the vehicles a pause changes nothing: events are still sent,
    // recorded and processed while the clock stands.
    netComm->StepSend();
    replayMan->StepB();
    eventQueues->Process(eventQueues->stepB);
    if (netComm->IsServer())
        eventQueues->DispatchVfx();  // a server has no main loop that would do it
    else
        ShowVehicles();

    if (!pausedInStep) {
        weather->UpdateStep();
        // Comes after everything that belongs to this step. Any earlier, `GetSimTime` would
        // already give the next step's time to the code above.
        AdvanceStepCounter(1);
    }
    // Taken after the advance: when step 16 is done this holds 17. In a pause it keeps its value.
    LastStepBNumber = stepCounter;
    // Last, as the pause key changes `paused`. The new value takes effect when the next `StepA`
    // copies it to `pausedInStep`.
    HandleStepKeys();
}

void Game::StepForceFeedback() {
    const double resetTime = forceFeedback->GetResetInterval();
    // The subtraction is the last operand on purpose: the countdown runs only while an interval is
    // set and there is a player slot. An interval of 0 turns the timed reset off. A reset by key
    // leaves the countdown alone.
    const bool due = resetTime > 0 && dynMan->GetPlayerSlot() && (untilForceFeedbackReset -= stepLength) < 0;
    if (due) untilForceFeedbackReset = resetTime;
    const bool pressed = IsControlActive(CC_ResetFFB);
    if (due || pressed) forceFeedback->ResetEffects();
    if (pressed) PostAddMessageEvent(TranslateText("Force Feedback Reset"));
    forceFeedback->Step();
}
