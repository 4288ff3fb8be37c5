// Answers for what is not built yet: the pieces that stand here are missing.
#include "input/controller.h"
#include "input/forcefeedback.h"
#include "input/hwinput.h"
#include "input/keyboard.h"

#include "foundation/tracelog.h"

// The steps that set up and take down the input only leave a line in the trace, which still shows
// the order in which they are called.
void HWInput::Enter() { TRACE(2, "Entered HWInput::Enter()"); }
void HWInput::Setup() { TRACE(2, "Entered HWInput::Setup()"); }
void HWInput::Init() { TRACE(2, "Entered HWInput::Init()"); }
void HWInput::Restart() { TRACE(2, "Entered HWInput::Restart()"); }
void HWInput::Update() {}
// Takes no sample, so nothing here changes the state of a control or an element.
void HWInput::Sample(double, double) {}
void HWInput::TakeFrameInput() {}
void HWInput::OnDeviceChange() {}
void HWInput::OnMouseMessage(const platform::WindowMessage&) {}
void HWInput::SetWheelRange() {}
void HWInput::Post() { TRACE(2, "Entered HWInput::Post()"); }
void HWInput::Exit() { TRACE(2, "Entered HWInput::Exit()"); }

void ForceFeedback::Step() {}
void ForceFeedback::ResetEffects() {}
float ForceFeedback::GetResetInterval() const { return 0; }

// No key counts as held, and the queries for controls below likewise report no value and no press.
bool IsKeyTriggered(int) { return false; }
float GetControlValue(int32_t) { return 0; }
bool IsControlActive(int32_t) { return false; }
bool IsFrameControlActive(int32_t) { return false; }

void Controller::LoadForProfile(std::string_view) {}
// Reports success without creating a file, as Save does, while LoadForDevice reports that it has
// loaded nothing.
bool Controller::CreateFile(std::string_view, std::string_view, bool) { return true; }
bool Controller::LoadForDevice() { return false; }
bool Controller::Save(std::string_view) { return true; }
bool IsKeyTyped(uint16_t) { return false; }
// An empty span, which a caller can loop over without a check.
std::span<const uint16_t> GetFrameTypedKeys() { return {}; }
// The defaults of VehicleControls: pedals and steering at 0, no switch pressed, and gear at -2,
// which means that no gear is chosen directly. A gear of 0 would ask for neutral.
VehicleControls HWInput::ReadControlsAtTime(double, float) { return {}; }
float HWInput::GetForceFeedbackValue() const { return 0; }
std::string GetControlDescription(int32_t) { return {}; }
bool Controller::IsNeutralConfigured() const { return false; }
void ShowMouseCursor() {}
void HideMouseCursor() {}
float GetFrameControlValue(int32_t) { return 0; }
// No control counts as assigned, which agrees with the empty text from GetControlDescription.
bool IsControlAssigned(int32_t) { return false; }
bool IsKeyTriggeredInFrame(int) { return false; }
bool IsKeyDownInFrame(int) { return false; }
void HWInput::SetDefaultControlModes() {}
void HWInput::SetDefaultKeyModes() {}
void ForceFeedback::AddExternalForce(const Vec3d&, const Vec3d&) {}
void MouseState::Confine(bool) {}
void KeyboardDevice::ConsumeKey(int) {}
void KeyboardDevice::FlushTypedKeys() {}
bool KeyboardDevice::IsKeyTriggered(int) const { return false; }
bool KeyboardDevice::IsKeyDown(int) const { return false; }
bool KeyboardDevice::IsKeyTriggeredInFrame(int, uint32_t) const { return false; }
bool KeyboardDevice::IsKeyDownInFrame(int) const { return false; }
