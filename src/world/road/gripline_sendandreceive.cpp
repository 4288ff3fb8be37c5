// The host tells the others of the road, four times a second; they take what has come.
#include "camera/replay/replayman.h"
#include "foundation/tracelog.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "world/road/gripline_simulation.h"

// Step already holds the lock, and one thread must not lock a std::mutex twice, so this does not
// take it. Simulate, the caller, runs only when there is a simulation.
void Gripline::SendChanges(double time) {
    std::array<uint8_t, GriplinePayload::longest> payload{};
    const size_t length = simulation->values.BuildPayload(payload);
    const auto event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::reliable, EventCategory::misc, float(time), MiscEvent::Gripline, int(length));
    std::ranges::copy(payload, event->payload.begin());
}

void Gripline::Receive(const GameEvent& event) {
    const std::lock_guard guard(lock);
    // A replay brings events of recorded sessions, so their session is not compared with the
    // present one.
    if (!road || (!replayMan->IsPlayingBack() && event.session != game->GetSession())) return;
    // The length is checked before a span is laid over the payload. Then the whole payload is
    // decoded once, so that a damaged one is never queued.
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
