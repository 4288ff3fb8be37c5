// The imitation of a poor connection: delay, jitter and loss of what a node sends.
#include "foundation/random.h"
#include "foundation/text.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"

namespace {

float Now() { return float(game->GetSimTime()); }
// Values come from a message, so they are limited here: with a most of 10, -3 gives 0 and 25 gives
// 10. NaN fails the comparison and gives 0 too.
float WithinOrZero(float value, float most) { return value > 0 ? std::min(value, most) : 0; }

}  // namespace

GameEvent SimulatedInternet::MakeEvent() const {
    GameEvent event = MakeNetEvent(EventCategory::other, OtherEvent::SimulateInternet, 16);
    // Puts the four floats at bytes 0, 4, 8 and 12, which fills the payload of 16. `Read` relies
    // on the same order.
    for (int at = 0; const float value : {clockJitter, minimumDelay, maximumDelay, loss})
        event.Put(std::exchange(at, at + 4), value);
    return event;
}

SimulatedInternet SimulatedInternet::Read(const GameEvent& event) {
    const auto delay = [&](int at) { return WithinOrZero(event.Get<float>(at), longestDelay); };
    return {delay(0), delay(4), delay(8), WithinOrZero(event.Get<float>(12), 1)};
}

SimulatedInternet NetSender::GetSimulatedInternet() const {
    const std::lock_guard held(lock);
    return simulated;
}

void NetSender::SetSimulatedInternet(const GameEvent& event) {
    const std::lock_guard held(lock);
    simulated = SimulatedInternet::Read(event);
    // Jitter of the clock alone holds no message back, so it leaves the direct path in use.
    imitating = simulated.HoldsMessages();
}

// Reliable messages all take the same time, and so keep their order.
void NetSender::DelayedSend(const GameEvent& event, SendKind kind, int node) {
    const float now = Now();
    const std::lock_guard held(lock);
    const bool reliable = event.delivery == Delivery::reliable;
    // Loss only strikes messages that are not reliable; at 0.25 about one in four of them goes.
    if (NextRandomUnit() <= simulated.loss && !reliable) return;
    // With delays of 0.1 to 0.3 s, a reliable message waits 0.2 s and any other a random time
    // between the two.
    const float due =
        now + std::lerp(simulated.minimumDelay, simulated.maximumDelay, reliable ? 0.5f : NextRandomUnit());
    // Searches from the back for the place by due time; a message due at the same time as another
    // goes behind it.
    auto place = delayed.end();
    while (place != delayed.begin() && std::prev(place)->due > due &&
           !(reliable && std::prev(place)->event.delivery == Delivery::reliable))
        --place;
    delayed.insert(place, {event, kind, node, due});
}

void NetSender::SendHeldEvents() { SendDueEvents(true); }

void NetSender::SendDueEvents(bool all) {
    const float now = Now();
    // Due messages are moved out under the lock and sent after it is released, so that other
    // threads need not wait for the network.
    std::list<Delayed> due;
    {
        const std::lock_guard held(lock);
        for (auto next = delayed.begin(); next != delayed.end();) {
            const auto one = next++;
            // Messages of another session are sent at once, not dropped. One due more than 10 s
            // ahead can only mean that the clock has gone back: at 2 s, a message due at 900 s
            // would otherwise wait for minutes.
            if (all || one->event.session != game->GetSession() || now > one->due ||
                one->due > now + SimulatedInternet::longestDelay)
                due.splice(due.end(), delayed, one);
        }
    }
    for (const Delayed& one : due) SendQueuedEvent(one.event, one.kind, one.node);
}

void NetComm::SetSimulatedInternet(const GameEvent& event) {
    sender->SetSimulatedInternet(event);
    // Read back, so that the chat shows the values after limiting: 0.15 s as 150 ms, a loss of
    // 0.05 as 5%.
    const SimulatedInternet now = sender->GetSimulatedInternet();
    NetChat::ShowMessage(
        FormatText("Simulating Internet: sync=%dms lat=%d-%dms drop=%d%%",
                   RoundFloatToInt(now.clockJitter * 1000), RoundFloatToInt(now.minimumDelay * 1000),
                   RoundFloatToInt(now.maximumDelay * 1000), RoundFloatToInt(now.loss * 100)));
}
