// The beginning of the races that several benchmarks measure in.
#pragma once

#include <stdexcept>

#include "game/dynman.h"
#include "game/game.h"
#include "support/session.h"

inline void LoadOrThrow(Session& session) {
    if (!session.Load()) throw std::runtime_error(session.ReadTrace());
}

// Runs a race up to its green light. The AI drives the player's car, too.
inline void StartRace(Session& session, int cars, int laps = 10) {
    session.SetUpRace(cars - 1, laps);
    LoadOrThrow(session);
    if (dynMan->GetActiveCount() != cars) throw std::runtime_error("the field is not complete");
    session.HandPlayerToAI();
    session.RunUntil([] { return game->GetSessionPhase() == SessionPhase::green; }, 60);
}
