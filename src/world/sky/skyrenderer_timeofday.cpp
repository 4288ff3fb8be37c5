// The sky's clock: sun, light and colours follow it through the day.
#include "foundation/text.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "platform/tweakbar.h"
#include "scene/scene.h"
#include "world/editor/weatherbars.h"
#include "world/sky/skyrenderer.h"
#include "world/sky/weathergfx.h"

void SkyRenderer::Update(double skyTime) {
    Expect(!physicsThread->IsCurrentThread());
    if (!enabled || !atmosphere) return;
    frameTime = skyTime;
    AdvanceDisplayedTime();
    if (platform::FindToolBar(timeBarName)) platform::DefineToolBar(" TimeBar/Time" + GetTimeLabel());

    const double lag =
        std::abs(displayedTime.GetJulianDate(true) - atmosphereTime.GetJulianDate(true)) * 86400;
    const bool resync = lag > resyncThreshold || dirty;
    if (resync) {
        atmosphere->conditions.turbidity = std::clamp(turbidity, 1.8, 20.0);
        atmosphere->conditions.visibility = visibility;
        atmosphere->conditions.time = atmosphereTime = displayedTime;
    }
    if (resync || (mainView && mainView->flags & View::offscreenTarget)) {
        SetCameraAndDraw(mainView, false);
        ApplyLightColors();
    }
    // The light's direction is set only when it has changed: that makes every material compute its lighting
    // anew.
    const Vec3 direction = -atmosphere->GetSunOrMoonDirection();
    if (sunLight && (resync || direction != sunDirection)) sunLight->SetDirection(direction);
    sunDirection = direction;
    dirty = false;
}

void SkyRenderer::AdvanceDisplayedTime() {
    if (std::exchange(appliedOffset, timeOffset) != timeOffset) owner.SetTime(owner.GetTime());
    displayedTime = GetLaterTime(owner.GetTime(), timeOffset * 60.0 + frameTime);
    if (std::exchange(forceResync, false))
        AddSecondsToLocalTime(displayedTime, std::llrint(-1 - resyncThreshold));
}

void SkyRenderer::ApplyLightColors() {
    scene.SetAmbientColorF(atmosphere->GetAmbientColor());
    if (sunLight) sunLight->SetColor(ColorKind::diffuse, atmosphere->GetSunOrMoonColor());
}

SkyRenderer::Clock SkyRenderer::GetDisplayedClock() const {
    return {float(displayedTime.hour), float(displayedTime.minute), float(displayedTime.seconds)};
}

float SkyRenderer::GetTimeOfDaySeconds() const {
    const Clock clock = GetDisplayedClock();
    return clock.hours * 3600 + clock.minutes * 60 + clock.seconds;
}

void SkyRenderer::SetTimeOfDaySeconds(float seconds) {
    const double hours = std::trunc(seconds / 3600.0), minutes = std::trunc((seconds - hours * 3600) / 60);
    const double rest = seconds - hours * 3600 - minutes * 60;
    platform::LocalTime time = displayedTime;
    if (hours >= 0 && hours <= 23) time.hour = int32_t(hours);
    if (minutes >= 0 && minutes <= 59) time.minute = int32_t(minutes);
    if (rest >= 0 && rest < 60) time.seconds = rest;
    timeOffset = 0;
    owner.SetTime(GetLaterTime(time, -frameTime));  // the frame's time is added to it again
}

std::string SkyRenderer::GetTimeLabel() const {
    return FormatText(" label='Time %02d:%02d:%05.2f'", displayedTime.hour + 1, displayedTime.minute,
                      displayedTime.seconds);
}
