// A menu item with a caption that folds out into a panel of choices, above or below it.
#pragma once

#include <string>
#include <vector>

#include "ui/widgets/menuitem.h"

class Options_FurledMenuItem : public Options_MenuItemSurface {
  public:
    struct Colours {
        uint32_t normal = 0xFF000000, selected = 0xFFFFFF00, hovered = 0xFF808080;

        uint32_t Pick(bool isSelected, bool isHovered) const {
            return isSelected ? selected : isHovered ? hovered : normal;
        }
    };

    using Options_MenuItemSurface::Options_MenuItemSurface;

    void DrawAt(int left, int top) override;  // the caption in the owner's FONT1, the entries in FONT2

    bool HitTestEntries(int pointX, int pointY);  // sets `hoveredEntry`

    std::vector<std::string> entries;
    int selectedEntry = 0, hoveredEntry = -1;
    bool open = false, hovered = false;
    bool opensUpward = true;
    int rowWidth = 200, rowHeight = 35;
    Colours entryColours, captionColours;  // the caption has its `selected` colour while the panel is open
    OptionsSurface *topSurface = nullptr, *middleSurface = nullptr, *bottomSurface = nullptr;

  private:
    int GetEntriesHeight() const { return int(entries.size()) * rowHeight; }
    int GetEntriesTop(int top) const;
    void DrawCentred(std::string_view text, int font, uint32_t colour, const MenuRect& box) const;
    void DrawPanel(int left, int top);
};
