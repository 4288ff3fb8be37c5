#include "multiplayer/session/netopponents.h"

#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/bytestream.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/session/admission.h"
#include "multiplayer/session/netvehicles.h"
#include "multiplayer/session/playertable.h"
#include "racecontrol/sessiontypes.h"

namespace {

constexpr int firstSlot = NetSessionSettings::firstAISlot;
constexpr int16_t aiUniqueId = -1;

bool IsAISlot(int slot) { return slot >= firstSlot && slot < VehicleSlot::fieldCount; }
uint32_t GetSlotBit(int slot) { return 1u << (slot - firstSlot); }

// True when the interval has passed since `last`, which then becomes the present time.
bool TakeTurn(std::optional<double>& last, double interval) {
    const double now = platform::PerformanceTime();
    if (last && now - *last <= interval) return false;
    last = now;
    return true;
}

void PublishSlot(int slot, bool taken) {
    std::optional<NetSessionSettings> settings = netComm->ReadSessionSettings();
    if (!settings) return;
    settings->aiSlotMask = (settings->aiSlotMask & ~GetSlotBit(slot)) | (taken ? GetSlotBit(slot) : 0);
    netComm->WriteSessionSettings(*settings);
}

const VehicleEntry* ChooseVehicle() {
    std::vector<std::string> present;
    for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i) present.push_back(slot->vehicleFile);
    const std::string& filter = playerFile->GetVehicleFilter();
    const VehicleEntry* entry = GetListedVehicle(GenerateOpponents(1, present, filter), 0);
    if (!entry) TRACE(1, "Could not generate multiplayer AI opponent with filter \"%s\"", filter.c_str());
    return entry;
}

}  // namespace

// The slot, still empty, is given its vehicle before anything else: that finds the AI driver and the
// upgrades.
void NetAIEntry::Fill(const VehicleEntry& vehicle, int index) {
    VehicleSlot& slot = dynMan->slots[size_t(index)];
    slot.nationality = 0;
    slot.SetVehicle(vehicle.catalogueIndex);
    AssignAIDriverName(slot);
    info.name = slot.GetDriverName();  // the whole name, by which the talent file knows him
    info.uniqueId = aiUniqueId;
    info.nationality = uint8_t(slot.nationality);
    info.kind = PlayerKind::driver;
    info.vehicle.slot = index;
    info.vehicle.StoreVehicleFileName(vehicle.file);
    info.vehicle.upgradeCode = slot.GetUpgradeCode();
}

void NetOpponents::Reset() {
    if (netComm->IsHosting())
        for (const NetAIEntry& entry : entries) netComm->players->ReleaseSlot(entry.info.vehicle.slot);
    entries.clear();
    count = 0;
    gridEdited = false;
}

const NetAIEntry* NetOpponents::Find(int slot) const {
    for (const NetAIEntry& entry : entries)
        if (entry.info.vehicle.slot == slot) return &entry;
    return nullptr;
}

int NetOpponents::GetMaxVehicles() {
    constexpr int usual = 20;
    const KeyValueNode* key = FindSeasonKey("Max Opponents");
    if (!key || !key->value) return usual;
    return std::clamp(std::atoi(key->value->c_str()), 0, VehicleSlot::fieldCount - 1) + 1;
}

// --- a host ---------------------------------------------------------------------------------------
bool NetOpponents::CanAddAI(int wanted) const {
    return !game->IsRaceSession() && netComm->players->CountFreeAISlots() >= wanted &&
           dynMan->GetActiveCount() + wanted <= GetMaxVehicles() && count + wanted <= mpFile->maximumAI;
}

void NetOpponents::AddAIToNetGame(int wanted) {
    game->RunOnMainThread([this, wanted] {
        const bool loaded = game->IsRunning() || game->GetState() == GameState::Restart;
        if (!loaded || !netComm->IsHosting()) return;
        int added = 0;
        while (added < wanted && CanAddAI(1) && AddOne()) ++added;
        if (added > 0 && gridEdited && game->GetSession() == SessionNumber::warmup)
            NetChat::ShowMessage(
                TranslateText("AI added after qualifying positions were manually edited.  Please re-check "
                              "qualifying order!"));
    });
}

bool NetOpponents::AddOne() {
    const VehicleEntry* vehicle = ChooseVehicle();
    if (!vehicle) return false;
    const int slot = netComm->players->PickFreeAISlot();
    TRACE(1, "NetComm::AddAIToNetGame(): Setting AI as slot %d", slot);
    NetAIEntry entry;
    entry.Fill(*vehicle, slot);
    if (!netComm->vehicles->LoadSlot(slot, entry.info, noNode)) {
        TRACE(1, "Could not generate multiplayer AI opponent with vehicle file \"%s\"",
              vehicle->file.c_str());
        return false;
    }
    netComm->players->SetSlotOwner(netComm->GetLocalNodeId(), slot, true);
    PublishSlot(slot, true);
    SendAIInfo(entries.emplace_back(std::move(entry)));
    count = int(entries.size());
    return true;
}

