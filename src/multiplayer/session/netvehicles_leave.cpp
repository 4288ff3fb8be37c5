// The vehicles of players who have left: unloaded, or in a race stored in their garages.
#include "camera/cameramanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "multiplayer/departeddriver.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/netvehicles.h"
#include "multiplayer/session/playertable.h"
#include "multiplayer/traffic/remotevehicles.h"
#include "multiplayer/traffic/throttle.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/trackorder.h"
#include "ui/options.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"

namespace {

void TellOfLeaving(const VehicleSlot& slot) {
    constexpr int32_t onScreen = 1, inChat = 2;
    const std::string text = slot.GetDriverName() + " " + TranslateText("left the race.");
    const int32_t wanted = mpFile->leaveJoinMessages;
    if (netComm->IsServer()) {
        if (wanted != 0) NetChat::ShowMessage(text);
        return;
    }
    if (wanted & onScreen) PostAddMessageEvent(text);
    if (wanted & inChat) SendChatMessage(text);
}

void StopRiding(const VehicleSlot& slot) {
    std::optional<NetPlayerInfo> own = netComm->GetMyPlayerInfo();
    if (!own || own->kind != PlayerKind::passenger || own->vehicle.slot != slot.index) return;
    own->kind = PlayerKind::spectator;
    own->vehicle = {};
    netComm->SetMyPlayerInfo(*own);
}

}  // namespace

void NetVehicles::StoreInGarage(VehicleSlot& slot) {
    stored[size_t(slot.index)] = true;
    if (netComm->IsHosting()) {
        if (slot.scoring->IsRunning()) slot.scoring->PostDNF();
        netComm->throttle->ForgetSlot(slot.index);
        netComm->chat->SendControlMessage({ControlMessage::storedInGarage, 0, slot.GetDriverName()});
    }
    netComm->remotes->ResetSlot(slot.index);
    const VehicleSlot::Place garage = slot.GetGarageLocation();
    slot.vehicle->SetReferencePose(garage.angles, garage.position, true);
    slot.vehicle->StopMotion();
    slot.vehicle->StopEngine();
    slot.vehicle->remoteCollides = false;
    slot.pitState->SetInGarage();
    StopRiding(slot);
}

void NetVehicles::LookAwayFrom(const VehicleSlot& slot) {
    if (slot.IsPlayer()) dynMan->SetPlayerSlot(nullptr);
    if (dynMan->GetViewedSlot() != &slot) return;
    dynMan->SetViewedSlot(dynMan->GetPlayerSlot() ? dynMan->GetPlayerSlot() : dynMan->GetSlot(0));
    cameraManager->UpdateViewedVehicle();
    const bool hasMenus = !options->skipOptions && !netComm->IsServer();
    if (!dynMan->GetViewedSlot() && hasMenus && !options->monitorMode) GoToOptions(false);
}

bool NetVehicles::UnloadSlot(int index, bool tell) {
    Expect(!physicsThread->IsCurrentThread());
    VehicleSlot& slot = dynMan->slots.at(size_t(index));
    tell = tell && !IsStored(index);  // of a stored vehicle everybody has heard already
    stored[size_t(index)] = failed[size_t(index)] = false;
    if (!slot.IsInUse()) return false;
    if (tell) TellOfLeaving(slot);
    TRACE(1, "*** UNLOADING Slot \"%s\" (unmapSlotID %d) @ et=%8.4f", slot.GetDriverName().c_str(), index,
          game->GetSimTime());
    if (netComm->IsHosting()) RecordDeparture(slot);
    netComm->throttle->ForgetSlot(index);
    trackOrder.Remove(slot);
    slot.Unload();
    slot.scoring->ClearSession(false);
    slot.vehicle->SetControlMode(unloadedVehicle);
    dynMan->BuildSlotMap();
    LookAwayFrom(slot);
    StopRiding(slot);
    if (netComm->IsHosting() && game->IsRunning())
        for (VehicleSlot& other : GetField())
            if (const int node = drivenFrom[size_t(other.index)];
                node != noNode && IsHeBack(departedDrivers.back(), other))
                WelcomeBack(other, node);
    TRACE(1, "*** Unsetting Slot (index %d)", index);
    return true;
}
