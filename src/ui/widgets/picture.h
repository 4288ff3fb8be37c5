// Widgets that are only looked at: a picture, an animation with a caption, and an engraved frame.
#pragma once

#include "ui/basegizmo.h"

class Options_Picture : public Options_BaseGizmo {
  public:
    void Draw() override;  // the widget takes the size of its frame
    void Update() override;

    // The first frame of the attribute set. Without a frame the rectangle is filled with black.
    virtual const OptionsFrame* GetPictureFrame();
    virtual void UpdatePicture() {}  // every frame
    MenuSize GetGivenSize() const;   // not that of its frame

    OptionsFrame ownFrame;  // for those that load their picture themselves

  private:
    MenuSize given, drawn;
};

// Always plays its first frame's animation; the pointer's arrival restarts it.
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

    virtual void UpdateAnimation() {}  // every frame
};

// Open at the top between its first two offset points, where a title goes.
class Options_ThreeLineOpenTopBox : public Options_BaseGizmo {
  public:
    void Draw() override;

    uint32_t lightColour = 0x7C7C7C, middleColour = 0x323232, darkColour = 0x0C0C0C;
};
