#include "ui/drawing/menufont.h"

#include <algorithm>

#include "hud/drawing/alignedtext.h"
#include "render/renderdevice.h"
#include "ui/basegizmo.h"
#include "ui/drawing/drawing.h"
#include "ui/drawing/resources.h"

namespace {
std::string_view Shown(std::string_view text, bool translate) { return translate ? Translated(text) : text; }
}  // namespace

// --- writing --------------------------------------------------------------------------------------

MenuSize MenuPen::Measure(std::string_view text) const {
    const Font::Extent extent = TextPen{font, scaleX, scaleY}.Measure(text);
    return {extent.width, extent.height};
}

std::string_view MenuPen::Fit(std::string_view text, int width) const {
    return TextPen{font, scaleX, scaleY}.Fit(text, float(width));
}

void MenuPen::Draw(std::string_view text, int x, int y) const {
    Texture* const target = GetMenuTarget();
    if (!target) return;
    const FlatRect area = GetMenuViewport();
    const PixelPoint place = ToPixels(MenuPoint{x, y});
    const TextPen pen{font, scaleX * area.width / float(designSize.width),
                      scaleY * area.height / float(designSize.height), target};
    pen.Draw(text, place.x, place.y, colour);
}

void MenuPen::DrawIn(std::string_view text, const MenuRect& box, int justification) const {
    const auto [width, height] = Measure(text);
    const int middle = box.top + box.Height() / 2 - height / 2;
    if (justification == Justify::centre) return Draw(text, box.left + box.Width() / 2 - width / 2, middle);
    Draw(text, justification == Justify::right ? box.right - width : box.left,
         box.Height() > height ? middle : box.top);
}

// --- the fonts ------------------------------------------------------------------------------------

bool OptionsFont::Load() {
    Unload();
    if (file.empty() || !renderDevice) return false;
    const auto load = [&](const std::string& candidate) {
        font.reset(LoadFont(candidate, name, pointSize, weight, colour, outlineColour,
                            Font::deviceDrawn | Font::outline));
        return font != nullptr;
    };
    const bool bare = file.find('.') == std::string::npos;
    if (!(bare && (load(file + ".TGA") || load(file + ".BMP"))) && !load(file)) return false;
    if (!font->IsTrueType()) SetBlendedDrawMode(*font);
    font->scaleX = scaleX, font->scaleY = scaleY;
    return true;
}

bool MenuResources::LoadFont(std::string_view name) {
    if (FindFont(name)) return true;
    auto font = std::make_unique<OptionsFont>();
    font->name = font->file = name;
    if (!font->Load()) return false;
    fonts.push_back(std::move(font));
    return true;
}

void MenuResources::SetDefaultFont(std::string_view name) {
    if (name.empty()) return;
    defaultFont = LoadFont(name) ? FindFont(name) : fonts.empty() ? nullptr : fonts.front().get();
}

void MenuResources::UseDefaultFont() {
    if (defaultFont) currentFont = defaultFont;
}

OptionsFont* MenuResources::SelectFont(std::string_view name) {
    OptionsFont* font = FindFont(name);
    if (font) currentFont = font;
    return font;
}

void MenuResources::UnloadFonts() {
    defaultFont = currentFont = nullptr;
    fonts.clear();
}

void MenuResources::ReloadFonts() {
    // A font that cannot be loaded draws nothing; the engine reports it.
    for (const auto& font : fonts) (void)font->Load();
}

MenuPen MenuResources::GetToolTipPen() {
    if (!toolTipFont) {
        const std::string name(GizmoToolTip::defaultFont);
        // Only bitmap fonts are tried: a TrueType font of that name would have another size.
        for (const char* extension : {".TGA", ".BMP"})
            if (toolTipFont.emplace(OptionsFont{name, name + extension}).Load()) break;
    }
    return toolTipFont->GetPen();
}

MenuPen MenuResources::GetPen(std::string_view fontName) const {
    const OptionsFont* font = FindFont(fontName);
    if (!font) font = defaultFont;
    return font ? font->GetPen() : MenuPen();
}

MenuPen MenuResources::GetCurrentPen() const { return currentFont ? currentFont->GetPen() : GetPen(); }

MenuSize MenuResources::MeasureTextWithFont(std::string_view fontName, std::string_view text,
                                            bool translate) const {
    return GetPen(fontName).Measure(Shown(text, translate));
}

void MenuResources::DrawTextWithFont(std::string_view fontName, std::string_view text, int x, int y,
                                     bool translate) const {
    GetPen(fontName).Draw(Shown(text, translate), x, y);
}

MenuSize MenuResources::MeasureText(std::string_view text, bool translate) const {
    return GetCurrentPen().Measure(Shown(text, translate));
}

void MenuResources::DrawTextInRect(std::string_view text, const MenuRect& box, bool translate) const {
    GetCurrentPen().DrawIn(Shown(text, translate), box, Justify::centre);
}

void MenuResources::DrawRightAlignedText(std::string_view text, int x, int y1, int y2, bool translate) const {
    GetCurrentPen().DrawIn(Shown(text, translate), {x, y1, x, y2}, Justify::right);
}

FittedText FitTextScale(MenuPen pen, std::string_view text, float scale, int maxWidth, int maxHeight) {
    if (!pen.font) return {scale};
    pen.scaleX = pen.scaleY = scale;
    const MenuSize size = pen.Measure(text);
    const float width = float(std::max(size.width, 1)), height = float(std::max(size.height, 1));
    const auto shrinking = [](float extent, int limit) { return limit > 0 ? float(limit) / extent : 1; };
    const float factor = std::min(shrinking(width, maxWidth), shrinking(height, maxHeight));
    if (factor < 1) return {scale * factor};
    return {scale, (1 - width / float(std::max(maxWidth, 1))) / 2};
}
