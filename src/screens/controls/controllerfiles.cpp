#include "screens/controls/controllerfiles.h"

#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "platform/system.h"
#include "screens/appoptions.h"
#include "screens/controls/controlaxis.h"
#include "screens/controls/controlcapture.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"

namespace {

// A long name loses its first words, which tell the maker.
std::string NameJoystick(int index) {
    constexpr size_t longest = 35;
    const std::string name = hwInput->GetDeviceName(index).value_or("");
    if (!name.empty() && name.size() <= longest) return name;
    const size_t blank = name.empty() ? name.npos : name.find(' ', name.size() - longest - 1);
    return blank != name.npos ? name.substr(blank + 1) : FormatText("Controller %d", index + 1);
}

}  // namespace

int Options_AddControllerButton::OnClick() {
    if (menuState.newControllerName.empty()) return refused;  // Escape has emptied it in this frame
    const std::string name = SanitizeFileName(menuState.newControllerName), file = EscapeFileName(name);
    const std::string folder = MakePath(Folder::controllers);
    if (name.empty() || platform::FileExists(folder + file + ".ini")) {
        GetAppOptions()->SetStatusText(TranslateText("Controller file already exists"));
        GoToPage("CONTROLLER EXISTS PAGE");
        return refused;
    }
    const bool created = controller->CreateFile(folder, file, false);
    // Later changes go to the file that was written last, which must be the profile's own.
    if (!controller->CreateFile(playerFile->GetProfileFolder(), "Controller", false) || !created) {
        ShowGameMessage(TranslateText("Could not save the controls"), false);
        return refused;
    }
    controller->lastLoadedName = name;
    return handled;
}

void Options_AddControllerButton::UpdateButton() { SetDisabled(menuState.newControllerName.empty()); }

int Options_ButtonLoadController::OnClick() {
    if (controller->Load(menuState.controllerFileName)) return ApplyControllerSettings(), handled;
    ShowGameMessage(TranslateText("Could not load the controls"), false);
    return refused;
}

Options_BasicControlsSpinBox::Options_BasicControlsSpinBox()
    : Options_SBSpinBox(APP_SpinBox_GameOpt_BasicControls, controller->basicControls.current,
                        {Controller::keyboardSet, Controller::secondJoystickSet}) {}

void Options_BasicControlsSpinBox::Initialize() {
    strings = {"Custom", "Keyboard", NameJoystick(0), NameJoystick(1)};
    Options_SBSpinBox::Initialize();
}

void Options_BasicControlsSpinBox::OnPageEnter() {
    Options_SBSpinBox::OnPageEnter();
    Initialize();  // a controller may have been plugged in since
}

// Only a step applies a preset: showing one must not undo what the player has tuned since he chose it.
void Options_BasicControlsSpinBox::Step(bool up) {
    const int32_t preset = range.Next(*value, up);
    if (preset == *value) return;
    const bool isFirstController = preset == Controller::firstJoystickSet;
    if (isFirstController ? !controller->LoadForDevice()
                          : !controller->Load(EscapeFileName(SanitizeFileName(GetString(preset)))))
        controller->ApplyDefaultAssignments(preset);
    *value = preset;
    ++controlPages.changes;
    RefreshCaption();
}
