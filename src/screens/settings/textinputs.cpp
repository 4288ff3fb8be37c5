#include "screens/settings/textinputs.h"

#include <algorithm>

#include "ai/driver/tracklearning.h"
#include "game/settings/plrfile.h"
#include "input/controller.h"
#include "input/hwinput.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "screens/menustate.h"
#include "screens/multiplayer/joining.h"
#include "screens/multiplayer/passwords.h"
#include "screens/multiplayer/serverlist.h"
#include "ui/chatlist.h"
#include "ui/optionsscreens.h"

namespace {

constexpr int chatSize = 126, lobbyChatSize = 191;

bool IsQuickChat(WidgetType type) { return IsBetween(type, TextInput_QuickChat_01, TextInput_QuickChat_12); }

OptionsTextInput::Plan GetPlan(WidgetType type) {
    using enum Options_TextInputBox::InputMode;
    if (IsQuickChat(type))
        return {anyCharacter, chatSize, nullptr,
                &playerFile->quickChat[size_t(type - TextInput_QuickChat_01)]};
    switch (type) {
        case TextInput_NewControllerName:
            return {fileName, 128, &menuState.newControllerName, nullptr, 17};
        case TextInput_NewProfileName:
            return {fileName, 24, &menuState.newProfileName, nullptr, 17};
        case TextInput_MultiGameName:
            return {anyCharacter, 26, &menuState.gameName, nullptr, 15};
        case TextInput_MultiGamePassword:
            return {anyCharacter, 15, &typedPasswords.shown};
        case TextInput_Multi_Host_IP_Address:
            return {address, 32, &menuState.hostAddress, &mpFile->defaultIPAddress};
        case TextInput_Multi_IP_Matchmaker:
            return {address, 32, &menuState.matchmakerAddress, &mpFile->matchmakerAddress};
        case TextInput_Multi_ChatInput:
        case TextInput_Multi_LobbyChatInput:
            return {anyCharacter, chatSize};
        case TextInput_Multi_AddFriend:
            return {anyCharacter, 24, &menuState.friendName};
        case TextInput_RenameReplay:
            return {fileName, 32, &menuState.replayName};
        case TextInput_Multi_FilterValue:
            return {.filter = anyCharacter, .setting = &mpFile->filterSecondOperand};
        case TextInput_ServerMOTD:
            return {anyCharacter, 96, nullptr, &mpFile->motd};
        case TextInput_PlayerName:
            return {.setting = &playerFile->playerName, .widestText = 17};
        case TextInput_BirthDate:
            return {.filter = anyCharacter, .setting = &playerFile->birthDate};
        case TextInput_Location:
            return {.filter = anyCharacter, .setting = &playerFile->location};
        default:
            return {anyCharacter};
    }
}

}  // namespace

bool OptionsTextInput::IsTextInput(WidgetType type) {
    return IsBetween(type, TextInput_NewControllerName, TextInput_QuickChat_12) &&
           type != TextInput_Garage_SaveFile;
}

OptionsTextInput::OptionsTextInput(WidgetType widgetType) : type(widgetType), plan(GetPlan(type)) {
    inputMode = plan.filter;
    fitText.assign(plan.widestText, 'W');
    password = type == TextInput_Multi_OV_Password || type == TextInput_MultiGamePassword;
    clearOnEdit = !plan.setting && type != TextInput_Multi_OV_Password && type != TextInput_Multi_OV_Email;
    keepFocus = IsBetween(type, TextInput_Multi_ChatInput, TextInput_Multi_AddFriend);
    stopOnActionResult = type == TextInput_NewProfileName;
}

void OptionsTextInput::Initialize() {
    Options_TextInputBox::Initialize();
    const std::string known = typedPasswords.shown;
    plan.buffer ? SetBuffer(*plan.buffer, plan.size) : SetMaxLength(plan.size);
    if (type == TextInput_MultiGamePassword) typedPasswords.shown = known;
    if (type == TextInput_MultiGameName) ShowGameName();
}

