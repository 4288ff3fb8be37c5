/*
 * Draws the pages of a cockpit's small display into the texture that the text pen targets. Setup
 * has to run first for the pages with pictures, since it makes their quads to the measure of the
 * display; until then those pictures are left out. Draw then picks the page by number, and most of
 * the text comes as ready rows from the HUD's own functions. The quads own no texture and borrow
 * one from the HUD for the length of a draw.
 */
#include "world/cockpit/onboardpages.h"

#include "game/dynman.h"
#include "game/framelock.h"
#include "hud/hudstate.h"
#include "hud/layout/hudlayout.h"
#include "hud/race/pitmenulist.h"
#include "hud/readouts/lampsandgauges.h"
#include "hud/readouts/pages.h"
#include "hud/readouts/timing.h"
#include "render/polygon.h"
#include "render/textures/texture.h"

namespace {

// Pixels of the display.
constexpr int labelColumn = 140, valueColumn = 150, rightEdge = 240, top = 5;
constexpr float rowStep = 45, narrowRowStep = 37.8f;

// Each row's place is rounded from its own product, so the fractions of a narrow step do not add
// up: rows 1 and 2 lie 37.8 and 75.6 below the top before rounding.
void DrawRows(std::span<const InfoRow> rows, const TextPen& pen, uint32_t colour, float step = rowStep) {
    for (size_t i = 0; i < rows.size(); ++i)
        pen.DrawLabelValuePixels(labelColumn, valueColumn, top + RoundToPixel(float(i) * step), rows[i].label,
                                 rows[i].value, colour, colour);
}

// The last row is drawn without its label, with its value against the right edge. There must be at
// least one row, as `last` is the size less one.
void DrawTiming(const TextPen& pen, uint32_t colour) {
    const InfoRows rows = GetTimingRows();
    const size_t last = rows.size() - 1;
    DrawRows({rows.data(), last}, pen, colour);
    pen.Draw(rows[last].value, rightEdge, top + RoundToPixel(float(last) * rowStep), colour,
             Anchor::topRight);
}

// Places are fractions of the pen's area. A name ends at 0.572 and is fitted to 0.42, so it starts
// no further left than 0.152, clear of the place number that ends at 0.136. The sixth row would
// start at 0.03 + 5 * 0.172 = 0.89.
void DrawStandings(const TextPen& pen, uint32_t colour) {
    constexpr size_t longestName = 31;
    constexpr float placeEnd = 0.136f, nameWidth = 0.42f, nameEnd = 0.572f, gapStart = 0.592f, step = 0.172f;
    float y = 0.03f;
    for (const StandingsRow& row : GetStandingsRows()) {
        const HudString name =
            pen.Fit(row.name.View().substr(0, longestName), nameWidth * pen.GetArea().width);
        pen.DrawLabelValue(placeEnd, 0, y, row.place, {}, colour, colour);
        pen.DrawLabelValue(nameEnd, gapStart, y, name + ":", row.gap, colour, colour);
        y += step;
    }
}

void DrawRaceInfo(const TextPen& pen, uint32_t colour) {
    const InfoRows rows = GetRaceInfoRows();  // the last row has the vehicle's own laps
    const bool takesPart = ReadBetweenSteps([] { return dynMan->GetViewedSlot()->inSession; });
    // `!takesPart` counts as 1, which drops the last row for a car that is not in the session.
    DrawRows({rows.data(), rows.size() - !takesPart}, pen, colour);
}

// The texture is taken off again after the draw, so that the polygon keeps no pointer to something
// that it does not own.
void DrawWith(const OwnedPolygon& polygon, Texture* texture, Texture* target) {
    if (!polygon || !texture) return;
    polygon->SetLayerFrameTexture(texture, 0, 0);
    DrawFlat(polygon, target);
    polygon->SetLayerFrameTexture(nullptr, 0, 0);
}

}  // namespace

void OnboardPages::Setup(const Texture& display) {
    const FlatRect area{0, 0, float(display.width), float(display.height)};
    statusPicture = CreateQuad(nullptr, area.Part({0.065f, 0.035f, 0.52f, 0.9f}), wholeRect, opaqueWhite);
    aidIcons = CreateQuads(nullptr, aidIconCount);
    for (int icon = 0; aidIcons && icon < aidIconCount; ++icon) {
        // The icons fill two columns row by row, on the display as in the texture: icon 3 has
        // column 1 and row 1, and so its picture starts at 0.951, 0.756.
        const float column = float(icon % 2), row = float(icon / 2);
        SetQuad(*aidIcons, icon, area.Part({0.346f + 0.154f * column, 0.055f + 0.15f * row, 0.11f, 0.145f}),
                {0.902f + 0.049f * column, 0.707f + 0.049f * row, 0.043f, 0.043f}, 0xFF202020);
    }
}

// A page without a case here draws nothing.
void OnboardPages::Draw(int32_t page, const TextPen& pen, uint32_t colour) const {
    switch (page) {
        case MfdPage::timing:
            return DrawTiming(pen, colour);
        case MfdPage::standings:
            return DrawStandings(pen, colour);
        case MfdPage::pit:
            return DrawPitMenuList(2, top, colour, pen);
        case MfdPage::vehicleStatus:
            return DrawVehicleStatus(pen, colour);
        case MfdPage::drivingAids:
            return DrawDrivingAids(pen.target);
        case MfdPage::extraInfo:
            return DrawRows(GetEngineRows(), pen, colour, narrowRowStep);
        case MfdPage::raceInfo:
            return DrawRaceInfo(pen, colour);
    }
}

// The notices are indexed by page number, so their order must follow `MfdPage`. The cast turns a
// negative page into a huge number, which the same test rejects.
void OnboardPages::DrawNotice(int32_t page, const TextPen& pen, uint32_t colour) {
    constexpr std::string_view notices[MfdPage::count] = {"",
                                                          "",
                                                          "Pit Menu N/A",
                                                          "Vehicle Status N/A",
                                                          "Driving Aids N/A",
                                                          "Extra Info N/A",
                                                          "",
                                                          "Penalties N/A"};
    if (size_t(page) < std::size(notices)) pen.Draw(Translated(notices[page]), 20, top, colour);
}

void OnboardPages::DrawVehicleStatus(const TextPen& pen, uint32_t colour) const {
    DrawWith(statusPicture, hudState.damage.DrawDamageDisplay(), pen.target);
    // The right-hand text is the kind that follows the left one, so this relies on the order of
    // `TextKind`: the four tyre temperatures are consecutive, two above and two below the picture.
    const auto pair = [&](int leftEnd, int rightStart, int y, int32_t leftKind) {
        pen.DrawLabelValuePixels(leftEnd, rightStart, y, GetHudText(leftKind).text,
                                 GetHudText(leftKind + 1).text, colour, colour);
    };
    pair(178, 186, 91, TextKind::FuelAmountAndLapsHeader);
    pair(178, 186, 137, TextKind::NextPitStopLapHeader);
    pair(55, 110, 15, TextKind::TireAverageTemp);
    pair(55, 110, 210, TextKind::TireAverageTemp + 2);
}

void OnboardPages::DrawDrivingAids(Texture* target) const {
    // The colours are in the quads' vertices, so they have to be brought up to date before the
    // draw.
    if (aidIcons) UpdateAidColours(*aidIcons);
    DrawWith(aidIcons, hudState.hudTexture.get(), target);
}
