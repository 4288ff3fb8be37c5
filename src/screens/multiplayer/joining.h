// Joining a server from the menus, as a driver or to watch, and the texts that tell how that goes.
#pragma once

#include <string_view>

#include "screens/settings/settingspinbox.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/text.h"

// That of the server that would be joined now.
void ShowPasswordOfChosenServer();
void ShowPasswordOfPage();  // every frame, by each widget that names the own game or a server
// The selected server, else the address that was typed. False, and the player is told, when no join begins.
bool JoinChosenServer();
void InitiateMultiplayerJoin(Options_BaseGizmo* caller);  // the command of a widget, or of none
void JoinFromAnyPage();  // by the join button if one shows; else the same, and its page is shown

// Every frame before a session, whatever page shows: the server's answer leads on to the choice of a vehicle,
// or to the page that tells why not.
void FollowJoin();
void FollowAdmission();  // a join has succeeded
void EnterHostsSession();
// The page that has just been entered gives up the join: it is for choosing a server or for another race.
[[nodiscard]] bool HasTurnedFromJoin();

class Options_JoinButton : public Options_ClickButton {
  public:
    int OnClick() override { return JoinChosenServer() ? handled : refused; }
    void UpdateButton() override { ShowPasswordOfPage(); }
};

// What the menus show of the state of a join or of a question for servers.
[[nodiscard]] std::string_view OrBlank(std::string_view status);

class Options_JoinProgress : public Options_Text {
  public:
    void Update() override;
};

class Options_JoinFailureMessage : public Options_Text {
  public:
    void OnPageEnter() override;
};

class Options_SpinBoxMultiGameSpectate : public Options_BoolSpinBox {
  public:
    Options_SpinBoxMultiGameSpectate();

    void UpdateInput() override;  // off where the selected server admits only drivers
};
