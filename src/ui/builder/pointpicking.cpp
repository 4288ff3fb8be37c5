// Picking a point or an area of the page with the mouse.
#include <algorithm>

#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/builder/prompts.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

namespace {

void DrawCross(MenuPoint at, int reach, uint32_t colour) {
    DrawLine({at.x - reach, at.y}, {at.x + reach + 1, at.y}, colour);
    DrawLine({at.x, at.y - reach}, {at.x, at.y + reach + 1}, colour);
}

class PointPicker {
  public:
    explicit PointPicker(const PointRequest& asked) : request(asked) {}
    PickedPoint Run();

  private:
    MenuSize GetBackdropSize() const;
    MenuPoint GetPoint() const {
        return {Pointer().position.x - request.origin.x, Pointer().position.y + scroll - request.origin.y};
    }
    void Draw() const;

    const PointRequest& request;
    int scroll = 0;
};

MenuSize PointPicker::GetBackdropSize() const {
    const OptionsSurface* picture = request.backdropFrame ? request.backdropFrame->surface : nullptr;
    return picture ? MenuSize{picture->width, picture->height} : MenuSize{};
}

PickedPoint PointPicker::Run() {
    constexpr int scrollPerNotch = 5;
    if (!WaitForButtonsUp()) return {};
    while (TakeModalFrame() && !WasTyped(ScanCode::escape)) {
        if (WasTyped(ScanCode::space)) return {PickedPoint::space};
        if ((WasTyped(ScanCode::tab) || Pointer().right) && request.reference)
            return {WaitForButtonsUp() ? PickedPoint::skipped : PickedPoint::escape};
        const int hidden = GetBackdropSize().height + request.origin.y - designSize.height;
        scroll = std::max(std::min(scroll - scrollPerNotch * Pointer().wheel, hidden), 0);
        if (const MenuPoint point = GetPoint(); Pointer().left)
            return {WaitForButtonsUp() ? PickedPoint::clicked : PickedPoint::escape, point};
        Draw();
    }
    return {};
}

void PointPicker::Draw() const {
    constexpr uint32_t nightBlue = 0x000010, green = 0x008844, white = 0xFFFFFF;
    FillScreen(nightBlue);
    const auto [width, height] = GetBackdropSize();
    const MenuPoint origin{request.origin.x, request.origin.y - scroll};
    if (OptionsSurface* picture = request.backdropFrame ? request.backdropFrame->surface : nullptr)
        BlitToScreenBuffer(picture->GetTexture(), {0, 0, width, height},
                           MenuRect::At(origin.x, origin.y, width, height));

    const MenuPoint reference = request.reference.value_or(MenuPoint{-1, -1}), point = GetPoint();
    optionsScreens->DrawTextWithFont(
        {},
        FormatText("(%d, %d) - (%d, %d) / %s. %s", reference.x, reference.y, point.x, point.y,
                   request.prompt.c_str(), "TAB or RIGHT MOUSE to Skip"),
        0, 0);
    const int acrossScreen = std::max(designSize.width, designSize.height);
    DrawCross(origin, acrossScreen, white);
    DrawCross(Pointer().position, acrossScreen, green);
    if (request.reference) DrawCross({origin.x + reference.x, origin.y + reference.y}, 4, green);
    PresentModalFrame();
}

}  // namespace

PickedPoint PickPoint(const PointRequest& request) { return PointPicker(request).Run(); }

MenuRect SelectArea() {
    constexpr uint32_t outer = 0xFF0033, inner = 0x00FFCC;
    MenuRect area;
    std::optional<MenuPoint> anchor;
    while (TakeModalFrame() && (!anchor || Pointer().left)) {
        const auto [x, y] = Pointer().position;
        if (!anchor && Pointer().left) anchor = Pointer().position;
        if (anchor)
            area = {std::min(x, anchor->x), std::min(y, anchor->y), std::max(x, anchor->x),
                    std::max(y, anchor->y)};
        optionsScreens->statusLines = {};
        optionsScreens->AddStatusLine(anchor
                                          ? FormatText("Selected Area:  Anchor(%d, %d), Dimensions(%d, %d)",
                                                       anchor->x, anchor->y, area.Width(), area.Height())
                                          : FormatText("Mouse Pos: (%d, %d)", x, y));
        optionsScreens->Draw(false);
        if (anchor) {
            DrawOutline(area, outer);
            DrawOutline({area.left + 1, area.top + 1, area.right - 1, area.bottom - 1}, inner);
        }
        PresentModalFrame();
    }
    return area;
}
