// The curve from a driving control's travel to what the car gets, filled as far as the control is moved now.
// It is drawn over the widget's whole rectangle, provided that it has two offset pairs.
#pragma once

#include <vector>

#include "input/controlshaping.h"
#include "ui/widgets/picture.h"

class Options_TestInput : public Options_Picture {
  public:
    struct Input {
        Control control;
        uint32_t colour;
        const float& sensitivity;
        float VehicleControls::*shaped;
    };
    explicit Options_TestInput(const Input& plotted) : input(plotted) {}

    void OnPageEnter() override;
    void UpdatePicture() override;
    void DrawFrame() override;

    struct Column {
        float height;  // 0 to 1
        bool filled;
    };
    std::vector<Column> Plot(int width) const;  // from left to right

  private:
    struct Response {
        float travel, output;  // -1 to 1 for the steering
    };
    Response RespondAlong(float fraction) const;
    float GetCurrentTravel() const;

    Input input;
};
