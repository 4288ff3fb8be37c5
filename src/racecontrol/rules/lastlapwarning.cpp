// The player is told that only one lap is left, if he wants to know.
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/field.h"
#include "racecontrol/rules/chequeredflag.h"
#include "racecontrol/vehiclescoring.h"

void WarnOfLastLap(const VehicleScoring& scoring) {
    // Bits of the profile's "One Lap To Go Warning".
    constexpr int32_t lastLapMessage = 1, lastLapInQualifying = 4;
    const int32_t wantedBits = game->IsRaceSession() ? lastLapMessage : lastLapMessage | lastLapInQualifying;
    if (scoring.slot->IsPlayer() && (playerFile->oneLapToGoWarning & wantedBits) == wantedBits)
        field::ShowMessage("One Lap To Go");
}
