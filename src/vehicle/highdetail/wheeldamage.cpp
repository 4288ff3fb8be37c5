// Wheels that come off or bend, and their repair.
#include "foundation/random.h"
#include "foundation/units.h"
#include "game/vehicleslot.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "vehicle/highdetail/highdetailvehicle.h"

void HighDetailVehicle::SetWheelAttached(int index, bool attached) {
    HighDetailWheel& wheel = At(index);
    if (!wheel.wheelBody) return;
    wheel.detached = !attached;
    const pmModelBody* const upright = wheel.suspensionBody;
    const auto touches = [](const pmModelRecord& record, const pmModelBody* body) {
        return record.positiveBody == body || record.negativeBody == body;
    };
    if (upright) {
        wheel.springDetached = !attached;
        for (pmModelHinge& hinge : model.hinges)
            if (touches(hinge, upright)) hinge.released = !attached;
        for (pmModelJoint& joint : model.joints)
            if (joint.Connects(upright, wheel.wheelBody)) joint.released = !attached;
        for (pmModelBar& bar : model.bars)
            if (touches(bar, upright)) bar.released = !attached;
    } else {
        for (pmModelHinge& hinge : model.hinges)
            if (touches(hinge, wheel.wheelBody)) hinge.released = !attached;
        for (pmModelJoint& joint : model.joints)
            if (touches(joint, wheel.wheelBody)) joint.released = !attached;
        for (pmModelBar& bar : model.bars)
            if (touches(bar, wheel.wheelBody)) bar.released = !attached;
    }
    if (attached) {
        const auto refit = [&](pmModelBody& body, const Vec3d& place) {
            const Vec3d offset = chassis->orientation * place;
            body.position = chassis->position + offset;
            body.velocity = chassis->GetVelocityAt(offset);
        };
        refit(*wheel.wheelBody, wheel.staticPosition);
        if (wheel.suspensionBody) {
            refit(*wheel.suspensionBody, wheel.uprightPosition);
            wheel.AlignUpright(*chassis);
        }
        wheel.spinAngle = wheel.spinRate = 0;
        SetWheelDamage(index, -1);
    }
    if (!UsesSlipCurves()) wheel.ResetRing();
}

void HighDetailVehicle::SetWheelDamage(int index, double amount) {
    HighDetailWheel& wheel = At(index);
    if (!wheel.wheelBody) return;
    if (amount < 0) {
        wheel.currentAngles = wheel.setupAngles;
        wheel.alignmentSet = wheel.setupAngles.LengthSquared() > 0;
        wheel.bend = 0;
        if (owner) owner->vehicle->ClearFailureReason(FailureReason::suspension);
    } else {
        constexpr double mostBend = 0.08726646259971647, limit = 2 * mostBend;  // 5 and 10 degrees
        constexpr double visibleBend = 0.015;                                   // rad
        const double direction = pi * double(NextRandomUnit()), bend = amount * mostBend;
        const double toe = std::sin(direction) * bend * (index == 0 || index == 3 ? 1 : -1);
        Vec3d& angles = wheel.currentAngles;
        angles.y = std::clamp(angles.y + toe, -limit, limit);
        angles.z = std::clamp(angles.z + std::cos(direction) * bend, -limit, limit);
        wheel.alignmentSet = true;
        wheel.bend += bend;
        if (owner) {
            if (owner->pitState->params.Damage >= RepairLevel::all)
                owner->pitState->RaiseDamageRepair(RepairLevel::all);
            if (wheel.bend > visibleBend) owner->vehicle->SetFailureReason(FailureReason::suspension);
        }
    }
    UpdateWheelBodies();
    // The hinge keeps the wheel at its new angle to the upright.
    const pmModelBody* const carrier = wheel.carrier;
    for (pmModelHinge& hinge : model.hinges) {
        if (!carrier || !hinge.Connects(wheel.wheelBody, carrier)) continue;
        const bool wheelIsPositive = hinge.positiveBody == wheel.wheelBody;
        const pmModelHingeLink& onWheel = wheelIsPositive ? *hinge.positiveLink : *hinge.negativeLink;
        pmModelHingeLink& onCarrier = wheelIsPositive ? *hinge.negativeLink : *hinge.positiveLink;
        const auto toCarrier = [&](const Vec3d& v) {
            return carrier->orientation.TransposeTimes(wheel.wheelBody->orientation * v);
        };
        onCarrier.axis = toCarrier(onWheel.axis);
        onCarrier.perpendicular1 = toCarrier(onWheel.perpendicular1);
        onCarrier.perpendicular2 = toCarrier(onWheel.perpendicular2);
        hinge.UpdateLinks();
    }
}

// The pit crew changes the wings but only straightens the rest.
void HighDetailVehicle::Repair(bool full) {
    aero.Repair();
    for (int i = 0; full && i < 4; ++i) SetWheelDamage(i, -1);
}

double HighDetailVehicle::GetSuspensionDamage() const {
    constexpr double perTenDegrees = 5.729577951308232;
    double most = 0;
    for (const HighDetailWheel& wheel : wheels) most = std::max(most, wheel.bend);
    return std::clamp(most * perTenDegrees, 0.0, 1.0);
}
