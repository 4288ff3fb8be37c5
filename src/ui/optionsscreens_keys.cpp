// Keys in the menus: which widget gets typed text, what Escape and Enter click, and the shortcuts.
#include <algorithm>

#include "input/scancodes.h"
#include "ui/builder/optionsbuilder.h"
#include "ui/optionsscreens.h"

namespace {

constexpr uint16_t quitKey = TypedKey::ctrl | TypedKey::alt | ScanCode::backspace;
constexpr uint16_t frameRateKey = TypedKey::ctrl | ScanCode::f;

// The keys are copied because a widget may run a loop of its own while they are handled, and that loop takes
// new keys.
std::vector<uint16_t> Copy(KeyCodes keys) { return {keys.begin(), keys.end()}; }

}  // namespace

void Options_Screens::SetKeyFocus(Options_BaseGizmo* gizmo) {
    if (!gizmo) return ReleaseKeyFocus(true);
    keyFocus = gizmo;
    host.SetTextEntry(true);
}

void Options_Screens::ReleaseKeyFocus(bool force) {
    if (std::exchange(keyFocus, nullptr) || force) host.SetTextEntry(false);
}

void Options_Screens::ProcessKeys() {
    constexpr int quitPause = 500;  // ms for which the message can be read
    const std::vector<uint16_t> keys = Copy(host.GetMenuKeys());
    keyPage = GetCurrentPage();
    if (std::ranges::count(keys, quitKey)) {
        ShowMessage("Quiting");
        menuResult = MenuResult::quit;
        host.Pause(quitPause);
    }
    const bool consumed = keyFocus && !builderSettings.active && keyFocus->OnKeys(Copy(host.GetTextKeys()));
    ActivateTargets(keys);
    OnKeys(keys, consumed);
    builder->OnKeys(keys);
    if (std::ranges::count(keys, frameRateKey)) frameRate = {.shown = !frameRate.shown};
}

void Options_Screens::ActivateTargets(KeyCodes keys) {
    for (auto typed = keys.begin(); typed != keys.end(); ++typed) {
        const uint16_t key = *typed;
        const Options_Page* page = GetCurrentPage();
        if (!page || builderSettings.active) break;
        // A frame that loads a page may be so long that it holds a press of the key and its repeats: only the
        // first counts.
        if (!host.WasKeyPressed(key & TypedKey::scanCodeMask) || std::find(keys.begin(), typed, key) != typed)
            continue;
        if (key == ScanCode::escape) ActivateGizmoByName(page->escapeTarget);
        if (key == ScanCode::enter) ActivateGizmoByName(page->enterTarget);
    }
}
