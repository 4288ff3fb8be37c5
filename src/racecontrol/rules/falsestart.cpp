// Standing in one's grid place, before and at the green light.
#include "game/physicsthread.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

namespace {

constexpr std::string_view notLinedUp = "Not Lined Up Properly";

struct GridBox {
    float radius, ahead;  // m
    float heading;        // least cosine to the direction of the place
    float speed;          // m/s
};
constexpr GridBox whileWaiting{2, 1.375f, 0.85f, 1}, atGreenLight{2.5f, 1.75f, 0.75f, 0.5f};

// A vehicle as seen from its grid place.
struct GridOffset {
    float distance, ahead, heading;

    explicit GridOffset(const VehicleSlot& slot) {
        const VehicleSlot::Place place = slot.GetGridLocation();
        Matrix33 axes;
        axes.SetEuler(place.angles);
        const Vec3 offset = slot.vehicle->GetReferencePosition() - place.position;
        distance = offset.Length();
        ahead = -Dot(offset, axes.Column(2));
        heading = Dot(slot.vehicle->orientation.Column(2), axes.Column(2));
    }
    bool IsWithin(const GridBox& box, float tolerance) const {
        return distance <= box.radius + tolerance && ahead <= box.ahead + tolerance && heading >= box.heading;
    }
};

// A remote vehicle of which nothing is heard does not hold up the start.
bool HasFallenSilent(const VehicleSlot& slot) {
    constexpr float firstJudged = 15, longestSilence = 8;  // s
    return field::Now() > firstJudged && field::Now() - GetPositionTime(slot) > longestSilence;
}

void PenalizeFalseStart(VehicleScoring& scoring, float distance) {
    constexpr float stopGoBeyond = 7.5f, disqualifiedBeyond = 30;  // m
    constexpr std::string_view reason = "False Start";
    if (GetFlagRules() == FlagRules::none || scoring.slot->GetControlMode() == aiKinematic) return;
    if (distance > disqualifiedBeyond)
        scoring.Disqualify(reason);
    else
        scoring.GivePenalty(reason, distance > stopGoBeyond ? stopGoPenalty : driveThruPenalty,
                            Penalty::usualSeconds);
}

}  // namespace

bool VehicleScoring::CheckStart(bool strict, bool showMessage) {
    Expect(HoldsSteps());
    const bool remote = slot->GetControlMode() == remoteVehicle;
    if (slot->pitState->inPitLane || (remote && HasFallenSilent(*slot))) return true;
    const GridBox& box = strict ? atGreenLight : whileWaiting;
    const bool moving = GetVehicleSpeed(*slot->vehicle) > box.speed;
    if (moving && !strict) return false;

    constexpr float remoteTolerance = 0.125f, nearPlace = 20;  // m
    const GridOffset offset(*slot);
    if (!moving && offset.IsWithin(box, remote ? remoteTolerance : 0)) {
        if (showMessage) formation.notLinedUp.TakeBack(notLinedUp);
        return true;
    }
    if (strict)
        PenalizeFalseStart(*this, offset.distance);
    else if (showMessage && offset.distance < nearPlace)
        formation.notLinedUp.Show(notLinedUp);
    return false;
}
