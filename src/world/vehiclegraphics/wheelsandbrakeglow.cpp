// The wheels as they are drawn: where they stand, how they blur, the look of their tyres, and glowing brakes.
#include "foundation/units.h"
#include "scene/instance.h"
#include "scene/mesh.h"
#include "world/vehiclegraphics/vehiclefittings.h"

void PlaceWheels(VehicleGraphics& graphics) {
    for (size_t i = 0; i < graphics.wheels.size(); ++i) {
        WheelGraphics& wheel = graphics.wheels[i];
        wheel.tyre.Place();
        wheel.spindle.Place();
        const float glow = graphics.effects.wheels[i].brakeGlow;
        if (std::exchange(wheel.appliedGlow, glow) == glow) continue;
        const uint32_t alpha = uint32_t(RoundFloatToInt(std::clamp(glow, 0.f, 1.f) * 254));
        for (Mesh* mesh : wheel.glowMeshes)
            if (mesh) mesh->SetAllVertexColors(alpha << 24 | 0xFFFFFF);
    }
    for (const AuxTyre& aux : graphics.fittings->auxTyres) {
        const WheelGraphics& wheel = graphics.wheels[aux.wheel];
        aux.instance->SetPositionAndOrientation(wheel.tyre.position + aux.offset, wheel.tyre.angles);
        if (const Instance* tyre = wheel.tyre.instance) {
            const bool on = wheel.tyre.attached;  // without its wheel the extra tyre would hang in the air
            aux.instance->SetVisibility(on && tyre->IsVisible(), on && tyre->IsRendered(), true);
        }
        aux.instance->SetTextureAnimationFrame(wheel.textureFrame);
    }
}

void VehicleGraphics::SetWheelTransforms(int index, const Vec3& position, const Matrix33& tyre,
                                         const Matrix33& spindle) {
    WheelGraphics& wheel = wheels.at(size_t(index));
    wheel.tyre.SetPose(position - originOffset, tyre);
    wheel.spindle.SetPose(position - originOffset, spindle);
}

void VehicleGraphics::SetSimpleWheelPose(int wheel, const Vec3& position, float camber) {
    Matrix33 orientation;
    orientation.SetRotationYZ(0, camber);
    SetWheelTransforms(wheel, position, orientation, orientation);
}

void VehicleGraphics::SetWheelBlurFrame(int index, float spin) {
    const CockpitInfo& info = fittings->info;
    const float rpm = std::fabs(spin) * 30 / piF;
    int blur = std::clamp(info.wheelSpeedAnims - 1, 0, int(info.wheelSpeedRPM.size()));
    while (blur > 0 && !(rpm > info.wheelSpeedRPM[size_t(blur - 1)])) --blur;
    WheelGraphics& wheel = wheels.at(size_t(index));
    const int frame = blur + wheel.compoundFrame;
    if (std::exchange(wheel.textureFrame, frame) != frame && wheel.tyre.instance)
        wheel.tyre.instance->SetTextureAnimationFrame(frame);
}

void VehicleGraphics::SetTyreCompound(int wheel, int variant) {
    constexpr int mostFrames = 128;
    const CockpitInfo& info = fittings->info;
    wheels.at(size_t(wheel)).compoundFrame =
        std::clamp(variant, 0, std::clamp(info.graphicalTireCompounds, 1, mostFrames) - 1) *
        std::clamp(info.wheelSpeedAnims, 1, mostFrames);
}
