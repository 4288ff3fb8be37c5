// Readings beside a replay.
#pragma once

#include "screens/widgettype.h"
#include "ui/widgets/text.h"

// One value of the vehicle that the cameras view.
class Options_ReplayText : public Options_Text {
  public:
    explicit Options_ReplayText(WidgetType widgetType) : type(widgetType) { translate = false; }

    void Update() override;

  private:
    const WidgetType type;
};

// How far the picture lies behind the session.
class Options_TextValueInstantReplayStatus : public Options_Text {
  public:
    void Update() override;
};
