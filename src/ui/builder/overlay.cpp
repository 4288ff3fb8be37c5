// What the builder shows over the menus: its information box, and a glowing frame round the widget under the
// pointer.
#include <algorithm>
#include <cmath>

#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"
#include "ui/widgets/widgettext.h"

namespace {

std::string DescribePage(const Options_Page& page) {
    const OptionsSurface* background = page.GetBackground();
    const std::string line = FormatText("Page: %s BG:\"%s\"", page.GetName().c_str(),
                                        background ? background->name.c_str() : "NO BG MAP!");
    return page.pagePointer.empty() ? line : line + " Points To: " + page.pagePointer;
}

std::vector<std::string> DescribeGizmo(const Options_BaseGizmo& gizmo) {
    return {"Gizmo: " + (gizmo.GetName().empty() ? "--No Name--" : gizmo.GetName()),
            "Type: " + (gizmo.typeName.empty() ? "--No Type Info--" : gizmo.typeName),
            FormatText("  (       ARROW) ( X, Y ) = ( %d, %d )", gizmo.left, gizmo.top),
            FormatText("  (ALT  + ARROW) (x1, y1) = ( %d, %d )", gizmo.GetX1(), gizmo.GetY1()),
            FormatText("  (SHFT + ARROW) (x2, y2) = ( %d, %d )", gizmo.GetX2(), gizmo.GetY2()),
            FormatText("  (CTRL + ARROW) ( W, H ) = ( %d, %d )", gizmo.Width(), gizmo.Height()),
            "  HOLD SPACEBAR TO SUPPRESS GLOWING FINDER BOX"};
}

std::string DescribeMouse(const MenuPointer& pointer) {
    return FormatText("Mouse: (%i,%i) (%s%s%s) LCT=(%4.2f) Action=", pointer.position.x, pointer.position.y,
                      pointer.left ? "A" : "0", pointer.middle ? "B" : "0", pointer.right ? "C" : "0",
                      pointer.pressInterval)
        .append(PickName({"", "Click", "Double Click", "Release", "Focus", "Drag", "Right Click",
                          "Right Release", "Right Drag", "Middle Click", "Middle Release", "Middle Drag"},
                         int(pointer.event)));
}

void DrawFinder(const MenuRect& box, float time) {
    const uint32_t glow = 0x010101 * uint32_t(255 * std::fmod(time, 1.0f));
    for (int ring = 0; ring < 3; ++ring)
        DrawOutline({box.left - ring, box.top - ring, box.right + ring, box.bottom + ring}, glow);
}

}  // namespace

std::vector<std::string> OptionsBuilder::DescribeState() const {
    std::vector<std::string> lines;
    if (screens.builderSettings.active) {
        lines.push_back("DEV MODE");
        if (const Options_Layer* layer = screens.GetTopLayer()) lines.push_back("Layer: " + layer->GetName());
        if (const Options_Page* page = screens.GetCurrentPage()) lines.push_back(DescribePage(*page));
        if (const Options_BaseGizmo* gizmo = screens.GetHoveredGizmo())
            std::ranges::move(DescribeGizmo(*gizmo), std::back_inserter(lines));
    }
    if (const float frameTime = screens.GetFrameTime(); screens.builderSettings.showFrameRate)
        lines.push_back(
            FormatText("FR Avg: %4.0f Instant: %4.0f", frameRate.average, frameTime > 0 ? 1 / frameTime : 0));
    if (showsMouse) lines.push_back(DescribeMouse(screens.GetCursorState()));
    return lines;
}

void OptionsBuilder::DrawOverlay() {
    ++frameRate.frames;
    if ((frameRate.seconds += screens.GetFrameTime()) >= 1)
        frameRate = {.average = float(frameRate.frames) / frameRate.seconds};
    const Options_BaseGizmo* gizmo = screens.builderSettings.active ? screens.GetHoveredGizmo() : nullptr;
    if (gizmo && !screens.host.IsKeyDown(ScanCode::space)) DrawFinder(*gizmo, screens.GetTotalTime());
    if (const std::vector<std::string> lines = DescribeState(); !lines.empty()) DrawInfoBox(lines);
}

void OptionsBuilder::DrawInfoBox(const std::vector<std::string>& lines) const {
    constexpr int border = 2, nearestEdge = 4;
    constexpr uint32_t borderColour = 0x999999, fieldColour = 0x111111;
    const MenuPen pen = screens.GetPen();
    int width = 0;
    for (const std::string& line : lines) width = std::max(width, pen.Measure(line).width);
    const int lineHeight = pen.Measure(lines.front()).height;
    const MenuRect box =
        MenuRect::At(std::max(infoBoxCorner.x, nearestEdge), std::max(infoBoxCorner.y, nearestEdge),
                     width + 2 * border, lineHeight * int(lines.size()));
    FillRect({box.left - border, box.top - border, box.right + border, box.bottom + border}, borderColour);
    FillRect(box, fieldColour);
    for (int y = box.top; const std::string& line : lines)
        pen.Draw(line, box.left, std::exchange(y, y + lineHeight));
}
