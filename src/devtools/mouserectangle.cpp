#include "devtools/mouserectangle.h"

#include <cfloat>
#include <utility>

#include "foundation/tracelog.h"
#include "hud/onscreen.h"
#include "input/hwinput.h"
#include "render/devicetypes.h"
#include "scene/view.h"

namespace {

MouseRectangle::Pixel GetPointer() { return {float(hwInput->mouse.x), float(hwInput->mouse.y)}; }

}  // namespace

bool MouseRectangle::Area::Covers(const View& view, const Vec3& point) const {
    ScreenPoint at;
    return ProjectToScreen(point, view, FLT_MAX, 0, at) && (at.x - from.x) * (at.x - to.x) < 0 &&
           (at.y - from.y) * (at.y - to.y) < 0;
}

std::optional<MouseRectangle::Area> MouseRectangle::Follow() {
    if (hwInput->mouse.leftButton && !anchor) {
        anchor = GetPointer();
        TRACE(2, "Editor rectangle begins");
    }
    if (hwInput->mouse.leftButton || !anchor) return std::nullopt;
    return Area{*std::exchange(anchor, std::nullopt), GetPointer()};
}

void MouseRectangle::Draw() const {
    if (!anchor) return;
    constexpr uint32_t color = 0x500000;
    const auto [x, y] = GetPointer();
    const Vec3 corners[] = {{anchor->x, anchor->y, 0}, {x, anchor->y, 0}, {x, y, 0}, {anchor->x, y, 0}};
    ScreenLine outline[4];
    for (size_t i = 0; i < 4; ++i) outline[i] = {corners[i], corners[(i + 1) % 4], color, color};
    QueueScreenQuad(outline);
}
