#include "ui/modaltextinput.h"

#include <algorithm>

#include "foundation/tracelog.h"
#include "input/scancodes.h"
#include "render/font.h"
#include "ui/drawing/drawing.h"
#include "ui/optionsscreens.h"

namespace {

constexpr int passTime = 60;  // ms

// Applies a key to the text. False when the key ends the entry.
bool Edit(const MenuHost& host, uint16_t key, std::string& text, size_t maxLength) {
    switch (key & TypedKey::scanCodeMask) {
        case ScanCode::escape:
            TRACE(1, "Z-Test 2b");
            text.clear();
            return false;
        case ScanCode::enter:
        case ScanCode::padEnter:
            TRACE(1, "Z-Test 2a");
            return false;
        case ScanCode::backspace:
            TRACE(1, "Z-Test 2c");
            if (!text.empty()) text.pop_back();
            return true;
    }
    const char character = host.ScanCodeToChar(key);
    if (uint8_t(character) >= ' ' && text.size() < maxLength) text += character;
    return true;
}

}  // namespace

std::string ModalTextInput(Options_Screens& screens, std::string_view fontName, std::string_view prompt,
                           std::string text, MenuPoint place, size_t maxLength,
                           const std::function<void()>& drawBackground) {
    constexpr uint32_t textColour = 0xFFFFCC00;
    constexpr float promptScale = 0.75f;
    constexpr size_t longestShown = 255;
    const OptionsFont* own = screens.FindFont(fontName);
    const MenuPen pen = own ? own->GetPen() : MenuPen{FindFont(fontName)};
    if (!pen.font) return text;

    TRACE(1, "Z-Test Start");
    MenuHost& host = screens.host;
    const bool wasTextEntry = host.IsTextEntry();
    host.SetTextEntry(true);
    for (bool caretShown = true;; caretShown = !caretShown) {
        host.TakeFrameInput();
        if (menuResult == MenuResult::quit) text.clear();
        const auto edit = [&](uint16_t key) { return Edit(host, key, text, maxLength); };
        if (menuResult == MenuResult::quit || !std::ranges::all_of(host.GetTextKeys(), edit)) break;
        FillScreen(0);
        if (drawBackground) drawBackground();
        pen.Coloured(textColour)
            .Draw(text.substr(0, longestShown) + (caretShown ? '_' : ' '), place.x, place.y);
        pen.Coloured(opaqueWhite).Scaled(promptScale, promptScale).Draw(prompt, 0, 0);
        host.WaitMenuFrame();
        host.Pause(passTime);
    }
    // The key that ended the entry must not reach the code that reads keys next.
    host.SetTextEntry(wasTextEntry);
    host.Pause(passTime);
    host.TakeFrameInput();
    return text;
}
