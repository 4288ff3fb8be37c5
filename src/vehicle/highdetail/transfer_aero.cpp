// Takes the aerodynamic parts over into the model, and applies their settings while driving.
#include "vehicle/highdetail/highdetailvehicle.h"
#include "vehicledata/definition/vehicledefinition.h"

namespace {

constexpr double smallest = 1.1754943508222875e-38;  // keeps a flap without times from dividing by 0

}  // namespace

// Clears the whole wing before filling it, so the centre and the setting must be given after this
// call. ApplySetting has to follow before Lift or Drag are used, because the current values and
// the flap offsets come from there.
void HighDetailVehicle::Wing::Setup(const WingDefinition& definition) {
    *this = {};
    present = definition.present;
    body.Set(definition.surface);
    yaw.Set(definition.yaw);
    draftLiftMult = definition.draftLiftMult;
    lift = definition.lift;
    drag = definition.drag;
    // The constant terms are kept a second time, so that what a crash later adds to lift[0] or
    // drag[0] can be told apart from the wing's own share.
    baseLift = lift[0], baseDrag = drag[0];
    flapLift = definition.FlapLift;
    flapDrag = definition.FlapDrag;
    flapMinThrottle = definition.FlapRules[0], flapMaxBrake = definition.FlapRules[1];
    // Times become rates: 0.5 opens at 2 per unit of time. A time of 0 or less is replaced by the
    // tiny bound and gives a finite rate of about 8.5e37.
    flapOpenRate = 1 / std::max(definition.FlapTimes[1], smallest);
    flapCloseRate = 1 / std::max(definition.FlapTimes[3], smallest);
}

// Call this again whenever lift or drag terms change, even with the same setting, since the
// current values and both offsets are derived from them.
void HighDetailVehicle::Wing::ApplySetting(double value) {
    setting = value;
    currentLift = Evaluate(lift, value);
    currentDrag = Evaluate(drag, value);
    // An open flap scales the wing's own forces, but not what a crash has added to them.
    openLiftOffset = (lift[0] - baseLift) * (1 - flapLift[1]) + flapLift[0];
    openDragOffset = (drag[0] - baseDrag) * (1 - flapDrag[1]) + flapDrag[0];
}

double HighDetailVehicle::Wing::Lift() const {
    return currentLift + flap * (flapLift[1] * currentLift + openLiftOffset - currentLift);
}

double HighDetailVehicle::Wing::Drag() const {
    return currentDrag + flap * (flapDrag[1] * currentDrag + openDragOffset - currentDrag);
}

void HighDetailVehicle::TransferAero(const GarageSetup& setup, const VehicleDefinition& definition) {
    for (int side = 0; side < 2; ++side) {
        const FenderDefinition& from = side == 0 ? definition.leftFender : definition.rightFender;
        AeroElement& fender = fenders[size_t(side)];
        fender.Setup(from);
        fender.centre = FromAxle(from.FenderCenter, true);
        fender.ApplySetting(
            setup.GetValue(side == 0 ? GarageSetup::LeftFenderFlare : GarageSetup::RightFenderFlare));
    }
    frontWing.Setup(definition.frontWing);
    // Wing::Setup has just cleared the centre, so it is placed afterwards.
    frontWing.centre = FromAxle(definition.frontWing.centre, true);
    frontWingMaxHeight = definition.frontWing.FWMaxHeight;
    frontWingGroundEffect = definition.frontWing.FWLiftHeight;
    // Adding cgHeight turns the height relative to the model's origin into one above the
    // underside, and the ride height of wheel 0 brings it above the ground: -0.25 + 0.3 + 0.05 =
    // 0.1.
    frontWingHeight = frontWing.centre.y + cgHeight + setup.GetValue(0, GarageSetup::RideHeight);
    defaultFrontWingHeight = frontWingMaxHeight;
    ApplyFrontWing(setup.GetValue(GarageSetup::FW));
    rearWing.Setup(definition.rearWing);
    rearWing.centre = FromAxle(definition.rearWing.centre, false);
    ApplyRearWing(setup.GetValue(GarageSetup::RW));

    const BodyAeroDefinition& body = definition.body;
    bodyAero = {};
    bodyAero.body.Set(body.surface);
    bodyAero.centre = FromAxle(body.BodyCenter, false);
    const double duct = setup.GetValue(GarageSetup::BrakeDuct);
    // The duct's share is part of the undamaged value, so a larger duct does not look like damage.
    bodyAero.drag = bodyAero.undamagedDrag = body.BodyDragBase + body.BrakeDuctDrag * duct;
    bodyAero.lift = bodyAero.undamagedLift =
        body.surface.directions[AeroSurface::Fore].y + body.BrakeDuctLift * duct;
    bodyAero.dragPerHeight = body.BodyDragHeightAvg;
    bodyAero.dragPerDifference = body.BodyDragHeightDiff;
    bodyAero.maxHeight = body.BodyMaxHeight;
    bodyAero.radiatorDrag = body.RadiatorDrag;
    bodyAero.radiatorLift = body.RadiatorLift;
    bodyAero.draftBalance = body.DraftBalanceMult;
    bodyAero.draftLiftMult = body.BodyDraftLiftMult;
    radiatorCoolingTerms = definition.engine.RadiatorCooling;
    radiatorDraft = body.RadiatorDraftFract;
    // Needs drag, lift, the radiator factors and the cooling terms, so it has to stay below their
    // assignments.
    ApplyRadiator(setup.GetValue(GarageSetup::Radiator));

    diffuser.definition = definition.diffuser;
    diffuser.yaw.Set(definition.diffuser.yaw);
    diffuser.centre = FromAxle(definition.diffuser.DiffuserCenter, false);
    diffuser.undamagedBase = definition.diffuser.base[0];
    readouts = {};
    nextReadout = 0;
}

