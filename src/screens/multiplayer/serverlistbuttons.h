// The buttons of the server list: they fetch it, stop that, sort it and add to it.
#pragma once

#include <string>

#include "multiplayer/browser/serverbrowser.h"
#include "ui/widgets/clickbutton.h"

class Options_MultiRefreshList : public Options_ClickButton {
  public:
    int OnClick() override;
};

class Options_MultiRefreshStop : public Options_ClickButton {
  public:
    int OnClick() override;
};

[[nodiscard]] std::string DescribeQuery();  // how much of the server list has been fetched

class Options_MultiAddServer : public Options_ClickButton {
  public:
    int OnClick() override;
};

// Sorts the list by one column. Every click on any of these buttons also reverses the direction.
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
