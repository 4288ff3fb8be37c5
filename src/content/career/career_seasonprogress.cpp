// When the current season goes on to its next session or race: when one has ended, or when the player leaves
// it.
#include "content/career/career.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "ui/sessionflow.h"

namespace {

// A qualifying session counts for the season only once it has ended: before that its order is open, and a
// player who comes back later runs it again.
bool HasQualifyingEnded() {
    return game->GetSessionPhase() == SessionPhase::over || steward->AllVehiclesFinished();
}

// True in a weekend that was restarted from an earlier session: that is run once more, but the season stays
// where it was.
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

// The next race is not prepared here. For that, the mod would have to be loaded, but the vehicles on the
// track still use the old one.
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
    if (!session.lapsDue) return;  // the session has been ended already, or never began
    if (game->IsRaceSession()) {
        if (steward->halfDistance) EndSeasonRace();
    } else if (IsQualifyingSession() && HasQualifyingEnded() &&
               !IsAnySessionEnabled(game->GetSession() + 1, SessionNumber::warmup)) {
        RecordCurrentSeasonRace();
        AdvanceSeasonTo(IsSessionEnabled(SessionNumber::warmup) ? SessionNumber::warmup
                                                                : SessionNumber::race);
    }
}
