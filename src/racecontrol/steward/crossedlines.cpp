// The lines across the track that take times, and those at both ends of the pit lane.
#include "ai/driver/aidriver.h"
#include "ai/editor/waypointeditor.h"
#include "camera/cameramanager.h"
#include "foundation/tracelog.h"
#include "game/events/raceevents.h"
#include "game/physicsthread.h"
#include "racecontrol/field.h"
#include "racecontrol/safetycar.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackside/trackobjects.h"
#include "scene/instance.h"
#include "scene/mesh.h"
#include "vehicle/vehicle.h"

namespace {

constexpr struct {
    const char* name;
    int32_t line;
    const char* missing;
} timingLines[] = {
    {"XPITIN", Steward::pitEntryLine, "No pit-in poly found"},
    {"XPITOUT", Steward::pitExitLine, "No pit-out poly found"},
    {"XFINISH", finishLinePoint, "No finish poly found"},
    {"XSECTOR1", sector1Point, "No sector 1 poly found"},
    {"XSECTOR2", sector2Point, "No sector 2 poly found"},
};

VehicleSlot* FindVehicle(int32_t index) {
    if (index != VehicleSlot::safetyCar) return field::Find(index);
    return dynMan->GetSafetyCar().IsInUse() ? &dynMan->GetSafetyCar() : nullptr;
}

void PostSafetyCarCheckPoint(int32_t line) {
    field::PostDecision(SystemEvent::CheckPoint, CheckPoint{.time = field::Now(), .point = line},
                        VehicleSlot::safetyCar);
}

}  // namespace

// The lines in a track's scene file name these responses.
void Steward::RegisterResponses() {
    if (FindActor("VEHICLE")) return;
    CreateActor(
        "VEHICLE", [](ActorEvent&) {}, 0);
    CreateResponse(
        "TIMING",
        [](ActorEvent& touch) {
            steward->OnTimingLine(int32_t(touch.userData), touch.mesh->responseValue,
                                  {touch.position, touch.normal, touch.distance});
        },
        0);
    CreateResponse(
        "PITSTOP",
        [](ActorEvent& touch) { steward->OnPitLine(int32_t(touch.userData), touch.mesh->responseValue); }, 0);
}

void Steward::FindTimingObjects() {
    for (size_t i = 0; i < timingObjects.size(); ++i) {
        Instance* const object = timingObjects[i] = FindTrackObject(timingLines[i].name);
        if (!object)
            TRACE(1, "%s", timingLines[i].missing);
        else if (!object->meshes.empty())
            object->meshes.front()->responseValue = timingLines[i].line;
    }
}

void Steward::OnTimingLine(int32_t index, int32_t line, const LineContact& contact) {
    Expect(HoldsSteps());
    VehicleSlot* slot = FindVehicle(index);
    if (!slot || line < finishLinePoint || line > sector2Point) return;
    if (slot->IsSafetyCar()) {
        if (slot->GetControlMode() == aiKinematic && safetyCar.SetMode(line)) PostSafetyCarCheckPoint(line);
        return;
    }
    const double time = slot->vehicle->GetContactStep(contact.point, contact.normal, contact.depth);
    slot->scoring->CrossTimingLine(time, line);
    slot->aiDriver->OnRaceEvent(RaceEvent(int32_t(RaceEvent::finishLine) + line));
    if (line == finishLinePoint && slot->IsPlayer()) waypointEditor->OnStartLineCrossed();
}

void Steward::OnPitLine(int32_t index, int32_t line) {
    Expect(HoldsSteps());
    VehicleSlot* slot = FindVehicle(index);
    if (!slot) return;
    if (line == pitEntryLine) {
        slot->aiDriver->OnRaceEvent(RaceEvent::pitEntry);
        if (slot->IsSafetyCar()) return;
        slot->pitState->EnterPitLane(true);
        SoundPitHorn(*slot);
    } else if (line == pitExitLine) {
        slot->aiDriver->OnRaceEvent(RaceEvent::pitExit);
        if (slot->IsSafetyCar()) return;
        slot->pitState->LeavePitLane(true);
        if (slot == field::Player()) game->RunOnMainThread([] { cameraManager->RestoreDrivingView(); });
    }
}
