// The effects that a controller is given, for a car whose state the test sets.
#include "input/forcefeedback.h"

#include "game/dynman.h"
#include "game/osman.h"
#include "game/pluginmanager.h"
#include "inputtest.h"
#include "platform/tweakbar.h"
#include "vehicle/advancedvehiclemodelbase.h"
#include "vehicle/vehicle.h"
#include "world/terrainmaterial.h"

namespace {

using Description = platform::EffectDescription;

// An effect that notes what it is told: the library's virtual controllers have no motors that push.
struct NotedEffect : platform::Effect {
    std::vector<NotedEffect*>& list;
    Description description;
    bool playing = false;
    int starts = 0, changes = 0;

    NotedEffect(std::vector<NotedEffect*>& into, const Description& first) : list(into), description(first) {
        list.push_back(this);
    }
    ~NotedEffect() override { std::erase(list, this); }
    bool Change(const Description& changed) override { return description = changed, ++changes; }
    bool Start() override { return ++starts, playing = true; }
    void Stop() override { playing = false; }
};

struct NotingMotors : platform::ForceDevice {
    std::vector<NotedEffect*>& list;
    explicit NotingMotors(std::vector<NotedEffect*>& into) : list(into) {}
    bool IsActuator(int axis) const override { return axis < 2; }
    bool TakeOver() override { return true; }
    std::unique_ptr<platform::Effect> CreateEffect(const Description& description) override {
        return std::make_unique<NotedEffect>(list, description);
    }
};

struct SetTorque : AdvancedVehicleModelBase {
    double torque = 0;
    double GetForceFeedbackTorque() const override { return torque; }
};

class Forces : public InputTest {
  protected:
    Forces() {
        car.model.reset(model);
        car.hasPhysicsModel = true;
        car.controlMode = localPhysics;
        car.velocity = {0, 0, -30};
        dynMan->SetPlayerSlot(&dynMan->slots[0]), dynMan->SetViewedSlot(&dynMan->slots[0]);
        kerb.roadSound = TerrainMaterial::rumble, gravel.roadSound = TerrainMaterial::gravel;
        controller->ApplyDefaultAssignments(Controller::firstJoystickSet);
        controller->rumbleStripMagnitude.SetClamped(0.2f);
    }
    ~Forces() override { hwInput->Exit(); }

    void PlugWheel(const VirtualController::Make& make = {}) {
        device.emplace(make);
        hwInput->Reinitialise();
        hwInput->joysticks[0].motors = std::make_unique<NotingMotors>(effects);
        forceFeedback->ResetEffects();
    }
    // The first effect of a kind. Two have a constant force: the steering force lasts, and a jolt `ends`.
    NotedEffect* Find(Description::Kind kind, bool ends = false) const {
        const auto found = std::ranges::find_if(effects, [&](const NotedEffect* effect) {
            return effect->description.kind == kind &&
                   (effect->description.duration != Description::forEver) == ends;
        });
        return found == effects.end() ? nullptr : *found;
    }
    void Roll(float spin, std::array<const TerrainMaterial*, 4> surfaces = {}) {
        for (size_t i = 0; i < 4; ++i) car.wheels[i].spinSpeed = spin, car.wheels[i].surface = surfaces[i];
        forceFeedback->Step();
    }

