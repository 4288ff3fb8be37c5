// A scroll box of `Options_DynamicLoadingMenuItem`s, which hold their pictures only near the view.
#pragma once

#include "screens/lists/listitems.h"
#include "ui/widgets/scrollbox.h"

inline constexpr std::string_view fallbackPicture = "default_KVN_Background.tga";

// Whether a list's item is close enough to its area to hold its pictures.
[[nodiscard]] bool IsNearView(const Options_BaseMenuItem& item, const MenuRect& area);

class Options_DynamicPictureList : public Options_ScrollBox {
  public:
    using Item = Options_DynamicLoadingMenuItem;

    void OnWheelUp() override;
    void OnWheelDown() override;
    int OnMousePress() override;
    void Update() override;
    void DrawHighlight(OptionsSurface* surface, int x, int y) override;
    void OnHoverItemChanged(int index) override;

    virtual void OnSelectionChanged(int /*index*/) {}  // called after a click

    Item& AddPicture(std::string_view file, int itemWidth, int itemHeight);
};