void OptionsTextInput::OnPageEnter() {
    Options_TextInputBox::OnPageEnter();
    if (plan.setting) ShowSetting();
    if (IsQuickChat(type)) hwInput->BuildControlNames();
    // Suggests the name of the new device: a set of controls with that name is found by itself from then on.
    if (type == TextInput_NewControllerName)
        SetTextAndDefault(std::exchange(controller->notedDeviceName, {}));
    if (type == TextInput_Multi_LobbyChatInput) SetMaxLength(lobbyChatSize);
    // The first profile is made only after the menus, so the game may not have its name yet.
    if (type == TextInput_MultiGameName && GetText().empty()) ShowGameName();
    if (type == TextInput_NewProfileName || type == TextInput_MultiGameName ||
        (type == TextInput_Multi_ChatInput && visible && !disabled))
        TakeKeyboardFocus();
}

// Shows the setting anew when it has changed: another profile may be loaded while the page shows.
void OptionsTextInput::UpdateInput() {
    if (plan.setting && plan.setting->current != knownSetting) ShowSetting();
    if (type == TextInput_MultiGameName || type == TextInput_Multi_Host_IP_Address) ShowPasswordOfPage();
    // The first start needs a name, so it can still be typed after Escape or a click elsewhere.
    if (type == TextInput_NewProfileName && !screens->GetKeyFocus() && page && page->escapeTarget.empty() &&
        !screens->builderSettings.active)
        TakeKeyboardFocus();
}

// A typed address replaces the server that is selected in the list.
bool OptionsTextInput::OnKeys(KeyCodes keys) {
    const std::string before = GetText();
    const bool used = Options_TextInputBox::OnKeys(keys);
    if (type == TextInput_Multi_Host_IP_Address && GetText() != before) DropServerSelection();
    return used;
}

void OptionsTextInput::OnCommit() {
    StoreSetting();
    if (type == TextInput_Multi_ChatInput) SendChatLine();
    if (type == TextInput_Multi_ChatInput || (type == TextInput_Multi_LobbyChatInput && HasKeyFocus()))
        StartEditing(true);
}

void OptionsTextInput::Apply() {
    StoreSetting();
    if (type == TextInput_Multi_FilterValue && mpFile->filterSecondOperand.current.starts_with('*'))
        mpFile->filterSecondOperand.Set("");  // "*" stands for all servers, as an empty value does
}

// --- settings -------------------------------------------------------------------------------------

void OptionsTextInput::ShowGameName() {
    const std::string& name = mpFile->defaultGameName;
    SetTextAndDefault((name.empty() ? playerFile->GetDriverName() : name).substr(0, size_t(plan.size - 1)));
}

// A value that is too long for the field shows as nothing, and stays until something is typed.
void OptionsTextInput::ShowSetting() {
    knownSetting = plan.setting->current;
    SetTextAndDefault(int(knownSetting.size()) < plan.size ? knownSetting : "");
}

void OptionsTextInput::StoreSetting() {
    if (!plan.setting || GetText() == defaultText || plan.setting->current != knownSetting) return;
    if (IsGivenUp()) return ShowSetting();  // Escape has emptied only the box
    plan.setting->Set(GetText());
    if (IsQuickChat(type)) hwInput->BuildControlNames();
    ShowSetting();
}

// --- chat -----------------------------------------------------------------------------------------

bool OptionsTextInput::IsChatShown() const {
    return menuState.comboChatView == 0 ||
           std::ranges::none_of(screens->FindGizmos<Options_ChatList>(), [](const Options_ChatList* list) {
               return FindWidgetType(list->typeName) == APP_Selbox_ComboCharOutput;
           });
}

void OptionsTextInput::SendChatLine() const {
    if (HasKeyFocus() && IsChatShown() && (IsNetworkGame() || IsTrackLearningMode()))
        NetChat::PostTypedLine(GetText());
}
