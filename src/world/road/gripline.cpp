// The road in each simulation step: what rain, sun and cars do to it, and which of the sent changes are due.
#include "world/road/gripline.h"

#include "camera/replay/replayman.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "vehicle/vehicle.h"
#include "world/road/gripline_simulation.h"
#include "world/road/roadshade.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weatherparts.h"

namespace {

// Changes of the road are sent four times a second and blended in four times a second, never both in the same
// step.
bool IsSendingPhase(int phase) { return phase == 0 || phase == 13 || phase == 25 || phase == 38; }
bool IsBlendingPhase(int phase) { return phase == 6 || phase == 19 || phase == 31 || phase == 44; }

WetRoad* FindWetRoad() { return weather->gfx ? weather->gfx->wetRoad.get() : nullptr; }

}  // namespace

Gripline::Gripline() = default;
Gripline::~Gripline() = default;

// --- a track comes and goes -----------------------------------------------------------------------

void Gripline::Setup() {
    Release();
    WetRoad* const wetRoad = FindWetRoad();
    if (!wetRoad) return;
    wetRoad->ReleaseVertexVectors();
    if (wetRoad->GetPoints().empty()) return;

    const std::lock_guard guard(lock);
    road = wetRoad;
    road->notify = [this](WetRoad::Access access) { GriplineLock(access); };
    replayShown = replayMan->IsPlayingBack();
    if (MakesOwnWeather())
        simulation = std::make_unique<Simulation>(
            RoadValues(road->cells),
            RoadWeathering(BuildShadeWords(*weather->gfx, road->GetPoints()), TrackCollisionMesh),
            RoadWiper(TrackCollisionMesh));
}

void Gripline::Release() {
    const std::lock_guard guard(lock);
    road = nullptr;
    simulation.reset();
    clientQueue.Clear();
    replayQueue.Clear();
    lastStepTime = 0;
    uploadCursor = nearbyCursor = 0;
    damageTold = false;
}

void Gripline::BeginSession(float water) {
    const std::lock_guard guard(lock);
    if (!road || !simulation || road->IsManual()) return;
    clientQueue.Clear();  // the waiting changes would bring the old water back
    RoadValues& values = simulation->values;
    for (size_t vertex = 0; vertex < values.GetVertexCount(); ++vertex) {
        RoadValue& left = values.At(RoadChannel::water, vertex);
        left.Add(std::min(0.0f, water * float(RoadValue::full) - float(left.Get())));
        for (size_t channel = 0; channel < RoadChannel::count; ++channel)
            road->cells[vertex][channel] = values.At(channel, vertex).GetByte();
    }
    road->ApplyVertexBytes(WetRoad::allPoints, 0, road->cells);
}

int Gripline::FindMeshTriangles(const Mesh& mesh) const {
    const WetRoad* const wetRoad = FindWetRoad();
    return wetRoad ? wetRoad->FindMeshTriangles(mesh) : -1;
}

void Gripline::AddRoadReflector(Instance& instance) {
    if (WetRoad* const wetRoad = FindWetRoad()) wetRoad->AddRoadReflector(instance);
}

void Gripline::GriplineLock(WetRoad::Access access) {
    using enum WetRoad::Access;
    if (access == beforeClear) return Release();
    if (access == beforeLoad || access == beforeSave || access == beforeManual) return lock.lock();
    if (access == afterLoad && road) {
        clientQueue.Clear();  // the waiting changes would bring the old road back
        if (simulation) simulation->values.Take(road->cells);
        road->ApplyVertexBytes(WetRoad::allPoints, 0, road->cells);
    }
    lock.unlock();
}

// --- the simulation -------------------------------------------------------------------------------

void Gripline::Step(double time, int phase) {
    const std::lock_guard guard(lock);
    if (!road) return;
    // The road stays from one session to the next, but the clock begins anew, and changes from before would
    // wait too long.
    if (time < std::exchange(lastStepTime, time)) clientQueue.MakeAllDue();
    if (IsBlendingPhase(phase)) clientQueue.ApplyGriplineQueue(time, road->cells);
    if (simulation && !road->IsManual()) Simulate(time, phase);
}

void Gripline::Simulate(double time, int phase) {
    auto& [values, weathering, wiper, trails] = *simulation;
    const auto wipe = [&](const VehicleSlot& slot) {
        wiper.WipeVehicle(values, trails[size_t(slot.index)], slot.vehicle->position, slot.vehicle->velocity);
    };
    if (dynMan->IsSafetyCarInUse()) wipe(dynMan->GetSafetyCar());
    for (int i = 0; i < dynMan->GetActiveCount(); ++i) wipe(*dynMan->GetSlot(i));
    weathering.Step(values, phase, float(GetPhysicsWeather().GetRainDensity()), weather->GetTimeOfDay());
    if (IsSendingPhase(phase)) SendChanges(time);
}

// --- a replay ------------------------------------------------------------------------------------

void Gripline::ReplayStep(int phase) {
    const std::lock_guard guard(lock);
    if (road && IsBlendingPhase(phase))
        replayQueue.ApplyGriplineQueue(replayMan->GetTargetTime(), road->replayCells);
}

// --- between host and clients ---------------------------------------------------------------------
// The host tells the others of the road, four times a second; they take what has come.

void Gripline::SendChanges(double time) {
    std::array<uint8_t, GriplinePayload::longest> payload{};
    const size_t length = simulation->values.BuildPayload(payload);
    const auto event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::reliable, EventCategory::misc, float(time), MiscEvent::Gripline, int(length));
    std::ranges::copy(payload, event->payload.begin());
}

void Gripline::Receive(const GameEvent& event) {
    const std::lock_guard guard(lock);
    if (!road || (!replayMan->IsPlayingBack() && event.session != game->GetSession())) return;
    if (!std::isfinite(event.time) || event.payloadLength > GriplinePayload::longest ||
        !GriplinePayload({event.payload.data(), event.payloadLength}, road->cells.size()).IsSound()) {
        if (!std::exchange(damageTold, true))
            TRACE(1, "A Gripline event is damaged or does not fit this track");
        return;
    }
    if (replayMan->IsPlayingBack())
        replayQueue.AddReplayed(event, replayMan->GetTargetTime(), road->replayCells);
    else
        clientQueue.Add(event);
}
