#include "multiplayer/rules/sharedsetups.h"

#include "foundation/directoryscan.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/steward.h"
#include "ui/options.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/weather/weather.h"

namespace {

enum KeepReceived { keepNone, keepForSession, keepForGood };
enum ParcFermeMode { noParcFerme, always, unlessRain };
constexpr int longestPayload = 395;
constexpr int parcFermeHead = 10;  // bytes: the fuel, then the four tyres' wear, in 16 bits each

std::span<const uint8_t> GetPayload(const GameEvent& event, int from = 0) {
    return std::span(event.payload)
        .first(event.payloadLength)
        .subspan(size_t(std::min<int>(from, event.payloadLength)));
}

// An event with the setup behind `head` free bytes; none when it does not fit.
std::optional<GameEvent> PackSetup(const GarageSetup& setup, int type, int head,
                                   int slot = GameEvent::noSlot) {
    GameEvent event;
    const int length = setup.Pack(std::span(event.payload).first(longestPayload).subspan(size_t(head)));
    if (length <= 0) return {};
    event.Init(Delivery::reliable, EventCategory::other, field::Now(), type, head + length, slot);
    return event;
}

void Resize(GameEvent& event, int length) {
    event.SetHeader(event.category, event.session, Delivery::reliable, event.slot, event.type, length);
}

VehicleSlot* GetDrivenSlot() {
    VehicleSlot* slot = dynMan->GetPlayerSlot();
    return slot && slot->IsInUse() && slot->GetControlMode() != remoteVehicle ? slot : nullptr;
}

// A vehicle that is not loaded yet gets its setup then.
void ReselectPlayerSetup() {
    game->RunOnMainThread([] {
        if (VehicleSlot* slot = GetDrivenSlot(); slot && slot->vehicle->IsLoaded())
            GarageSetup::SelectSetupFile(*slot, true, true);
    });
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
    if (setup.WriteFile(pathOf(number), sender, true))
        NetChat::ShowMessage(name + ' ' + TranslateText("sent a garage setup (see Received folder)"));
}

// An event without a setup brings the head of the stored one up to date.
void StoreParcFerme(const GameEvent& event, std::optional<GameEvent>& stored) {
    if (event.payloadLength > parcFermeHead)
        stored = event;
    else if (stored)
        std::ranges::copy(GetPayload(event), stored->payload.begin());
}

float GetSessionProgress() {
    const SessionTimes& times = steward->times;
    const float length = times.phaseEnd - times.phaseStart;
    return length > 0 ? std::clamp((field::Now() - times.phaseStart) / length, 0.f, 1.f) : 1;
}

}  // namespace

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
    if (event.payloadLength == 0 || !IsNetworkGame()) return;
    GameEvent relayed = event;
    if (!netComm->IsHosting()) {
        Resize(relayed, event.payloadLength);
        return netComm->SendEvent(relayed, SendKind::normal, noNode);
    }
    const int target = event.Get<uint8_t>(0);
    std::ranges::copy(GetPayload(event, 1), relayed.payload.begin());
    Resize(relayed, event.payloadLength - 1);
    for (const VehicleSlot& slot : field::Slots()) {
        const int owner = netComm->players->GetSlotOwner(slot.index);
        const bool meant = target >= VehicleSlot::fieldCount || target == slot.index;
        if (meant && slot.GetControlMode() == remoteVehicle && slot.index != event.slot && owner != noNode)
            netComm->SendEvent(relayed, SendKind::normal, owner);
    }
}

