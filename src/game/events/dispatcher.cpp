// Hands every event to the object that it concerns. The same rules hold on all instances of a network game.
#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "collision/objects/looseobjects.h"
#include "game/dynman.h"
#include "game/events/effectevents.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/events/programevents.h"
#include "game/events/raceevents.h"
#include "game/game.h"
#include "hud/onscreen.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/noticetexts.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "racecontrol/vehiclescoring.h"
#include "screens/gamemessage.h"
#include "sound/ambientsound.h"
#include "sound/soundman.h"
#include "sound/vehiclesound.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/specialfx.h"
#include "world/vehiclegraphics/sentsmokeandbrakeglow.h"
#include "world/weather/weather.h"

namespace {

// --- Location -------------------------------------------------------------------------------------
void DispatchLocation(const GameEvent& event) {
    // The comparisons rest on the order of the LocationEvent values. Types up to Part carry the
    // state of an object and are applied at once, those after it up to LastSimpleLoc belong to a
    // vehicle slot, and higher ones have no effect here.
    if (event.type <= LocationEvent::Part) {
        // An event that this node sent itself is skipped, so its own objects are not set back to a
        // state they had earlier.
        if (event.sender != netComm->GetLocalNodeId()) ApplyReceivedObjectState(event);
    } else if (event.type <= LocationEvent::LastSimpleLoc) {
        const VehicleSlot* slot = dynMan->FindSlot(event.slot);
        // The location is only stored here, not applied to the vehicle. Slots under any other
        // control mode drop it, so a received location does not compete with local physics or a
        // replay.
        if (slot && slot->GetControlMode() == remoteVehicle) netComm->StoreRemoteLocation(event.slot, event);
    }
}

// --- VFX ------------------------------------------------------------------------------------------
// Keeps the smoke and brake glow that were sent of a vehicle moved elsewhere, for its graphics.
void StorePackedState(Vehicle& vehicle, const GameEvent& event) {
    VehicleGraphics& graphics = *vehicle.graphics;
    // The mode tested here is that of the graphics, while the one tested below is that of the
    // vehicle. Under the two modes named here nothing is read from the event, so packedState keeps
    // its content.
    if (graphics.controlMode == localPhysics || graphics.controlMode == aiKinematic) return;
    const std::lock_guard lock(vehicle.frameStateLock);  // a step may clear the state when it is old
    // ReadGraphicsState comes first because it also has to fill packedState for a vehicle that is
    // not remote, such as a replayed one. The time is set only when the read succeeded and the
    // vehicle is remote.
    if (ReadGraphicsState(event, graphics.packedState) && vehicle.controlMode == remoteVehicle)
        graphics.packedStateTime = event.time;
}

// Handles the effects that belong to one vehicle. DispatchVfx calls it after its own switch, with
// a slot number below fieldCount. Types without a case do nothing.
void DispatchVehicleEffect(VehicleSlot& slot, const GameEvent& event) {
    Vehicle& vehicle = *slot.vehicle;
    const ControlMode mode = slot.GetControlMode();
    switch (event.type) {
        case VfxEvent::Backfire:
            // A replayed car backfires only while the replay is shown, a live one only while it is not.
            if ((vehicle.graphics->controlMode == replayPlayback) != replayMan->viewActive) break;
            vehicle.graphics->StartBackfire();
            vehicle.sound->TriggerBackfire();
            break;
        case VfxEvent::Terrain:
            StorePackedState(vehicle, event);
            break;
        case VfxEvent::DentBody: {
            // For a vehicle that this instance moves itself the sent dent is dropped, so only cars
            // under the other control modes take their dents from events.
            if (mode == localPhysics || mode == aiKinematic) break;
            // Read turns the point back into metres by its reach of 2, 1.5 and 3.5 m: a share of
            // 0.5 along x becomes 1 m. The depth stays in signed units.
            const auto [point, depth] = DentBody::Read(event);
            vehicle.graphics->AddImpact(point, depth);
            break;
        }
        case VfxEvent::ResetBody:
            vehicle.graphics->ClearImpacts();
            break;
        case VfxEvent::FixDents:
            // Unlike ResetBody, which clears the impacts in every mode, this one leaves an
            // unloaded vehicle alone.
            if (mode != unloadedVehicle) vehicle.graphics->SoftenImpacts();
            break;
        case VfxEvent::VehSoundStart: {
            // Three bytes hold all four values, see UnpackLevelAndRatio. The ratio that arrives
            // lies between 0.25 and 4, the level between 0 and 1.
            const LevelAndRatio sound = VehSoundStart::Read(event).sound;
            vehicle.sound->TriggerEffect(sound.number, sound.kind, sound.level, sound.ratio);
            break;
        }
    }
}

void AddWallSkid(const GameEvent& event) {
    const VehicleSlot* slot = dynMan->FindSlot(event.slot);
    // The effects of the slot are only tested, not used: a slot without them leaves no mark on the
    // wall.
    if (!slot || !slot->effects) return;
    const auto [position, normal, opacity] = WallSkid::Read(event);
    specialFX->AddWallSkid(position, normal, opacity);
}

void SetReplayCamera(const GameEvent& event) {
    const auto [slot, type, freeCamera, freeLook] = SetCamera::Read(event);
    // A negative field leaves its setting as it is, so one event can change a single thing. With
    // -1 in all fields but type, only SelectView is called.
    if (slot >= 0) cameraManager->SetViewedSlot(slot);
    if (type >= 0) cameraManager->SelectView(type, false);
    // The last two fields have three states: negative for no change, 0 for off and anything else
    // for on.
    if (freeCamera >= 0) cameraManager->SetFreeLook(freeCamera != 0);
    if (freeLook >= 0) cameraManager->ApplyFreeLook(freeLook != 0);
}

void DispatchVfx(const GameEvent& event) {
    constexpr int messageLevel = 3;
    // Each case returns, so only types without a case here reach the vehicle effects below the
    // switch.
    switch (event.type) {
        case VfxEvent::WallSkid:
            return AddWallSkid(event);
        case VfxEvent::CloudMap:
            return weather->ReceiveCloudMap(event);
        case VfxEvent::Lightning:
            // The level comes from one byte: 51 gives 51 / 255 = 0.2. Thunder uses the same
            // payload.
            return weather->SetLightning(StormLevel::Read(event).level);
        case VfxEvent::RaceLights:
            return steward->lights.ApplyRaceLights(event);
        case VfxEvent::Thunder:
            return PlayRandomThunder(StormLevel::Read(event).level);
        case VfxEvent::PitHorn:
            // The time kept is that of the event, not the moment at which it is handled here.
            steward->lastPitHorn = event.time;
            return TriggerPitHorn();
        case VfxEvent::AddMessage:
            return AddMessageCenterMessage(event.GetText(), messageLevel);
        case VfxEvent::RemoveMessage: {
            const auto [contains, text] = RemoveMessage::Read(event);
            return RemoveMessageCenterMessage(text, contains);
        }
        case VfxEvent::ActivateChatInputBox:
            return ActivateChatInput(event.GetText());
        case VfxEvent::DeactivateChatInputBox:
            return DeactivateChatInput();
        case VfxEvent::AddChatMsg:
            return AddChatOutputLine(event.GetText());
        case VfxEvent::GameNotice:
            return ShowGameMessage(event.GetText(), false);
        case VfxEvent::GameNoticeNow:
            return ShowGameMessage(event.GetText(), true);
        case VfxEvent::SetCamera:
            return SetReplayCamera(event);
        case VfxEvent::StartLightSound:
            // In this event the slot's field holds the number of lights that are left.
            return PlayStartLightSound(event.slot);
    }
    // The result of FindSlot is dereferenced at once, so the bound has to be tested first.
    // StartLightSound, whose slot field is no vehicle, has returned before this point.
    if (event.slot < VehicleSlot::fieldCount) DispatchVehicleEffect(*dynMan->FindSlot(event.slot), event);
}

// --- Misc -----------------------------------------------------------------------------------------
void DispatchMisc(const GameEvent& event) {
    // The slot may be null, as some of these events concern no vehicle. Each case that uses it
    // tests it first.
    VehicleSlot* slot = dynMan->FindSlot(event.slot);
    // The authority has made the change already, when it decided on it.
    const bool applied = game->HasAuthority() && !replayMan->IsPlayingBack();
    // While a replay plays back, `applied` is false on the authority too, so there the recorded
    // events take effect as they do on a client.
    switch (event.type) {
        case MiscEvent::LuckyDog:
            if (!applied) steward->ApplyLuckyDog(event);
            return;
        case MiscEvent::AdjFormLaps: {
            // The slot to change is named in the payload, not in the header of the event.
            const LapAdjustment adjustment = LapAdjustment::Read(event);
            // The change is relative, so it must be added only once. With 3 caution laps and a
            // change of -1 the result is 2; if the authority added it again here, it would get 1.
            if (VehicleSlot* adjusted = dynMan->FindSlot(adjustment.slot); adjusted && !applied)
                adjusted->scoring->cautionLaps += adjustment.change;
            return;
        }
        case MiscEvent::SetPenaltyMass:
            return netComm->ApplyPenaltyMass(event);
        case MiscEvent::ChangeLaps:
            return netComm->ApplyLapAdjustment(event);
        case MiscEvent::Penalty:
        case MiscEvent::PenaltyLive:
            // Both penalty types share one handler, and the flag tells it which of them arrived.
            // The two types for serving a penalty work the same way.
            if (slot) slot->scoring->ApplyPenaltyEvent(event, event.type == MiscEvent::PenaltyLive);
            return;
        case MiscEvent::ServePenalty:
        case MiscEvent::ServePenaltyLive:
            if (slot) slot->scoring->ApplyServeEvent(event, event.type == MiscEvent::ServePenaltyLive);
            return;
        case MiscEvent::Gripline:
            return weather->ReceiveGripline(event);
        case MiscEvent::Weather:
            return weather->ReceiveSample(event);
        // The text is not shown here but passed on to be sent as chat.
        case MiscEvent::ChatLine:
            return netComm->SendChat(event.GetText());
    }
}

// --- System ---------------------------------------------------------------------------------------
void ApplyCheckPoint(VehicleSlot& slot, const GameEvent& event) {
    const ControlMode mode = slot.GetControlMode();
    // For the safety car's slot this number is not a line on the track but the mode that is handed
    // to SetMode.
    const int32_t line = CheckPoint::Read(event).point;
    if (mode == remoteVehicle && slot.IsSafetyCar())
        safetyCar.SetMode(line);
    else if (mode == remoteVehicle)
        slot.scoring->ApplyCheckPointEvent(event);
    // Check points of a replayed car are left out, so that playing a recording does not add them
    // to the replay again.
    if (mode != replayPlayback) replayMan->AddCheckPoint(event);
    // True for a replayed car while the replay is shown, and for a live car while it is not. A
    // live car that crosses the line during a shown replay gives false == true, so the cameras
    // stay where they are.
    const bool seen = (mode == replayPlayback) == replayMan->viewActive;
    if (line == finishLinePoint && dynMan->GetViewedSlot() == &slot && seen)
        cameraManager->AdvanceTracksideGroup();
}

void ApplySpeedCompensation(const GameEvent& event) {
    const int count = dynMan->GetActiveCount();
    const SpeedComp sent = SpeedComp::Read(event);
    if (count < 1 || sent.count != count) return;  // sent when other cars were in the session
    // The levels follow the order of the active vehicles, not the slot numbers, which is why the
    // counts must agree. Each is a byte that becomes 0 to 1: 51 gives 0.2.
    for (int i = 0; i < count; ++i)
        dynMan->GetSlot(i)->vehicle->assistLevel = float(sent.levels[size_t(i)]) / 255;
}

void DispatchRunningOrder(VehicleSlot& slot, const GameEvent& event) {
    // Only TrackOrderAdd has a payload: the other events give zeros.
    const auto [cautionLaps, key] = TrackOrderAdd::Read(event);
    // This part runs on all instances, since the scoring of the slot must agree everywhere. Only
    // the changes to trackOrder below are left to the authority.
    if (event.type == SystemEvent::TrackOrderAdd) {
        slot.scoring->cautionLaps = cautionLaps;
        // The car may have joined the queue at the pit exit, which no other event tells.
        if (steward->caution.IsYellowShown()) slot.scoring->SetFollowing(true);
    }
    // Clients stop here: they take the order as a whole from the TrackOrder event.
    if (!game->HasAuthority()) return;
    if (event.type == SystemEvent::TrackOrderAdd) trackOrder.Add(slot, key);
    if (event.type == SystemEvent::TrackOrderRemove) trackOrder.Remove(slot);
    if (event.type == SystemEvent::TrackOrderMoveToBack) trackOrder.MoveToBack(slot);
}

void DispatchSystem(const GameEvent& event) {
    VehicleSlot* slot = dynMan->FindSlot(event.slot);
    const bool client = !game->HasAuthority();
    switch (event.type) {
        case SystemEvent::ScoreBoard:
            return steward->ApplyScoreBoard(event);
        case SystemEvent::CheckPoint:
            if (slot) ApplyCheckPoint(*slot, event);
            return;
        case SystemEvent::SpeedComp:
            return ApplySpeedCompensation(event);
        case SystemEvent::NewStations:
            return steward->workers.ApplyWorkerStates(event);
        case SystemEvent::CountDown:
            // During playback the recorded countdown is ignored, as is NextPhase below, so a
            // replay cannot move the running session on.
            if (!replayMan->IsPlayingBack()) steward->ApplyCountDown(event);
            return;
        case SystemEvent::NextPhase:
            if (!replayMan->IsPlayingBack()) {
                const auto [phase, endTime, startTime] = NextPhase::Read(event);
                steward->ApplyNextPhase(phase, endTime, startTime);
            }
            return;
        case SystemEvent::SkipFormation:
            steward->times.skipFormation = SkipFormation::Read(event).time;
            return;
        case SystemEvent::YellowFlag:
            // The test relies on the order of the SessionPhase values: from green on, but before
            // over. Outside that span a client ignores the flag, and the authority ignores it in
            // every phase.
            if (client && game->GetSessionPhase() >= SessionPhase::green &&
                game->GetSessionPhase() < SessionPhase::over) {
                const auto [state, doubleFile] = YellowFlag::Read(event);
                steward->ApplyYellowFlag(state, doubleFile == 1);
            }
            return;
        case SystemEvent::DNF:
        case SystemEvent::UndoDNF:
            // DNF and UndoDNF share one handler, which gets the whole event and can tell them
            // apart by its type.
            if (slot) slot->scoring->ApplyDNFEvent(event);
            return;
        case SystemEvent::Disqualify:
            if (slot) slot->scoring->ApplyDisqualifyEvent();
            return;
        case SystemEvent::PitExitLight:
            return steward->ApplyPitExitLight(event);
        case SystemEvent::TrackOrder:
            if (client) trackOrder.ApplyBroadcast(event);
            return;
        case SystemEvent::SafetyCarOn:
        case SystemEvent::SafetyCarOff:
            if (client) safetyCar.SetDeployedQuiet(event.type == SystemEvent::SafetyCarOn);
            return;
        case SystemEvent::SafetyCarLaps:
            return safetyCar.CountLap();
        case SystemEvent::NewEngine:
            // The reverse of the cases above: only the authority acts, and only in the warmup.
            if (!client && game->GetSession() == SessionNumber::warmup) steward->DropToBackOfGrid(event.slot);
            return;
        case SystemEvent::TrackOrderAdd:
        case SystemEvent::TrackOrderRemove:
        case SystemEvent::TrackOrderMoveToBack:
            if (slot) DispatchRunningOrder(*slot, event);
            return;
        case SystemEvent::ReplayControl:
            return replayMan->SetPlaybackMode(ReplayControl::Read(event).command);
        case SystemEvent::ReplayPosition:
            return replayMan->SetPosition(ReplayPosition::Read(event).position);
        case SystemEvent::ToggleRTOptions: {
            const auto [toMenus, abandoning] = ToggleRTOptions::Read(event);
            // `abandoning` counts only on the way to the menus; on the way to the track it is not
            // used.
            if (toMenus) return GoToOptions(abandoning);
            // Nothing is left to do when the session has already begun with driving.
            if (options->drivingRequested) GoToRealtime();
            return;
        }
    }
}

// --- Other ----------------------------------------------------------------------------------------
void DispatchOther(const GameEvent& event) {
    VehicleSlot* slot = dynMan->FindSlot(event.slot);
    switch (event.type) {
        case OtherEvent::Fix:
        case OtherEvent::FixMore:
            // A slot can exist without being in use, so both are tested before its vehicle is
            // touched.
            if (!slot || !slot->IsInUse()) return;
            slot->vehicle->Repair(event.type == OtherEvent::FixMore);
            slot->vehicle->graphics->SoftenImpacts();
            return;
        case OtherEvent::PitState:
            if (slot) slot->pitState->ApplyPitStateEvent(event);
            return;
        case OtherEvent::BasicScoreClient:
            if (slot && !game->HasAuthority()) slot->scoring->ApplyScoreEvent(event);
            return;
        case OtherEvent::BasicScoreHotSwap:
            // The same handler as for BasicScoreClient, but the authority applies this one as
            // well.
            if (slot) slot->scoring->ApplyScoreEvent(event);
            return;
        case OtherEvent::RaceState:
            if (!game->HasAuthority()) steward->ApplyRaceState(event);
            return;
        case OtherEvent::KickVote:
            return netComm->SendChat(event.GetText());
        case OtherEvent::Setup:
            return netComm->RelaySetup(event);
        case OtherEvent::SimulateInternet:
            return netComm->SetSimulatedInternet(event);
        case OtherEvent::QualCompounds:
            if (slot) slot->pitState->ApplyQualCompoundsEvent(event);
            return;
    }
    // Only types without a case above get here. A vote is passed on only if its delivery shows
    // that it was posted on this instance; otherwise each receiver would send it again.
    const bool posted = event.delivery == Delivery::local || event.delivery == Delivery::unrecorded;
    if (posted && ControlMessage::IsVoteButton(event.type)) netComm->SendControlMessage(event.type, 0);
}

}  // namespace

// The entry to all functions above. The category must be looked at first, because each function
// compares the type with the enumeration of its own category. Other categories are ignored.
void DispatchEvent(const GameEvent& event) {
    switch (event.category) {
        case EventCategory::location:
            return DispatchLocation(event);
        case EventCategory::vfx:
            return DispatchVfx(event);
        case EventCategory::misc:
            return DispatchMisc(event);
        case EventCategory::system:
            return DispatchSystem(event);
        case EventCategory::comm:
            return;  // no event has this category
        case EventCategory::other:
            return DispatchOther(event);
    }
}
