// A rule of the running network session, as every player may read it.
#pragma once

#include <string>

#include "screens/widgettype.h"
#include "ui/widgets/text.h"

// The value, in FONT2, begins at offset pair 0. CAPTION1, in FONT1, ends at pair 2 if the widget has that,
// else it begins at pair 1.
class Options_MultiplayerSettings : public Options_Text {
  public:
    explicit Options_MultiplayerSettings(WidgetType widgetType) : type(widgetType) {}

    void Initialize() override;
    void Update() override;
    void Draw() override;

    const std::string& GetValueText() const { return valueText; }

  private:
    const WidgetType type;
    std::string valueText;
};
