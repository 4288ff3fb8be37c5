#include "multiplayer/rules/driverchange.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/physicsthread.h"
#include "game/settings/mpfile.h"
#include "hud/onscreen.h"
#include "multiplayer/messages/sessionmessages.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/netplayerinfo.h"
#include "multiplayer/rules/sharedsetups.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/field.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/vehicle.h"
#include "vehicledata/setup/garagesetup.h"
#include "vehicledata/setup/setupselection.h"

namespace {

constexpr int stateAt = 1, setupAt = stateAt + sizeof(PackedVehicleState), longestSetup = 274;

// --- what has been adjusted since the garage ------------------------------------------------------

GarageParameter& FindParameter(GarageSetup& setup, const PitSetting& setting) {
    return setting.wheel == PitSetting::wholeCar ? setup.general[size_t(setting.kind)]
                                                 : setup.wheels[size_t(setting.wheel)][size_t(setting.kind)];
}

GarageSetup ReadAdjustments(const VehicleSlot& slot) {
    const AdvancedVehicleModelBase& model = *slot.vehicle->model;
    GarageSetup setup = *slot.vehicle->setup;
    setup.custom = true;  // or the four sliders would take the adjustments back
    setup.general[GarageSetup::RearBrake].Choose(model.GetBrakeBiasSetting());
    setup.general[GarageSetup::EngineBoost].Choose(model.GetEngineBoostSetting());
    setup.general[GarageSetup::FrontTireCompound].Choose(model.GetFrontCompound());
    setup.general[GarageSetup::RearTireCompound].Choose(model.GetRearCompound());
    for (const PitSetting& setting : GetPitSettings())
        FindParameter(setup, setting).Choose(slot.pitState->menu[size_t(setting.entry)].appliedIndex);
    return setup;
}

void ApplyAdjustments(VehicleSlot& slot, std::span<const uint8_t> packed) {
    Vehicle& car = *slot.vehicle;
    GarageSetup setup = *car.setup;
    if (setup.Unpack(packed) <= 0) return;
    AdvancedVehicleModelBase& model = *car.model;
    using Model = AdvancedVehicleModelBase;
    // The model's settings can only be changed step by step.
    const auto adjust = [&](int wanted, int (Model::*get)() const, void (Model::*step)(int)) {
        const int missing = wanted - (model.*get)();
        for (int i = 0; i < std::abs(missing); ++i) (model.*step)(missing);
    };
    adjust(setup.general[GarageSetup::RearBrake].chosen, &Model::GetBrakeBiasSetting,
           &Model::AdjustBrakeBias);
    adjust(setup.general[GarageSetup::EngineBoost].chosen, &Model::GetEngineBoostSetting,
           &Model::AdjustEngineBoost);
    for (const PitSetting& setting : GetPitSettings()) {
        const GarageParameter& parameter = FindParameter(setup, setting);
        PitMenuEntry& entry = slot.pitState->menu[size_t(setting.entry)];
        entry.Select(parameter.chosen);
        entry.appliedIndex = entry.index;
        const bool withoutRubber = setting.kind == GarageSetup::SpringRubber && parameter.chosen == 0;
        if (setting.wheel == PitSetting::wholeCar)
            car.SetModelSetting(setting.kind, parameter.GetValue());
        else
            car.SetModelWheelSetting(setting.wheel, setting.kind, withoutRubber ? 0 : parameter.GetValue());
    }
    car.SetTyreCompounds(setup.general[GarageSetup::FrontTireCompound].chosen,
                         setup.general[GarageSetup::RearTireCompound].chosen, true, true);
}

// --- messages -------------------------------------------------------------------------------------

std::span<const uint8_t> GetSetup(const GameEvent& change) {  // empty without one
    return std::span(change.payload).first(change.payloadLength).subspan(setupAt);
}

void PostScore(const VehicleSlot& slot) {
    constexpr int slotAt = 2;  // bytes: the slot is the upper half of the first word
    const VehicleScoring::ScoreWithSession score = slot.scoring->PackScoreWithSession();
    const EventHandle event = field::Post(Delivery::reliable, EventCategory::other,
                                          OtherEvent::BasicScoreHotSwap, int(score.size()), slot.index);
    std::ranges::copy(score, event->payload.begin());
    event->Put(slotAt, uint16_t(slot.index));
}

// The node that the message names, when that one rides in the vehicle that it is about.
const NetPlayer* FindAddressee(const GameEvent& event) {
    if (!mpFile->received.allowHotswaps) return nullptr;
    const NetPlayer* player = netComm->players->FindNode(event.Get<uint8_t>(0));
    return player && player->info.kind == PlayerKind::passenger && player->info.vehicle.slot == event.slot
               ? player
               : nullptr;
}

// True when the event is for this node. A host passes on events that are for others.
bool Deliver(const GameEvent& event, int node) {
    if (node == netComm->GetLocalNodeId()) return true;
    if (netComm->IsHosting()) netComm->SendEvent(event, SendKind::urgent, node);
    return false;
}

void PrepareHandOver(int slot, int node) {
    if (!netComm->IsHosting()) return;
    netComm->players->AllowHandOver(slot, node);
    netComm->setups->SendStoredParcFerme(slot, node);
    if (const VehicleSlot* car = field::Find(slot))
        SharedSetups::SendFixedSetup(*car, *car->vehicle->setup, node);
}

}  // namespace

