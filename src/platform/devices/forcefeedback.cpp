// Effects on the two kinds of motors: those that push along an axis, and those of a game pad, which only
// shake.
#include <SDL.h>

#include <algorithm>
#include <cmath>

#include "platform/devices.h"

namespace platform {

namespace {

using Description = EffectDescription;
using Joystick = std::shared_ptr<SDL_Joystick>;

// The host's drivers know forces in the plane of the first two axes.
constexpr int forceAxes = 2;

// Maps the level range to that of the library's integer: 5000 becomes 16383 as Sint16 and 32767 as
// Uint16. Levels beyond full are clamped first, and negative ones become 0 for an unsigned type.
template <class T>
T ScaleLevel(int32_t level) {
    constexpr int64_t full = Description::fullLevel, lowest = std::is_signed_v<T> ? -full : 0;
    return T(std::clamp<int64_t>(level, lowest, full) * std::numeric_limits<T>::max() / full);
}

// Fractions of a millisecond are dropped, so 2500 microseconds give 2 and 999 give 0. Long times
// stop at 32767 ms.
Uint16 Milliseconds(uint32_t microseconds) {
    return Uint16(std::min<uint32_t>(microseconds / 1000, INT16_MAX));
}

// --- wheels and sticks ----------------------------------------------------------------------------

SDL_HapticEffect Translate(const Description& description) {
    // In the order of `Kind`. The library has no square wave: a sine stands in for it.
    constexpr Uint16 types[] = {SDL_HAPTIC_CONSTANT, SDL_HAPTIC_SINE,       SDL_HAPTIC_SINE,
                                SDL_HAPTIC_TRIANGLE, SDL_HAPTIC_SAWTOOTHUP, SDL_HAPTIC_SAWTOOTHDOWN,
                                SDL_HAPTIC_SPRING,   SDL_HAPTIC_DAMPER,     SDL_HAPTIC_FRICTION};
    // The effect is a union, so only the member that fits the kind may be filled. Zeroing it
    // leaves every field not set below at 0.
    SDL_HapticEffect effect;
    SDL_zero(effect);
    // The members of the union are separate types that share these field names, hence the generic
    // parameter.
    const auto setCommon = [&](auto& part) {
        part.type = types[description.kind];
        // Endless effects must be told apart before the conversion, which would cut them to about
        // 33 seconds.
        part.length = description.duration == Description::forEver ? SDL_HAPTIC_INFINITY
                                                                   : Milliseconds(description.duration);
        part.direction.type = SDL_HAPTIC_CARTESIAN;
        for (int i = 0; i < description.axisCount; ++i)
            if (const Description::Axis& axis = description.axes[size_t(i)]; axis.index < forceAxes)
                part.direction.dir[axis.index] += axis.direction;
        // A vector of zeros has no direction, so the force falls back to the first axis.
        if (!part.direction.dir[0] && !part.direction.dir[1]) part.direction.dir[0] = 1;
    };

    if (description.IsCondition()) {
        SDL_HapticCondition& part = effect.condition;
        setCommon(part);
        for (int i = 0; i < description.axisCount; ++i) {
            const auto& [axis, direction, condition] = description.axes[size_t(i)];
            // Axes past the plane are left out, as in the direction above.
            if (axis >= forceAxes) continue;
            part.center[axis] = ScaleLevel<Sint16>(condition.offset);
            part.right_coeff[axis] = ScaleLevel<Sint16>(condition.positiveCoefficient);
            part.left_coeff[axis] = ScaleLevel<Sint16>(condition.negativeCoefficient);
            // Saturations are unsigned, so a negative one ends up as 0, while coefficients keep
            // their sign.
            part.right_sat[axis] = ScaleLevel<Uint16>(condition.positiveSaturation);
            part.left_sat[axis] = ScaleLevel<Uint16>(condition.negativeSaturation);
        }
    } else if (description.kind == Description::constant) {
        setCommon(effect.constant);
        effect.constant.level = ScaleLevel<Sint16>(description.level);
        effect.constant.fade_length = Milliseconds(description.fadeTime);
    } else {
        setCommon(effect.periodic);
        // Periods under 1000 microseconds would round down to 0, which is no wave at all.
        effect.periodic.period = std::max<Uint16>(Milliseconds(description.period), 1);
        effect.periodic.magnitude = ScaleLevel<Sint16>(description.magnitude);
        effect.periodic.offset = ScaleLevel<Sint16>(description.level);
    }
    return effect;
}

// An effect that lives on the device under `id`. Its share in the device keeps that open until the
// destructor has taken the effect off, even when the HapticDevice is gone.
class HapticEffect : public Effect {
  public:
    HapticEffect(std::shared_ptr<SDL_Haptic> device, int number) : haptic(std::move(device)), id(number) {}
    ~HapticEffect() override { SDL_HapticDestroyEffect(haptic.get(), id); }

