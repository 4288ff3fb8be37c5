/*
 * Shows a session's weather plan as a horizontal strip and lets a press choose the node to edit.
 * Rebuilding turns each node into a run of pieces that carry its index; highlighting, pressing and
 * drawing go by that index, so a run behaves as one item. The choice is shared with the spin boxes
 * through `CurrentWeatherNode`, the plan through `weatherSchedule`. A strip remembers the setting
 * and the change count it was built from and rebuilds itself when either differs.
 */
#include "screens/weather/weathertimeline.h"

#include <algorithm>

#include "game/settings/profilesettings.h"
#include "screens/weather/weathersettings.h"
#include "ui/widgets/pictureitem.h"

struct Options_WeatherSliceScroll::Piece : Options_MenuItemMultiSurface {
    // The looks are the indices of a piece's two surfaces.
    enum Look { normal, highlighted };
    using Options_MenuItemMultiSurface::Options_MenuItemMultiSurface;

    int32_t node = 0;
};

void Options_WeatherSliceScroll::Initialize() {
    Options_OvalRacingScrollBox::Initialize();
    // Two pieces make a quarter of an hour.
    scrollStep = 2;
    // The pieces have a highlighted surface of their own, which marks a whole run instead of a
    // single item.
    currentHighlight = hoverHighlight = nullptr;
    Rebuild();
}

void Options_WeatherSliceScroll::OnPageEnter() {
    // The plan must be loaded first, because Initialize builds the pieces from it.
    LoadWeatherPlan();
    Initialize();
}

void Options_WeatherSliceScroll::Apply() { SaveScriptedWeather(); }

// --- the pieces -----------------------------------------------------------------------------------

// A node that has a duration gets two pieces for each quarter of an hour, any other node just two.
void Options_WeatherSliceScroll::Rebuild() {
    constexpr int32_t quarter = 15, wholeDay = 1440;  // minutes
    ClearItems();
    weatherSeen = GetChosenModeSettings().weather;
    changesSeen = WeatherPlanChanges;
    const auto& nodes = weatherSchedule.lists[size_t(list)];
    // Another track's plan may have had more nodes.
    CurrentWeatherNode = std::clamp(CurrentWeatherNode, 0, std::max(int32_t(nodes.size()) - 1, 0));
    for (int32_t node = 0; const WeatherNode& values : nodes) {
        // A node of 50 minutes has 3 quarters and gets a start, 4 middle pieces and an end. One
        // shorter than 15 minutes has none, the loop below does not run, and the start and end
        // remain. The cap of a day limits a node to 192 pieces.
        const int32_t quarters =
            weatherSchedule.abstractNodes ? 1 : std::min(values.Duration, wholeDay) / quarter;
        AddPiece(node, startPiece);
        for (int32_t i = 0; i < 2 * quarters - 2; ++i) AddPiece(node, middlePiece);
        AddPiece(node++, endPiece);
    }
    HighlightCurrentNode();
    LayoutItems();
}

void Options_WeatherSliceScroll::AddPiece(int32_t node, StripFrame frame) {
    Piece& piece = AddItem<Piece>();
    piece.node = node;
    piece.SetSurfaceAt(Piece::normal, GetStateSurface(*this, frame));
    // The highlighted frames repeat the order of the normal ones: the middle piece, 7, becomes 7 -
    // 6 + 9 = 10.
    piece.SetSurfaceAt(Piece::highlighted, GetStateSurface(*this, frame - startPiece + highlightedPieces));
}

void Options_WeatherSliceScroll::HighlightCurrentNode() {
    for (int i = 0; i < GetItemCount(); ++i) {
        Piece& piece = *GetItem<Piece>(i);
        piece.SelectSurface(piece.node == CurrentWeatherNode ? Piece::highlighted : Piece::normal);
        // The loop goes on to set the other surfaces, so the current index ends on the last piece
        // of the node's run.
        if (piece.node == CurrentWeatherNode) currentIndex = i;
    }
}

void Options_WeatherSliceScroll::AfterUpdate() {
    // Each strip compares with its own copies, so one strip's rebuilding does not hide a change
    // from the others.
    if (changesSeen != WeatherPlanChanges || weatherSeen != GetChosenModeSettings().weather) Rebuild();
}

int Options_WeatherSliceScroll::OnMousePress() {
    // The base class goes first, since the current item is read after it. When there is none, the
    // chosen node stays.
    const int answer = Options_ScrollBox::OnMousePress();
    if (const Piece* piece = GetCurrentItem<Piece>()) CurrentWeatherNode = piece->node;
    HighlightCurrentNode();
    return answer;
}

void Options_WeatherSliceScroll::OnLostFocus() {
    Options_ScrollBox::OnLostFocus();
    hoveredIndex = -1;
}

// --- drawing --------------------------------------------------------------------------------------

// A node's picture stands in the middle of as much of it as is shown.
void Options_WeatherSliceScroll::DrawItems() {
    Options_ScrollBox::DrawItems();
    const Piece* first = nullptr;
    for (int i = 0; i < GetItemCount(); ++i) {
        const Piece *piece = GetItem<Piece>(i), *next = GetItem<Piece>(i + 1);
        if (!piece->shown) continue;
        // Remembers the left edge of the run. If a node has pieces 4 to 9 and 6 to 9 are shown,
        // its picture is centred between the left of 6 and the right of 9.
        if (!first) first = piece;
        // The run goes on while the next piece is shown and belongs to the same node. The last
        // piece of the list has no next one and so ends its run.
        if (next && next->shown && next->node == piece->node) continue;
        DrawNode(piece->node,
                 {first->x, piece->y, piece->x + piece->GetWidth(), piece->y + piece->GetHeight()});
        first = nullptr;
    }
}

void Options_WeatherSliceScroll::DrawNode(int32_t node, const MenuRect& place) {
    constexpr int32_t lightClouds = 1, mostlyCloudy = 3, stormiest = 10, labelMargin = 8;
    const int middle = (place.left + place.right) / 2;
    const auto drawIcon = [&](int frame) {
        if (const OptionsFrame* icon = GetStateFrame(frame))
            DrawSprite(icon, middle - icon->Width() / 2, place.top + (place.Height() - icon->Height()) / 2);
    };
    // Clamped because a frame number is computed from it.
    const int32_t sky =
        std::clamp(weatherSchedule.GetNodeValue(node, list, WeatherSchedule::sky), 0, stormiest);
    // Rainy and stormy skies borrow a cloud picture and get an overlay on top. A dry sky keeps its
    // number, the first rainy one takes frame 12 + 1 = 13 and the first stormy one 12 + 3 = 15.
    const int32_t clouds = sky >= firstStormySky  ? sky - firstStormySky + mostlyCloudy
                           : sky >= firstRainySky ? sky - firstRainySky + lightClouds
                                                  : sky;
    drawIcon(clearSky + clouds);
    if (sky >= firstRainySky) drawIcon(sky >= firstStormySky ? stormOverlay : rainOverlay);

    const std::string label =
        DescribeTemperature(weatherSchedule.GetNodeValue(node, list, WeatherSchedule::temperature));
    const MenuPen pen = GetPen();
    const MenuSize size = pen.Measure(label);
    pen.Draw(label, middle - size.width / 2, place.bottom - labelMargin - size.height);
}
