#include "screens/multiplayer/chatwidgets.h"

#include "game/vehicleslot.h"
#include "screens/menustate.h"
#include "screens/multiplayer/serverlist.h"
#include "screens/session/gridselection.h"
#include "ui/optionsscreens.h"
#include "ui/widgets/textinputbox.h"

namespace {
constexpr int chatRows = 80;
}

void Options_ChatOutput::OnPageEnter() { Options_MultiGameList::newGameList = true; }

void Options_ChatOutput::Initialize() {
    maxRows = chatRows;
    Layout();
}

void Options_SessionChatList::OnPageEnter() { Options_MultiGameList::newGameList = true; }

void Options_SessionChatList::Initialize() {
    maxRows = chatRows;
    Layout();
}

void Options_ComboChatOutput::DrawList() {
    if (menuState.comboChatView == 0) Options_SessionChatList::DrawList();
}

void ClearMultiChatOutputs() {
    for (Options_ChatList* list : optionsScreens->FindGizmos<Options_SessionChatList>()) list->ClearItems();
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
