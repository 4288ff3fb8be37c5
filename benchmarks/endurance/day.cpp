// A race of 24 hours with 40 cars at Larkfield, through a night and three spells of rain. A shorter one has
// the same day in less time. Afterwards its results are read and its replay is played.
#include <cstdio>
#include <filesystem>

#include "camera/replay/replayman.h"
#include "endurance.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/racelength.h"
#include "racecontrol/resultsfile.h"
#include "racecontrol/vehiclescoring.h"
#include "support/session.h"
#include "vehicle/vehicle.h"
#include "world/weather/weather.h"
#include "world/weather/weatherschedule.h"

namespace {

// Runs one long race with AI drivers and checks it both while it lasts and from the files it
// leaves. RaceThroughTheDay prepares the engines, the settings and the weather, then lets a
// Spectator look at the field each second and report 24 times. With each report it keeps a
// Sighting of the leader. After the finish it compares resources with those after the first
// report, takes the finishers and the winner's laps from the live race, and unloads. Only then
// does CheckResults compare these with the results, and CheckReplay the sightings with the replay.
constexpr int cars = 40, hour = 3600, wholeDay = 24;
constexpr int rainTyres = 2;  // the Wren's compound

// Twelve nodes of two hours fill the day. Rain is the third, the seventh and eighth, and the
// eleventh: from 18 to 20, from 2 to 6 and from 10 to 12 o'clock.
void PlanWeather() {
    constexpr WeatherNode fair{.Sky = 1, .Temperature = 20, .Humidity = 50, .WindSpeed = 3};
    constexpr WeatherNode rain{
        .Sky = 8, .RainChange = 100, .RainDensity = 1, .Temperature = 14, .Humidity = 95, .WindSpeed = 7};
    // One node for every two hours, from two in the afternoon.
    weatherSchedule.lists[WeatherSchedule::race] = {fair, fair, rain, fair, fair, fair,
                                                    rain, rain, fair, fair, rain, fair};
}

// The Wren is built for sprints: its engine would last two and a half hours.
void FitEnduranceEngines(StartFolder& start, int hours) {
    const std::string file = "Forgeyard\\Vehicles\\Wren\\wren_engine.ini";
    // For 24 hours this writes 108000 and 21600 s, or 30 and 6 hours. The average less the
    // variation is just the length of the race, whatever the hours.
    start.Write(file, start.Read(file) + FormatText("LifetimeAvg=%d\nLifetimeVar=%d\n", hours * hour * 5 / 4,
                                                    hours * hour / 4));
}

void SetUp(Session& session, int hours) {
    // These are the opponents; the player's car, handed to the AI once the session is loaded, is
    // the fortieth.
    session.SetUpRace(cars - 1, 0);
    session.stepsPerFrame = 100;
    GameModeSettings& settings = playerFile->Current();
    settings.raceFinishCriteria.SetClamped(RaceFinish::time);
    settings.raceTime.SetClamped(hours * 60);
    // A race of 6 hours gets 4 and so covers 24. The division drops the remainder: 5 hours also
    // get 4, and cover 20.
    settings.raceTimeScale.SetClamped(wholeDay / hours);
    settings.timeScaledWeather.SetClamped(false);
    PlanWeather();
    const std::string plan = "Forgeyard\\Locations\\Larkfield\\Larkfield.wet";
    // The plan is written first, so that it is on the disk when the track loads. If that fails,
    // nothing is loaded.
    if (!weatherSchedule.Write(plan) || !session.Load()) throw std::runtime_error(session.ReadTrace());
    session.HandPlayerToAI();
}

template <class Test>
int CountCars(Test test) {
    int count = 0;
    for (const VehicleSlot& slot : field::Slots()) count += test(slot);
    return count;
}

// What a spectator notes between two lines of the report.
struct Notes {
    std::vector<float> lapTimes;  // s
    int cautions = 0;
};

// Looks at the race once a second.
class Spectator {
  public:
    // Only Report raises these, so they are the peaks of the 24 reports, not of each second.
    int mostOnRainTyres = 0, mostWithLights = 0;

    void Look() {
        for (const VehicleSlot& slot : field::Slots()) {
            const VehicleScoring& score = *slot.scoring;
            const auto index = size_t(slot.index);
            // The exchange stores the new count and returns the old one, so a lap is noted once,
            // in the second after it ends. A lap without a time is left out.
            if (std::exchange(laps[index], score.laps) != score.laps && score.current.lap > 0)
                notes.lapTimes.push_back(score.current.lap);
            // The status must be tested first: the exchange would otherwise mark a running car as
            // out, and its end would never be told.
            if (score.finishStatus >= retiredVehicle && !std::exchange(out[index], true)) TellOfEnd(slot);
        }
        const bool yellow = game->GetSessionPhase() == SessionPhase::fullCourseYellow;
        // Counts only the start of a caution: no, yes, yes, no adds one. The exchange comes first,
        // so the state is stored at every look.
        notes.cautions += !std::exchange(underYellow, yellow) && yellow;
    }

