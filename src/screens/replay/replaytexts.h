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

[[nodiscard]] std::string DescribeInstantReplay();  // how far the picture lies behind the session
