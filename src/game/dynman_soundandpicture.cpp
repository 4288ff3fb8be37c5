// What the vehicles hand to graphics and sound.
#include "game/dynman.h"
#include "game/framelock.h"
#include "game/physicsthread.h"
#include "input/controls.h"
#include "input/hwinput.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "sound/vehiclesound.h"
#include "vehicle/vehicle.h"
#include "world/vehiclegraphics/vehiclegraphics.h"
#include "world/vidman.h"

namespace {

// The audible values of a frame state, copied so that no step has to wait for the sound device.
class Noises {
  public:
    void Take(const FrameState& frame) {
        source = {frame.position, frame.orientation,      frame.velocity,        frame.engineSpeed,
                  frame.throttle, frame.drivenWheelSpeed, frame.drivetrainTorque};
        throttleCut = frame.throttleCut, brake = frame.brake;
        for (const FrameWheelRecord& wheel : frame.wheels) {
            const Vec3 place(wheel.pose.position);
            const auto spin = float(std::fabs(wheel.pose.spin));
            fastestSpin = std::max(fastestSpin, spin);
            jolts.Add(std::fabs(wheel.springSpeed), place);
            dirt.Add(wheel.pickup * spin, place);
            pickup += wheel.pickup;
        }
        cueCount = std::min(frame.cues.size(), cues.size());
        std::copy_n(frame.cues.begin(), cueCount, cues.begin());
    }

    void Feed(VehicleSound& sound, float throttleShare) const {
        const float throttleBefore = sound.source.throttle;
        sound.source = source;
        sound.source.throttle = std::lerp(throttleBefore, source.throttle, throttleShare);
        if (throttleCut > 0)
            sound.TriggerEffect(SoundSlot::tractionControl, 1, std::min(throttleCut, 1.f), 1);
        sound.UpdateBrakes(fastestSpin, brake);
        sound.UpdateSuspension(jolts.places, jolts.sum, jolts.most);
        sound.UpdateDirtyTires(dirt.sum, pickup, dirt.places);
        for (const SoundCue& cue : std::span(cues).first(cueCount))
            if (cue.atWheels)
                sound.TriggerEffectAt(cue.kind, cue.group, cue.volume, cue.frequency, cue.position);
            else
                sound.TriggerEffect(cue.kind, cue.group, cue.volume, cue.frequency);
    }

  private:
    struct OfWheels {
        float sum = 0, most = 0;
        Vec3 places;  // the sum of the wheels' places, each times its wheel's value
        void Add(float value, const Vec3& place) {
            sum += value, most = std::max(most, value), places += place * value;
        }
    } jolts, dirt;
    VehicleSound::Source source;
    float throttleCut = 0, brake = 0, fastestSpin = 0, pickup = 0;
    std::array<SoundCue, FrameState::maxCues> cues;
    size_t cueCount = 0;
};

// Among other cars an AI driver corrects his throttle several times a second. The sound of his engine follows
// the mean throttle, or it would stutter.
float ShareOfNewThrottle(const VehicleSlot& slot) {
    constexpr double evenedOver = 0.2;  // s
    return slot.IsPlayer() && slot.vehicle->graphics->controlMode != aiKinematic
               ? 1
               : 1 - float(std::exp(-vidMan->frameTime / evenedOver));
}

}  // namespace

void DynMan::UpdateVehicleFrame(VehicleSlot& slot) {
    Expect(!physicsThread->IsCurrentThread());
    Vehicle& car = *slot.vehicle;
    Noises noises;
    {
        const std::lock_guard lock(car.frameStateLock);
        car.graphics->TakeFrameState(car.frameState, vidMan->graphicsTime);
        // Drops the samples that the graphics have taken.
        for (FrameWheelRecord& wheel : car.frameState.wheels)
            wheel.firstSample = (wheel.firstSample + std::exchange(wheel.usedSamples, 0)) %
                                int(FrameWheelRecord::sampleCount);
        noises.Take(car.frameState);
    }
    noises.Feed(*car.sound, ShareOfNewThrottle(slot));
    car.graphics->Update();
    // From the driver's seat the engine is heard on the side where it is.
    car.sound->enginePosition.x =
        car.graphics->viewMode == VehicleViewMode::cockpit ? car.engineSoundPosition.x : 0;
    if (&slot != playerSlot) return;
    if (GetFrameControlValue(CC_Horn) >= 0.5f) car.sound->TriggerEffect(SoundSlot::horn, 1, 1, 1);
    if (seatMoving) car.sound->TriggerEffect(SoundSlot::seat, 1, 1, 1);
    if (mirrorMoving) car.sound->TriggerEffect(SoundSlot::mirror, 1, 1, 1);
}

void DynMan::UpdateFrame() {
    Expect(!physicsThread->IsCurrentThread());
    for (VehicleSlot* slot : slotMap) UpdateVehicleFrame(*slot);
    if (IsSafetyCarInUse()) UpdateVehicleFrame(GetSafetyCar());
    const FrameLock lock;
    for (VehicleSlot* slot : slotMap)
        slot->pitState->UpdateCrews(float(vidMan->frameTime), float(vidMan->graphicsTime));
}
