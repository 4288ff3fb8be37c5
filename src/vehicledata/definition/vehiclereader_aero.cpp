// Reading the aerodynamic sections.
#include <cmath>

#include "foundation/text.h"
#include "foundation/units.h"
#include "vehicledata/definition/vehiclereader.h"

namespace {

void ReadPeakYaw(KeywordFile& file, std::string_view key, PeakYaw& yaw) {
    if (!TextEqualNoCase(file.Key(), key)) return;
    yaw.angle /= radiansPerDegree;
    file.Plain(key, yaw.angle, yaw.factor);
    yaw.angle *= radiansPerDegree;
}

}  // namespace

void VehicleDefinition::Reader::ReadWing(WingDefinition& wing, const std::string& prefix) {
    file.Numbers("FlapDrag", wing.FlapDrag);
    file.Numbers("FlapLift", wing.FlapLift);
    file.Numbers("FlapTimes", wing.FlapTimes);
    file.Limits().Numbers("FlapRules", wing.FlapRules);
    if (file.Numbers(prefix + "DragParams", wing.drag)) wing.present = true;
    file.Numbers(prefix + "LiftParams", wing.lift);
    file.Numbers(prefix + "DraftLiftMult", wing.draftLiftMult);
    file.Numbers(prefix + "LiftSideways", wing.yaw.sideways);
    ReadPeakYaw(file, prefix + "LiftPeakYaw", wing.yaw);
    wing.surface.Read(file, prefix);
    file.Numbers(prefix + "Center", wing.centre);
}

void VehicleDefinition::Reader::ReadFrontWing() {
    WingDefinition& wing = car.frontWing;
    while (file.NextKeyLine()) {
        ReadWing(wing, "FW");
        file.Numbers("FWMaxHeight", wing.FWMaxHeight);
        file.Numbers("FWLiftHeight", wing.FWLiftHeight[1]);
        file.Numbers("FWLiftHeightPlus", wing.FWLiftHeight);
        Adjustables({{GarageSetup::FW, "FW"}});
    }
}

void VehicleDefinition::Reader::ReadRearWing() {
    while (file.NextKeyLine()) {
        ReadWing(car.rearWing, "RW");
        Adjustables({{GarageSetup::RW, "RW"}});
    }
}

void VehicleDefinition::Reader::ReadFender(FenderDefinition& fender, GarageSetup::General flare) {
    while (file.NextKeyLine()) {
        if (file.Numbers("FenderCenter", fender.FenderCenter)) fender.present = true;
        file.Numbers("FenderDragParams", fender.drag);
        file.Numbers("FenderLiftParams", fender.lift);
        file.Numbers("FenderSideways", fender.yaw.sideways);
        file.Numbers("FenderDraftLiftMult", fender.FenderDraftLiftMult);
        ReadPeakYaw(file, "FenderPeakYaw", fender.yaw);
        Adjustables({{flare, "Fender"}});
    }
}

void VehicleDefinition::Reader::ReadBodyAero() {
    BodyAeroDefinition& body = car.body;
    DraftingDefinition& drafting = car.drafting;
    while (file.NextKeyLine()) {
        file.Numbers("BaseDropoff", drafting.BaseDropoff);
        file.Numbers("LeadingExponent", drafting.LeadingExponent);
        file.Numbers("FollowingExponent", drafting.FollowingExponent);
        file.Numbers("VehicleWidth", drafting.VehicleWidth);
        file.Numbers("SideEffect", drafting.SideEffect);
        file.Numbers("SideLeadingExponent", drafting.SideLeadingExponent);
        file.Numbers("SideFollowingExponent", drafting.SideFollowingExponent);
        file.Numbers("BodyDragBase", body.BodyDragBase);
        file.Numbers("BodyDragHeightAvg", body.BodyDragHeightAvg);
        file.Numbers("BodyDragHeightDiff", body.BodyDragHeightDiff);
        file.Numbers("BodyMaxHeight", body.BodyMaxHeight);
        file.Numbers("DraftBalanceMult", body.DraftBalanceMult);
        file.Numbers("BodyDraftLiftMult", body.BodyDraftLiftMult);
        body.surface.Read(file, "Body");
        file.Numbers("BodyCenter", body.BodyCenter);
        file.Numbers("RadiatorDrag", body.RadiatorDrag);
        file.Numbers("RadiatorLift", body.RadiatorLift);
        file.Numbers("RadiatorDraftFract", body.RadiatorDraftFract);
        file.Numbers("BrakeDuctDrag", body.BrakeDuctDrag);
        file.Numbers("BrakeDuctLift", body.BrakeDuctLift);
        Adjustables({{GarageSetup::Radiator, "Radiator"}, {GarageSetup::BrakeDuct, "BrakeDuct"}});
    }
}

void VehicleDefinition::Reader::ReadDiffuser() {
    DiffuserDefinition& d = car.diffuser;
    while (file.NextKeyLine()) {
        if (file.Numbers("DiffuserBase", d.base[0], d.base[2], d.base[3]) ||
            file.Numbers("DiffuserBasePlus", d.base))
            d.present = true;
        file.Numbers("DiffuserFrontHeight", d.frontHeight[1]);
        file.Numbers("DiffuserFrontHeightPlus", d.frontHeight);
        file.Numbers("DiffuserRake", d.DiffuserRake);
        if (file.Limits().Numbers("DiffuserLimits", d.firstLimit, d.secondLimit, d.rakeLimit))
            d.rakeLimit = std::fabs(d.rakeLimit);
        file.Numbers("DiffuserStall", d.DiffuserStall);
        file.Numbers("DiffuserDraftLiftMult", d.DiffuserDraftLiftMult);
        file.Numbers("DiffuserOffsetZ", d.DiffuserOffsetZ);
        file.Numbers("DiffuserSideways", d.yaw.sideways);
        ReadPeakYaw(file, "DiffuserPeakYaw", d.yaw);
        file.Numbers("DiffuserCenter", d.DiffuserCenter);
    }
}
