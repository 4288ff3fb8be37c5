#include "camera/replay/playback.h"

#include "collision/objects/looseobjects.h"
#include "foundation/expect.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"
#include "world/weather/weather.h"

namespace {

constexpr double longestReplayed = 1.667;  // s; after a longer jump only the last events happen again

// Events that may happen again while the live session goes on: effects that are only seen and heard, and
// events whose handlers keep the replay's data apart.
bool IsOnlyShown(const GameEvent& event) {
    constexpr int effects[] = {VfxEvent::Backfire,      VfxEvent::WallSkid,       VfxEvent::Lightning,
                               VfxEvent::RaceLights,    VfxEvent::Thunder,        VfxEvent::PitHorn,
                               VfxEvent::VehSoundStart, VfxEvent::StartLightSound};
    return (event.category == EventCategory::vfx && std::ranges::count(effects, event.type)) ||
           event.Is(EventCategory::system, SystemEvent::NewStations) ||
           event.Is(EventCategory::system, SystemEvent::CheckPoint);
}

// Events that work the program or speak in the player's name: a replay file from a stranger must not do that.
bool IsCommand(const GameEvent& event) {
    switch (event.category) {
        case EventCategory::vfx:
            return event.type >= VfxEvent::AddMessage && event.type <= VfxEvent::SetCamera;
        case EventCategory::misc:
            return event.type >= MiscEvent::ChatLine;
        case EventCategory::system:
            return event.type >= SystemEvent::ReplayControl;
        case EventCategory::other:
            return event.type >= OtherEvent::KickVote && event.type != OtherEvent::QualCompounds;
        default:
            return true;
    }
}

// Short noises. They are left out after a jump, where those of the seconds before would sound all at once.
bool IsHeardOnlyThen(const GameEvent& event) {
    constexpr int noises[] = {VfxEvent::Backfire, VfxEvent::Thunder, VfxEvent::PitHorn,
                              VfxEvent::VehSoundStart, VfxEvent::StartLightSound};
    return event.category == EventCategory::vfx && std::ranges::count(noises, event.type);
}

// The state of a vehicle whose driver has left or has not come yet: at rest in its garage, whatever it did
// when it was last seen.
GameEvent MakeGarageState(VehicleSlot& slot, float time) {
    const VehicleSlot::Place garage = slot.GetGarageLocation();
    LocationState state;
    state.position = slot.vehicle->GetPositionForReference(garage.angles, garage.position);
    state.angles = garage.angles;
    state.driverShown = true;
    GameEvent event;
    event.Init(Delivery::repeated, EventCategory::location, time, LocationState::TypeOfGear(0),
               LocationState::size, slot.index);
    state.Write(event);
    return event;
}

void ForgetVerdicts(VehicleSlot& slot) {
    VehicleScoring& score = *slot.scoring;
    score.finishStatus = runningVehicle;
    score.retirementReason = RetirementReason::none;
    score.retiredLapDistance = VehicleScoring::notRetired;
    score.penalties = {};
    slot.vehicle->graphics->ClearImpacts();
}

// The steward's decision still counts, but nobody is told of it.
void MakeSilent(GameEvent& verdict) {
    if (verdict.Is(EventCategory::misc, MiscEvent::PenaltyLive)) verdict.type = MiscEvent::Penalty;
    if (verdict.Is(EventCategory::misc, MiscEvent::ServePenaltyLive)) verdict.type = MiscEvent::ServePenalty;
}

}  // namespace

// --- loose objects --------------------------------------------------------------------------------

void LooseObjectPlayer::Rebracket(float newTime) {
    time = newTime;
    for (auto& [key, state] : states) {
        if (state.HasLater() && time > state.later.time) {
            state.earlier = state.later;
            state.ClearLater();
        } else if (state.HasEarlier() && time < state.earlier.time) {
            state.later = state.earlier;
            state.ClearEarlier();
        }
    }
}

void LooseObjectPlayer::AddSample(const ReplayRecord& record) {
    states[GetObjectKey(record)].AddSample(record.ReadEvent(), time);
}

bool LooseObjectPlayer::AllHave(bool (InterpolationState::*side)() const) const {
    return std::ranges::all_of(states, [&](const auto& entry) { return (entry.second.*side)(); });
}

void LooseObjectPlayer::DropStale() {
    constexpr float stale = 2.5f;  // s
    std::erase_if(states, [&](const auto& entry) {
        return std::min(time - entry.second.earlier.time, entry.second.later.time - time) > stale;
    });
}

