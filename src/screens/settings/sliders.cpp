#include "screens/settings/sliders.h"

#include <algorithm>
#include <cmath>

#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "sound/commentary.h"
#include "sound/soundman.h"

namespace {

constexpr float widestYaw = 0.8f;
constexpr int yawSteps = 40;

std::string FormatPercent(float share) { return FormatText("%d%%", int(std::lround(share * 100))); }

}  // namespace

void Options_HPercentSlider::UpdateSlider() { caption1 = FormatPercent(GetShare()); }

Options_ExaggerateYawSlider::Options_ExaggerateYawSlider()
    : Options_HPercentSlider(playerFile->exaggerateYaw.current, -widestYaw, widestYaw) {}

int Options_ExaggerateYawSlider::GetNearestStep() const {
    return std::clamp(int(std::lround(GetShare() * yawSteps)), 0, yawSteps) - yawSteps / 2;
}

void Options_ExaggerateYawSlider::OnThumbMoved() {
    Options_HPercentSlider::OnThumbMoved();
    setting = widestYaw * float(2 * GetNearestStep()) / yawSteps;
}

void Options_ExaggerateYawSlider::UpdateSlider() {
    caption1 = FormatPercent(float(2 * GetNearestStep()) / yawSteps);
}

void Options_VolumeSlider::UpdateSlider() {
    caption1 = FormatPercent(setting);
    if (type == APP_Slider_Sound_SpotterVolume) SetCommentaryVolume(setting);
    if (type == APP_Slider_Sound_MusicVolume) SetMusicVolume(setting);
}
