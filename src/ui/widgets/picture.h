// Widgets that are only looked at: a picture, an animation with a caption, and an engraved frame.
#pragma once

#include "ui/basegizmo.h"

class Options_Picture : public Options_BaseGizmo {
  public:
    void Draw() override;  // makes the widget as large as its frame
    void Update() override;

    // The frame to show: usually the first of the attribute set. When there is none, the widget is filled
    // with black.
    virtual const OptionsFrame* GetPictureFrame();
    virtual void UpdatePicture() {}  // called every frame
    MenuSize GetGivenSize() const;   // the size that the script or the builder gave, not that of the frame

    OptionsFrame ownFrame;  // for subclasses that load their picture themselves

  private:
    MenuSize given, drawn;
};

// Always plays the animation of its first frame, which begins anew when the pointer comes onto the widget.
class Options_Animation_Gizmo : public Options_BaseGizmo {
  public:
    void Draw() override;
    void SetState(int newState) override;
    int OnFocus() override;
    void OnLostFocus() override;
    int OnMousePress() override { return refused; }
    int OnMouseRelease() override { return refused; }
    void OnMouseMove() override;
    void Update() override;

    virtual void UpdateAnimation() {}  // called every frame
};

// An engraved frame with a gap for a title in its upper edge, between the first two offset points.
class Options_ThreeLineOpenTopBox : public Options_BaseGizmo {
  public:
    void Draw() override;

    uint32_t lightColour = 0x7C7C7C, middleColour = 0x323232, darkColour = 0x0C0C0C;
};
