// Buttons with which a player asks something of the server or of the others.
#pragma once

#include "screens/widgettype.h"
#include "ui/widgets/clickbutton.h"

// A button that rests for a while after a click, so that nobody floods the others.
class Options_RestingButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;

  protected:
    Options_RestingButton(WidgetType widgetType, float seconds) : type(widgetType), restTime(seconds) {}
    virtual bool IsOffered() const = 0;
    virtual void Send() const = 0;

    const WidgetType type;

  private:
    const float restTime;  // s
    float countdown = 0;   // s
};

// Calls a vote or answers one. Only a dedicated server holds votes.
class Options_MultiVote : public Options_RestingButton {
  public:
    explicit Options_MultiVote(WidgetType widgetType) : Options_RestingButton(widgetType, 1) {}

  private:
    bool IsOffered() const override;
    void Send() const override;
    bool NamesADriver() const;
};

// Sends the player's setup to the selected driver, else to all. The button that asks for a replay sends
// nothing, since no server answers that.
class Options_MultiAction : public Options_RestingButton {
  public:
    explicit Options_MultiAction(WidgetType widgetType) : Options_RestingButton(widgetType, 3) {}

  private:
    bool IsOffered() const override;
    void Send() const override;
};

// Shows the page that CAPTION2 names, to an administrator.
class Options_Button_GotoAdminPage : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
};
