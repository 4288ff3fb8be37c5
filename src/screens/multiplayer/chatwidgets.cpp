#include "screens/multiplayer/chatwidgets.h"

#include "game/vehicleslot.h"
#include "screens/menustate.h"
#include "screens/session/selectedvehicle.h"
#include "ui/optionsscreens.h"
#include "ui/widgets/textinputbox.h"

void Options_ComboChatOutput::DrawList() {
    if (menuState.comboChatView == 0) Options_MultiChatOutput::DrawList();
}

void ClearMultiChatOutputs() {
    for (Options_ChatList* list : optionsScreens->FindGizmos<Options_MultiChatOutput>()) list->ClearItems();
}

int32_t* Options_ToggleComboChatOut::GetValuePointer() { return &menuState.comboChatView; }

int Options_Whisper::OnClick() {
    const VehicleSlot* target = FindSelectedVehicle();
    if (!target) return handled;
    for (Options_TextInputBox* input : screens->FindGizmos<Options_TextInputBox>(true)) {
        if (!input->HasName("TextInput_Multi_ChatInput")) continue;
        input->TakeKeyboardFocus();
        input->SetText("/whisper " + target->GetDriverName() + ' ');
    }
    return handled;
}
