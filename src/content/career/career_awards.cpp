// Money and experience, and how much of them a session brings.
#include "content/career/career.h"
#include "content/career/seasonoffers.h"
#include "content/career/sessionpoints.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "vehicle/vehicle.h"

namespace {

constexpr int32_t least = std::numeric_limits<int32_t>::min(), most = std::numeric_limits<int32_t>::max();

// The drivers who are placed behind the player. Those who had no part in this session, because it was a heat
// or a qualifying group, are left out.
struct Beaten {
    int count = 0, withLapTime = 0;
    float strength = 0;
};

Beaten FindBeaten(const VehicleSlot& player) {
    Beaten beaten;
    for (const VehicleSlot& other : field::Slots()) {
        if (!other.inSession || other.scoring->place <= player.scoring->place) continue;
        ++beaten.count;
        beaten.withLapTime += other.scoring->bestLap > 0;
        beaten.strength += OpponentStrength(other);
    }
    return beaten;
}

// The share of the driving that the player has done himself, not the AI; none when the vehicle has not moved.
std::optional<float> GetOwnShare(const Career::Session& session) {
    const float total = session.ownTime + session.otherTime;
    return total > 0 ? std::optional(session.ownTime / total) : std::nullopt;
}

}  // namespace

int32_t AddSaturating(int32_t value, int64_t delta) {
    return int32_t(std::clamp<int64_t>(value + delta, least, most));
}

int32_t RoundAmount(double amount) {
    return std::isnan(amount) ? 0 : int32_t(std::clamp<double>(std::round(amount), least, most));
}

void CareerRates::Read() {
    const float base = GetSeasonNumber("BaseCreditMult", 1);
    const auto read = [base](const std::string& what) {
        return Rate{base * GetSeasonNumber(what + "ExpMult", 1),
                    base * GetSeasonNumber(what + "MoneyMult", 1)};
    };
    const auto readByMode = [&](const std::string& what) {
        return ByMode{read(what + "Single"), read(what + "Career"), read(what + "Multi")};
    };
    *this = {read("Lap"), read("Champ"), readByMode("Pole"), readByMode("Win"), readByMode("Points")};
}

// --- money and experience -------------------------------------------------------------------------

void Career::AddExperience(int32_t delta) { Experience = AddSaturating(Experience, delta); }

void Career::AddMoney(int32_t delta) {
    Money = AddSaturating(Money, delta);
    moneyChanged = true;
}

int32_t Career::Award(const CareerRates::Rate& rate, float value) {
    const int32_t money = RoundAmount(double(rate.money) * value);
    AddExperience(RoundAmount(double(rate.experience) * value));
    AddMoney(money);
    return money;
}

int32_t Career::AwardForMode(const CareerRates::ByMode& rate, float value) {
    switch (playerFile->GetGameMode()) {
        case grandPrixMode:
            return Award(rate.single, value);
        case championshipMode:
            return Award(rate.career, value);
        case multiplayerMode:
            return Award(rate.multi, value);
        default:
            return 0;
    }
}

// --- awards ---------------------------------------------------------------------------------------

void Career::BeginSession() {
    const bool counts = !IsShow();
    const bool begunAnew = session.resultDue;  // a restarted race: its start has been counted
    session = {.awardsDue = counts,
               .lapsDue = counts,
               .resultDue = counts && game->IsRaceSession(),
               .trackFile = playerFile->sceneFile.current};
    if (!begunAnew) CountRaceStart();
}

void Career::AwardQualifying() {
    constexpr float forPole = 32, forOtherPlace = 8;
    const VehicleSlot* player = GetCountedPlayer();
    const std::optional<float> share = GetOwnShare(session);
    if (!std::exchange(session.awardsDue, false) || !player || !share) return;
    const Beaten beaten = FindBeaten(*player);
    const float timedShare = float(beaten.withLapTime) / float(dynMan->GetActiveCount());
    AwardPole(beaten.strength * *share *
              (player->scoring->place == 1 ? forPole : timedShare * forOtherPlace));
}

void Career::AwardRaceResult() {
    constexpr float forWin = 128, forOtherPlace = 32, forPoints = 192;
    // Lower limits, so that even a race without opponents pays a little.
    constexpr float leastStrength = 0.01f, leastCount = 0.1f;
    const VehicleSlot* player = GetCountedPlayer();
    const std::optional<float> share = GetOwnShare(session);
    if (!std::exchange(session.awardsDue, false) || !player || !share) return;
    const Beaten beaten = FindBeaten(*player);
    const float merit = (leastStrength + beaten.strength) * *share;
    AwardWin(merit * (HasWon(*player) ? forWin : forOtherPlace));
    AwardPoints(ScoringPoints(*player) / (leastCount + float(beaten.count)) * merit * forPoints);
}

void Career::AwardSeasonEnd() {
    constexpr float forTitle = 512, forSharedTitle = 256, forOtherPlace = 128;
    const CareerSeason* season = GetCurrentSeason();
    if (!season) return;
    float strength = 0, factor = forTitle;
    const std::vector<const SeasonDriverRecord*> standings = season->GetStandings();
    const auto own = std::ranges::find(standings, &season->player);
    for (const SeasonDriverRecord& opponent : season->opponents) {
        if (!opponent.Active) continue;
        float lead = season->player.SeasonPoints - opponent.SeasonPoints;
        // Two drivers with equal points share the title, but not if they have no points at all: then the
        // standings decide.
        if (season->player.SeasonPoints <= 0 && lead == 0)
            lead = std::ranges::find(standings, &opponent) > own ? 1.f : -1.f;
        if (lead <= 0) factor = std::min(factor, lead < 0 ? forOtherPlace : forSharedTitle);
        if (const VehicleSlot* slot = field::Find(opponent.OriginalGridPosition); slot && lead >= 0)
            strength += OpponentStrength(*slot) / (lead == 0 ? 2 : 1);
    }
    AwardChampionship(std::sqrt(float(GetSeasonRaceCount())) * strength * factor);
}
