// What a session shows of its weather: temperatures, and the conditions now and soon.
#pragma once

#include "screens/widgettype.h"
#include "ui/widgets/text.h"

// A temperature, its header, or the conditions.
class Options_TextValueWeather : public Options_Text {
  public:
    explicit Options_TextValueWeather(WidgetType widgetType) : type(widgetType) {}

    void Update() override;

  private:
    const WidgetType type;
};
