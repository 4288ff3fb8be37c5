// Places in the menus. All are in design units: the script's own space, which is stretched over the UI area.
#pragma once

#include <string>
#include <string_view>

struct MenuPoint {
    int x = 0, y = 0;
    bool operator==(const MenuPoint&) const = default;
};

struct MenuSize {
    int width = 0, height = 0;
    bool operator==(const MenuSize&) const = default;
};

// A point on one of the edges lies inside the rectangle.
struct MenuRect {
    int left = 0, top = 0, right = 0, bottom = 0;

    static MenuRect At(int x, int y, int width, int height) { return {x, y, x + width, y + height}; }
    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    bool Holds(MenuPoint p) const { return p.x >= left && p.x <= right && p.y >= top && p.y <= bottom; }
    bool operator==(const MenuRect&) const = default;
};

inline constexpr MenuSize defaultDesignSize{1280, 960};
inline MenuSize designSize = defaultDesignSize;  // set by the script

// A named rectangle: the base of layers, pages and widgets.
class Options_BaseLocation : public MenuRect {
  public:
    static constexpr int noPoint = -1;
    static constexpr MenuRect noSecondaryOffsets{noPoint, noPoint, noPoint, noPoint};

    virtual ~Options_BaseLocation() = default;

    // The corners of a second rectangle, or `noPoint` where there is none.
    virtual int GetX1() const { return Secondary(left + secondaryOffsets.left); }
    virtual int GetY1() const { return Secondary(top + secondaryOffsets.top); }
    virtual int GetX2() const { return Secondary(left + secondaryOffsets.right); }
    virtual int GetY2() const { return Secondary(top + secondaryOffsets.bottom); }
    virtual bool Contains(int x, int y) const { return Holds({x, y}); }

    const MenuRect& GetRect() const { return *this; }
    void SetRect(const MenuRect& rect) { static_cast<MenuRect&>(*this) = rect; }
    void MoveTo(MenuPoint corner) { Offset(corner.x - left, corner.y - top); }
    void SetSize(int width, int height) { right = left + width, bottom = top + height; }
    void Offset(int dx, int dy) { left += dx, right += dx, top += dy, bottom += dy; }
    void SetSecondaryPoints(int x1, int y1, int x2, int y2) {
        SetSecondaryOffsets(x1 - left, y1 - top, x2 - left, y2 - top);
    }
    void SetSecondaryOffsets(int x1, int y1, int x2, int y2) { secondaryOffsets = {x1, y1, x2, y2}; }

    const std::string& GetName() const { return name; }  // in upper case
    void SetName(std::string_view text);
    bool HasName(std::string_view text) const;  // in any letter case; nothing has the empty name

    MenuRect secondaryOffsets = noSecondaryOffsets;  // from the top left corner of this rectangle

  private:
    int Secondary(int place) const { return secondaryOffsets == noSecondaryOffsets ? noPoint : place; }

    std::string name;
};
