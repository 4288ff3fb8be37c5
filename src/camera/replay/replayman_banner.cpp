// The banner over a replay while both Ctrl keys are down: its time, its mode and the recorded samples.
#include "camera/replay/interpolation.h"
#include "camera/replay/recorder.h"
#include "camera/replay/replayman.h"
#include "camera/replay/replayview.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/locationstate.h"
#include "game/physicsthread.h"
#include "hud/layout/hudlayout.h"
#include "input/hwinput.h"
#include "input/scancodes.h"
#include "render/font.h"
#include "render/renderdevice.h"

void ReplayMan::DrawBanner() const {
    constexpr uint32_t black = 0, white = 0xFFFFFF, green = 0x88FF88;
    if (!IsKeyDownInFrame(ScanCode::leftCtrl) || !IsKeyDownInFrame(ScanCode::rightCtrl)) return;
    const StepLock lock;
    Texture* const target = renderDevice->GetActiveColorTarget();
    if (!view || !target) return;

    const std::string_view font = FindFont("FTOP12BL") ? "FTOP12BL" : hudLayout.GetMessageFontName();
    const std::string_view title = replayLoaded ? "*** Replay ***" : "*** Instant Replay ***";
    DrawTextByFontName(font, title, (target->width - GetTextExtentByFontName(font, title).width) / 2, 2,
                       target);
    const auto print = [&](int y, std::string_view line) { DrawTextByFontName(font, line, 20, y, target); };
    print(125, FormatText(" ET: %8.3f", GetTargetTime()));
    if (replayLoaded) {
        print(145,
              FormatText(" Replay Mode: %s", std::string(PlaybackMode::GetModeName(clock.mode)).c_str()));
        print(165, " (Arrow keys to change mode)");
        print(185, " (Up/Down to jump to beginning/end)");
    }

    const auto mark = [](const GameEvent& sample, uint32_t color) {
        const LocationState at = LocationState::Read(sample);
        if (sample.payloadLength > 0) DrawSampleMarker(color, at.position, 1, at.angles);
    };
    for (int slot = 0; slot < VehicleSlot::count; ++slot) {
        if (!current->header.FindSlotEntryAt(slot, float(shownTime))) continue;
        mark(view->playback.GetSamples(slot).earlier, black);
        mark(view->playback.GetSamples(slot).later, slot % 2 == 0 ? white : green);
    }
}
