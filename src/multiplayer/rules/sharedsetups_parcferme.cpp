// Parc ferme: the setup, the fuel and the tyres that a car keeps from qualifying to the race.
#include "foundation/directoryscan.h"
#include "foundation/smartfile.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/setupevent.h"
#include "multiplayer/rules/sharedsetups.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/steward.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"
#include "world/weather/weather.h"

namespace {

enum ParcFermeMode { noParcFerme, always, unlessRain };

constexpr int parcFermeHead = 10;  // bytes: the fuel, then the four tyres' wear, in 16 bits each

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

void SharedSetups::SendParcFerme(const VehicleSlot& slot) {
    Expect(HoldsSteps());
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
        ResizePayload(*event, parcFermeHead);
    StoreParcFerme(*event, parcFerme);
    ReselectPlayerSetup();
    if (IsNetworkGame() && !netComm->IsHosting()) netComm->SendEvent(*event, SendKind::urgent, noNode);
}

void SharedSetups::ReceiveParcFerme(const GameEvent& event) {
    Expect(HoldsSteps());
    if (event.payloadLength < parcFermeHead) return;
    if (!netComm->IsHosting()) {
        StoreParcFerme(event, parcFerme);
        ReselectPlayerSetup();
    } else if (event.slot < slotParcFerme.size()) {
        StoreParcFerme(event, slotParcFerme[event.slot]);
    }
}

void SharedSetups::SendStoredParcFerme(int slot, int node) {
    Expect(HoldsSteps());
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
    Expect(HoldsSteps());
    parcFerme.reset();
    slotParcFerme.fill({});
}

void SharedSetups::DropParcFermeSetups() {
    Expect(HoldsSteps());
    const bool wasInForce = IsParcFermeInForce();
    ClearStoredParcFerme();
    if (wasInForce) ReselectPlayerSetup();
}

void NetComm::SendParcFerme(const VehicleSlot& slot) { setups->SendParcFerme(slot); }
void NetComm::DropParcFermeSetups() { setups->DropParcFermeSetups(); }

std::optional<NetComm::ParcFermeSetup> NetComm::GetReceivedParcFermeSetup() const {
    if (!setups->IsParcFermeInForce()) return {};
    const GameEvent& event = *setups->parcFerme;
    const auto share = [&](int i) { return double(event.Get<uint16_t>(2 * i)) / UINT16_MAX; };
    const std::span<const uint8_t> packed = GetPayload(event, parcFermeHead);
    return ParcFermeSetup{share(0), {share(1), share(2), share(3), share(4)}, {packed.begin(), packed.end()}};
}
