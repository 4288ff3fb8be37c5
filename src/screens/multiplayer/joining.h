// Joining a server from the menus, as a driver or to watch, and the texts that tell how that goes.
#pragma once

#include <string_view>

#include "screens/settings/settingspinbox.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/text.h"

// Shows the password of the server that would be joined now.
void ShowPasswordOfChosenServer();
void ShowPasswordOfPage();  // called in every frame by the widgets that name the own game or a server
// Joins the selected server, else the one at the address that was typed. False when no join begins, and then
// the player is told why.
bool JoinChosenServer();
void InitiateMultiplayerJoin(Options_BaseGizmo* caller);  // a command of the menus; `caller` may be null
void JoinFromAnyPage();  // clicks the join button if one shows, else joins without it and shows the join page

// Called in every frame before a session, whatever page shows. The server's answer leads on to the choice of
// a vehicle, or to the page that tells why not.
void FollowJoin();
void FollowAdmission();  // called when a join has succeeded
void EnterHostsSession();
// Whether the page that has just been entered gives up the join, because it is for choosing a server or for
// another race.
[[nodiscard]] bool HasTurnedFromJoin();

class Options_JoinButton : public Options_ClickButton {
  public:
    int OnClick() override { return JoinChosenServer() ? handled : refused; }
    void UpdateButton() override { ShowPasswordOfPage(); }
};

// The text of a join's or a query's state, or a stand-in while there is none.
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