void SharedSetups::ReceiveSetup(const GameEvent& event) {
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

// --- the host's setup -----------------------------------------------------------------------------

void SharedSetups::SendFixedSetup(int index, const GarageSetup& setup) {
    const VehicleSlot* slot = field::Find(index);
    if (!netComm->IsHosting() || !playerFile->fixedSetups || !slot || slot->GetControlMode() != remoteVehicle)
        return;
    const std::optional<GameEvent> event = PackSetup(setup, OtherEvent::FixedSetup, 0);
    if (const int owner = netComm->players->GetSlotOwner(index); event && owner != noNode)
        return netComm->SendEvent(*event, SendKind::urgent, owner);
    const std::string line =
        FormatText("%s %s (ret=%d)", TranslateText("Failed to send fixed setup to").c_str(),
                   slot->GetDriverName().c_str(), event ? event->payloadLength : -1);
    NetChat::ShowMessage(line);
    TRACE(1, "%s", line.c_str());
}

void SharedSetups::ReceiveFixedSetup(const GameEvent& event) {
    if (netComm->IsHosting()) return;
    fixedSetup = event;
    ReselectPlayerSetup();
}

// --- parc ferme -----------------------------------------------------------------------------------

void SharedSetups::SendParcFerme(const VehicleSlot& slot) {
    const Vehicle& car = *slot.vehicle;
    std::optional<GameEvent> event =
        car.setup ? PackSetup(*car.setup, OtherEvent::ParcFerme, parcFermeHead, slot.index) : std::nullopt;
    if (!event) return;
    const auto toShare = [](double value) {
        return uint16_t(std::lrint(std::clamp(value, 0.0, 1.0) * UINT16_MAX));
    };
    const bool fuelIsFrozen = parcFerme && GetSessionProgress() > GetRuleFloat("ParcFermeFuel", 0);
    event->Put(0, fuelIsFrozen ? parcFerme->Get<uint16_t>(0)
                               : toShare(car.fuelCapacity > 0 ? car.fuel / car.fuelCapacity : 0));
    for (int wheel = 0; wheel < 4; ++wheel) event->Put(2 + 2 * wheel, toShare(car.model->GetTireWear(wheel)));

    if (parcFerme && std::ranges::equal(GetPayload(*event), GetPayload(*parcFerme))) return;
    if (parcFerme &&
        std::ranges::equal(GetPayload(*event, parcFermeHead), GetPayload(*parcFerme, parcFermeHead)))
        Resize(*event, parcFermeHead);
    StoreParcFerme(*event, parcFerme);
    ReselectPlayerSetup();
    if (IsNetworkGame() && !netComm->IsHosting()) netComm->SendEvent(*event, SendKind::urgent, noNode);
}

void SharedSetups::ReceiveParcFerme(const GameEvent& event) {
    if (event.payloadLength < parcFermeHead) return;
    if (!netComm->IsHosting()) {
        StoreParcFerme(event, parcFerme);
        ReselectPlayerSetup();
    } else if (event.slot < slotParcFerme.size()) {
        StoreParcFerme(event, slotParcFerme[event.slot]);
    }
}

void SharedSetups::SendStoredParcFerme(int slot, int node) {
    const std::optional<GameEvent>& stored = slotParcFerme[size_t(slot)];
    if (node == netComm->GetLocalNodeId())
        parcFerme = stored;
    else if (stored)
        netComm->SendEvent(*stored, SendKind::urgent, node);
}

bool SharedSetups::IsParcFermeInForce() const {
    const int32_t mode = steward->rules.parcFerme;
    return parcFerme && (mode == always || (mode == unlessRain && !weather->IsWetWeekend()));
}

void SharedSetups::ClearStoredParcFerme() {
    parcFerme.reset();
    slotParcFerme.fill({});
}

void SharedSetups::DropParcFermeSetups() {
    const bool wasInForce = IsParcFermeInForce();
    ClearStoredParcFerme();
    if (wasInForce) ReselectPlayerSetup();
}

// --- for the rest of the game ---------------------------------------------------------------------

void NetComm::RelaySetup(const GameEvent& event) { SharedSetups::RelaySetup(event); }
void NetComm::SendFixedSetup(int32_t slot, const GarageSetup& setup) {
    SharedSetups::SendFixedSetup(slot, setup);
}
void NetComm::SendParcFerme(const VehicleSlot& slot) { setups->SendParcFerme(slot); }
void NetComm::DropParcFermeSetups() { setups->DropParcFermeSetups(); }

std::optional<std::vector<uint8_t>> NetComm::GetReceivedFixedSetup() const {
    if (!IsNetworkGame() || !setups->fixedSetup) return {};
    const std::span<const uint8_t> packed = GetPayload(*setups->fixedSetup);
    return std::vector(packed.begin(), packed.end());
}

std::optional<NetComm::ParcFermeSetup> NetComm::GetReceivedParcFermeSetup() const {
    if (!setups->IsParcFermeInForce()) return {};
    const GameEvent& event = *setups->parcFerme;
    const auto share = [&](int i) { return double(event.Get<uint16_t>(2 * i)) / UINT16_MAX; };
    const std::span<const uint8_t> packed = GetPayload(event, parcFermeHead);
    return ParcFermeSetup{share(0), {share(1), share(2), share(3), share(4)}, {packed.begin(), packed.end()}};
}
