// A person at the menus: looks for widgets, clicks and types, and lets the frames that this takes pass.
// What is not there, or cannot be reached with the mouse, throws.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "input/scancodes.h"
#include "ui/optionsscreens.h"

class MenuUser {
  public:
    static constexpr float frameTime = 0.02f;  // s
    virtual ~MenuUser() = default;

    virtual Options_Screens& Screens() const = 0;
    virtual void Frame() = 0;
    void Wait(float seconds);
    std::string Page() const;          // for a page that is divided into two halves, the name of the first
    void GoTo(std::string_view page);  // shows the page without a click

    // A widget of the shown page, else of its layer: by its name, else its first caption, else its type.
    // Where a page is divided into two halves and the shown one lacks the widget, turns to the other one.
    Options_BaseGizmo* Look(std::string_view what) const;
    template <class Widget = Options_BaseGizmo>
    Widget& Find(std::string_view what) const {
        if (auto* widget = dynamic_cast<Widget*>(Look(what))) return *widget;
        throw std::runtime_error("no such widget on page " + Page() + ": " + std::string(what));
    }
    MenuPoint Middle(std::string_view what) const;
    MenuPoint Inside(std::string_view what, int x, int y) const;  // from its top left corner

    // --- mouse: two clicks never make a double click by chance ---
    void MoveTo(MenuPoint point);
    void Press();
    void Release();
    void Click(MenuPoint point);
    void Click(std::string_view what);
    void DoubleClick(MenuPoint point);
    void RightClick(MenuPoint point);
    void Drag(MenuPoint from, MenuPoint to);
    void Wheel(int notches);  // forward above 0

    // --- keys, with the modifiers of `TypedKey` ---
    void Key(uint16_t code);
    void Type(std::string_view text);
    uint16_t FindKey(char character) const;

  protected:
    virtual void SendKey(uint16_t code) = 0;  // for the next frame
    float TakeFrameTime() { return std::exchange(nextFrameTime, frameTime); }
    MenuMouse mouse;  // what the next frame reads; it then sets the wheel's notches to 0

  private:
    Options_BaseGizmo* LookOnShownPage(std::string_view what) const;

    float nextFrameTime = frameTime;
};
