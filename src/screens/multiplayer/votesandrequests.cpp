#include "screens/multiplayer/votesandrequests.h"

#include "multiplayer/netcomm.h"
#include "multiplayer/rules/noticetexts.h"
#include "multiplayer/rules/sharedsetups.h"
#include "racecontrol/field.h"
#include "screens/menustate.h"
#include "screens/session/selectedvehicle.h"

namespace {

// Hands the vote to the simulation thread, which sends it to the server.
void PostVote(int type, std::string_view text = {}) {
    GameEvent event;
    event.Init(Delivery::unrecorded, EventCategory::other, field::Now(), type, int(text.size()));
    event.PutText(0, text);
    PostEventCopy(event);
}

}  // namespace

int Options_RestingButton::OnClick() {
    if (countdown > 0 || !IsOffered()) return handled;
    countdown = restTime;
    Send();
    return handled;
}

void Options_RestingButton::UpdateButton() {
    SetDisabled(countdown > 0 || !IsOffered());
    countdown = std::max(countdown - GetFrameTime(), 0.0f);
}

// --- votes ----------------------------------------------------------------------------------------

bool Options_MultiVote::NamesADriver() const {
    return type == APP_Button_Multiplayer_Call_Vote_Kick || type == APP_Button_Multiplayer_Call_Vote_Ban;
}

bool Options_MultiVote::IsOffered() const {
    return netComm->SessionAllowsVoting() && (!NamesADriver() || FindSelectedVehicle());
}

void Options_MultiVote::Send() const {
    if (NamesADriver()) {
        const bool ban = type == APP_Button_Multiplayer_Call_Vote_Ban;
        PostVote(OtherEvent::KickVote,
                 (ban ? "/callvote ban " : "/callvote kick ") + FindSelectedVehicle()->GetDriverName());
    } else if (type >= APP_Button_Multiplayer_Vote_Yes) {
        PostVote(type == APP_Button_Multiplayer_Vote_Yes ? ControlMessage::voteYes : ControlMessage::voteNo);
    } else {  // the buttons that call a vote have the same order as their messages
        PostVote(ControlMessage::callNextSession + (type - APP_Button_Multiplayer_Call_Vote_Session));
    }
}

// --- others ---------------------------------------------------------------------------------------

bool Options_MultiAction::IsOffered() const {
    return IsNetworkGame() && (type != APP_Button_Multiplayer_Send_Setup || IsPlayerVehicleActive());
}

void Options_MultiAction::Send() const {
    if (type != APP_Button_Multiplayer_Send_Setup) return;
    game->RunOnMainThread([] {
        const VehicleSlot* target = FindSelectedVehicle();
        netComm->setups->SendPlayerSetup(target ? target->index : GameEvent::noSlot);
    });
}

int Options_Button_GotoAdminPage::OnClick() {
    GoToPage(caption2);
    return refused;
}

void Options_Button_GotoAdminPage::UpdateButton() { SetDisabled(!menuState.isAdmin); }
