// Joining a server from the menus, the buttons of the server list, and the texts that tell how both go.
#pragma once

#include <string>

#include "multiplayer/browser/serverbrowser.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/text.h"

// That of the server that would be joined now.
void ShowPasswordOfChosenServer();
// The selected server, else the address that was typed. False, and the player is told, when no join begins.
bool JoinChosenServer();
void JoinFromAnyPage();  // by the join button if one shows; else the same, and its page is shown
void FollowAdmission();  // a join has succeeded: on to the choice of a vehicle

// While it or an `Options_JoinProgress` shows, the server's answer leads on to the choice of a vehicle, or to
// the page that tells why not. To enter its page is to give up the join.
class Options_JoinButton : public Options_ClickButton {
  public:
    void OnPageEnter() override;
    int OnClick() override { return JoinChosenServer() ? handled : refused; }
    void UpdateButton() override;

  private:
    std::string knownAddress;
};

class Options_JoinProgress : public Options_Text {
  public:
    void Update() override;
};

class Options_JoinFailureMessage : public Options_Text {
  public:
    void OnPageEnter() override;
};

// --- the list ---

class Options_MultiRefreshList : public Options_ClickButton {
  public:
    int OnClick() override;
};

class Options_MultiRefreshStop : public Options_ClickButton {
  public:
    int OnClick() override;
};

[[nodiscard]] std::string DescribeQuery();  // how far the list has come

class Options_MultiAddServer : public Options_ClickButton {
  public:
    int OnClick() override;
};

// Every click, on whichever of them, turns the direction round.
class Options_MultiSortButton : public Options_ClickButton {
  public:
    explicit Options_MultiSortButton(ServerBrowserState::Column sortedBy) : column(sortedBy) {}

    int OnClick() override;

  private:
    const ServerBrowserState::Column column;
};

class Options_MultiBookmarkButton : public Options_ClickButton {
  public:
    void OnPageEnter() override;
};

class Options_MultiRefreshFriends : public Options_ClickButton {
  public:
    int OnClick() override;
};