void DriverChanges::Reset() {
    Expect(HoldsSteps());
    handOverTime.reset();
    offer.reset();
    dynMan->pendingDriverChange = {};
}

// --- the old driver -------------------------------------------------------------------------------

int DriverChanges::GetCoDriverNodeID(int driver) {
    const NetPlayerInfo me = netComm->GetMyPlayerInfo().value_or(NetPlayerInfo());
    const VehicleSlot* slot = dynMan->GetPlayerSlot();
    if (!me.IsDriver() || me.driverChangeRequested || !slot || slot->index != me.vehicle.slot ||
        slot->GetControlMode() != localPhysics) {
        TRACE(1, "GetCoDriverNodeID() failed %d %d %d %d %d", int(me.kind), me.driverChangeRequested,
              slot ? slot->GetControlMode() : unloadedVehicle, slot ? slot->index : -1, me.vehicle.slot);
        return noNode;
    }
    const SlotDriver& wanted = slot->drivers.at(size_t(driver));
    for (const auto& [node, other] : netComm->players->GetEntries()) {
        if (node == netComm->GetLocalNodeId() || !TextEqualNoCase(other.name, wanted.name) ||
            uint16_t(other.uniqueId) != wanted.id)
            continue;
        if (other.vehicle.slot == slot->index && other.kind == PlayerKind::passenger) return node;
        TRACE(1,
              "GetCoDriverNodeID() found a matching player but not as passenger in correct vehicle %d %d %d!",
              int(other.kind), other.vehicle.slot, slot->index);
    }
    TRACE(1, "GetCoDriverNodeID() failed to find a matching co-driver in vehicle!");
    return noNode;
}

bool DriverChanges::SendDriverChangeNotify(int driver, float time) {
    Expect(HoldsSteps());
    const int node = GetCoDriverNodeID(driver);
    if (node == noNode) return false;
    field::PostDecision(SystemEvent::DriverChangeNotify, DriverChangeNotify{uint8_t(node), time},
                        dynMan->GetPlayerSlot()->index);
    return true;
}

void DriverChanges::ExplainRefusal(const VehicleSlot& slot) {
    if (slot.IsPlayer() && slot.driversUsed > 1 && slot.GetControlMode() == aiKinematic)
        PostAddMessageEvent(TranslateText("Take the car back from the AI before you hand it over"));
}

bool DriverChanges::SendDriverChange(int driver, bool testOnly) {
    Expect(HoldsSteps());
    const int node = GetCoDriverNodeID(driver);
    if (node == noNode || testOnly) return node != noNode;
    NetPlayerInfo me = *netComm->GetMyPlayerInfo();
    me.driverChangeRequested = true;
    netComm->SetMyPlayerInfo(me);
    givenUpTime = field::Now();

    const VehicleSlot& slot = *dynMan->GetPlayerSlot();
    PrepareHandOver(slot.index, node);
    GameEvent event;
    const int setupLength =
        mpFile->received.driverSwapSetups
            ? ReadAdjustments(slot).Pack(std::span(event.payload).subspan(setupAt, longestSetup))
            : 0;
    event.Init(Delivery::reliable, EventCategory::system, field::Now(), SystemEvent::DriverChange,
               setupAt + std::max(setupLength, 0), slot.index);
    event.Put(0, uint8_t(node));
    std::ranges::copy(slot.vehicle->model->GetPackedState(), event.payload.begin() + stateAt);
    PostEventCopy(event);
    PostScore(slot);
    return true;
}

