#include "multiplayer/rules/sharedsetups.h"

#include "foundation/directoryscan.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/setupevent.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/steward.h"
#include "ui/options.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/weather/weather.h"

namespace {

enum KeepReceived { keepNone, keepForSession, keepForGood };

VehicleSlot* GetDrivenSlot() {
    VehicleSlot* slot = dynMan->GetPlayerSlot();
    return slot && slot->IsInUse() && slot->GetControlMode() != remoteVehicle ? slot : nullptr;
}

void WriteReceivedSetup(const std::vector<uint8_t>& packed, int senderSlot) {
    constexpr int lastNumber = 99, longestName = 249;
    const VehicleSlot* sender = field::Find(senderSlot);
    const std::string name = sender ? sender->GetDriverName() : TranslateText("Unknown");
    GarageSetup setup = sender && sender->vehicle->setup ? *sender->vehicle->setup : GarageSetup();
    setup.imperialUnits = playerFile->UsesImperialUnits();
    setup.SetUnitTexts();
    if (setup.Unpack(packed) <= 0) return;

    const std::string folder = GarageSetup::GetReceivedSetupsPath() + '\\';
    const std::string base = folder + CopyStringN(EscapeFileName(SanitizeFileName(name)), longestName);
    const auto pathOf = [&](int number) { return base + FormatText("%02d.svm", number); };
    int number = 1;
    while (number < lastNumber && platform::FileExists(pathOf(number))) ++number;
    MakeDirectoryTree(folder);
    const bool written = setup.WriteFile(pathOf(number), sender, true);
    NetChat::ShowMessage(name + ' ' +
                         TranslateText(written ? "sent a garage setup (see Received folder)"
                                               : "sent a garage setup, but it cannot be saved"));
}

}  // namespace

// Loads the setup of the player's vehicle anew. A vehicle that is not loaded yet gets its setup then.
void SharedSetups::ReselectPlayerSetup() {
    game->RunOnMainThread([] {
        if (VehicleSlot* slot = GetDrivenSlot(); slot && slot->vehicle->IsLoaded())
            GarageSetup::SelectSetupFile(*slot, true, true);
    });
}

// --- from player to player ------------------------------------------------------------------------

void SharedSetups::PrepareReceivedFolder() {
    if (playerFile->keepReceivedSetups == keepForGood)
        MakeDirectoryTree(GarageSetup::GetReceivedSetupsPath() + '\\');
}

void SharedSetups::EmptyReceivedFolder() {
    if (playerFile->keepReceivedSetups != keepForSession) return;
    DirectoryScan scan;
    scan.Scan("*.svm", GarageSetup::GetReceivedSetupsPath() + '\\', {.archives = false});
    for (const std::string& path : scan) DeleteFileForced(path);
}

bool SharedSetups::SendPlayerSetup(int targetSlot) {
    Expect(HoldsSteps());
    constexpr double pause = 3;  // s
    const double now = platform::PerformanceTime();
    const VehicleSlot* player = dynMan->GetPlayerSlot();
    if (!IsNetworkGame() || !player || (lastSendTime && now - *lastSendTime < pause)) return false;
    std::optional<GameEvent> event = PackSetup(PlayerGarageSetup, OtherEvent::Setup, 1, player->index);
    if (!event) return false;
    lastSendTime = now;

    const VehicleSlot* target = field::Find(targetSlot);
    event->Put<uint8_t>(0, uint8_t(targetSlot));
    event->SetHeader(event->category, event->session, Delivery::unrecorded, event->slot, event->type,
                     event->payloadLength);
    PostEventCopy(*event);
    SendChatMessage(target ? TranslateText("You sent a garage setup to") + ' ' + target->GetDriverName()
                           : TranslateText("You sent a garage setup."));
    return true;
}

void SharedSetups::RelaySetup(const GameEvent& event) {
    Expect(HoldsSteps());
    if (event.payloadLength == 0 || !IsNetworkGame()) return;
    GameEvent relayed = event;
    if (!netComm->IsHosting()) {
        ResizePayload(relayed, event.payloadLength);
        return netComm->SendEvent(relayed, SendKind::normal, noNode);
    }
    const int target = event.Get<uint8_t>(0);
    std::ranges::copy(GetPayload(event, 1), relayed.payload.begin());
    ResizePayload(relayed, event.payloadLength - 1);
    for (const VehicleSlot& slot : field::Slots()) {
        const int owner = netComm->players->GetSlotOwner(slot.index);
        const bool meant = target >= VehicleSlot::fieldCount || target == slot.index;
        if (meant && slot.GetControlMode() == remoteVehicle && slot.index != event.slot && owner != noNode)
            netComm->SendEvent(relayed, SendKind::normal, owner);
    }
}

void SharedSetups::ReceiveSetup(const GameEvent& event) {
    Expect(HoldsSteps());
    const bool hosting = netComm->IsHosting();
    if (hosting) {
        RelaySetup(event);
        const int target = event.Get<uint8_t>(0);
        const VehicleSlot* own = GetDrivenSlot();
        if (!own || (target < VehicleSlot::fieldCount && target != own->index)) return;
    }
    if (playerFile->keepReceivedSetups == keepNone) return;
    const std::span<const uint8_t> packed = GetPayload(event, hosting);
    game->RunOnMainThread([bytes = std::vector(packed.begin(), packed.end()), slot = event.slot] {
        WriteReceivedSetup(bytes, slot);
    });
}

// --- for the rest of the game ---------------------------------------------------------------------

void NetComm::RelaySetup(const GameEvent& event) { SharedSetups::RelaySetup(event); }