    Vehicle& car = *dynMan->slots[0].vehicle;
    SetTorque* model = new SetTorque;
    TerrainMaterial kerb, gravel;
    std::optional<VirtualController> device;
    std::vector<NotedEffect*> effects;
};

TEST_F(Forces, TheTorqueIsShapedByTheSettings) {
    const struct {
        std::vector<float> torques;
        float output;
        float speed = 30, sensitivity = 1, blend = 0;
        int filter = 0;
    } cases[] = {
        {.torques{2}, .output = 1},
        {.torques{-0.5f}, .output = -0.25f, .sensitivity = 0},
        {.torques{-0.5f}, .output = -0.75f, .sensitivity = 2},
        {.torques{1}, .output = 0.65f, .speed = 2},
        {.torques{2, 2}, .output = 0.5f, .blend = 1},
        {.torques{2, 1.95f}, .output = 0.2f, .blend = 1},
        {.torques{0.6f, 0, 0.3f}, .output = 0.25f, .filter = 2},
        {.torques{NAN, 0.3f}, .output = 0.2f, .filter = 1},
    };
    for (const auto& [torques, expected, speed, sensitivity, blend, filter] : cases) {
        controller->steeringTorqueSensitivity.SetClamped(sensitivity);
        controller->steeringTorqueExtrapBlend.SetClamped(blend);
        controller->steeringTorqueFilter.SetClamped(filter);
        SteeringForce force;
        float output = 0;
        for (const float torque : torques) output = force.Step(torque, speed);
        EXPECT_NEAR(output, expected, 1e-5);
    }
}

TEST_F(Forces, TheSteeringForceReachesTheWheelAsOftenAsItMay) {
    PlugWheel();
    controller->steeringEffectsStrength.SetClamped(-5000);
    controller->skipUpdates.SetClamped(2);
    model->torque = 0.5;
    for (int i = 0; i < 7; ++i) forceFeedback->Step();
    const NotedEffect& steering = *Find(Description::constant);
    EXPECT_EQ(steering.description.level, -2500);
    EXPECT_EQ(steering.description.axes[0].direction, -1);  // levels above 0 push to the right
    EXPECT_EQ(steering.changes, 2);
    EXPECT_EQ(steering.starts, 1);
    EXPECT_EQ(hwInput->GetForceFeedbackValue(), 0.5f);
}

TEST_F(Forces, APluginOfTheCarMayReplaceIt) {
    struct : PluginObject {
        bool OverrideForceFeedback(double& value) override { return value = 0.25, true; }
    } plugin;
    PluginRecord& record = *pluginManager->GetPlugins().emplace_back(std::make_unique<PluginRecord>());
    record.object = &plugin;
    PlugWheel();
    for (const int level : {0, 2500}) {
        forceFeedback->Step();
        EXPECT_EQ(Find(Description::constant)->description.level, level);
        car.plugins = {&record};
    }
    pluginManager->GetPlugins().clear();
}

TEST_F(Forces, SpringsFollowTheirAxesAndIgnoredControllersKeepOnlyThose) {
    controller->AxisZoneOf(0, 1).current.centre = 0.75f;
    PlugWheel();
    const Description springs = Find(Description::spring)->description;
    EXPECT_EQ(springs.axes[0].condition.positiveCoefficient, 0);     // steering
    EXPECT_EQ(springs.axes[1].condition.negativeCoefficient, 1000);  // throttle
    EXPECT_EQ(springs.axes[1].condition.positiveCoefficient, 3000);  // brake
    EXPECT_EQ(springs.axes[1].condition.offset, 5000);
    EXPECT_EQ(Find(Description::damper)->description.axes[0].condition.negativeSaturation, 1000);

    controller->ignoreControllers.SetClamped(1);
    forceFeedback->ResetEffects();
    ASSERT_EQ(effects.size(), 1u);
    EXPECT_EQ(effects[0]->description.axes[0].condition.positiveCoefficient, 2000);
    controller->ffbType.SetClamped(ffbOff);
    forceFeedback->ResetEffects();
    EXPECT_TRUE(effects.empty());
}

TEST_F(Forces, EndWhileThePlayerDoesNotSteer) {
    PlugWheel();
    const std::function<void(bool)> interruptions[] = {
        [](bool on) { game->SetPaused(on); },
        [&](bool on) { car.controlMode = on ? aiKinematic : localPhysics; },
        [](bool on) { dynMan->SetViewedSlot(&dynMan->slots[on]); },
        [](bool on) { dynMan->SetPlayerSlot(on ? nullptr : &dynMan->slots[0]); },
    };
    for (const auto& interrupt : interruptions)
        for (const bool on : {true, false}) {
            interrupt(on);
            forceFeedback->Step();
            EXPECT_EQ(effects.empty(), on);
        }
}

TEST_F(Forces, AHitJoltsOnceFromItsSide) {
    PlugWheel();
    const NotedEffect& jolt = *Find(Description::constant, true);
    for (int i = 0; i < 2; ++i) forceFeedback->AddExternalForce({6000, 0, 8000}, {});
    forceFeedback->Step(), forceFeedback->Step();
    EXPECT_EQ(jolt.starts, 1);
    EXPECT_EQ(jolt.description.level, 3000);
    EXPECT_EQ(jolt.description.axes[0].direction, 6000);
    EXPECT_EQ(jolt.description.axes[1].direction, -8000);
}

TEST_F(Forces, AKerbShakesAndPulls) {
    PlugWheel();
    const NotedEffect& rumble = *Find(Description::sine);
    Roll(78.54f, {&kerb});
    EXPECT_NEAR(rumble.description.period, 100000, 1);
    EXPECT_EQ(rumble.description.magnitude, 2000);
    EXPECT_EQ(rumble.description.level, 3000);
    Roll(80, {&kerb});  // too small a change to feel
    EXPECT_EQ(rumble.changes, 1);
    Roll(3.9f, {&kerb});
    EXPECT_EQ(rumble.description.magnitude, 0);
    Roll(80, {&gravel});
    EXPECT_FALSE(rumble.playing);
    Roll(80, {&kerb, &kerb, &gravel});
    EXPECT_TRUE(rumble.playing);
    EXPECT_EQ(rumble.description.level, 0);
}

TEST_F(Forces, APadRumblesOnGravelAndRestsWhenPaused) {
    controller->ffbType.SetClamped(ffbGamepad);
    device.emplace(VirtualController::Make{.rumbles = true});
    hwInput->Reinitialise();
    model->torque = 0.5;  // a pad cannot push, so it hums
    Roll(150, {&gravel});
    EXPECT_NEAR(device->lightMotor, 0.08 + 0.06, 0.001);
    EXPECT_EQ(device->heavyMotor, 0);
    Roll(150);  // the change of surface is a jolt
    EXPECT_NEAR(device->heavyMotor, 0.3, 0.001);
    game->SetPaused(true);
    forceFeedback->Step();
    EXPECT_EQ(device->heavyMotor + device->lightMotor, 0);

    game->SetPaused(false);
    Roll(150, {&gravel});
    device.reset();  // pulled out while it shakes
    Roll(100, {&gravel});
    osMan->PumpMessages();
    Frame();
    Roll(50, {&gravel});
    EXPECT_EQ(hwInput->GetUsedJoystickCount(), 0);
}

TEST_F(Forces, TheToolBarRemakesTheEffects) {
    PlugWheel();
    forceFeedback->OpenTweakBar(), forceFeedback->OpenTweakBar();
    EXPECT_EQ(forceFeedback->GetTweakBarRect()->Width(), 250);
    platform::ToolBar& bar = *platform::FindToolBar("FFBBar");
    EXPECT_EQ(bar.ListEntries().size(), 9u);
    ASSERT_TRUE(bar.SetValue("Resistance Type", 1));
    EXPECT_TRUE(Find(Description::friction) && !Find(Description::damper));
    hwInput->Post();
    EXPECT_FALSE(forceFeedback->IsTweakBarOpen());
}

// --- range and lights, on files like those of the host's drivers ----------------------------------

TEST_F(Forces, AWheelGetsItsRangeAndItsLights) {
    const std::string wheel = "hid\\0003:046D:C29B.0007\\";
    const auto light = [&](int i) { return wheel + "leds\\wheel::RPM" + std::to_string(i) + "\\brightness"; };
    root.Write(wheel + "range", "900\n");
    for (int i = 1; i <= 5; ++i) root.Write(light(i), "0\n");
    hwInput->Enter();
    PlugWheel({.vendor = 0x046D, .product = 0xC29B});
    EXPECT_EQ(root.Read(wheel + "range"), "270\n");
    EXPECT_TRUE(hwInput->SetWheelRange(540));
    EXPECT_EQ(hwInput->GetWheelRange(), 540);
    root.Write(wheel + "range", "900\n");  // by another program
    osMan->WindowProc({.kind = platform::WindowMessage::keyboardFocus, .value = 1});
    EXPECT_EQ(root.Read(wheel + "range"), "540\n");

    car.revLimit = 1000;
    for (const auto& [speed, lit] :
         {std::pair{730, "10000"}, {860, "11100"}, {980, "11111"}, {700, "00000"}}) {
        car.engineSpeed = float(speed);
        forceFeedback->Step();
        std::string lights;
        for (int i = 1; i <= 5; ++i) lights += root.Read(light(i))[0];
        EXPECT_EQ(lights, lit);
    }
}

TEST_F(Forces, OtherWheelsHaveAFixedRangeOrAreAskedDirectly) {
    EXPECT_FALSE(hwInput->SetWheelRange(540));
    root.Write("hid\\0003:046D:C295.0001\\uevent", "");
    root.Write("hid\\0003:044F:B66E.0002\\range", "900\n");
    hwInput->Enter();
    PlugWheel({.vendor = 0x046D, .product = 0xC295});
    hwInput->SetWheelRange(540);
    EXPECT_EQ(hwInput->GetWheelRange(), 270);
    PlugWheel({.vendor = 0x044F, .product = 0xB66E});
    EXPECT_TRUE(hwInput->SetWheelRange(540));
    EXPECT_EQ(hwInput->GetWheelRange(), 540);
    PlugWheel({.vendor = 0x044F, .product = 0x0001});
    EXPECT_FALSE(hwInput->SetWheelRange(540));
    EXPECT_EQ(hwInput->GetWheelRange(), std::nullopt);
}

}  // namespace
