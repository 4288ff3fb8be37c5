// The order "/racelength".
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/adminorder.h"
#include "racecontrol/racelength.h"
#include "vehicle/vehicle.h"

namespace {
GameModeSettings& GetRaceSettings() { return playerFile->mode[size_t(playerFile->GetGameMode())]; }
}  // namespace

std::optional<AdminOrder> AdminOrder::ParseRaceLength(std::string_view rest) {
    std::array<int32_t, 3> numbers{};
    std::istringstream words{std::string(rest)};
    size_t count = 0;
    for (std::string word; count < numbers.size() && words >> word; ++count) {
        const bool negative = std::erase(word, '-') > 0;
        std::string_view digits = word;
        numbers[count] = TakeDigits(digits).value_or(0) * (negative ? -1 : 1);
    }
    const auto [finish, first, second] = numbers;
    const GameModeSettings& settings = GetRaceSettings();
    const auto fits = [](auto value, const auto& entry) {
        return value >= entry.minimum && value <= entry.maximum;
    };
    const bool valid = finish <= RaceFinish::shareOfBoth ? fits(float(first) / 100, settings.raceLength)
                       : finish == RaceFinish::time      ? fits(first, settings.raceTime)
                                                         : fits(first, settings.raceLaps);
    if (!valid || !fits(finish, settings.raceFinishCriteria)) return {};
    if (finish == RaceFinish::lapsAndTime && !fits(second, settings.raceTime)) return {};
    return AdminOrder{.kind = AdminOrder::raceLength, .number = finish, .lengths = {first, second}};
}

void AdminOrder::SetRaceLength(int32_t finish, int32_t first, int32_t second) {
    for (GameModeSettings* settings : {&GetRaceSettings(), &playerFile->Current()}) {
        settings->raceFinishCriteria.SetClamped(finish);
        if (finish <= RaceFinish::shareOfBoth) settings->raceLength.SetClamped(float(first) / 100);
        if (finish == RaceFinish::laps || finish == RaceFinish::lapsAndTime)
            settings->raceLaps.SetClamped(first);
        if (finish >= RaceFinish::time)
            settings->raceTime.SetClamped(finish == RaceFinish::time ? first : second);
    }
    if (std::optional<NetSessionSettings> session = netComm->ReadSessionSettings()) {
        session->FillFromLocal();
        netComm->WriteSessionSettings(*session);
    }
}
