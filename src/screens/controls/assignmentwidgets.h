// The widgets that assign the controls, keep them in files and calibrate their axes.
#pragma once

#include <array>

#include "input/assignment.h"
#include "input/controls.h"
#include "screens/settings/sbspinbox.h"
#include "ui/widgets/checkbox.h"
#include "ui/widgets/clickbutton.h"
#include "ui/widgets/scrollingselect.h"
#include "ui/widgets/text.h"

// A click on a control asks for its input; one on a heading folds its category.
class Options_ControlConfigurationList : public Options_ScrollingSelect {
  public:
    static constexpr size_t categoryCount = 8;

    void Initialize() override;
    void OnPageEnter() override { Rebuild(); }
    void Update() override;
    void OnSelect(const Options_SelectBoxItem& row) override;

  private:
    void Rebuild();

    std::array<bool, categoryCount> folded{};
    int changesSeen = 0;
};

class Options_ControllerCatagoryCheckBox : public Options_CheckBox {
  public:
    explicit Options_ControllerCatagoryCheckBox(int shownCategory);

    int OnPress() override;
    void UpdateCheckBox() override;

  private:
    int category;
};

// A line of the question that is asked while a control is assigned.
class Options_TextValueControlConfigQuery : public Options_Text {
  public:
    explicit Options_TextValueControlConfigQuery(bool isSecond) : second(isSecond) {}
    void Update() override;

  private:
    bool second;
};

class Options_AddControllerButton : public Options_ClickButton {
  public:
    int OnClick() override;
    void UpdateButton() override;
};

class Options_ButtonLoadController : public Options_ClickButton {
  public:
    int OnClick() override;
};

// A step loads the controller file of the name that it then shows, or else the built-in set.
class Options_BasicControlsSpinBox : public Options_SBSpinBox {
  public:
    Options_BasicControlsSpinBox();

    void Initialize() override;
    void OnPageEnter() override;
    void Step(bool up) override;
    void RefreshCaption() override { SetText(GetString(*value)); }
};

// Takes the place at which an axis is held as one of its marks.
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
