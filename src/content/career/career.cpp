// A career's beginning, its money and experience, and the choices that it remembers for the profile.
#include "content/career/career.h"

#include "content/career/seasonkeys.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"

namespace {

constexpr int32_t least = std::numeric_limits<int32_t>::min(), most = std::numeric_limits<int32_t>::max();

int32_t ReadStartingAmount(std::string_view key) {
    const std::string text(contentSettings.root.GetValue(key).value_or(""));
    return AddSaturating(0, std::strtoll(text.c_str(), nullptr, 10));
}

int32_t ReadVehicleAccess() {
    const std::string word = LowerCase(contentSettings.root.GetValue("DriveAnyUnlocked").value_or(""));
    if (word == "no" || word == "false" || word == "0") return Career::driveOwned;
    return word == "all" || word == "2" ? Career::driveAll : Career::driveUnlocked;
}

int32_t RoundAmount(double amount) {
    return std::isnan(amount) ? 0 : int32_t(std::clamp<double>(std::round(amount), least, most));
}

}  // namespace

int32_t AddSaturating(int32_t value, int64_t delta) {
    return int32_t(std::clamp<int64_t>(value + delta, least, most));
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

void Career::Reset() {
    *this = Career();
    Experience = ReadStartingAmount("StartingExperience");
    Money = ReadStartingAmount("StartingMoney");
    ReadModSettings();
}

void Career::ReadModSettings() {
    DriveAnyUnlocked = ReadVehicleAccess();
    rates.Read();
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

// --- remembered choices ---------------------------------------------------------------------------

void RememberedChoices::TakeFromProfile() {
    const GameModeSettings &single = playerFile->mode[grandPrixMode],
                           &multi = playerFile->mode[multiplayerMode];
    *this = {.SinglePlayerVehicle = playerFile->vehicleFile,
             .SinglePlayerFilter = single.allowedVehicles,
             .MultiPlayerFilter = multi.allowedVehicles,
             .AIAggression = playerFile->aiAggression,
             .SinglePlayerAIStrength = single.aiDriverStrength,
             .MultiPlayerAIStrength = multi.aiDriverStrength};
}

void RememberedChoices::GiveToProfile() const {
    const auto give = [](GameModeSettings& settings, const std::string& filter, int32_t strength) {
        if (!filter.empty()) settings.allowedVehicles.Set(filter);
        if (strength >= 0) settings.aiDriverStrength.SetClamped(strength);
    };
    give(playerFile->mode[grandPrixMode], SinglePlayerFilter, SinglePlayerAIStrength);
    give(playerFile->mode[multiplayerMode], MultiPlayerFilter, MultiPlayerAIStrength);
    if (AIAggression >= 0) playerFile->aiAggression.SetClamped(AIAggression);
    // A vehicle that both mods have wears its skin of this career.
    const bool remembered = FindVehicleIndex(SinglePlayerVehicle) >= 0;
    const std::string vehicle = remembered ? SinglePlayerVehicle : playerFile->vehicleFile.current;
    if (FindVehicleIndex(vehicle) >= 0) playerFile->SetVehicle(vehicle);
}
