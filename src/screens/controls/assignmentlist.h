// The list of the controls with what is assigned to each, and the question that is asked while one is
// assigned.
#pragma once

#include <array>

#include "ui/widgets/checkbox.h"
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
