// The screen manager draws the stack of layers, and over it what belongs to none of them.
#include <algorithm>

#include "render/font.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/drawing/drawing.h"
#include "ui/drawing/tooltipdisplay.h"
#include "ui/optionsscreens.h"

namespace {

MenuRect GetDesignRect() { return {0, 0, designSize.width, designSize.height}; }

bool CoversScreen(const Options_Layer& layer) {
    const Options_Page* page = layer.GetCurrentPage();
    return page && page->Width() + 1 >= designSize.width && page->Height() + 1 >= designSize.height;
}

// At its own size in pixels.
void DrawInMiddle(OptionsSurface& picture) {
    const FlatRect area = GetMenuViewport();
    const float width = float(picture.width), height = float(picture.height);
    picture.Draw({area.x + std::floor((area.width - width) / 2),
                  area.y + std::floor((area.height - height) / 2), width, height});
}

}  // namespace

bool Options_Screens::Draw(bool present) {
    using enum MenuResult;
    if (stack.empty()) {
        constexpr uint32_t darkBrown = 0x0A0402;
        FillScreen(darkBrown);
        DrawTextWithFont({}, "No draw stack available", 0, 0);
        Present(present);
        return false;
    }
    if (menuResult != none && menuResult != sessionEnded && menuResult != stay) return false;

    EnterShownPage();
    DrawLayers();
    statusLines.Age(frameTime);
    statusLines.Draw(GetPen());
    DrawFrameRate();
    DrawDragIcon();
    toolTip->Draw(*this, hovered, pointer.position);
    DrawOverlay();
    Present(present);
    return true;
}

// Draws the stack from the topmost layer that covers the screen.
void Options_Screens::DrawLayers() {
    // Nothing else clears the screen beside a narrowed UI area.
    if (GetMenuViewport().x > 0) FillScreen(0);
    size_t lowest = stack.size() - 1;
    while (lowest > 0 && !CoversScreen(*stack[lowest])) --lowest;
    for (size_t i = lowest; i < stack.size(); ++i) stack[i]->Draw();
}

void Options_Screens::Present(bool present) {
    if (!present) return;
    builder->DrawOverlay();
    host.WaitMenuFrame();
}

void Options_Screens::ClearScreen(uint32_t colour) {
    for (int buffer = 0; buffer < 2; ++buffer) {
        FillScreen(colour);
        Present();
    }
}

void Options_Screens::DrawFrameRate() const {
    if (!frameRate.shown) return;
    const HudString text = HudString::Format("%d", frameRate.value);
    const MenuSize size = MeasureTextWithFont({}, text);
    DrawTextWithFont({}, text, size.width, size.height);
}

void Options_Screens::DrawDragIcon() {
    constexpr float delay = 0.2f;  // s: a click shows none
    if (pointer.dragTime <= delay || !drag.icon) return;
    Options_BaseGizmo* target = GizmoAtPointer();
    OptionsSurface* icon =
        target && target->CanAcceptDrop(drag.kind) ? drag.icon : FindSurface("NoDropIcon0000.bmp");
    const auto [x, y] = pointer.position;
    if (icon) DrawSurface(icon, MenuRect::At(x - icon->width, y, icon->width, icon->height));
}

// --- messages -------------------------------------------------------------------------------------

void Options_Screens::ShowMessage(std::string_view text) {
    constexpr size_t longest = 255;
    if (std::exchange(showingMessage, true)) return;
    if (Draw(false)) DrawMessage(text.substr(0, longest));
    showingMessage = false;
}

void Options_Screens::DrawMessage(std::string_view text) {
    constexpr float textMiddle = 0.52f, fadeTime = 0.1f;  // of the width; s
    OptionsSurface* const picture = LoadSurface("Savingreplay0000.tga");
    const Options_BaseGizmo* const place = FindGizmo("TOOLTIP");
    MenuPen pen = GetPen();
    if (picture) {
        DrawInMiddle(*picture);
        if (Font* font = ::FindFont("2003Euro24")) pen = {font};
        const int x = ToPixel(textMiddle * float(designSize.width));
        pen.Coloured(opaqueWhite).DrawIn(text, {x, 0, x, designSize.height}, Justify::centre);
    } else if (place && GetTopLayer() && GetTopLayer()->ShowsGizmo(place)) {
        pen.Draw(text, place->left, place->top);
    } else {
        const auto [width, height] = pen.Measure(text);
        const MenuRect box =
            MenuRect::At((designSize.width - width) / 2, (designSize.height - height) / 2, width, height);
        FillRect(box, 0);
        pen.Draw(text, box.left, box.top);
    }
    Present();
    if (picture) host.FadeIn(fadeTime);
}

void Options_Screens::OfferToSave() {
    constexpr uint32_t darkGrey = 0x101010;
    ClearScreen(darkGrey);
    FillScreen(darkGrey);
    UseDefaultFont();
    DrawTextInRect("Development mode was activated, save OSC file now? (Y/N)", GetDesignRect());
    host.WaitMenuFrame();
    builder->WriteScripts(true, false);
}
