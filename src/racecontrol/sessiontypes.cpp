// What kind of session it is, and what each is called.
#include "racecontrol/sessiontypes.h"

#include "game/game.h"

namespace {

struct SessionName {
    std::string_view key, displayName;
};

constexpr SessionName sessionNames[] = {
    {"TestDay", "Test Day"},      {"Practice1", "Practice 1"},  {"Practice2", "Practice 2"},
    {"Practice3", "Practice 3"},  {"Practice4", "Practice 4"},  {"Qualify", "Qualifying 1"},
    {"Qualify2", "Qualifying 2"}, {"Qualify3", "Qualifying 3"}, {"Qualify4", "Qualifying 4"},
    {"Warmup", "Warmup"},         {"Race", "Race 1"},           {"Race2", "Race 2"},
    {"Race3", "Race 3"},          {"Race4", "Race 4"},
};

const SessionName& FindSessionName(int32_t session) {
    static constexpr SessionName unknown{"Unknown", "Unknown"};
    return session >= 0 && session < int32_t(std::size(sessionNames)) ? sessionNames[session] : unknown;
}

}  // namespace

std::string_view Game::GetSessionKey(int32_t session) { return FindSessionName(session).key; }
std::string_view Game::GetSessionDisplayName(int32_t session) { return FindSessionName(session).displayName; }

bool IsQualifyingSession() {
    return IsQualifyingOrRaceSession() && game->GetSession() < SessionNumber::warmup;
}
bool IsQualifyingOrRaceSession() { return game->GetSession() >= SessionNumber::qualifying; }
bool IsSessionUnderway() { return game->GetSessionPhase() >= SessionPhase::green; }
