#include "hud/race/racehudpage.h"

#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "hud/hudstate.h"
#include "hud/readouts/lampsandgauges.h"
#include "hud/readouts/timing.h"
#include "hud/scene/vehiclelabels.h"
#include "multiplayer/netcomm.h"
#include "render/textures/texture.h"
#include "world/cockpit/cockpitinfo.h"
#include "world/vidman.h"

namespace {

using P = HudParam;

bool IsAttached(int parameter, HudAttachment box) { return hudLayout.attachment[size_t(parameter)] == box; }

// The place on the screen that two parameters give: the one for x, and the next one for y.
PixelPoint GetPlace(int xParameter) {
    return {HudParameterToPixels(xParameter) + vidMan->uiLeft,
            HudParameterToPixels(xParameter + 1) + vidMan->uiTop};
}

// --- needles and gauges ---------------------------------------------------------------------------

// The needle's size depends on the largest 4:3 area of the screen.
NeedleGauge MakeNeedle(int xParameter, int scaleParameter, int beginParameter) {
    NeedleGauge needle;
    if (hudLayout.attachment[size_t(xParameter)] == noAttachment) return needle;
    needle.LoadNeedles("NEEDLE.TGA", {});
    const float scale = GetHudParameter(scaleParameter) * std::min(hudState.scaleX, hudState.scaleY);
    needle.Place(GetPlace(xParameter), {scale, scale});
    needle.startAngle = GetHudParameter(beginParameter);
    needle.endAngle = GetHudParameter(beginParameter + 1);
    return needle;
}

std::vector<BarGauge> MakeGauges(const HudElements& elements, HudAttachment box) {
    std::vector<BarGauge> gauges;
    for (const HudGauge& entry : elements.gauges)
        gauges.emplace_back(entry.texture, GetHudArea().Part(hudLayout.GetBox(box).Part(entry.screen)),
                            entry.frames);
    return gauges;
}

// How far a needle has turned, as a fraction. The layout gives its scale, or else the vehicle's own gauge,
// which may count in another unit, or else the usual scale applies.
float GetNeedleValue(float value, float ofLayout, CockpitInfo::Gauge gauge, float onGauge, float usual) {
    if (ofLayout > 0) return value / ofLayout;
    const GaugeRange range = GetGaugeRange(gauge);
    return range.maximum > range.minimum ? (onGauge - range.minimum) / (range.maximum - range.minimum)
                                         : value / usual;
}

// --- texts ----------------------------------------------------------------------------------------

void DrawText(const HudText& entry, HudAttachment box, float narrowing) {
    const auto [text, alert] = GetHudText(entry.kind);
    const PixelPoint place = HudBoxToPixels(hudLayout.GetBox(box), entry.screenPos);
    hudState.GetPen(hudState.GetHudFont(entry.font), entry.scale.x * narrowing, entry.scale.y)
        .Draw(text, place.x + vidMan->uiLeft, place.y + vidMan->uiTop,
              fullAlpha | (alert ? entry.colour2 : entry.colour1));
}

void DrawLapsAndPosition(const TextPen& pen) {
    const PixelPoint place = GetPlace(P::TVOP_statsPosX);
    const FlatRect box = hudLayout.GetBox(hudLayout.attachment[P::TVOP_statsOffsetX]);
    const int gap = ToPixel(GetHudParameter(P::TVOP_statsOffsetX) * box.width * float(vidMan->uiWidth));
    const auto row = [&](int y, int32_t header, int32_t value) {
        pen.DrawLabelValuePixels(place.x, place.x + gap, y, GetHudText(header).text, GetHudText(value).text,
                                 HudState::gold, HudState::yellow);
    };
    row(GetPlace(P::TVOP_statsOffsetX).y, TextKind::LapsOutOfMaxHeader, TextKind::LapsOutOfMax);
    row(place.y, TextKind::PositionOutOfMaxHeader, TextKind::PositionOutOfMax);
}

// The readouts that the layout places by parameters, not by elements.
void DrawParameterItems(HudAttachment box, float narrowing) {
    const auto pen = [&](float sx, float sy) {
        return hudState.GetPen(hudState.hudFont.get(), sx * narrowing, sy);
    };
    const auto draw = [](const TextPen& with, std::string_view text, int xParameter, uint32_t colour,
                         int anchor = Anchor::topLeft) {
        const PixelPoint place = GetPlace(xParameter);
        with.Draw(text, place.x, place.y, colour, anchor);
    };
    if (IsAttached(P::TVOP_statsPosX, box)) DrawLapsAndPosition(pen(1, 1));
    if (IsAttached(P::TVOP_gearPosX, box)) {
        const auto [gear, overRevving] = GetHudText(TextKind::CurrentGearString);
        draw(pen(1.32f, 1.12f), gear, P::TVOP_gearPosX, overRevving ? HudState::red : HudState::yellow);
    }
    if (IsAttached(P::TVOP_speedPosX, box)) {
        draw(pen(1.25f, 1.25f), GetHudText(TextKind::CurrentSpeed).text, P::TVOP_speedPosX, HudState::yellow,
             Anchor::topRight);
        draw(pen(0.8f, 0.8f), playerFile->speedUnits ? " KPH" : " MPH", P::TVOP_unitsPosX, HudState::yellow);
    }
    if (IsAttached(P::TVOP_fuelPosX, box))
        draw(pen(0.75f, 0.75f), GetHudText(TextKind::FuelAmountAndLaps).text, P::TVOP_fuelPosX,
             HudState::green);
}

// --- who sits in the car --------------------------------------------------------------------------

void DrawSeatLights() {
    constexpr float top = 50, spacing = 27;
    constexpr uint32_t grey = 0xFF444444;
    const char light = char(HudIcon::whiteFlag);
    for (int seat = 0; seat < VehicleSlot::driverCount; ++seat) {
        const uint32_t colour = seat == GetTurnsUntilOwnDriver() ? HudState::red
                                : seat < GetDriverCount()        ? HudState::yellow
                                                                 : grey;
        DrawHudText(colour, {&light, 1}, Anchor::topLeft, spacing * float(seat % 2),
                    top + spacing * float(seat / 2), hudState.iconFont.get(), hudState.scaleX,
                    hudState.scaleY);
    }
}

void DrawStatusLine() {
    constexpr float top = 106;
    const auto [text, unknown] = GetHudText(TextKind::MyPlayerType);
    DrawHudText(unknown ? HudState::red : HudState::yellow, unknown ? "Status: ERROR!" : text.View(),
                Anchor::topLeft, 0, top, hudState.textFont.get(), hudState.scaleX / 2, hudState.scaleY / 2);
}

}  // namespace