    void Report(double time) {
        const auto countRunning = [](auto test) {
            return CountCars(
                [&](const VehicleSlot& slot) { return slot.scoring->IsRunning() && test(*slot.vehicle); });
        };
        const int onRainTyres = countRunning([](const Vehicle& car) { return car.compound == rainTyres; });
        const int withLights = countRunning([](const Vehicle& car) { return car.headlightsOn; });
        mostOnRainTyres = std::max(mostOnRainTyres, onRainTyres);
        mostWithLights = std::max(mostWithLights, withLights);

        // Empties the notes, so each report covers only the time since the last one. A caution
        // that lasts across a report stays counted in the earlier one.
        auto [times, cautions] = std::exchange(notes, {});
        std::ranges::sort(times);
        // Without laps, the first, middle and last time below would not exist.
        if (times.empty()) times = {0};
        const VehicleScoring& leader = *steward->GetLeader().scoring;
        std::printf(
            "%5.2f h: %s; %d running, %d on rain tyres, %d with lights; leader %d laps, %d stops; "
            "laps %.1f, median %.1f, %.1f s; %d cautions; wetness %.2f\n",
            time / hour, Resources::Measure().Describe().c_str(),
            countRunning([](const Vehicle&) { return true; }), onRainTyres, withLights, leader.laps,
            leader.pitStops, double(times.front()), double(times[times.size() / 2]), double(times.back()),
            cautions, GetPhysicsWeather().GetWetness());
    }

  private:
    static void TellOfEnd(const VehicleSlot& slot) {
        const VehicleScoring& score = *slot.scoring;
        const std::string reason(score.finishStatus == disqualifiedVehicle
                                     ? "disqualified"
                                     : VehicleScoring::GetDNFReasonName(score.retirementReason));
        std::printf("         car %d is out after %d laps at %.0f m with %.1f l: %s\n", slot.index,
                    score.laps, double(score.lapDistance), double(slot.vehicle->fuel), reason.c_str());
    }

    Notes notes;
    std::array<int32_t, cars> laps{};
    std::array<bool, cars> out{};
    bool underYellow = false;
};

// Throws when the file does not exist, which ends the run.
double GetMegabytes(const std::string& file) {
    return double(std::filesystem::file_size(platform::DiskPath(file))) / (1 << 20);
}

void CheckResults(int finishers, int winnersLaps) {
    std::printf("the results have %.1f MB\n", GetMegabytes(steward->lastResultsFile));
    // XPath gives a count without a decimal point, so it can be compared as text.
    Demand(AskResults("count(//Driver[FinishStatus='Finished Normally'])") == std::to_string(finishers),
           "the results name the finishers");
    Demand(AskResults("string(//Driver[Position=1]/Laps)") == std::to_string(winnersLaps),
           "the results have the winner's laps");
}

struct Sighting {
    double time = 0;  // s
    int slot = 0;
    Vec3 position;
};

void CheckReplay(Session& session, const std::vector<Sighting>& sightings) {
    constexpr float near = 3;  // m; a jump in the replay is off by a hundredth of a second or so
    std::printf("the replay has %.0f MB\n", GetMegabytes(replayMan->lastSavedName));
    const bool loaded = session.Load([] {
        replayMan->playbackFile = replayMan->lastSavedName;
        replayMan->state = ReplayMan::playback;
    });
    Demand(loaded && replayMan->replayLoaded, "the replay is loaded " + replayMan->loadFault);
    float worst = 0;
    for (const auto& [time, slot, position] : sightings) {
        // The position is a share of the whole replay: 21600 s of 86400 s is 0.25.
        replayMan->SetPosition(float(time / replayMan->GetEndTime()));
        session.Run(0.2);
        const FrameState& frame = session.Car(slot).frameState;
        // The frame shown is not of the very moment of the sighting, so its position is moved
        // along its velocity by the difference. At 60 m/s, 0.2 s are already 12 m, four times the
        // limit.
        worst =
            std::max(worst, (frame.position + frame.velocity * float(time - frame.time) - position).Length());
    }
    Demand(worst < near, FormatText("it shows the leader where he was, within %.2f m", double(worst)));
}

}  // namespace

void RaceThroughTheDay(int hours) {
    constexpr int lines = 24;
    constexpr double lastLaps = 600;      // s
    constexpr double recordsPerHour = 2;  // MB: the race's events and lap times are kept for its results
    Session session(1, [&](StartFolder& start) { FitEnduranceEngines(start, hours); });
    SetUp(session, hours);

    Spectator spectator;
    std::vector<Sighting> sightings;
    Resources early;
    for (int line = 1; line <= lines; ++line) {
        // That is 150 s for each hour of the race, so a run of one hour reports every two and a
        // half minutes.
        for (int second = 0; second < hours * hour / lines; ++second) {
            session.Run(1);
            spectator.Look();
        }
        spectator.Report(session.Time());
        const VehicleSlot& leader = steward->GetLeader();
        sightings.push_back({session.Time(), leader.index, leader.vehicle->position});
        // Measured with the race under way, so that what loading and the first laps take does not
        // count as growth.
        if (line == 1) early = Resources::Measure();
    }
    Demand(session.RunUntil([] { return steward->AllVehiclesFinished(); }, lastLaps), "the race ends");

    const Resources late = Resources::Measure();
    Demand(late.files == early.files && late.threads == early.threads, "no more files or threads");
    Demand(late.resident - early.resident < recordsPerHour * hours,
           FormatText("memory grows by the race's records alone: %.1f MB", late.resident - early.resident));
    const int finishers =
        CountCars([](const VehicleSlot& slot) { return slot.scoring->finishStatus == finishedVehicle; });
    Demand(finishers >= cars / 2, FormatText("%d of %d cars finish", finishers, cars));
    // The smaller of the two peaks must reach 20 cars, so both must.
    Demand(std::min(spectator.mostOnRainTyres, spectator.mostWithLights) >= cars / 2,
           "rain tyres and headlights are used");

    // Read before unloading, while the steward still has the race.
    const int winnersLaps = steward->GetLeaderLaps();
    session.Unload();
    CheckResults(finishers, winnersLaps);
    CheckReplay(session, sightings);
}
