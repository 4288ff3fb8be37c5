// The list of saved replays, and the buttons that play, rename and delete the selected one.
#pragma once

#include "ui/widgets/clickbutton.h"
#include "ui/widgets/scrollingselect.h"

// The saved replays. The list reads the folder anew every few seconds. A row's data is its file.
class Options_ReplayList : public Options_ScrollingSelect {
  public:
    Options_ReplayList() { translateItems = false; }

    void OnPageEnter() override { refreshCountdown = 0; }
    void Apply() override;
    void Update() override;
    void OnSelect(const Options_SelectBoxItem& row) override;

    void Rebuild(std::string nameToSelect);

  private:
    float refreshCountdown = 0;  // s
};

// Is disabled while no replay is selected. A click only leads to the question before deleting.
class Options_ToDeleteReplayButton : public Options_ClickButton {
  public:
    void UpdateButton() override;
};

class Options_DeleteReplayButton : public Options_ClickButton {
  public:
    int OnClick() override;
};

class Options_PlayReplayButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;

  private:
    void StartPlayback();

    bool playPending = false;  // playback begins once no session is loaded
};

class Options_ButtonReplayRename : public Options_ClickButton {
  public:
    enum Kind { confirm, select };  // the button beside the new name; the one that leads to it
    explicit Options_ButtonReplayRename(Kind ownKind) : kind(ownKind) {}

    int OnClick() override;
    void UpdateButton() override;

  private:
    int Rename();

    const Kind kind;
};

// When the file that was started could not be loaded: ends the session, says why, and shows the list again.
void LeaveFailedReplay(Options_Screens& screens);
