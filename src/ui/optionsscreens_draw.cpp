// The screen manager draws the stack of layers, and then the tooltip, notes and other things that lie over
// all layers.
#include "ui/builder/optionsbuilder.h"
#include "ui/drawing/drawing.h"
#include "ui/drawing/tooltipdisplay.h"
#include "ui/optionsscreens.h"

namespace {

// A dialog never covers the screen: its picture may be a veil, through which the page below is seen.
bool CoversScreen(const Options_Layer& layer) {
    const Options_Page* page = layer.GetCurrentPage();
    const OptionsSurface* picture = page ? page->GetBackground() : nullptr;
    return picture && layer.GetType() == Options_Layer::normal && page->left <= 0 && page->top <= 0 &&
           page->left + picture->width >= designSize.width &&
           page->top + picture->height >= designSize.height;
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
    FillScreen(0);  // else the last frame would show beside small pages, and through translucent ones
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