void LooseObjectPlayer::Apply(const ReplayRecording& recording) const {
    for (const auto& [key, movements] : recording.movements) {
        const auto next = std::ranges::upper_bound(movements, time, {},
                                                   [](const ObjectMovement& one) { return one.first.time; });
        const ObjectMovement::Sample& rest = next == movements.begin() ? next->first : next[-1].last;
        const auto state = states.find(key);
        const bool moves = next != movements.begin() && time < rest.time && state != states.end();
        if (!moves)
            ApplyRecordedObjectState(ReplayRecord{rest.time, rest.code, rest.payload.data()}.ReadEvent());
        else if (const InterpolationState& around = state->second; around.Brackets(time))
            ApplyRecordedObjectState(around.Evaluate(time));
        else
            ApplyRecordedObjectState(around.HasEarlier() ? around.earlier : around.later);
    }
}

// --- samples --------------------------------------------------------------------------------------

void ReplayPlayback::UpdatePlayback(double newTime) {
    const std::optional<double> before = std::exchange(shownTime, newTime);
    time = float(newTime);
    if (!before) std::ranges::for_each(recording.forecasts, DispatchEvent);
    if (!before || std::fabs(newTime - *before) > longestReplayed) objects = {}, effectsLost.set();
    if (before != newTime) {
        LoadSamplesAround();
        ReplayEventsBetween(before.value_or(-HUGE_VAL), newTime);
        FindLostEffects();
        BringVerdictsUpToTime();
    }
    objects.Apply(recording);
}

void ReplayPlayback::LoadSamplesAround() {
    Slots wanted;
    for (size_t slot = 0; slot < samples.size(); ++slot) {
        if (samples[slot].Brackets(time) || !recording.header.FindSlotEntryAt(int(slot), time)) continue;
        samples[slot].Reset();
        wanted.set(slot);
    }
    objects.Rebracket(time);
    const int32_t next = recording.FindGroup(time);
    ReadSamples(next - 1, -1, wanted);
    ReadSamples(next, 1, wanted);
    objects.DropStale();
}

// Reads groups backwards or forwards until every wanted slot and every moving object has a sample on that
// side of the shown time, and at least `objectReach` far, to find objects that begin to move.
void ReplayPlayback::ReadSamples(int32_t group, int32_t direction, const Slots& wanted) {
    constexpr int mostGroups = 64;
    constexpr float objectReach = 0.3f;  // s
    const auto side = direction < 0 ? &InterpolationState::HasEarlier : &InterpolationState::HasLater;
    Slots lacking = wanted;
    for (int read = 0; read < mostGroups && group >= 0 && group < recording.GetGroupCount(); ++read) {
        const ReplayGroup records = recording.GetGroup(group);
        records.ForEachRecord([&](const ReplayRecord& record) {
            const auto slot = size_t(record.GetSlot());
            if (record.IsObjectState() && recording.movements.contains(GetObjectKey(record)))
                objects.AddSample(record);
            if (!record.IsVehicleState() || !lacking[slot]) return;
            samples[slot].AddSample(record.ReadEvent(), time);
            lacking[slot] = !(samples[slot].*side)();
        });
        const bool objectsMet = recording.movements.empty() || std::fabs(records.time - time) > objectReach;
        if (lacking.none() && objectsMet && objects.AllHave(side)) return;
        group += direction;
    }
}

std::optional<GameEvent> ReplayPlayback::GetVehicleState(int slot) const {
    if (!recording.header.FindSlotEntryAt(slot, time)) return {};
    const InterpolationState& state = samples[size_t(slot)];
    const bool earlier = state.HasEarlier(), later = state.HasLater();
    if ((earlier && !HasPosition(state.earlier)) || (later && !HasPosition(state.later))) return {};
    if (earlier && later) return state.Evaluate(time);
    if (earlier || later) return ExtrapolateVehicleState(0, time, earlier ? state.earlier : state.later, 0);
    return {};
}

void ReplayPlayback::PoseSlot(VehicleSlot& slot) {
    Expect(slot.vehicle->controlMode == replayPlayback);
    const std::optional<GameEvent> state = GetVehicleState(slot.index);
    slot.replayPosed = state.has_value();

    PackedGraphicsState& packed = slot.vehicle->graphics->packedState;
    const auto live = std::tuple(packed, slot.locationFlag);
    packed = state ? effects[size_t(slot.index)] : PackedGraphicsState();
    slot.ApplyState(state ? *state : MakeGarageState(slot, time), time);
    std::tie(packed, slot.locationFlag) = live;
    if (overLiveSession) return;
    // In a loaded replay nothing else moves the vehicle. The rest of the program reads its place from
    // `position` and `orientation`, so these get what is shown.
    slot.vehicle->position = slot.vehicle->frameState.position;
    slot.vehicle->orientation = slot.vehicle->frameState.orientation;
}

