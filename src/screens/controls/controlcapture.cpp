#include "screens/controls/controlcapture.h"

#include "foundation/text.h"
#include "input/capture.h"
#include "input/controller.h"
#include "input/devices/keyboardlayout.h"
#include "input/hwinput.h"
#include "screens/controls/controlaxis.h"
#include "ui/optionsscreens.h"

namespace {

// These two controls only work the menus of plug-ins, so they may share an input with any other.
bool MayShare(int32_t control) { return control == CC_SharedMemSelect || control == CC_SharedMemCancel; }

// Resets the zone of a steering axis that was taken for a pedal's, because the wheel was still turned to one
// side when the other side was assigned.
void KeepWheelCentred() {
    const std::optional<ControlAxis> left = ControlAxis::Of(CC_SteerLeft),
                                     right = ControlAxis::Of(CC_SteerRight);
    if (!left || !right || left->joystick != right->joystick || left->axis != right->axis) return;
    AxisZone& zone = left->GetZone();
    if (zone.lowerStart <= zone.low || zone.upperStart >= zone.high) zone = {};
}

}  // namespace

// A key is assigned by its place on the keyboard, but it is shown with the letter that is printed on it: Y,
// where an American keyboard has Z.
std::string DescribeInput(const ControlAssignment& input) {
    constexpr uint16_t american = 0x0409;
    std::string text = input.GetDescription();
    if (const uint8_t own = input.IsKey() ? GetLocalKeyCap(input.element) : 0) {
        text = char(own);
        for (int key = ScanCode::minus; key <= ScanCode::slash; ++key)
            if (KeyboardLayoutTable::Find(american, uint16_t(key)) == own)
                text = ControlAssignment{0, key}.GetDescription();
    }
    return TranslateText(text.empty() ? "-EMPTY-" : text);
}

void ControlCapture::Start(Options_BaseGizmo& list, int32_t forControl) {
    returnPage = list.screens->GetCurrentPageName();
    if (!list.GoToPage("POPUP_CONTROL_SET")) return;
    control = forControl;
    firstPoll = true;
    Ask();
}

void ControlCapture::Ask() {
    state = State::waiting;
    firstLine = TranslateText("Press key or controller (ESC to skip) -") + ' ' +
                TranslateText(GetControlName(control));
    secondLine.clear();
}

void ControlCapture::Step(Options_BaseGizmo& prompt) {
    if (state == State::idle) return;
    if (!prompt.HasKeyFocus()) prompt.screens->SetKeyFocus(&prompt);
    const std::optional<ControlAssignment> input = CaptureAssignment(std::exchange(firstPoll, false));
    if (!input) return;
    if (state == State::waiting) return TakeInput(prompt, *input);
    if (input->device != 0) return;
    if (input->element == ScanCode::enter) return Commit(prompt);
    hwInput->keyboard.FlushTypedKeys();
    Ask();  // the old baseline stays: with a new one, a pedal that is let go would count as an input
}

void ControlCapture::TakeInput(Options_BaseGizmo& prompt, ControlAssignment input) {
    if (input.device == 0) input.element = KeyAssignmentFilter(input.element);
    if (input.element == reservedKey) return prompt.screens->AddStatusLine(TranslateText("Reserved Key"));
    captured = input;
    if (!ShowConflict()) Commit(prompt);
}

bool ControlCapture::ShowConflict() {
    int32_t other = 0;
    while (other < controlCount &&
           (other == control || controller->assignments[size_t(other)].current != captured))
        ++other;
    if (other == controlCount || MayShare(other) || MayShare(control) || captured.GetDescription().empty())
        return false;
    state = State::conflictShown;
    firstLine = DescribeInput(captured) + TranslateText(" is currently used for ") +
                TranslateText(GetControlName(other)) + TranslateText(".");
    secondLine = TranslateText("Press ") + DescribeInput({0, ScanCode::enter}) +
                 TranslateText(" to overwrite or ESC to retry.");
    return true;
}

void ControlCapture::Commit(Options_BaseGizmo& prompt) {
    state = State::idle;
    controller->assignments[size_t(control)].current = captured;
    controller->NoteDevice(captured);
    if (control == CC_SteerLeft || control == CC_SteerRight) KeepWheelCentred();
    ++controlPages.changes;
    Options_Screens& screens = *prompt.screens;
    screens.DropPopups();
    screens.ReleaseKeyFocus();
    hwInput->keyboard.FlushTypedKeys();
    screens.ShowPage(screens.FindPage(returnPage), false);
}
