// When the current season goes on to its next session or race: one has ended, or the player has left it.
#include "content/career/career.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "ui/sessionflow.h"

namespace {

// Until then its order is open, and who comes back later runs it again.
bool HasQualifyingEnded() {
    return game->GetSessionPhase() == SessionPhase::over || steward->AllVehiclesFinished();
}

// A restarted weekend is run once more, but the season goes on where it was.
bool IsBehindSeason(const CareerSeason& season) { return game->GetSession() < season.RaceSession; }

}  // namespace

void Career::RecordCurrentSeasonRace() {
    if (GetCurrentSeasonStatus() != SeasonState::entered || IsBehindSeason(*GetCurrentSeason())) return;
    if (!IsQualifyingSession() || HasQualifyingEnded()) GetCurrentSeason()->RecordResults();
}

void Career::AdvanceSeasonTo(int32_t nextSession) {
    if (GetCurrentSeasonStatus() != SeasonState::entered) return;
    CareerSeason& season = *GetCurrentSeason();
    for (int32_t before = 0; before < season.RaceSession && season.RaceSession < nextSession;) {
        before = season.RaceSession;
        season.AdvanceSession();
    }
}

// The next race is not prepared here: that loads the mod, which the vehicles on the track still use.
bool Career::EndSeasonRace() {
    if (!session.resultDue || GetCurrentSeasonStatus() != SeasonState::entered) return false;
    playerFile->SessionEndAwards();
    session.awardsDue = false;
    steward->WriteSessionResults();
    CareerSeason& season = *GetCurrentSeason();
    if (!IsBehindSeason(season)) season.AdvanceSession();
    AccumulateRaceStats();
    UpdateTrackStats();
    const bool champion =
        season.SeasonStatus == SeasonState::finished && season.GetStandings()[0] == &season.player;
    TotalChampionships = AddSaturating(TotalChampionships, champion);
    return champion;
}

void Career::LeaveSeasonSession() {
    if (!session.lapsDue) return;  // it has been ended already, or never began
    if (game->IsRaceSession()) {
        if (steward->halfDistance) EndSeasonRace();
    } else if (IsQualifyingSession() && HasQualifyingEnded() &&
               !IsAnySessionEnabled(game->GetSession() + 1, SessionNumber::warmup)) {
        RecordCurrentSeasonRace();
        AdvanceSeasonTo(IsSessionEnabled(SessionNumber::warmup) ? SessionNumber::warmup
                                                                : SessionNumber::race);
    }
}
