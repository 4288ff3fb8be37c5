// The player's contacts: riding along walls, and running into other vehicles. A contact with a vehicle
// is judged a moment later, by what has become of the other party.
#include <algorithm>
#include <cmath>

#include "foundation/text.h"
#include "foundation/units.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/settings/plrfile.h"
#include "racecontrol/results/results.h"
#include "racecontrol/rules/drivingchecks.h"
#include "racecontrol/rules/ruletools.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "vehicle/vehicle.h"

// --- walls ----------------------------------------------------------------------------------------

void VehicleScoring::NoteWallContact(const Vec3& normal) {
    Expect(HoldsSteps());
    constexpr float steepestGround = 0.5f;
    if (!IsDrivenByPlayer(*slot) || std::abs(normal.y) > steepestGround) return;
    const float push = std::abs(Dot(slot->vehicle->acceleration, normal)) / gravityF;
    wallRiding.push = std::max(wallRiding.push.value_or(0), push);
}

void CheckWallRiding(VehicleScoring& scoring, const Waypoint& waypoint, std::optional<float> push) {
    constexpr float slowest = 15;           // m/s
    constexpr float straightest = 0.0002f;  // 1/m
    WallRidingWatch& watch = scoring.wallRiding;
    if (!push || -scoring.slot->vehicle->localVelocity.z <= slowest ||
        std::abs(waypoint.lines.front().turnCurvature) <= straightest) {
        watch.continuous = 0;
        return;
    }
    const float gain = std::sqrt(std::max(*push, 0.f)) * VehicleScoring::checkInterval;
    watch.continuous += gain;
    watch.thisLap += gain;
    if (watch.continuous <= steward->rules.wallRidingContinuous &&
        watch.thisLap <= steward->rules.wallRidingCumulative)
        return;

    watch.continuous = watch.thisLap = 0;
    if (game->IsRaceSession()) {
        if (std::exchange(watch.warned, true))
            scoring.GivePenalty("Riding Wall", stopGoPenalty, Penalty::usualSeconds);
        else
            scoring.ShowWarning("Riding Wall");
    } else if (IsQualifyingSession() && scoring.lapTiming == lapTimed) {
        scoring.lapTiming = lapInvalid;
        field::ShowMessage("Lap Time Will Not Count: Riding Wall");
    }
}

// --- vehicles -------------------------------------------------------------------------------------

void VehicleScoring::NoteVehicleContact(const VehicleSlot& other) {
    Expect(HoldsSteps());
    if (!IsDrivenByPlayer(*slot) || other.IsSafetyCar() || !RulesApply(FlagRules::penalties)) return;
    constexpr float lightest = 1;         // m/s of closing speed: less is rubbing
    constexpr float severeSpeed = 20;     // m/s that make a severity of 1
    constexpr float betweenOffences = 5;  // s: one accident is one offence
    const float now = field::Now();
    if (conduct.suspect != ConductWatch::nobody || now < conduct.lastOffence + betweenOffences) return;

    // Only the one who drives towards the other is to blame.
    const Vehicle &own = *slot->vehicle, &hit = *other.vehicle;
    const Vec3 towards = (hit.position - own.position).Normalized();
    const float ownShare = Dot(own.velocity, towards), otherShare = -Dot(hit.velocity, towards);
    const float closing = ownShare + otherShare;
    if (closing < lightest || ownShare <= otherShare) return;
    const float severity = std::min(closing, ownShare) / severeSpeed;
    conduct.suspect = other.index;
    conduct.incident = {now, severity, other.vehicle->GetHeadingCosine(), otherShare / ownShare};
    AddResultsStreamEntry("Incident", {},
                          FormatText("%s(%d) reported contact (%.2f) with %s", slot->GetDriverName().c_str(),
                                     slot->index, double(severity), other.GetDriverName().c_str()));
}

void VehicleScoring::CheckUnsportsmanlike(float now) {
    Expect(HoldsSteps());
    constexpr float delay = 1.5f;  // s
    const ConductWatch::Incident& incident = conduct.incident;
    if (conduct.suspect == ConductWatch::nobody || now < incident.time + delay) return;
    const VehicleSlot& other = dynMan->slots[size_t(std::exchange(conduct.suspect, ConductWatch::nobody))];
    if (other.GetControlMode() != aiKinematic && other.GetControlMode() != remoteVehicle) return;

    constexpr float fullSpin = 0.7f;
    const float spin = std::clamp(incident.heading - other.vehicle->GetHeadingCosine(), 0.f, fullSpin);
    const float blame = incident.ratio > 0 ? 1 - std::sqrt(incident.ratio) : 1;
    const float score = incident.severity + blame * spin;
    const float sensitivity = playerFile->Current().unsportsmanlikeSensitivity;
    if (score <= sensitivity) return;

    constexpr std::string_view reason = "Unsportsmanlike Driving";
    if (conduct.offences >= 2)
        Disqualify(reason);
    else if (game->IsRaceSession() && (score > 2 * sensitivity || conduct.offences > 0))
        GivePenalty(reason, stopGoPenalty, Penalty::usualSeconds);
    else
        ShowWarning(reason);
    ++conduct.offences;
    conduct.lastOffence = now;
}