// When the new driver has not come forward in time, the old one drives on.
void DriverChanges::FinishGivingUp() {
    constexpr float patience = 10;  // s
    std::optional<NetPlayerInfo> me = netComm->GetMyPlayerInfo();
    const int owner = me ? netComm->players->GetSlotOwner(me->vehicle.slot) : noNode;
    const bool taken = owner != noNode && owner != netComm->GetLocalNodeId();
    if (!taken && std::fabs(field::Now() - *givenUpTime) < patience) return;
    givenUpTime.reset();
    if (!me) return;
    me->driverChangeRequested = false;
    if (taken) me->kind = PlayerKind::passenger;
    netComm->SetMyPlayerInfo(*me);
}

// --- the new driver -------------------------------------------------------------------------------

void DriverChanges::HandleDriverChangeNotify(const GameEvent& event) {
    Expect(HoldsSteps());
    if (const NetPlayer* player = FindAddressee(event); player && Deliver(event, player->node))
        handOverTime = DriverChangeNotify::Read(event).time;
}

void DriverChanges::HandleDriverChange(const GameEvent& event) {
    Expect(HoldsSteps());
    const NetPlayer* player = FindAddressee(event);
    if (!player || event.payloadLength < setupAt) return;
    PrepareHandOver(event.slot, player->node);
    if (!Deliver(event, player->node)) return;
    NetPlayerInfo me = player->info;
    me.kind = PlayerKind::driver;
    netComm->SetMyPlayerInfo(me);
    offer = event;
    handOverTime.reset();
}

// The steering lock and the brake pressure stay as the new driver likes them.
void DriverChanges::LoadSetup(VehicleSlot& slot) const {
    constexpr bool keepDefinition = false, force = true;
    GarageSetup::SelectSetupFile(slot, keepDefinition, force);
    GarageSetup& setup = PlayerGarageSetup;
    GarageParameter &steerLock = setup.general[GarageSetup::SteerLock],
                    &brakePressure = setup.general[GarageSetup::BrakePressure];
    const int ownLock = steerLock.chosen, ownPressure = brakePressure.chosen;
    if (offer && !GetSetup(*offer).empty() && setup.Unpack(GetSetup(*offer)) > 0) {
        steerLock.Choose(ownLock);
        brakePressure.Choose(ownPressure);
    }
    (void)setup.WriteFile(setupSelection.TempGarageFile, &slot, true);
    *slot.vehicle->setup = setup;
    VehiclePitState& pit = *slot.pitState;
    const bool stopUnderWay = pit.inPitLane && pit.stopMade;  // counts only when the car leaves the pits
    pit.LoadStrategy(setup, size_t(slot.scoring->pitStops + stopUnderWay));
    slot.vehicle->model->Release();  // a model that stands by still has the setup of an earlier stint
}

void DriverChanges::FinishTakingOver() {
    VehicleSlot* slot = field::Find(offer->slot);
    if (!slot || slot->GetControlMode() != localPhysics) return;
    // New tyres first: the state then says how worn they are.
    ApplyAdjustments(*slot, GetSetup(*offer));
    PackedVehicleState state;
    std::copy_n(offer->payload.begin() + stateAt, state.size(), state.begin());
    slot->vehicle->model->SetPackedState(state);
    offer.reset();
}

void DriverChanges::Update() {
    Expect(HoldsSteps());
    if (DynMan::DriverChange& due = dynMan->pendingDriverChange; due.pending && field::Now() >= due.time) {
        due.pending = false;
        if (!SendDriverChange(due.driver, false)) TRACE(1, "The co-driver has gone: the driver stays");
    }
    if (givenUpTime) FinishGivingUp();
    if (offer) FinishTakingOver();
}

// --- for the rest of the game ---------------------------------------------------------------------

bool NetComm::SendDriverChange(int driver, bool testOnly) {
    return IsNetworkGame() && driverChanges->SendDriverChange(driver, testOnly);
}

bool NetComm::SendDriverChangeNotify(int driver, float handOverTime) {
    return IsNetworkGame() && DriverChanges::SendDriverChangeNotify(driver, handOverTime);
}