    // Sends the whole description again under the same id, so fields that did not change must be
    // filled in too.
    bool Change(const Description& description) override {
        SDL_HapticEffect effect = Translate(description);
        return SDL_HapticUpdateEffect(haptic.get(), id, &effect) == 0;
    }
    // One run is enough for endless effects too, since their length is already infinite.
    bool Start() override { return SDL_HapticRunEffect(haptic.get(), id, 1) == 0; }
    void Stop() override { SDL_HapticStopEffect(haptic.get(), id); }

  private:
    std::shared_ptr<SDL_Haptic> haptic;
    int id;
};

// Hands out effects that share the open device. `actuators` counts the axes with a motor, starting
// from axis 0.
class HapticDevice : public ForceDevice {
  public:
    HapticDevice(std::shared_ptr<SDL_Haptic> device, int axes) : haptic(std::move(device)), actuators(axes) {}

    bool IsActuator(int axis) const override { return axis < actuators; }
    // A device that lacks gain or centring has nothing to set there. Only a failure to switch
    // centring off counts as failure.
    bool TakeOver() override {
        const unsigned features = SDL_HapticQuery(haptic.get());
        if (features & SDL_HAPTIC_GAIN) SDL_HapticSetGain(haptic.get(), 100);
        return !(features & SDL_HAPTIC_AUTOCENTER) || SDL_HapticSetAutocenter(haptic.get(), 0) == 0;
    }
    std::unique_ptr<Effect> CreateEffect(const Description& description) override {
        SDL_HapticEffect effect = Translate(description);
        const int id = SDL_HapticNewEffect(haptic.get(), &effect);
        return id < 0 ? nullptr : std::make_unique<HapticEffect>(haptic, id);
    }

  private:
    std::shared_ptr<SDL_Haptic> haptic;
    int actuators;
};

// --- game pads ------------------------------------------------------------------------------------

class RumbleEffect;

// The heavy motor stands for the first axis, the light one for the second. Each runs as fast as the sum of
// the effects on it asks, whatever their direction.
struct RumbleMotors {
    Joystick joystick;
    // Not owned: each effect enters itself when made and removes itself when destroyed, so no
    // pointer here outlives its effect.
    std::vector<const RumbleEffect*> effects;

    bool Run() const;
};

class RumbleEffect : public Effect {
  public:
    Description description;
    // On the clock of SDL_GetTicks64. 0 means stopped, UINT64_MAX without an end; Run plays those
    // whose end lies ahead.
    Uint64 endTime = 0;  // ms

    RumbleEffect(std::shared_ptr<RumbleMotors> on, const Description& what)
        : description(what), motors(std::move(on)) {
        motors->effects.push_back(this);
    }
    ~RumbleEffect() override {
        // The effect must leave the list before Run, or its share would still be in the sum.
        std::erase(motors->effects, this);
        motors->Run();
    }

