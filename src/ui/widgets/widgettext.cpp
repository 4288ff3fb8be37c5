#include "ui/widgets/widgettext.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string>

#include "ui/optionsscreens.h"

namespace {

std::string_view TakeUpTo(std::string_view& text, char separator) {
    const size_t end = std::min(text.find(separator), text.size());
    const std::string_view taken = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return taken;
}

}  // namespace

std::string_view TakeWord(std::string_view& text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return TakeUpTo(text, ' ');
}

std::string_view TakeField(std::string_view& text) { return TakeUpTo(text, '\t'); }

int LeadingInt(std::string_view text) {
    constexpr long long largest = 100'000'000;  // so small that sums of a few such numbers do not overflow
    return int(std::clamp(std::strtoll(std::string(text).c_str(), nullptr, 10), -largest, largest));
}

float LeadingFloat(std::string_view text) {
    const float number = std::strtof(std::string(text).c_str(), nullptr);
    return std::isfinite(number) ? number : 0;
}

int ParseAlignment(std::string_view word, int otherwise) {
    return TextEqualNoCase(word, "l")   ? Justify::left
           : TextEqualNoCase(word, "c") ? Justify::centre
           : TextEqualNoCase(word, "r") ? Justify::right
                                        : otherwise;
}

void DrawFittedText(MenuPen pen, std::string_view text, const MenuRect& box, int width, int alignment,
                    bool translate) {
    constexpr int narrowings = 10;
    constexpr float narrowing = 0.05f;
    if (text.empty()) return;
    if (translate) text = Translated(text);
    if (width > 0 && pen.Measure(text).width > width) {
        const MenuPen full = pen;
        int step = 0;
        do pen = full.Scaled(1 - narrowing * float(++step), 1);
        while (step < narrowings && pen.Measure(text).width > width);
        text = pen.Fit(text, width);
    }
    pen.DrawIn(text, box, alignment);
}

MenuRect GetZone(const Options_BaseGizmo& gizmo, int firstPair) {
    return {gizmo.GetOffsetPairX(firstPair), gizmo.GetOffsetPairY(firstPair),
            gizmo.GetOffsetPairX(firstPair + 1), gizmo.GetOffsetPairY(firstPair + 1)};
}

OptionsSurface* GetStateSurface(const Options_BaseGizmo& gizmo, int frame) {
    const OptionsFrame* found = gizmo.GetStateFrame(frame);
    return found ? found->surface : nullptr;
}

bool IsBuilderActive(const Options_BaseGizmo& gizmo) {
    return gizmo.screens && gizmo.screens->builderSettings.active;
}
