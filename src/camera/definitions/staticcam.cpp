#include "camera/definitions/staticcam.h"

#include "camera/definitions/cameraentry.h"

namespace oxaCam {

const CameraTrigger* oxaStaticCam::FollowTriggers(const Vec3& target, float step) {
    constexpr float reach = 6;  // m
    float nearest = reach * reach;
    for (size_t i = 0; i < triggers.size(); ++i)
        if (const float distance = (target - triggers[i].position).LengthSquared(); distance < nearest)
            nearest = distance, current.activeTrigger = i;
    if (current.activeTrigger.value_or(triggers.size()) >= triggers.size()) return nullptr;

    const CameraTrigger& trigger = triggers[*current.activeTrigger];
    const auto ease = [&](float& angle, float goal) {
        if (goal > 0) angle = MoveToward(angle, goal, trigger.rate * std::fabs(step));
    };
    ease(fov.horizontal, trigger.targetFov.horizontal);
    ease(fov.vertical, trigger.targetFov.vertical);
    return &trigger;
}

void oxaStaticCam::Update(const CameraTarget& target) {
    FollowTriggers(target.position, target.step);
    SetFarShadowCasters(true);
}

// --- camera files ---------------------------------------------------------------------------------

void oxaStaticCam::BeginEntry() {
    position = orientation = {};
    triggers.clear();
}

void oxaStaticCam::ReadKey(CameraEntryReader& entry) {
    entry.Read("Position", position);
    entry.Read("Orientation", orientation);
    entry.Read("Groups", groups);

    if (CameraTrigger trigger; entry.Read("TRIGGER", trigger.position)) triggers.push_back(trigger);
    CameraTrigger ignored;
    CameraTrigger& latest = triggers.empty() ? ignored : triggers.back();
    entry.Read("TRIGGER_OFFSET", latest.targetOffset);
    entry.Read("TRIGGER_FOV", latest.targetFov.horizontal, latest.targetFov.vertical, latest.rate);

    entry.Read("ActivationLocation", zoneBeingRead.location);
    if (entry.Read("ActivationRadius", zoneBeingRead.radius)) zones.push_back(zoneBeingRead);
    // Files write "none" as the lowest number there is.
    if (Vec3 listener; entry.Read("ListenerPos", listener))
        listenerPosition = listener.x > -FLT_MAX / 2 ? std::optional(listener) : std::nullopt;
}

void oxaStaticCam::WritePlace(const CameraEntryWriter& entry, const FieldOfView& writtenFov) const {
    entry.Vector("Position", position);
    entry.Vector("Orientation", orientation);
    WriteCommonKeys(entry, writtenFov);
    for (const CameraTrigger& trigger : triggers) {
        entry.Vector("TRIGGER", trigger.position);
        entry.Vector("TRIGGER_OFFSET", trigger.targetOffset);
        entry.Vector("TRIGGER_FOV", {trigger.targetFov.horizontal, trigger.targetFov.vertical, trigger.rate});
    }
    for (const ActivationZone& zone : zones) {
        entry.Vector("ActivationLocation", zone.location);
        entry.Line("ActivationRadius=(%f)", zone.radius);
    }
}

void oxaStaticCam::WriteListener(const CameraEntryWriter& entry) const {
    if (listenerPosition)
        entry.Vector("ListenerPos", *listenerPosition);
    else
        entry.Line("ListenerPos=(%e, %e, %e)", -FLT_MAX, -FLT_MAX, -FLT_MAX);
    entry.Line("ListenerVol=(%f)", listenerVolume);
    entry.Line("RainVol=(%f)", rainVolume);
    entry.Line("Groups=%d", groups);
}

void oxaStaticCam::Write(SmartFile& file, int indentation) const {
    const CameraEntryWriter entry(file, indentation, "StaticCam=" + name);
    // Triggers change `fov` for a while: the file keeps the base lens.
    WritePlace(entry, triggers.empty() ? fov : lens.baseFov);
    WriteListener(entry);
}

}  // namespace oxaCam
