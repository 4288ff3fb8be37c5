// In a network game and in a replay the weather comes by events: the host tells of it, the others follow.
#include "camera/replay/replayman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "racecontrol/steward.h"
#include "world/sky/weathergfx.h"
#include "world/weather/weatherparts.h"

void Weather::AnnounceClouds() { parts->announcements.cloudMapPending = true; }

// Sends each sample a little before it is due, and repeats it now and then, since the event may get lost.
void Weather::Broadcast(double now) {
    constexpr double lead = 0.5, repeatAfter = 3.5;  // s
    Parts::Announcements& sent = parts->announcements;
    if (std::exchange(sent.cloudMapPending, false)) {
        parts->clouds.SendCloudMap(float(now));
        sent.lastTime = Parts::Announcements::never;  // a player who has just joined needs the weather
    }

    const std::lock_guard guard(lock);
    const WeatherSample* upcoming = parts->timeline.FindUpcoming(now + lead);
    if (!upcoming) return;
    const WeatherSample::Packed record =
        upcoming->Pack({steward->rules.startTimeOfDay, wetWeekend, timeScale});
    if (record == sent.lastRecord && std::fabs(now - sent.lastTime) <= repeatAfter) return;
    sent.lastTime = now;
    sent.lastRecord = record;

    const auto event = eventQueues->stepB.AddEvent();
    event->Init(Delivery::repeated, EventCategory::misc, float(now), MiscEvent::Weather, int(record.size()));
    std::ranges::copy(record, event->payload.begin());
}

void Weather::ReceiveSample(const GameEvent& event) {
    WeatherSample::Packed record;
    if (MakesOwnWeather() || event.payloadLength < record.size()) return;
    std::copy_n(event.payload.begin(), record.size(), record.begin());
    WeatherSample sample;
    WeatherSample::Session session;
    if (!sample.Unpack(record, session)) return;

    SetWetWeekend(session.wetWeekend);
    SetStartTimeOfDay(session.startTimeOfDay);
    parts->receivedTimeScale = timeScale = session.timeScale;
    const std::lock_guard guard(lock);
    parts->timeline.Insert(sample);
}

void Weather::SetStartTimeOfDay(float seconds) {
    constexpr float noticeable = 0.1f;  // s
    if (std::fabs(seconds - steward->rules.startTimeOfDay) > noticeable)
        parts->receivedStartTime = steward->rules.startTimeOfDay = seconds;
}

void Weather::ReceiveCloudMap(const GameEvent& event) {
    const bool replaying = replayMan->viewActive || replayMan->IsPlayingBack();
    if (gfx && !MakesOwnWeather()) parts->clouds.ReceiveCloudMap(event, gfx->sky.get(), replaying);
}
