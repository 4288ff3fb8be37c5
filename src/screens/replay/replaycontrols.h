// What steers a replay that is being watched: the tool bar's buttons and the position slider. In a live
// session the first use of one begins the instant replay.
#pragma once

#include "screens/widgettype.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/slider.h"

// Its picture is translucent, and fades in when the page is entered.
class Options_ButtonReplayToolbar : public Options_ClickButton {
  public:
    explicit Options_ButtonReplayToolbar(WidgetType widgetType) : type(widgetType) {}

    void OnPageEnter() override;
    int OnClick() override;
    void UpdateButton() override { shownTime += GetFrameTime(); }
    void DrawFrame() override;
    std::array<uint32_t, 4> GetColours() const override;

  private:
    const WidgetType type;
    float shownTime = 0;  // s
};

class Options_ReplaySlider : public Options_HSliderBar {
  public:
    Options_ReplaySlider() : Options_HSliderBar(0, 1) {}

    SliderValue GetValuePointer() override { return &position; }
    void UpdateSlider() override;

  private:
    float position = 0;  // from 0 to 1, in the recording
};
