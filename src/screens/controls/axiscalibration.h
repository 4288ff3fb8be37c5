// The buttons that calibrate the axis of a pedal or of the steering.
#pragma once

#include "input/assignment.h"
#include "input/controls.h"
#include "ui/widgets/clickbutton.h"

// A click stores the axis's present position as one of its marks, such as that of the fully pressed pedal.
class Options_SetControllerAxisZone : public Options_ClickButton {
  public:
    enum class Mark { full, oppositeFull, centre, released };
    Options_SetControllerAxisZone(Control ofControl, Mark setMark) : control(ofControl), mark(setMark) {}

    int OnClick() override;
    void UpdateButton() override;

    static void Calibrate(AxisZone& zone, Mark mark, bool upperHalf, float position);

  private:
    Control control;
    Mark mark;
};
