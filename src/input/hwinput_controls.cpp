// The controls: what they are bound to, the sample of them in every step, and the copy for each frame.
#include <algorithm>
#include <cmath>

#include "game/dynman.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "game/pluginmanager.h"
#include "input/controller.h"
#include "input/controltable.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "vehicle/vehicle.h"

namespace {

// Plug-ins are asked for controls in this order; each pair is the first and the last of a range.
constexpr std::pair<Control, Control> pluginOrder[] = {
    {CC_Throttle, CC_Wipers},
    {CC_ToggleAIControl, CC_PassengerSelect},
    {CC_DisplayMode, CC_DisplayMode},
    {CC_PitRequest, CC_PitRequest},
    {CC_PitMenuUp, CC_PitMenuDecrementValue},
    {CC_LookLeft, CC_LookRight},
    {CC_RearLook, CC_RearLook},
    {CC_DisplayVehicleLabels, CC_DisplayVehicleLabels},
    {CC_InstantReplay, CC_RestartRace},
    {CC_ToggleFreeLook, CC_ZeroFreeLook},
    {CC_LookUp, CC_LookRollRight},
    {CC_AdjustSeatFore, CC_ToggleOverlays},
    {CC_RealtimeChat, CC_RealtimeChat},
    {CC_QuickChat01, CC_QuickChat12},
    {CC_Screenshot, CC_AlternateEsc},
    {CC_SteeringHelp, CC_AutoClutch},
    {CC_SharedMemUp, CC_SharedMemCancel},
    {CC_ViewNextVehicle, CC_Camera_ZoomOut},
    {CC_Toggle_HWPlugin, CC_Toggle_HWPlugin},
    {CC_VoiceChat_PTT, CC_VoiceChat_PTT},
    {CC_CameraChange, CC_CameraChange},
    {CC_ResetFFB, CC_ResetFFB},
    {CC_ToggleMFDA, CC_ToggleMFDH},
    {CC_MessageHistory, CC_MessageHistory},
};
// Counts at compile time how many ranges each control falls into. A control that is left out would
// never be offered to a plug-in, and one that lies in two ranges would be asked for twice in a
// sample; either stops the build. A range written backwards covers nothing, so its controls show
// up as left out.
constexpr bool IsEachAskedOnce() {
    std::array<int, controlCount> times{};
    for (const auto& [first, last] : pluginOrder)
        for (int control = first; control <= last; ++control) ++times[size_t(control)];
    return std::ranges::all_of(times, [](int count) { return count == 1; });
}
static_assert(IsEachAskedOnce(), "every control needs its place in the order");

// The plug-in has to be among those of the vehicle in the player's slot. The check for an active
// vehicle comes first because the slot's vehicle is dereferenced right after it.
bool MayControlPlayerVehicle(const PluginRecord& plugin) {
    return IsPlayerVehicleActive() && std::ranges::count(dynMan->GetPlayerSlot()->vehicle->plugins, &plugin);
}

}  // namespace

// --- bindings -------------------------------------------------------------------------------------

const InputElement* HWInput::GetInputElement(ControlAssignment assignment) const {
    // The keys take the first 256 places, indexed by scan code, and each joystick has a block of
    // JoystickElement::count places after them. Devices count from 1, so element 3 of device 2 is
    // at 256 + count + 3. An assignment to neither gives null.
    if (assignment.IsKey()) return &elements[size_t(assignment.element)];
    if (!assignment.IsOnJoystick()) return nullptr;
    return &elements[size_t(scanCodeCount + (assignment.device - 1) * JoystickElement::count +
                            assignment.element)];
}

// SetDefaultControlModes calls this with the lock already held, so the lock must be one that the
// same thread can take again.
void HWInput::BindControl(Control control, TriggerMode mode) {
    const std::lock_guard held(lock);
    const ControlAssignment assignment = controller->assignments[control].current;
    controls[control].Bind(assignment, GetInputElement(assignment), mode);
}

void HWInput::SetDefaultControlModes() {
    const std::lock_guard held(lock);
    for (const ControlInfo& control : GetControlsInFileOrder()) {
        // With gearSelectButtonHold off, a gear button counts only in the sample in which it goes
        // down. With it on, the gears keep the mode of the control table, like other controls.
        const bool gearOnPress =
            control.id >= CC_Gear_R && control.id <= CC_Gear_9 && !controller->gearSelectButtonHold;
        BindControl(control.id, gearOnPress ? TriggerMode::OnPress : control.mode);
    }
}

