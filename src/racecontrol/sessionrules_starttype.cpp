// Whether a race has a standing or a rolling start, and a formation lap.
#include "foundation/text.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/rules/rules.h"
#include "racecontrol/sessionrules.h"
#include "racecontrol/sessiontypes.h"

int32_t SessionRules::ChooseStartType() {
    constexpr int32_t byRule = 3, fastRolling = 4;
    constexpr int32_t addFormationLap = 1, dropFormationLap = 2, hurryRollingStart = 8;
    const int32_t setting = playerFile->Current().formationLap;
    autoSkipFormation = setting == fastRolling;
    if (setting != byRule) return std::clamp<int32_t>(setting, StartType::standing, StartType::rolling);

    const int32_t overrides = playerFile->startTypeOverride;
    const bool offline = !IsNetworkGame();
    switch (GetRuleInt("FormationAndStart", StartType::standing)) {
        case StartType::rolling:
            autoSkipFormation = game->HasAuthority() && (overrides & hurryRollingStart);
            return StartType::rolling;
        case StartType::formationLap:
            return offline && (overrides & dropFormationLap) ? StartType::standing : StartType::formationLap;
        default:
            return offline && (overrides & addFormationLap) ? StartType::formationLap : StartType::standing;
    }
}
