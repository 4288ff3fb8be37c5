// What an AI driver is doing, and what race control and the track tell it.
#pragma once

#include <cstdint>
#include <string_view>

// The order counts: up to `retired` the car stands, from `formation` on it keeps station.
enum class DriverState : int32_t {
    stopped,
    onGridAfterFormation,
    waitingOnPitCrew,
    retired,
    gimpped,  // broken or out of fuel: leaves the road
    racing,
    restart,
    readyForPitLane,
    pitLaneDriving,
    leavingPit,
    exitingGarage,
    tryingToLeavePit,
    tryingToLeaveGarage,
    yellowReadyForPitLane,
    yellowLeavingPit,
    formation,
    auxFormation,  // the safety car leads the field
    merging,
    fileUp,
    yellowFileUp,
    yellowGainPosition,
    formationWithStop,
    lookingForGrid,
};

std::string_view GetDriverStateName(DriverState state);

enum class RaceEvent : int32_t {
    sessionStart,
    finishLine,  // the numbers of the three timing lines follow each other
    firstSectorLine,
    secondSectorLine,
    pitEntry,
    pitExit,
    pitStopDone,
    racePhaseChanged,
};