    // Leaves `endTime` alone: a playing effect takes its new levels at once, a stopped one stays
    // silent.
    bool Change(const Description& changed) override {
        description = changed;
        return motors->Run();
    }
    bool Start() override {
        endTime = description.duration == Description::forEver
                      ? UINT64_MAX
                      : SDL_GetTicks64() + Milliseconds(description.duration);
        return motors->Run();
    }
    void Stop() override {
        endTime = 0;
        motors->Run();
    }

  private:
    std::shared_ptr<RumbleMotors> motors;
};

// Adds up all playing effects afresh, because a rumble call replaces the one before. With none
// playing, both levels are 0 and the motors stop.
bool RumbleMotors::Run() const {
    const Uint64 now = SDL_GetTicks64();
    Uint64 duration = UINT16_MAX;  // ms, the longest that the library takes
    int32_t levels[forceAxes] = {};
    for (const RumbleEffect* effect : effects) {
        if (effect->endTime <= now) continue;
        duration = std::min(duration, effect->endTime - now);
        const Description& description = effect->description;
        // A force without an end is meant to turn a wheel. A pad could only hum, through every bend.
        if (description.kind == Description::constant && description.duration == Description::forEver)
            continue;
        // A wave of magnitude 6000 around level -3000 adds 9000 to its motor. With another effect
        // of 4000 the sum is 13000, which ScaleLevel clamps to full speed.
        for (int i = 0; i < description.axisCount; ++i)
            if (const int axis = description.axes[size_t(i)].index; axis < forceAxes)
                levels[axis] += std::abs(description.level) + description.magnitude;
    }
    return SDL_JoystickRumble(joystick.get(), ScaleLevel<Uint16>(levels[0]), ScaleLevel<Uint16>(levels[1]),
                              Uint32(duration)) == 0;
}

// The motors of a pad. The device and its effects share one RumbleMotors, so effects go on working
// after the device object is destroyed.
class RumbleDevice : public ForceDevice {
  public:
    explicit RumbleDevice(Joystick joystick) { motors->joystick = std::move(joystick); }

    bool IsActuator(int axis) const override { return axis < forceAxes; }
    bool TakeOver() override { return true; }
    // Springs, dampers and friction answer to the position or movement of an axis, which shaking
    // cannot imitate, so they are refused. Other effects stay silent until Start.
    std::unique_ptr<Effect> CreateEffect(const Description& description) override {
        return description.IsCondition() ? nullptr : std::make_unique<RumbleEffect>(motors, description);
    }

  private:
    std::shared_ptr<RumbleMotors> motors = std::make_shared<RumbleMotors>();
};

}  // namespace

// Tries real force feedback first and falls back to rumble; a controller with neither gives none.
std::unique_ptr<ForceDevice> GameController::OpenForceDevice() {
    const Joystick handle = std::static_pointer_cast<SDL_Joystick>(joystick);
    if (SDL_Haptic* opened = SDL_HapticOpenFromJoystick(handle.get())) {
        // The deleter holds the controller's handle, so that the controller stays open as long as its motors.
        const std::shared_ptr<SDL_Haptic> haptic(opened, [handle](SDL_Haptic* h) { SDL_HapticClose(h); });
        // A wheel has its motor on the steering axis alone, so only axis 0 counts as an actuator.
        const bool wheel = SDL_JoystickGetType(handle.get()) == SDL_JOYSTICK_TYPE_WHEEL;
        // Without constant forces the motors cannot push. The haptic handle then closes at the end
        // of this block, and rumble gets its turn.
        if (SDL_HapticQuery(opened) & SDL_HAPTIC_CONSTANT)
            return std::make_unique<HapticDevice>(haptic, wheel ? 1 : forceAxes);
    }
    return SDL_JoystickHasRumble(handle.get()) ? std::make_unique<RumbleDevice>(handle) : nullptr;
}

}  // namespace platform