void TvOverlayPageRaceHUD::RefreshLayoutPositions() {
    const HudFiles files;
    tachNeedle = MakeNeedle(P::TVOP_tachNeedlePosX, P::TVOP_tachNeedleScale, P::TVOP_RPMNeedleBegin);
    speedNeedle = GetHudParameter(P::TVOP_spdNeedlePosX) > 0
                      ? MakeNeedle(P::TVOP_spdNeedlePosX, P::TVOP_spdNeedleScale, P::TVOP_SpeedNeedleBegin)
                      : NeedleGauge();
    statBarGauges = MakeGauges(hudLayout.statBar, onStatBar);
    tachGauges = MakeGauges(hudLayout.tach, onTach);
}

bool TvOverlayPageRaceHUD::Draw() {
    HandlePageKeys();
    HandleToggleKeys();
    if (!dynMan->GetViewedSlot()) return false;
    if (IsSeatingShown()) {
        DrawSeatLights();
        if (IsNetworkGame()) DrawStatusLine();
    }
    if (flags & HudElement::statBar) {
        DrawBox(onStatBar, hudLayout.statBar, statBarGauges, 1);
        DrawAutomap();
    }
    if (flags & HudElement::tach) DrawBox(onTach, hudLayout.tach, tachGauges, hudState.aspectFactor);
    if (flags & HudElement::anyMfd) DrawMfd();
    return false;
}

void TvOverlayPageRaceHUD::DrawBox(HudAttachment box, const HudElements& elements,
                                   std::vector<BarGauge>& gauges, float narrowing) {
    for (const HudImage& image : elements.images)
        if (IsLampOn(image.kind)) DrawImagePolygon(image.polygon);
    for (const HudText& text : elements.texts) DrawText(text, box, narrowing);
    for (size_t i = 0; i < std::min(gauges.size(), elements.gauges.size()); ++i)
        if (const int32_t kind = elements.gauges[i].kind; kind >= 0) gauges[i].Draw(GetGaugeFraction(kind));
    DrawParameterItems(box, narrowing);
    DrawNeedles(box);
}

void TvOverlayPageRaceHUD::DrawNeedles(HudAttachment box) {
    constexpr float usualRpm = 9500, usualMph = 220;
    if (IsAttached(P::TVOP_tachNeedlePosX, box)) {
        const float otherwise =
            GetHudParameter(P::TVOP_RPMNeedleMax) > 0 ? GetHudParameter(P::TVOP_RPMNeedleMax) : usualRpm;
        const float rpm = GetEngineRPM();
        tachNeedle.SetValue(GetNeedleValue(rpm, GetHudParameter(P::TVOP_tachNeedleAbsoluteMax),
                                           CockpitInfo::tachometer, rpm, otherwise));
        tachNeedle.Draw();
    }
    if (IsAttached(P::TVOP_spdNeedlePosX, box)) {
        speedNeedle.SetValue(GetNeedleValue(GetSpeedMPH(), GetHudParameter(P::TVOP_SpeedNeedleMax),
                                            CockpitInfo::speedometer, GetSpeedKPH(), usualMph));
        speedNeedle.Draw();
    }
}
