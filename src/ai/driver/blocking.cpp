// How an AI driver blocks a car that attacks: it takes its blocking line.
#include <algorithm>
#include <cmath>

#include "ai/driver/driving.h"

namespace {

// The car that follows closely and has moved out to pass; none when other cars are near it.
const AIDriver* FindAttacker(const AIDriver& driver) {
    float distance = driver.place.alongSegment;
    for (const Waypoint* at = driver.route.Behind()->prev; at && at->prev && at->segmentLength > 0;
         at = at->prev) {
        distance += at->segmentLength;
        if (distance > 4.5f * driver.ownLength) break;
        const VehicleSlot* car = at->GetOccupant(0);
        if (!car || distance <= 2 * driver.ownLength) continue;

        const AIDriver& other = *car->aiDriver;
        const bool alone = !at->GetOccupant(1) && !at->prev->GetOccupant(0) && other.traffic.stackLeft == 0 &&
                           other.traffic.stackRight == 0;
        const bool asFast = std::abs(other.place.currentSpeed - driver.place.currentSpeed) <=
                            0.05f * driver.place.currentSpeed;
        const float beside =
            other.place.lateralPosition - AIDriver::GetLineOffset(*at, driver.line.currentLine);
        const bool movedOut = std::abs(beside) > 0.4f * driver.ownWidth && beside * driver.speed.turnSum > 0;
        return alone && asFast && movedOut ? &other : nullptr;
    }
    return nullptr;
}

}  // namespace

void Defend(AIDriver& driver) {
    const DriverTalent& talent = driver.talent;
    const bool able = talent.blockingLine != talent.drivingLine && driver.GetState() == DriverState::racing &&
                      driver.speed.trackSpeedMargin > talent.aggression + 10 &&
                      driver.place.rawSpeedRatio > 0.75f;
    if (!able || driver.driverClock <= driver.traffic.nextBlockTime || !FindAttacker(driver)) return;
    driver.traffic.nextBlockTime = driver.driverClock + 25 - 10 * talent.aggression;
    driver.ChangeDrivingLine(talent.blockingLine, 0.01f, false);
}
