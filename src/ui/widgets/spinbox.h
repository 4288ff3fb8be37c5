// A value between two arrows. A spin box of the application changes the value in `Step` and shows it with
// `SetText`. If the value may also change in other ways, `UpdateInput` shows it.
//
// Each two offset pairs enclose a zone: the value, the label (CAPTION1), the down arrow, the up arrow, the
// second value.
#pragma once

#include "ui/widgets/textinputbox.h"

class Options_SpinBox : public Options_TextInputBox {
  public:
    enum State { idle, afterStep, underPointer, downPressed, upPressed, disabledState, valuePressed };
    // Chosen by "np", "lp" or "rp" in CAPTION3. In any other mode the texts are hidden.
    enum ArrowMode { noPlace, leftPlace, rightPlace };

    // CAPTION3 aligns the value with "dal", "dar" or "dac". Otherwise the value is centred in the mode
    // `noPlace`, and at the left in all others.
    explicit Options_SpinBox(int mode = noPlace);

    void Draw() override;
    int OnFocus() override;
    void OnLostFocus() override;
    void OnPageEnter() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void OnMouseMove() override;
    int OnPress() override { return handled; }
    void Initialize() override;
    void Update() override;

    virtual void Step(bool /*up*/) {}
    virtual void OnValueAreaPress() {}

    std::string secondText;  // drawn in FONT3
    bool autoRepeat = true, translateValue = true;
    bool stepOnPress = true;  // else on the release of the button
    bool focused = false;     // the pointer is on the spin box
    int arrowMode;
    int labelAlignment = Justify::right, valueAlignment;
    int valueFont = 1;  // number of the attribute set's font

  private:
    bool HasArrows() const { return arrowMode >= noPlace && arrowMode <= rightPlace; }

    float repeatTimer = 0;  // s
};