bool NetOpponents::RemoveAI(int slot, bool clearAIMask) {
    if (!Find(slot)) return false;
    game->RunOnMainThread([this, slot, clearAIMask] {
        const NetAIEntry* entry = Find(slot);
        if (!entry) return;
        if (clearAIMask) PublishSlot(slot, false);
        // At the end of an event all opponents go. That is no retirement from a race, so nobody is told of
        // it.
        netComm->vehicles->UnloadSlot(slot, clearAIMask);
        std::swap(entries[size_t(entry - entries.data())], entries.back());
        entries.pop_back();
        count = int(entries.size());
        netComm->players->ReleaseSlot(slot);
    });
    return true;
}

void NetOpponents::RemoveAll() {
    while (!entries.empty()) RemoveAI(entries.front().info.vehicle.slot, false);
}

void NetOpponents::SendAIInfo(NetAIEntry& entry) {
    const NetPlayerInfo& info = entry.info;
    ByteWriter out;
    const auto putText = [&](const std::string& text) { out.PutText(text, text.size() + 1); };
    out.Put(uint8_t(info.vehicle.slot), PackLapWord(dynMan->slots[size_t(info.vehicle.slot)]),
            info.vehicle.upgradeCode);
    putText(CopyStringN(info.name, NetPlayerInfo::longestName));
    out.Put(info.nationality);
    putText(info.vehicle.file);
    putText(info.vehicle.livery);
    GameEvent event = MakeNetEvent(EventCategory::system, SystemEvent::NetAIInfo, int(out.bytes.size()));
    event.PutText(0, out.bytes);
    netComm->SendEvent(event);
    entry.lastSendTime = platform::PerformanceTime();
}

void NetOpponents::HandleAIRequest(const GameEvent& event) {
    constexpr double repeatInterval = 2;  // s
    for (NetAIEntry& entry : entries)
        if ((event.Get<uint32_t>(0) & GetSlotBit(entry.info.vehicle.slot)) &&
            TakeTurn(entry.lastSendTime, repeatInterval))
            SendAIInfo(entry);
}

// --- a client -------------------------------------------------------------------------------------
void NetOpponents::HandleAIInfo(const GameEvent& event) {
    constexpr int lapWordAt = 1, upgradesAt = 5, nameAt = 13;
    const int slot = event.Get<uint8_t>(0);
    if (!IsAISlot(slot)) return;
    NetPlayerInfo info;
    int at = nameAt;
    const auto readText = [&](std::string& text, size_t longest) {
        AssignPeerText(text, event.GetText(at), longest);
        at += int(event.GetText(at).size()) + 1;
    };
    readText(info.name, NetPlayerInfo::longestName);
    info.nationality = event.Get<uint8_t>(at++);
    readText(info.vehicle.file, NetPlayerInfo::longestVehicleFile);
    readText(info.vehicle.livery, NetPlayerInfo::longestName);
    if (at > event.payloadLength) return;
    std::copy_n(&event.payload[upgradesAt], info.vehicle.upgradeCode.size(),
                info.vehicle.upgradeCode.begin());
    info.uniqueId = aiUniqueId;
    info.kind = PlayerKind::driver;
    info.vehicle.slot = slot;

    std::erase_if(entries, [&](const NetAIEntry& old) { return old.info.vehicle.slot == slot; });
    entries.push_back({std::move(info), std::nullopt});
    count = int(entries.size());
    if (VehicleSlot& place = dynMan->slots[size_t(slot)];
        !place.IsInUse() && event.session == game->GetSession())
        UnpackLapWord(event.Get<uint32_t>(lapWordAt), place);
}

void NetOpponents::FollowMask(uint32_t aiSlotMask) {
    constexpr double requestInterval = 1;  // s
    std::erase_if(entries, [&](const NetAIEntry& entry) {
        return !(aiSlotMask & GetSlotBit(entry.info.vehicle.slot));
    });
    count = int(entries.size());
    uint32_t missing = aiSlotMask;
    for (const NetAIEntry& entry : entries) missing &= ~GetSlotBit(entry.info.vehicle.slot);
    if (missing == 0 || !TakeTurn(lastRequestTime, requestInterval)) return;
    GameEvent event = MakeNetEvent(EventCategory::system, SystemEvent::NetAIRequest, sizeof missing);
    event.Put(0, missing);
    netComm->SendEvent(event);
}
