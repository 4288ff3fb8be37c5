// How well clock and remote vehicles are kept over a line of a given quality. The line is made up, so that
// the result is the same on every machine; all that works on what it delivers is the real thing.
#pragma once

#include <map>
#include <random>

#include "game/dynman.h"
#include "game/events/locationstate.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/mpfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/traffic/remotevehicles.h"
#include "multiplayer/traffic/serverclock.h"
#include "net/session/netclock.h"
#include "racecontrol/vehiclescoring.h"
#include "support/session.h"

struct LineModel {
    double leastDelay = 0, mostDelay = 0;  // s, each way
    double loss = 0;
    std::mt19937 random{7};

    double Draw() { return double(random()) / double(random.max()); }
    double DrawDelay() { return std::lerp(leastDelay, mostDelay, Draw()); }
};
inline const LineModel loopbackLine{0.0001, 0.0003}, internetLine{0.025, 0.075, 0.05};

// Lets the simulation's clock run without a track.
inline void RunClock(double seconds) {
    physicsThread->SetSteps([] {}, [] { game->AdvanceStepCounter(1); });
    for (auto left = std::llround(seconds * Game::stepsPerSecond); left > 0; --left)
        physicsThread->RunStepNow();
    physicsThread->SetSteps(nullptr, nullptr);
}

// The largest error (s) of a client's clock from the second minute to the tenth, when the server's clock runs
// 100 ppm faster.
inline double MeasureClockError(LineModel line) {
    constexpr double interval = 10, drift = 1.0001;
    Session session;
    ClockSync exchange;
    ServerClock clock;
    double serverTime = 300, worst = 0;
    for (double time = 0; time < 600; time += interval) {
        const double there = line.DrawDelay(), back = line.DrawDelay();
        const uint32_t question = exchange.BeginRequest(time - back - there);
        exchange.TakeResponse({question, {serverTime - back, {}}}, time);
        const SyncResult estimate = exchange.TakeResult(time).value();
        clock.ApplyEstimate(estimate.peerTime, float(estimate.roundTrip));
        RunClock(interval);
        serverTime += interval * drift;
        if (time >= 60) worst = std::max(worst, std::fabs(serverTime - game->GetContinuousSimTime()));
    }
    return worst;
}

// The largest distance (m) in a lap between a car of the AI and the place where another node shows it.
inline double MeasureFollowError(LineModel line, int ticksPerLocation) {
    constexpr int followed = 1, stepsPerTick = 8;
    Session session;
    session.SetUpRace(1, 3);
    if (!session.Load()) throw std::runtime_error(session.ReadTrace());
    session.HandPlayerToAI();
    RemoteVehicles remotes;
    remotes.Reset();
    std::multimap<double, GameEvent> underWay;
    double worst = 0;
    for (int tick = 0; session.Slot(followed).scoring->laps < 1 && session.Time() < 200; ++tick) {
        session.Run(stepsPerTick * Game::stepLength);
        const double now = session.Time();
        GameEvent state = session.Slot(followed).PackState(now);
        const Vec3 truth = LocationState::Read(state).position;
        for (; !underWay.empty() && underWay.begin()->first <= now; underWay.erase(underWay.begin()))
            remotes.StoreRemoteLocation(followed, underWay.begin()->second);
        if (tick % ticksPerLocation == 0 && line.Draw() >= line.loss) {
            PackLocationEvent(state);
            UnpackLocationEvent(state);
            underWay.emplace(now + line.DrawDelay() + line.DrawDelay(), state);  // by way of the server
        }
        if (remotes.UpdateRemoteVehicle(followed, float(now), state) &&
            game->GetSessionPhase() == SessionPhase::green)
            worst = std::max<double>(worst, (LocationState::Read(state).position - truth).Length());
    }
    return worst;
}
