// What scroll boxes and drop-downs hold: small records that know their place and draw themselves through
// their owner. The plain kinds are here: a picture, a picture with a text, and a widget of the page.
#pragma once

#include <climits>
#include <optional>
#include <string>
#include <string_view>

#include "ui/basegizmo.h"
#include "ui/widgets/widgettext.h"

class Options_BaseMenuItem {
  public:
    explicit Options_BaseMenuItem(Options_BaseGizmo& list) : owner(list) {}
    virtual ~Options_BaseMenuItem() = default;
    Options_BaseMenuItem(const Options_BaseMenuItem&) = delete;
    Options_BaseMenuItem& operator=(const Options_BaseMenuItem&) = delete;

    virtual int GetWidth() const { return width; }
    virtual int GetHeight() const { return height; }
    virtual bool Contains(int pointX, int pointY) const;
    virtual void Draw() { DrawAt(x, y); }
    virtual void DrawAt(int /*left*/, int /*top*/) {}
    // The box's tooltip while the pointer is on the item.
    virtual std::string_view GetText() const { return toolTip; }
    virtual void SetShown(bool on) { shown = on; }

    Options_BaseGizmo& owner;
    int width = 0, height = 0, x = 0, y = 0;
    std::string toolTip;
    MenuRect clip{-INT_MAX, -INT_MAX, INT_MAX, INT_MAX};
    bool shown = true;
};

[[nodiscard]] std::optional<MenuRect> Intersect(const MenuRect& a,
                                                const MenuRect& b);  // none when they have no area in common
// A null surface draws nothing.
void DrawCropped(OptionsSurface* surface, int left, int top, const MenuRect& clip);

class Options_MenuItemSurface : public Options_BaseMenuItem {
  public:
    using Options_BaseMenuItem::Options_BaseMenuItem;

    int GetWidth() const override;
    int GetHeight() const override;
    void DrawAt(int left, int top) override;

    void SetSurface(OptionsSurface* picture);  // the item takes the picture's size

    std::string caption;
    OptionsSurface* surface = nullptr;
};

class Options_MenuItemText : public Options_MenuItemSurface {
  public:
    using Options_MenuItemSurface::Options_MenuItemSurface;

    void DrawAt(int left, int top) override;

    // An item that has no size yet takes the size of the text.
    void SetText(std::string_view newText) { SetTextAndFont(newText, fontName); }
    void SetFont(std::string_view font) { SetTextAndFont(text, font); }
    void SetTextAndFont(std::string_view newText, std::string_view font);

    std::string text;
    std::string fontName;  // empty: the default font
    uint32_t colour = fontColour;
    int alignment = Justify::left;

  protected:
    // Writes the label into the item's place, `inset` from the left edge unless it is aligned otherwise.
    void DrawLabel(std::string_view label, std::string_view font, const MenuRect& place, int inset) const;
};

// Moves a widget of the page to the item's place in the box. The page draws the widget.
class Options_MenuItemGizmo : public Options_BaseMenuItem {
  public:
    using Options_BaseMenuItem::Options_BaseMenuItem;

    void DrawAt(int left, int top) override;
    void SetShown(bool on) override;  // a hidden widget is disabled as well

    void SetGizmo(Options_BaseGizmo& widget);
    Options_BaseGizmo* GetGizmo() const { return gizmo; }

  private:
    Options_BaseGizmo* gizmo = nullptr;
};
