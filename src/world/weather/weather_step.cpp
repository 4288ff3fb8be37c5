// The weather in the simulation step: its clock, and the light of day.
#include "game/game.h"
#include "racecontrol/steward.h"
#include "world/weather/weatherparts.h"

// Takes the physics' sample for the step, then derives from it the ambient light and the wet flag,
// beside the clock; where the weather is made here, it also sends samples and plays the lightning.
void Weather::SampleStep(double time) { SampleTimeline(physicsSample, parts->physicsCursor, time); }

void Weather::UpdateStep() {
    constexpr double day = 86400;  // s
    const double now = game->GetSimTime(), scaledTime = timeScale * now;
    timeOfDay = float(std::fmod(scaledTime + steward->rules.startTimeOfDay, day));
    ambientLightLevel = ComputeLightLevel(physicsSample, scaledTime);
    const bool damp = physicsSample.GetMaxDampness() > 0;
    if (damp) wetSeen = true;
    if (!MakesOwnWeather()) return;

    float& countdown = parts->announcements.countdown;
    countdown -= float(Game::stepLength);
    if (countdown < 0) {
        countdown = 1;
        // Set before the broadcast, so that the record packed in this same pass already carries
        // it.
        if (damp && IsQualifyingOrRaceSession()) SetWetWeekend(true);
        Broadcast(now);
    }
    PlayLightningScript(now);
}
