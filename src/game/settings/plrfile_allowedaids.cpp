// Which driving aids may be used: by the game, or by the host of an online race.
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"

int PlayerFile::GetAidAllowance(DrivingAid aid) const {
    if (GetGameMode() == multiplayerMode)
        return netComm->GetNetworkRole() == NetworkRole::client ? mpFile->received.allowedAids[aid]
                                                                : mpFile->GetAllowedAid(aid);
    const std::array<const PFLong*, aidCount> entries{
        &throttleControl, &antilockBrakes, &stabilityControl, &shiftMode, &autoClutch,
        &invulnerability, &oppositeLock,   &steeringHelp,     &brakeHelp, &spinRecovery,
        &autopit,         &autoLift,       &autoBlip};
    return entries[aid]->maximum;
}
