#include "ui/builder/prompts.h"

#include <algorithm>

#include "foundation/text.h"
#include "input/scancodes.h"
#include "ui/drawing/drawing.h"
#include "ui/modaltextinput.h"
#include "ui/optionsscreens.h"

namespace {

const MenuPointer& Pointer() { return optionsScreens->GetCursorState(); }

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

// --- loops of one's own ---------------------------------------------------------------------------

bool TakeModalFrame() {
    constexpr int frameLength = 16;  // ms
    if (!optionsScreens) return false;
    optionsScreens->host.Pause(frameLength);
    optionsScreens->host.TakeFrameInput();
    optionsScreens->ReadMouse();
    return menuResult != MenuResult::quit;
}

bool WasTyped(int scanCode) {
    const MenuHost& host = optionsScreens->host;
    return std::ranges::any_of(host.IsTextEntry() ? host.GetTextKeys() : host.GetMenuKeys(),
                               [&](uint16_t key) { return (key & TypedKey::scanCodeMask) == scanCode; });
}

void PresentModalFrame() { optionsScreens->host.WaitMenuFrame(); }

bool WaitForButtonsUp() {
    if (!optionsScreens) return false;
    while (Pointer().left || Pointer().right)
        if (!TakeModalFrame()) return false;
    return true;
}

// --- texts ----------------------------------------------------------------------------------------

bool ShowSystemMessage(std::string_view text) {
    const std::string lines[] = {"Options Editor - SYSTEM MESSAGE", "", std::string(text), "", "OK"};
    return RunMenu(lines, int(std::size(lines)) - 1) >= 0;
}

std::string PromptForText(std::string_view initial, std::string_view caption, size_t maxLength) {
    const OptionsFont* font = optionsScreens ? optionsScreens->GetDefaultFont() : nullptr;
    if (!font) return "";
    const MenuPoint place{designSize.width * 15 / 100, designSize.height * 40 / 100};
    const auto [width, height] = optionsScreens->MeasureTextWithFont({}, caption);
    const auto drawBoxes = [&, w = float(width), h = float(height)] {
        FillRect(MenuRect::At(place.x - 2, place.y - 2, int(2.2f * w), int(2.65f * h)), 0x006699);
        FillRect(MenuRect::At(place.x, place.y, int(2.05f * w), int(2.55f * h)), 0x880022);
    };
    return ModalTextInput(*optionsScreens, font->name, caption, std::string(initial), place, maxLength,
                          drawBoxes);
}

uint32_t PromptForColour(std::string_view caption) {
    uint32_t colour = 0;
    for (const char* channel : {"Red", "Green", "Blue"}) {
        const std::string prompt =
            FormatText("%s - Enter %s Value (0-255)", std::string(caption).c_str(), channel);
        colour = colour << 8 | uint8_t(std::atoi(PromptForText({}, prompt, 3).c_str()));
    }
    return colour;
}

// --- menus of actions -----------------------------------------------------------------------------

void BuilderMenu::AddHeaders(std::initializer_list<std::string> headers) {
    lines.insert(lines.end(), headers);
}
void BuilderMenu::AddTitle(std::string title, size_t dashes) {
    AddHeaders({title, std::string(dashes, '-')});
}

void BuilderMenu::Add(std::string entry, Action action) {
    lines.push_back(std::move(entry));
    entries.push_back({std::move(action), false});
}

void BuilderMenu::AddLast(std::string entry, Action action) {
    Add(std::move(entry), std::move(action));
    entries.back().ends = true;
}

bool BuilderMenu::RunOnce() const {
    const int headerCount = int(lines.size() - entries.size()), chosen = RunMenu(lines, headerCount);
    if (chosen < 0) return false;
    const auto& [action, ends] = entries[size_t(chosen - headerCount)];
    if (action) action();
    return !ends;
}

void BuilderMenu::Run(const std::function<void(BuilderMenu&)>& build) {
    for (bool again = true; again;) {
        BuilderMenu menu;
        build(menu);
        again = menu.RunOnce();
    }
}

// --- places ---------------------------------------------------------------------------------------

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