void HighDetailVehicle::ApplyFrontWing(double value) { frontWing.ApplySetting(value); }
void HighDetailVehicle::ApplyRearWing(double value) { rearWing.ApplySetting(value); }

// Starts from the stored drag and lift and not from the current ones, so repeated calls do not add
// up: drag 0.3, radiator drag 0.01 and setting 3 give 0.33 every time. After a change to the
// stored values it must be called again for them to take effect.
void HighDetailVehicle::ApplyRadiator(double value) {
    radiatorSetting = value;
    bodyAero.currentDrag = bodyAero.drag + bodyAero.radiatorDrag * value;
    bodyAero.body.SetLift(bodyAero.lift + bodyAero.radiatorLift * value);
    radiatorCooling = radiatorCoolingTerms[0] + radiatorCoolingTerms[1] * value;
}

// Applies one setting of the whole car to the running model. A kind not listed is ignored without
// notice; settings of single wheels go through SetWheelSetupValue.
void HighDetailVehicle::SetSetupValue(int kind, double value) {
    switch (kind) {
        case GarageSetup::Wedge:
            return ApplyWedge(value);
        case GarageSetup::LeftFenderFlare:
            return fenders[0].ApplySetting(value);
        case GarageSetup::RightFenderFlare:
            return fenders[1].ApplySetting(value);
        case GarageSetup::RightTrackBar:
            return SetTrackBarHeight(value);
        case GarageSetup::FW:
            return ApplyFrontWing(value);
        case GarageSetup::RW:
            return ApplyRearWing(value);
        case GarageSetup::Radiator:
            return ApplyRadiator(value);
        default:
            return;
    }
}

// More wedge lengthens or shortens the rear left spring's pushrod.
void HighDetailVehicle::ApplyWedge(double value) {
    // Only the difference to the last wedge is applied, so repeating a value changes nothing. With
    // a rate of 0.001, going from 2 to 5 adds 0.003. The stored wedge must match what the rest
    // length already contains, or the error stays in for good.
    At(2).springRestLength += wedgePushrodRate * (value - wedge);
    wedge = value;
}

void HighDetailVehicle::SetTrackBarHeight(double value) {
    pmModelBar* const bar = model.FindBar("track_bar");
    // The setting is ignored unless a track bar joins the chassis and the rear axle.
    if (!bar || !rearAxle || !bar->Connects(chassis, rearAxle)) return;
    // The chassis may be at either end of the bar, and its end is the one to move. The new height
    // counts from trackBarHeight, not from the last position, so repeated calls do not add up.
    pmModelBarLink& link = bar->positiveBody == chassis ? *bar->positiveLink : *bar->negativeLink;
    link.localOffset.y = trackBarHeight + value;
    bar->ResetLength();
    bar->UpdateLinks();
}