// --- events ---------------------------------------------------------------------------------------

void ReplayPlayback::Repost(const GameEvent& event) {
    constexpr float justNow = 0.1f;  // s
    if (event.delivery == Delivery::unrecorded || IsCommand(event)) return;
    if (IsHeardOnlyThen(event) && std::fabs(event.time - time) > justNow) return;
    if (event.Is(EventCategory::vfx, VfxEvent::Terrain) && event.slot < effects.size()) {
        effectsLost.set(event.slot);
    } else if (!overLiveSession || IsOnlyShown(event)) {
        PostEventCopy(event, eventQueues->stepA);
    }
}

// After a jump, what wheels and engine throw up is read from the last event before the shown time.
void ReplayPlayback::FindLostEffects() {
    constexpr float longestSilence = 4.25f;  // s
    for (size_t slot = 0; slot < effects.size(); ++slot)
        if (effectsLost[slot]) effects[slot] = {};
    for (int32_t group = recording.FindGroup(time); effectsLost.any() && group-- > 0;) {
        const ReplayGroup records = recording.GetGroup(group);
        if (records.time < time - longestSilence) break;
        Slots found;
        records.ForEachRecord([&](const ReplayRecord& record) {
            const auto slot = size_t(record.GetSlot());
            const bool wanted = slot < effects.size() && effectsLost[slot];
            if (!wanted || !record.Is(EventCategory::vfx, VfxEvent::Terrain)) return;
            const GameEvent event = record.ReadEvent();
            for (int i = 0; uint8_t & byte : effects[slot]) byte = event.Get<uint8_t>(i++);
            found.set(slot);
        });
        effectsLost &= ~found;
    }
    effectsLost.reset();
}

// A single verdict cannot be undone: after a jump back all are cleared and applied again from the start.
void ReplayPlayback::BringVerdictsUpToTime() {
    const std::vector<GameEvent>& verdicts = recording.verdicts;
    auto newsSince = float(time - longestReplayed);
    if (verdictsGiven > 0 && verdicts[verdictsGiven - 1].time > time) {
        std::ranges::for_each(dynMan->slots, ForgetVerdicts);
        verdictsGiven = 0;
        newsSince = time;
    }
    while (verdictsGiven < verdicts.size() && verdicts[verdictsGiven].time <= time) {
        GameEvent verdict = verdicts[verdictsGiven++];
        if (verdict.time < newsSince) MakeSilent(verdict);
        DispatchEvent(verdict);
    }
}

// Lets the events between two times happen again. Going backwards, an event that tells how things stand is
// undone by the one before it: it is left out, and `standingsOff` asks the caller to look for that one.
void ReplayPlayback::ReplayGroupEvents(float from, float to, bool& standingsOff) {
    const int32_t end = recording.FindGroup(std::max(from, to));
    for (int32_t group = recording.FindGroup(std::min(from, to)); group < end; ++group)
        recording.GetGroup(group).ForEachRecord([&](const ReplayRecord& record) {
            if (record.GetCategory() == EventCategory::location || IsVerdict(record)) return;
            if (FindStandingKind(record) && (standingsOff || to < from))
                standingsOff = true;
            else
                Repost(record.ReadEvent());
        });
}

void ReplayPlayback::ReplayEventsBetween(double from, double to) {
    constexpr int ticksPerSecond = 50;
    bool standingsOff = std::fabs(to - from) > longestReplayed;
    from = std::clamp(from, to - longestReplayed, to + longestReplayed);
    ReplayGroupEvents(float(from), float(to), standingsOff);
    for (size_t kind = 0; standingsOff && kind < std::size(standingEvents); ++kind)
        if (const auto event = recording.FindStandingEvent(kind, recording.FindGroup(float(to))))
            Repost(*event);
    eventQueues->Process(eventQueues->stepA);

    const auto tickAt = [](double seconds) { return int64_t(std::max(seconds, 0.0) * ticksPerSecond); };
    for (int64_t tick = tickAt(std::min(from, to)); tick < tickAt(std::max(from, to)); ++tick)
        weather->ReplayGriplineStep(int(tick % ticksPerSecond));
}
