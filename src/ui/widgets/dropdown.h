// Widgets that open: a drop-down that shows its items, and a spin box that unfolds into a list of its values.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "ui/widgets/clickbutton.h"
#include "ui/widgets/menuitem.h"

class Options_DropDown : public Options_BaseGizmo {
  public:
    enum State { closed, closedFocus, closedPressed, open, openFocus, openPressed };

    int OnFocus() override;
    void OnLostFocus() override;
    void OnPageEnter() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void Update() override;

    virtual void UpdateDropDown() {}  // called every frame

    bool IsOpen() const { return state >= open; }

    std::vector<std::unique_ptr<Options_BaseMenuItem>> items;

  private:
    void UpdateItems();
};

// A spin box that unfolds into a list of its values. The right mouse button opens and closes it.
//
// Offset pairs: 0 is the value's place. Each two of the next make a zone to click: 4 and 5 for the previous
// value, 6 and 7 for the next one, 8 and 9, and 10 and 11, to scroll the open list. From 12 on, the pairs of
// the attribute set are the places of the list's rows.
class Options_DropDownSpinBox : public Options_ClickButton {
  public:
    enum Look {
        closed,
        previousPressed,
        nextPressed,
        open,
        upPressed,
        downPressed,
        overPrevious,
        overNext,
        overUp,
        overDown
    };

    void Draw() override;
    void SetDisabled(bool on) override;
    int OnFocus() override { return handled; }
    void OnLostFocus() override;
    int OnRightPress() override;
    int OnMousePress() override;
    int OnMouseRelease() override;
    void Initialize() override;
    void Update() override;

    virtual void FillOptions() {}
    virtual void Step(bool up);
    virtual void OnIndexChanged(bool /*up*/) {}

    bool IsOpen() const;

    std::vector<std::string> options;
    int currentIndex = 0;

  private:
    int GetRowCount() const;
    void Scroll(int rows);
    int GetShownRowCount() const;
    MenuPoint GetRowCorner(int row) const;
    int GetOptionAtPointer() const;  // -1 for none

    MenuRect previousZone, nextZone, upZone, downZone;
    int scrollOffset = 0;
};
