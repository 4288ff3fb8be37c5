#include "screens/general/credits.h"

#include "foundation/configline.h"
#include "foundation/smartfile.h"
#include "game/settings/plrfile.h"
#include "screens/menustate.h"
#include "ui/optionsscreens.h"

namespace {

using Line = Options_Credits::Line;
constexpr std::string_view subtitleMarker = "<UNTERTITEL>";

// The kind of the next line, which a marker tells; `plain` for a text that is no marker.
Line::Kind ReadMarker(std::string_view text) {
    ConfigLine line;
    line.Normalize(text);
    return line.LineEquals("<GRAPHIK>")      ? Line::picture
           : line.LineEquals("<TITEL>")      ? Line::title
           : line.LineEquals(subtitleMarker) ? Line::subtitle
                                             : Line::plain;
}

}  // namespace

void Options_Credits::LoadCredits() {
    const std::string_view mod = StripExtension(GetPathFileName(playerFile->gameDescription.current));
    const std::string prefix(menuState.CreditsMode == 0 ? "" : mod);
    lines.clear();
    SmartFile file;
    if (!file.OpenRead(playerFile->GetUIFolder() + prefix + "credits.txt")) return;
    Line::Kind kind = Line::plain;
    for (std::string text; file.Gets(text);) {
        if (text.find("<Your Name Here>") != std::string::npos) text = playerFile->GetDriverName();
        const Line::Kind next = ReadMarker(text);
        lines.push_back({next == Line::plain ? kind : Line::marker, text});
        kind = next;
    }
}

void Options_Credits::CollectTitles() {
    strings.clear();
    for (const Line& line : lines)
        if (line.kind == Line::title || ReadMarker(line.text) == Line::subtitle) AddString(line.text);
}

void Options_Credits::OnPageEnter() {
    LoadCredits();
    CollectTitles();
    firstTop = (top + bottom) / 2;
    held = false;
}

void Options_Credits::UpdateAnimation() {
    constexpr int32_t modes = 4;
    if (menuState.CreditsMode % 2 == 0) return;
    menuState.CreditsMode = (menuState.CreditsMode + 1) % modes;
    LoadCredits();
    CollectTitles();
}

int Options_Credits::OnMousePress() {
    held = true;
    lastPointerY = GetPointer().y;
    return handled;
}

int Options_Credits::OnMouseRelease() {
    held = false;
    return handled;
}

void Options_Credits::Roll() {
    constexpr float stepTime = 0.01f;  // s
    rollTime += GetFrameTime();
    if (held) {
        firstTop += std::exchange(lastPointerY, GetPointer().y) - GetPointer().y;
    } else if (rollTime > stepTime) {
        rollTime = 0;
        --firstTop;
    }
}

void Options_Credits::Draw() {
    Roll();
    int y = firstTop;
    for (const Line& line : lines)
        if (y < designSize.height) y += DrawLine(line, y);
    if (y < top) firstTop = bottom;
}

int Options_Credits::DrawLine(const Line& line, int y) {
    const int centre = (left + right) / 2;
    if (line.kind == Line::picture) {
        OptionsSurface* picture = screens->LoadSurface(line.text);
        if (!picture) return 0;
        if (y < bottom && y + picture->height > top) DrawSprite(picture, centre - picture->width / 2, y);
        return picture->height;
    }
    const MenuPen pen = screens->GetPen(GetFontName(line.kind == Line::marker ? Line::plain : line.kind));
    const std::string_view text = Translated(line.text);
    const MenuSize size = pen.Measure(text.empty() ? " " : text);
    if (line.kind != Line::marker && y > top && y + size.height < bottom)
        pen.Draw(text, centre - size.width / 2, y);
    return size.height;
}
