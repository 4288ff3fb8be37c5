// Loading a slot's vehicle with all that belongs to it, and unloading it.
#include "ai/driver/aidriver.h"
#include "camera/cameramanager.h"
#include "camera/replay/replayman.h"
#include "collision/objects/looseobjects.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/contentfile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/vehiclesound.h"
#include "vehicle/prototype/protovehicle.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/setupselection.h"
#include "vehicledata/upgrades/vehicleupgrades.h"
#include "world/vehiclegraphics/vehiclegenfile.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

// Each slot has its own file in memory; slot 7 writes "?|SLOT007_H_D_V". If the entry has no
// upgrades or the writing fails, the name is left empty, which makes ChoosePhysicsType use the
// entry's own physics file and leaves Unload nothing to delete.
void WriteUpgradedPhysics(VehicleSlot& slot, const VehicleEntry& entry) {
    const std::string file = FormatText("?|SLOT%03d_H_D_V", slot.index);
    const bool written =
        entry.upgrades && entry.upgrades->WriteUpgradedFile(file, *slot.upgrades, entry.physicsFile);
    slot.upgradedPhysicsFile = written ? file : "";
}

// The physics file tells which model drives the car. A slot that has the other model gets a new one.
void ChoosePhysicsType(VehicleSlot& slot, const VehicleEntry& entry) {
    const std::string& file = slot.upgradedPhysicsFile.empty() ? entry.physicsFile : slot.upgradedPhysicsFile;
    const int32_t type = DescribesProtoVehicle(file) ? ProtoVehicle::physicsType : 0;
    if (std::exchange(slot.physicsType, type) == type) return;
    // Read before the mode changes, because it is kept in the vehicle itself. The new physicsType
    // is already stored when the old mode is set again.
    const ControlMode mode = slot.GetControlMode();
    slot.vehicle->SetControlMode(unloadedVehicle, false);
    slot.vehicle->SetControlMode(mode, false);
}

bool LoadGraphics(VehicleSlot& slot, const VehicleEntry& entry) {
    const std::string scene = "?|VehGen.scn";  // in memory, so that a full disk keeps nobody from racing
    bool loaded = ReadVehicleGenFile(entry, scene, slot.index, slot.upgrades.get());
    if (loaded) {
        slot.pitState->LoadPitCrew();
        slot.vehicle->graphics->SetTyreProfiles(ReadWheelCollisionProfiles(entry.physicsFile, {}));
        loaded = slot.vehicle->graphics->Setup(scene);
    }
    // Deleted whether or not the loading worked; the scene is needed only until Setup has
    // returned.
    DeleteMemoryFile(scene);
    if (!loaded)
        SetEngineError(1, "Cannot load the vehicle %s: its graphics cannot be read",
                       entry.graphicsFile.c_str());
    return loaded;
}

// A difference is only traced, with the value that was found; the loading goes on.
void ReportChecksum(const VehicleSlot& slot) {
    const int32_t found = slot.vehicle->graphics->checksum;
    if (found == slot.vehicle->collisionBodyChecksum) return;
    TRACE(2, "Vehicle %s:", slot.vehicleFile.c_str());
    TRACE(2, "CollisionBodyChecksum=%d", found);
}

// The graphics come first: they tell the physics where the wheels are.
bool LoadVehicle(VehicleSlot& slot) {
    // There are three ways from here. With an entry, everything is loaded. A remote vehicle
    // without an entry gets graphics from Setup without a scene, and no physics. Any other vehicle
    // without an entry goes straight to vehicle->Load.
    const VehicleEntry* const entry = GetVehicleEntry(slot.vehicleIndex);
    if (!entry && slot.GetControlMode() == remoteVehicle) return slot.vehicle->graphics->Setup();
    if (entry) {
        // Exists until the end of this block, so it spans the choice of setup, the upgrades and
        // the graphics, and is gone before vehicle->Load.
        const VehicleArchives archives(entry->GetFolder());
        GarageSetup::SelectSetupFile(slot);
        if (slot.IsPlayer()) SaveTempGarageSetup();
        // The upgraded file has to be written before ChoosePhysicsType, which reads it to find the
        // model, and the model has to be settled before vehicle->Load.
        WriteUpgradedPhysics(slot, *entry);
        ChoosePhysicsType(slot, *entry);
        if (!LoadGraphics(slot, *entry)) return false;
    }
    return slot.vehicle->Load(true);
}

}  // namespace

bool VehicleSlot::Init() {
    Expect(HoldsSteps());
    scoring->PrepareForSlotLoad();
    if (!IsSafetyCar()) AssignPit();
    if (!LoadVehicle(*this)) {
        // A copy, set again after Unload, so that the caller finds the error from the loading
        // whatever the clean-up does to the engine error. The text goes through "%s" so that a
        // percent sign in it is not taken for a format.
        const EngineError error = GetEngineError();
        TRACE(1, "%s", error.text.c_str());
        Unload();
        SetEngineError(error.code, "%s", error.text.c_str());
        return false;
    }
    vehicle->sound->Load(!vehicle->IsLoaded());
    vehicle->BuildCollisionBody();
    ReportChecksum(*this);
    ActivateVehicleEntry(index);
    effects = true;
    SetShown(true);
    return true;
}

// Init also calls this after a failed load, so each step here must cope with parts that were never
// loaded.
void VehicleSlot::Unload() {
    Expect(HoldsSteps());
    vehicle->graphics->Release();
    vehicle->sound->Unload();
    vehicle->Unload();
    vehicle->model->Release();  // it may still be loaded, on standby while the AI drives
    vehicle->ClearCollisionBody();
    DeactivateVehicleEntry(index);
    // The exchange empties the name while handing the old one to the deletion, so a second Unload
    // does not delete the file again.
    if (!upgradedPhysicsFile.empty()) DeleteMemoryFile(std::exchange(upgradedPhysicsFile, {}));
    pitState->Reset();
    pitState->tireBrand = nullptr;  // the next session reads the tyre brands anew
    aiDriver->Unload();
    scoring->Init();
    // The slot gives up its pit before the pit box objects are updated, so that the update no
    // longer finds it there.
    pit = garageSpot = -1;
    steward->pitBoxes.UpdatePitBoxObjects();
    shown = effects = false;
    wiperState = 0;
}

void VehicleSlot::SetPenaltyMass(float mass) {
    Expect(HoldsSteps());
    // Adds only the difference from the mass set before: going from 20 to 50 kg adds 30, and
    // setting 50 again adds 0. Adding the full mass would make repeated calls pile up.
    vehicle->dryMass += mass - std::exchange(penaltyMass, mass);
    if (vehicle->IsLoaded()) vehicle->UpdateMass();
}

// The viewed vehicle takes its view mode from the camera, any other shown one its exterior. The
// looping sounds are stopped only when a vehicle is hidden while the game runs; showing it again
// does not start them here.
void VehicleSlot::SetShown(bool on) {
    shown = on;
    const bool viewed = dynMan->GetViewedSlot() == this;
    vehicle->graphics->SetVehicleViewMode(!on      ? VehicleViewMode::nothing
                                          : viewed ? VehicleViewMode(cameraManager->GetVehicleViewMode())
                                                   : VehicleViewMode::exterior);
    if (!on && game->IsRunning()) vehicle->sound->StopLoopingSounds();
}

bool VehicleSlotFaultA(const VehicleSlot& slot) { return slot.vehicle->graphics->frontWing.IsDetached(); }
bool VehicleSlotFaultB(const VehicleSlot& slot) { return slot.vehicle->graphics->rearWing.IsDetached(); }
