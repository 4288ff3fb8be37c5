// A career's beginning, and the choices that it remembers for the profile.
#include "content/career/career.h"

#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/keyvalue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "game/settings/racechoice.h"

namespace {

int32_t ReadStartingAmount(std::string_view key) {
    const std::string text(contentSettings.root.GetValue(key).value_or(""));
    return AddSaturating(0, std::strtoll(text.c_str(), nullptr, 10));
}

int32_t ReadVehicleAccess() {
    const std::string word = LowerCase(contentSettings.root.GetValue("DriveAnyUnlocked").value_or(""));
    if (word == "no" || word == "false" || word == "0") return Career::driveOwned;
    return word == "all" || word == "2" ? Career::driveAll : Career::driveUnlocked;
}

}  // namespace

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

// --- remembered choices ---------------------------------------------------------------------------

void RememberedChoices::TakeFromProfile() {
    const GameModeSettings &single = playerFile->mode[grandPrixMode],
                           &multi = playerFile->mode[multiplayerMode];
    // In a season or a replay, the profile's vehicle is not one that the player has chosen for his other
    // races.
    const bool visiting =
        ownRaceChoice && TextEqualNoCase(ownRaceChoice->GetMod(), playerFile->gameDescription.current);
    *this = {.SinglePlayerVehicle = visiting ? ownRaceChoice->GetVehicle() : playerFile->vehicleFile.current,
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
    // If nothing is remembered but both mods have the vehicle, it is selected anew, since each career may
    // have another skin for it.
    const bool remembered = FindVehicleIndex(SinglePlayerVehicle) >= 0;
    const std::string vehicle = remembered ? SinglePlayerVehicle : playerFile->vehicleFile.current;
    if (FindVehicleIndex(vehicle) >= 0) playerFile->SetVehicle(vehicle);
}
