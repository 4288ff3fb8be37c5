// A thumb on a track, and the slider that is bound to a number.
//
// Offset pairs: 0 and 1 are the track's corners. The value, CAPTION1, begins at 2, or ends at 5. The label,
// CAPTION2, lies between 3 and 4.
#pragma once

#include "ui/basegizmo.h"

class Options_SliderBar : public Options_BaseGizmo {
  public:
    enum Frame { empty, underPointer, full, thumb };

    void Draw() override;
    int OnFocus() override;
    void OnLostFocus() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void OnMouseMove() override;  // moves the thumb, then calls `OnDrag`
    void Initialize() override;

    virtual void OnThumbMoved() {}  // called when the user has moved the thumb
    // Off: there is no thumb, and the slider only shows its value.
    void SetSliderInput(bool on) { inputEnabled = on; }
    int GetTrackLength() const;

    bool vertical = false;
    int thumbOffset = 0;  // from the track's start
    bool inputEnabled = true, dragging = false;

  protected:
    bool TakesInput() const { return inputEnabled && !disabled; }
    void MoveThumb(int offset);  // as if the user had moved it

  private:
    void FollowPointer();
    void DrawFill();
    void DrawThumb();
    void DrawValue();
    void DrawLabel();
};

// The number that a slider edits: a real number, a whole one, or none.
struct SliderValue {
    SliderValue(std::nullptr_t = nullptr) {}
    SliderValue(float* value) : real(value) {}
    SliderValue(int32_t* value) : integer(value) {}

    explicit operator bool() const { return real || integer; }
    float Get() const { return real ? *real : float(*integer); }

    float* real = nullptr;
    int32_t* integer = nullptr;
};

// The thumb follows the value in every frame; the value changes only when the user moves the thumb.
class Options_HSliderBar : public Options_SliderBar {
  public:
    Options_HSliderBar(float minimum, float maximum) : minValue(minimum), maxValue(maximum) {}

    bool OnKeys(KeyCodes keys) override;
    void Update() override;
    void OnThumbMoved() override;

    virtual SliderValue GetValuePointer() = 0;  // null disables the slider
    virtual void UpdateSlider() {}              // called every frame; puts the value's text into CAPTION1

    float minValue, maxValue;
};
