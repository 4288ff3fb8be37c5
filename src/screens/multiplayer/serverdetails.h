// What the join pages tell of the server that is selected in the list.
#pragma once

#include <string>

#include "screens/lists/descriptiontemplate.h"
#include "screens/widgettype.h"
#include "ui/widgets/checkbox.h"
#include "ui/widgets/text.h"

class Options_SessionScrollDescription : public Options_GenericScrollableText {
  public:
    std::string GetSourceKey() override;
    std::string FillText() override { return description; }

  private:
    std::string description;
};

class Options_TextValuesMPInfo : public Options_Text {
  public:
    explicit Options_TextValuesMPInfo(WidgetType widgetType) : type(widgetType) {}

    void Update() override;

  private:
    const WidgetType type;
};

// Is checked when the server takes away an aid, or the free choice of a view, and while its details are not
// known.
class Options_CheckBoxMultiDrivingAidsAllowed : public Options_CheckBox {
  public:
    explicit Options_CheckBoxMultiDrivingAidsAllowed(WidgetType widgetType) : type(widgetType) {}

    void UpdateCheckBox() override;

  private:
    const WidgetType type;
};
