// The pages of the multi-function display, each at the places that the layout gives it.
#include "game/dynman.h"
#include "hud/hudstate.h"
#include "hud/race/pitmenulist.h"
#include "hud/race/racehudpage.h"
#include "hud/readouts/lampsandgauges.h"
#include "hud/readouts/pages.h"
#include "hud/readouts/timing.h"
#include "render/polygon.h"
#include "world/vidman.h"

namespace {

using P = HudParam;

constexpr uint32_t gold = HudState::gold, yellow = HudState::yellow;
constexpr auto Get = GetHudParameter;

TextPen GetMfdPen(float size = 1) {
    const float scale = size * Get(P::TVOP_fontScale);
    return hudState.GetPen(hudState.hudFont.get(), scale, scale);
}

// From `firstValueRow` on both columns hold values, and have the colour of values.
void DrawRows(const InfoRows& rows, int labelX, int valueX, int top, int step,
              size_t firstValueRow = SIZE_MAX) {
    for (size_t i = 0; i < rows.size(); ++i)
        GetMfdPen().DrawLabelValue(Get(labelX), Get(valueX), Get(top) + float(i) * Get(step), rows[i].label,
                                   rows[i].value, i < firstValueRow ? gold : yellow, yellow);
}

void DrawInfoRows(const InfoRows& rows) {
    DrawRows(rows, P::TVOP_infoAPosX, P::TVOP_infoBPosX, P::TVOP_infoPosY, P::TVOP_infoIncrY);
}

void DrawTiming() {
    const float x = Get(P::TVOP_timePosX);
    for (int y = P::TVOP_timeAPosY; const InfoRow& row : GetTimingRows())
        GetMfdPen().DrawLabelValue(x, x + Get(P::TVOP_timeXOffset), Get(y++), row.label, row.value, gold,
                                   yellow);
}

void DrawStandings() {
    constexpr size_t longestName = 63;
    const TextPen pen = GetMfdPen();
    const float nameEnd = Get(P::TVOP_standingsBPosX);
    const float nameWidth = (nameEnd - Get(P::TVOP_standingsBPosLf)) * GetHudArea().width;
    float y = Get(P::TVOP_standingsPosY);
    for (const StandingsRow& row : GetStandingsRows()) {
        const uint32_t label = row.viewed ? HudState::green : gold,
                       value = row.viewed ? HudState::green : yellow;
        pen.DrawLabelValue(Get(P::TVOP_standingsAPosX), 0, y, row.place, {}, label, value);
        pen.DrawLabelValue(nameEnd, nameEnd + Get(P::TVOP_standingsXOffset), y,
                           HudString(pen.Fit(row.name.View().substr(0, longestName), nameWidth)) + ":",
                           row.gap, label, value);
        y += Get(P::TVOP_standingsIncrY);
    }
}

void DrawVehicleStatus() {
    constexpr uint32_t grey = 0xFFBABBBA;
    constexpr float fuelSize = 0.87f;
    hudState.damage.DrawOnScreen();
    const auto text = [](int32_t kind) { return GetHudText(kind).text; };
    const float x = Get(P::TVOP_vehPosX), valueX = x + Get(P::TVOP_vehXOffset);
    GetMfdPen(fuelSize).DrawLabelValue(x, valueX, Get(P::TVOP_vehAPosY),
                                       text(TextKind::FuelAmountAndLapsHeader),
                                       text(TextKind::FuelAmountAndLaps), gold, yellow);
    GetMfdPen().DrawLabelValue(x, valueX, Get(P::TVOP_vehBPosY), text(TextKind::NextPitStopLapHeader),
                               text(TextKind::NextPitStopLap), gold, yellow);
    for (const int axle : {0, 1})
        GetMfdPen().DrawLabelValue(Get(P::TVOP_vehXtireText1), Get(P::TVOP_vehXtireText2),
                                   Get(P::TVOP_vehYtireText1 + axle),
                                   text(TextKind::TireAverageTemp + 2 * axle),
                                   text(TextKind::TireAverageTemp + 2 * axle + 1), grey, grey);
}

void DrawDrivingAids() {
    constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"Invulnerable", "Stability"}, {"Steer", "ABS"},   {"Brake", "Traction"},
        {"Opposite", "Shift"},         {"Spin", "Clutch"}, {"Pit", "Reverse"}};
    constexpr float nameSize = 0.8f;
    if (hudState.aidsPolygon) UpdateAidColours(*hudState.aidsPolygon);
    DrawFlat(hudState.aidsPolygon);
    const float x = Get(P::TVOP_aidsScreenX);
    float y = Get(P::TVOP_aidsScreenY);
    for (const auto& [left, right] : names) {
        GetMfdPen(nameSize).DrawLabelValue(x, x + Get(P::TVOP_aidsScreenXOffsetText), y, Translated(left),
                                           Translated(right), gold, gold);
        y += Get(P::TVOP_aidsScreenYOffsetText);
    }
}

void DrawExtraInfo() {
    const InfoRows rows = GetEngineRows();
    DrawRows(rows, P::TVOP_xtraAPosX, P::TVOP_xtraBPosX, P::TVOP_xtraPosY, P::TVOP_xtraIncrY,
             rows.size() - 2);
}

constexpr struct {
    void (*draw)();
    std::string_view unavailable = "";  // shown for a car without full physics, which the page needs
    int noteX = P::TVOP_largePosX;
} pages[MfdPage::count] = {
    {DrawTiming},
    {DrawStandings},
    {[] { DrawPitPanel(Get(P::TVOP_pitPosX), Get(P::TVOP_pitPosY), GetMfdPen()); }, "Pit Menu Unavailable"},
    {DrawVehicleStatus, "Vehicle Status Unavailable"},
    {DrawDrivingAids, "Driving Aids Unavailable"},
    {DrawExtraInfo, "Extra Info Unavailable", P::TVOP_smallPosX},
    {[] { DrawInfoRows(GetRaceInfoRows()); }},
    {[] { DrawInfoRows(GetPenaltyRows()); }},
};

}  // namespace

void DrawMfd() {
    const auto& page = pages[std::clamp<int32_t>(onScreen->mfdMode, 0, MfdPage::count - 1)];
    if (page.unavailable.empty() || HasInstrumentModel(*dynMan->GetViewedSlot())) return page.draw();
    GetMfdPen().Draw(Translated(page.unavailable), HudParameterToPixels(page.noteX) + vidMan->uiLeft,
                     HudParameterToPixels(page.noteX + 1) + vidMan->uiTop, yellow, Anchor::topCentre);
}