void HWInput::SetDefaultKeyModes() {
    keyboard.SetDrivingKeyModes();
    for (const ControlEntry& control : controls) control.ApplyKeyMode(keyboard);
}

// --- samples and frames ---------------------------------------------------------------------------

void HWInput::Sample(double step, double time) {
    // The order matters: the devices deliver their values, the elements derive presses and repeats
    // from them, the controls read the elements, and plug-ins have the last word before the result
    // goes into the ring.
    const std::lock_guard held(lock);
    keyboard.Poll(float(step));
    for (JoystickDevice& joystick : joysticks)
        if (joystick.HasDevice()) joystick.Update(time);
    for (InputElement& element : elements) element.Update(float(step));
    for (ControlEntry& control : controls) control.Sample();
    ApplyPluginControls();
    ring.Push(time, controls);
}

void HWInput::ApplyPluginControls() {
    // Sample holds the input lock here. Code that needs both locks must take them in this order
    // too, or the two threads can block each other.
    const std::lock_guard held(pluginManager->lock);
    for (const std::unique_ptr<PluginRecord>& plugin : pluginManager->GetPlugins()) {
        if (!pluginManager->ShouldCall(*plugin) || !plugin->object->HasHardwareControl()) continue;
        const bool allowed = MayControlPlayerVehicle(*plugin);
        for (const auto& [first, last] : pluginOrder)
            for (int id = first; id <= last; ++id) {
                // The value is read afresh for each plug-in, so a later one is offered what an
                // earlier one has left there.
                ControlEntry& control = controls[size_t(id)];
                double value = control.value;
                // A plug-in is asked even if it may not control the vehicle; its answer is then
                // dropped.
                const bool answered =
                    plugin->object->OverrideControl(GetControlInfo(Control(id)).name, value);
                // The test comes after the conversion to float, as a double such as 1e300 is
                // finite but does not fit into a float.
                if (answered && allowed && std::isfinite(float(value))) control.SetValue(float(value));
            }
    }
}

void HWInput::TakeFrameInput() {
    const std::lock_guard held(lock);
    keyboard.TakeFrame();
    for (JoystickDevice& joystick : joysticks) joystick.TakeFrame();
    // Elements collect presses over the samples since the last frame and hand them over here, so a
    // key that went down and up between two frames is still noticed.
    for (InputElement& element : elements) element.TakeFrame();
    for (ControlEntry& control : controls) control.TakeFrame();
}

double HWInput::GetSampleTime(double simulationTime) const {
    // When the simulation thread does not pace the steps, there is no jitter to even out: each step has just
    // taken its own sample.
    if (!physicsThread->IsRunning()) return ring.GetNewestTime();
    // Moves the time on by the steps that the thread is ahead of the game: with the thread at step
    // 503 and the game at 500, by three step lengths.
    return simulationTime +
           double(physicsThread->GetTime().stepCount - game->GetStepCounter()) * Game::stepLength;
}

// A caller that passes exactly the frame's time gets the copy made for the frame; any other time
// is looked up in the ring. Both go through the same shaping.
VehicleControls HWInput::ReadControlsAtTime(double time, float step) {
    const VehicleControls raw =
        time == frameTime ? ReadFrameControls(controls) : ring.Read(GetSampleTime(time));
    return shaping.Shape(raw, controls, step);
}

float HWInput::GetForceFeedbackValue() const { return forceFeedback->GetSteeringOutput(); }

float GetControlValue(int32_t control) { return hwInput->GetControl(control).value; }
bool IsControlActive(int32_t control) { return hwInput->GetControl(control).HasSampleEdge(); }
// Unlike GetControlValue, this stays the same until the next TakeFrameInput, however many samples
// are taken meanwhile.
float GetFrameControlValue(int32_t control) { return hwInput->GetControl(control).frameValue; }
bool IsFrameControlActive(int32_t control) { return hwInput->GetControl(control).HasFrameEdge(); }
bool IsControlAssigned(int32_t control) { return hwInput->GetControl(control).element != nullptr; }

// Reads the controller's assignment, not the bound control, so a changed assignment shows here
// even before BindControl has run.
std::string GetControlDescription(int32_t control) {
    return controller->assignments[size_t(control)].current.GetDescription();
}
