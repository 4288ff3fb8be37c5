// Which sessions of a weekend are run: the boxes that switch them, and the pictures that mark the others.
#pragma once

#include "ui/widgets/checkbox.h"
#include "ui/widgets/picture.h"

enum class WeekendSession { practice1, practice2, practice3, practice4, warmup, qualifying, race };

// Its strings, if it has any, are drawn at offset pair 4: for off, for on, and for a game mode that has no
// choice of sessions.
class Options_SBSessionCheckBox : public Options_CheckBox {
  public:
    explicit Options_SBSessionCheckBox(WeekendSession which) : session(which) {}

    void UpdateCheckBox() override;
    int OnPress() override;
    void Draw() override;

  private:
    const WeekendSession session;
};

// Shows while its session is switched off.
class Options_Picture_Active_Session : public Options_Picture {
  public:
    explicit Options_Picture_Active_Session(WeekendSession which) : session(which) {}

    void OnPageEnter() override { UpdatePicture(); }
    void UpdatePicture() override;

  private:
    const WeekendSession session;
};
