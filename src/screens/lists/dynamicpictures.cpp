#include "screens/lists/dynamicpictures.h"

#include <algorithm>

namespace {
constexpr int scrollSound = GizmoSound::firstAuxiliary, hoverSound = scrollSound + 1;
}

bool IsNearView(const Options_BaseMenuItem& item, const MenuRect& area) {
    // Design units above the area. A taller item is near as long as it reaches into the area.
    constexpr int reach = 100;
    return item.y >= area.top - std::max(reach, item.height) && item.y <= area.bottom;
}

Options_DynamicPictureList::Item& Options_DynamicPictureList::AddPicture(std::string_view file, int itemWidth,
                                                                         int itemHeight) {
    Item& item = AddItem<Item>();
    item.files.emplace_back(file);
    item.width = itemWidth, item.height = itemHeight;
    item.SelectSurface(0);
    return item;
}

void Options_DynamicPictureList::OnWheelUp() {
    if (ScrollBack(wheelStep)) PlaySound(scrollSound);
}

void Options_DynamicPictureList::OnWheelDown() {
    if (ScrollForward(wheelStep)) PlaySound(scrollSound);
}

void Options_DynamicPictureList::OnHoverItemChanged(int) { PlaySound(hoverSound); }

int Options_DynamicPictureList::OnMousePress() {
    const int before = currentIndex;
    const int answer = Options_ScrollBox::OnMousePress();
    if (currentIndex != before) OnSelectionChanged(currentIndex);
    return answer;
}

void Options_DynamicPictureList::Update() {
    Options_ScrollBox::Update();
    for (int i = 0; i < GetItemCount(); ++i) {
        Item* item = GetItem<Item>(i);
        if (item && IsNearView(*item, area))
            item->LoadPictures(fallbackPicture);
        else if (item)
            item->UnloadPictures();
    }
}

void Options_DynamicPictureList::DrawHighlight(OptionsSurface* surface, int x, int y) {
    if (drawHighlights && currentHighlight) DrawCropped(surface, x, y, area);
}
