// Game controllers and their force-feedback effects. Any thread, but one at a time.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

class Window;

// Controllers can be used while a `DeviceLibrary` exists. Window messages then tell when one is plugged in or
// pulled out.
class DeviceLibrary {
  public:
    [[nodiscard]] static std::unique_ptr<DeviceLibrary> Start();  // none when the host has no such service
    ~DeviceLibrary();

  private:
    DeviceLibrary() = default;
};

// Keeps the desktop's own keys from the desktop while the window has the focus.
void GrabKeyboard(Window& window, bool on);

// --- effects --------------------------------------------------------------------------------------
inline constexpr int controllerAxes = 8;

// Levels are -10000 to 10000 of what the device can do, times in microseconds.
struct EffectDescription {
    enum Kind { constant, sine, square, triangle, sawtoothUp, sawtoothDown, spring, damper, friction };
    static constexpr int32_t fullLevel = 10000;
    static constexpr uint32_t forEver = UINT32_MAX;

    struct Condition {
        int32_t offset = 0;
        int32_t positiveCoefficient = 0, negativeCoefficient = 0;
        int32_t positiveSaturation = 0, negativeSaturation = 0;
    };
    struct Axis {
        int index = 0;
        int32_t direction = 0;  // where a force above 0 comes from: with 1 it pushes towards the low end
        Condition condition{};  // of springs, dampers and friction
    };

    Kind kind = constant;
    int axisCount = 0;
    std::array<Axis, controllerAxes> axes;
    uint32_t duration = forEver;
    uint32_t fadeTime = 0;      // at its end
    int32_t level = 0;          // a constant force, or the middle of a wave
    int32_t magnitude = 0;      // of a wave
    uint32_t period = forEver;  // of a wave

    void AddAxis(const Axis& axis) { axes[size_t(axisCount++)] = axis; }
    bool IsCondition() const { return kind >= spring; }
};

// An effect on a device. Destroying this object takes it off the device.
class Effect {
  public:
    virtual ~Effect() = default;
    // Gives the effect other values, while it plays too. Its kind cannot change.
    virtual bool Change(const EffectDescription& description) = 0;
    virtual bool Start() = 0;
    virtual void Stop() = 0;
};

// The motors of a controller.
class ForceDevice {
  public:
    virtual ~ForceDevice() = default;
    [[nodiscard]] virtual bool IsActuator(int axis) const = 0;
    [[nodiscard]] virtual bool TakeOver() = 0;  // sets full gain and switches its own centring off
    // None when the device cannot play it.
    [[nodiscard]] virtual std::unique_ptr<Effect> CreateEffect(const EffectDescription& description) = 0;
};

// --- controllers ----------------------------------------------------------------------------------
struct ControllerInfo {
    enum Kind { wheel, other, pad };

    int32_t id = 0;  // a new one each time the controller is plugged in
    std::string name;
    uint16_t vendor = 0, product = 0;
    Kind kind = other;
    int axes = 0, buttons = 0;  // how many it has

    bool operator==(const ControllerInfo&) const = default;
};
[[nodiscard]] std::vector<ControllerInfo> ListGameControllers();

// What is moved and pressed. The numbers on a pad are the same whatever its make: axes 0 and 1 are the left
// stick, 3 and 4 the right one, 2 and 5 the triggers; hat 0 is the cross; the buttons begin with the four on
// its face (lower, right, left, upper) and the shoulders.
struct ControllerState {
    static constexpr int32_t centred = -1;

    std::array<float, controllerAxes> axes{};                         // 0 to 1; 0 for an axis that it lacks
    std::array<int32_t, 4> hats{centred, centred, centred, centred};  // 1/100 degree, clockwise from up
    std::array<bool, 32> buttons{};
};

class GameController {
  public:
    [[nodiscard]] static std::unique_ptr<GameController> Open(int32_t id);  // none when it is gone
    [[nodiscard]] std::optional<ControllerState> Read();                    // none once it is pulled out
    [[nodiscard]] std::unique_ptr<ForceDevice> OpenForceDevice();           // none without motors

  private:
    GameController() = default;
    std::shared_ptr<void> joystick;  // shared with effects, which may outlive this object
    std::shared_ptr<void> pad;       // the same controller, opened as a game pad; none for other kinds
};

}  // namespace platform
