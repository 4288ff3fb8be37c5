// Automatic detail: less is drawn when the frame rate falls below the one that the player wants.
#include <algorithm>

#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "hud/onscreen.h"
#include "input/devices/keyboard.h"
#include "input/hwinput.h"
#include "input/scancodes.h"
#include "ui/options.h"
#include "world/render.h"
#include "world/vidman.h"

namespace {

// Moves a value toward another by at most the step.
float Approach(float value, float target, float step) {
    // The limit prevents overshooting: from 1 toward 0.9 with a step of 0.3 gives 0.9.
    return value > target ? std::max(value - step, target) : std::min(value + step, target);
}

}  // namespace

void VidMan::UpdateAutoDetail() {
    constexpr float lowest = 0.5f, tolerance = 0.05f;
    if (!HasScreen() || options->monitorMode) {
        detailScale = 1;
        return;
    }
    // A ring of the last four frame times. Averaging the middle two ignores a single slow frame.
    recentFrame = (recentFrame + 1) % recentFrames.size();
    recentFrames[recentFrame] = float(frameTime);
    std::array<float, 4> sorted = recentFrames;
    std::sort(sorted.begin(), sorted.end());
    const float middle = (sorted[1] + sorted[2]) / 2;
    // Wanted rate times frame time; above 1 the frame takes too long. 60 and 0.025 s give 1.5, so
    // the target is 1 / 1.5 = 0.67.
    const float ratio = float(playerFile->autoDetailFramerate) * middle;
    const float target = ratio <= 1 ? 1 : std::max(1 / ratio, lowest);
    const float difference = std::abs(detailScale - target);
    const float rate = (difference + 0.01f) * middle;
    // Detail returns five times slower than it is taken away, and small drops are ignored, which
    // damps swinging.
    if (detailScale < target)
        detailScale = Approach(detailScale, target, rate * 0.2f);
    else if (difference > tolerance)
        detailScale = Approach(detailScale, target, rate);
}

void Render::HandleFramerateKeys() {
    if (!IsKeyDownInFrame(ScanCode::leftCtrl) && !IsKeyDownInFrame(ScanCode::rightCtrl)) return;
    // Both controls together cancel out.
    const int change = int(IsFrameControlActive(CC_BiasRearward)) - int(IsFrameControlActive(CC_BiasForward));
    // The exchange must run even without a change: it notes the release, so that each press counts
    // once.
    if (std::exchange(framerateKeyHeld, change != 0) || change == 0) return;
    PFLong& framerate = playerFile->autoDetailFramerate;
    framerate.SetClamped(framerate + change);
    RemoveMessageCenterMessage("Min Framerate", true);
    AddMessageCenterMessage(FormatText("Min Framerate = %d", framerate.current), 3);
}
