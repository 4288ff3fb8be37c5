// Which vehicle the cameras follow: changing to another one, by hand and when it leaves.
#include "camera/cameramanager.h"

#include "camera/attachedcameramanager.h"
#include "camera/replay/replayman.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

int32_t GetViewedIndex() { return dynMan->GetViewedSlot() ? dynMan->GetViewedSlot()->index : -1; }

}  // namespace

void RefreshVehicleViews() {
    for (int i = 0; i < dynMan->GetActiveCount(); ++i)
        if (VehicleGraphics* graphics = GetSlotGraphics(dynMan->GetSlot(i)))
            graphics->SetVehicleViewMode(graphics->viewMode, true);
}

void CameraManager::UpdateViewedVehicle() {
    const int32_t viewed = GetViewedIndex();
    if (viewed == appliedViewedSlot) return;
    for (const VehicleSlot& slot : dynMan->slots)
        if (VehicleGraphics* graphics = GetSlotGraphics(&slot);
            graphics && (slot.index == appliedViewedSlot || appliedViewedSlot < 0)) {
            graphics->SetVehicleViewMode(VehicleViewMode::exterior);
            graphics->ClearCockpitDisplay();
        }
    appliedViewedSlot = viewed;
    if (VehicleGraphics* graphics = GetViewedGraphics())
        graphics->SetVehicleViewMode(VehicleViewMode(GetVehicleViewMode()));
    ReloadViewedCameras();
    RefreshVehicleViews();
}

void CameraManager::ReloadViewedCameras() {
    const VehicleSlot* slot = dynMan->FindSlot(appliedViewedSlot);
    const VehicleEntry* vehicle = GetSlotGraphics(slot) ? GetVehicleEntry(slot->vehicleIndex) : nullptr;
    if (!attached || !vehicle) return;
    attached->LoadVehicleCams(*vehicle, slot);
    if (mainView) attached->cameras.SetFarClip(farClip);
    if (GetAttachedKind() == AttachedKind::onboard && !attached->GetActiveCamera())
        // This vehicle lacks the onboard camera that was shown: takes one that it has.
        SelectView(ViewType::onboard, false);
}

bool CameraManager::SetViewedSlot(int32_t index) {
    VehicleSlot* slot = dynMan->FindSlot(index);
    const bool inUse = slot && slot->IsInUse();
    if (inUse) dynMan->SetViewedSlot(slot);
    UpdateViewedVehicle();
    if (inUse) ResetActiveCamera();
    return inUse;
}

bool CameraManager::ViewPlayerVehicle() {
    return dynMan->GetPlayerSlot() && SetViewedSlot(dynMan->GetPlayerSlot()->index);
}

bool CameraManager::LeaveDepartedVehicle() {
    const VehicleSlot* viewed = dynMan->GetViewedSlot();
    if (!viewed || viewed->IsInUse()) return false;
    if (IsPlayerVehicleActive() && ViewPlayerVehicle()) return true;
    for (int i = dynMan->GetActiveCount(); i-- > 0;)
        if (SetViewedSlot(dynMan->GetSlot(i)->index)) return true;
    return false;
}

// A replay has no standings of its own: there the order is that of the slots.
int32_t CameraManager::FindNextVehicle(int32_t index, int32_t direction, bool skipPits) const {
    const VehicleSlot* from = dynMan->FindSlot(index);
    const int32_t count = dynMan->GetActiveCount();
    if (replayMan->viewActive) {
        for (int i = 0; i < count; ++i)
            if (dynMan->GetSlot(i) == from) return dynMan->GetSlot((i + direction + count) % count)->index;
        return index;
    }
    int32_t place = from ? from->scoring->place : 0;
    for (int32_t tries = 0; tries < count; ++tries) {
        place += direction;
        place = place < 1 ? count : place > count ? 1 : place;
        for (int i = 0; i < count; ++i) {
            const VehicleSlot& slot = *dynMan->GetSlot(i);
            if (slot.scoring->place != place || !slot.IsInUse()) continue;
            if (!skipPits || !(slot.pitState->inPitLane || slot.vehicle->IsInGarage())) return slot.index;
        }
    }
    return index;
}

void CameraManager::CycleViewedVehicle(bool towardBack, bool skipPits) {
    int32_t slot = GetViewedIndex();
    for (int tries = 0; tries < VehicleSlot::count; ++tries)
        if (SetViewedSlot(slot = FindNextVehicle(slot, towardBack ? 1 : -1, skipPits))) return;
}

void CameraManager::ViewNextSlot() {
    const int count = dynMan->GetActiveCount(), viewed = dynMan->GetViewedMapIndex();
    for (int step = 1; step <= count; ++step)
        if (SetViewedSlot(dynMan->GetSlot((viewed + step) % count)->index)) return;
}
