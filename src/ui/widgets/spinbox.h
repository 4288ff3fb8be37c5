// A value between two arrows. The application changes the value in `Step` and shows it with `SetText`, in
// `UpdateInput` when others change it too.
//
// Offset pairs, two to a zone: the value, the label (CAPTION1), down, up, the second value.
#pragma once

#include "ui/widgets/textinputbox.h"

class Options_SpinBox : public Options_TextInputBox {
  public:
    enum State { idle, afterStep, underPointer, downPressed, upPressed, disabledState, valuePressed };
    enum ArrowMode {
        noPlace,
        leftPlace,
        rightPlace
    };  // CAPTION3's "np", "lp" and "rp"; others hide the texts

    // The value is centred for `noPlace` and at the left otherwise, until CAPTION3 says "dal", "dar" or
    // "dac".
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

    std::string secondText;  // in FONT3
    bool autoRepeat = true, translateValue = true;
    bool stepOnPress = true;  // else on the release
    bool focused = false;     // the pointer is on it
    int arrowMode;
    int labelAlignment = Justify::right, valueAlignment;
    int valueFont = 1;  // of the attribute set

  private:
    bool HasArrows() const { return arrowMode >= noPlace && arrowMode <= rightPlace; }

    float repeatTimer = 0;  // s
};
