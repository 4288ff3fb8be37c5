#include "screens/garage/geargraphs.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/text.h"
#include "game/settings/speedunit.h"
#include "hud/drawing/alignedtext.h"
#include "render/engine.h"
#include "screens/garage/garagestate.h"
#include "ui/drawing/drawing.h"

namespace {

constexpr uint32_t red = 0xFF0000, darkGrey = 0x404040, grey = 0x808080, lightGrey = 0xC0C0C0,
                   white = 0xFFFFFF;

// Lines in pixels, drawn in one call.
class Sketch {
  public:
    void Line(FlatPoint from, FlatPoint to, uint32_t colour) {
        lines.push_back({{from.x, from.y, 0}, {to.x, to.y, 0}, colour | fullAlpha, colour | fullAlpha});
    }
    void RoundedBox(const FlatRect& box, uint32_t colour);
    void FilledBox(const FlatRect& box, uint32_t colour);
    void Draw() const {
        if (Texture* target = GetMenuTarget()) DrawScreenRects(*target, lines, ownLineColors);
    }

  private:
    std::vector<ScreenLine> lines;
};

FlatRect Inset(const FlatRect& box, float across, float down) {
    return {box.x + across, box.y + down, box.width - 2 * across, box.height - 2 * down};
}

void Sketch::RoundedBox(const FlatRect& box, uint32_t colour) {
    constexpr FlatPoint corner[] = {{6, 0}, {3, 2}, {2, 3}, {0, 6}};
    const float right = box.x + box.width, bottom = box.y + box.height;
    std::vector<FlatPoint> loop;
    for (const auto [x, y] : corner) loop.push_back({box.x + x, box.y + y});
    for (const auto [y, x] : corner) loop.push_back({box.x + x, bottom - y});
    for (const auto [x, y] : corner) loop.push_back({right - x, bottom - y});
    for (const auto [y, x] : corner) loop.push_back({right - x, box.y + y});
    for (size_t i = 0; i < loop.size(); ++i) Line(loop[i], loop[(i + 1) % loop.size()], colour);
}

void Sketch::FilledBox(const FlatRect& box, uint32_t colour) {
    constexpr float pitch = 0.9f;
    for (int ring = 0; ring <= 3; ++ring)
        RoundedBox(Inset(box, float(ring) * pitch, float(ring) * pitch), colour);
    const FlatRect inner = Inset(box, 3 * pitch, 3 * pitch);
    for (float y = inner.y; y < inner.y + inner.height; y += pitch)
        Line({inner.x, y}, {inner.x + inner.width, y}, colour);
}

FlatPoint GetScreenScale() {
    const FlatRect area = GetMenuViewport();
    return {area.width / float(designSize.width), area.height / float(designSize.height)};
}

// The speed of each gear at the rev limit, in the player's unit.
std::vector<float> GetGearSpeeds() {
    std::vector<float> speeds;
    for (int gear = 0; gear < PlayerGarageSetup.CountForwardGears(); ++gear)
        if (const double speed = PlayerGarageSetup.GetGearTopSpeed(gear, GarageDefinition); speed > 0)
            speeds.push_back(float(speed * GetSpeedUnit().perMeterPerSecond));
    return speeds;
}

// The points of the saw's teeth: x is the car's speed, y the engine's as a fraction of the rev limit.
std::vector<FlatPoint> TraceGears(const std::vector<float>& speeds) {
    std::vector<FlatPoint> points{{0, 0}};
    for (size_t gear = 0; gear < speeds.size(); ++gear) {
        if (gear > 0) points.push_back({speeds[gear - 1], speeds[gear - 1] / speeds[gear]});
        points.push_back({speeds[gear], 1});
    }
    return points;
}

// --- the graph ------------------------------------------------------------------------------------

class Graph {
  public:
    Graph(const FlatRect& pixels, const MenuPen& labelPen);
    void AddGears();
    void Draw() const;

  private:
    struct Label {
        std::string text;
        FlatPoint place;
        float scale;
        int anchor, uprightAnchor;  // `uprightAnchor` is used with fonts that cannot be turned
        bool turned;
    };
    void AddGrid(const GraphAxis& speed, const GraphAxis& revs);
    FlatPoint Place(float across, float up) const {
        return {area.x + across * area.width, area.y + (1 - up) * area.height};
    }

    MenuPen pen;
    FlatRect outer, plot, area;
    Sketch sketch;
    std::vector<Label> labels;
};

Graph::Graph(const FlatRect& pixels, const MenuPen& labelPen) : pen(labelPen), outer(pixels) {
    constexpr float gap = 2, leftShare = 0.15f, heightShare = 0.8f, largestScale = 1.99f;
    constexpr std::pair<float, uint32_t> bevel[] = {
        {0.5f, grey}, {2.5f, grey}, {1.0f, lightGrey}, {2.0f, lightGrey}, {1.5f, white}};
    const float sx = std::min(GetScreenScale().x, largestScale),
                sy = std::min(GetScreenScale().y, largestScale);
    plot = {outer.x + leftShare * outer.width, outer.y + gap, (1 - leftShare) * outer.width - gap,
            heightShare * outer.height - gap};
    area = Inset(plot, 2.5f * sy + 3.5f, 2.5f * sy + 3.5f);
    sketch.RoundedBox(outer, darkGrey);
    sketch.FilledBox(plot, darkGrey);
    for (const auto& [inset, colour] : bevel) sketch.RoundedBox(Inset(plot, inset * sx, inset * sy), colour);
}

void Graph::AddGrid(const GraphAxis& speed, const GraphAxis& revs) {
    constexpr float gap = 2, numberScale = 0.8f, titleScale = 1.1f;
    for (int i = 0; i <= speed.intervals; ++i) {
        const float across = float(i) / float(speed.intervals);
        sketch.Line(Place(across, 0), Place(across, 1), grey);
        if (i % speed.labelEvery == 0)
            labels.push_back({FormatText("%g", i * speed.step),
                              {Place(across, 0).x, plot.y + plot.height + gap},
                              numberScale,
                              Anchor::middleRight,
                              Anchor::topCentre,
                              true});
    }
    for (int i = 0; i <= revs.intervals; ++i) {
        const float up = float(i) / float(revs.intervals);
        sketch.Line(Place(0, up), Place(1, up), grey);
        if (i % revs.labelEvery == 0)
            labels.push_back({FormatText("%g", i * revs.step),
                              {plot.x - gap, Place(0, up).y},
                              numberScale,
                              Anchor::middleRight,
                              Anchor::middleRight,
                              false});
    }
    const FlatPoint middle = Place(0.5f, 0.5f);
    labels.push_back({GetSpeedUnit().name,
                      {middle.x, outer.y + outer.height - gap},
                      titleScale,
                      Anchor::bottomCentre,
                      Anchor::bottomCentre,
                      false});
    labels.push_back(
        {"rpm / 1000", {outer.x + gap, middle.y}, titleScale, Anchor::topCentre, Anchor::middleLeft, true});
}

void Graph::AddGears() {
    constexpr double toThousands = 60 / (2 * std::numbers::pi) / 1000;  // rad/s to 1,000 a minute
    const GarageParameter& limit = PlayerGarageSetup.general[GarageSetup::RevLimit];
    const std::vector<float> speeds = GetGearSpeeds();
    const GraphAxis speed(speeds.empty() ? 0 : speeds.back()), revs(limit.GetMaximum() * toThousands);
    AddGrid(speed, revs);
    const auto place = [&](FlatPoint point) {
        return Place(speed.GetFraction(point.x), revs.GetFraction(point.y * limit.GetValue() * toThousands));
    };
    const std::vector<FlatPoint> points = TraceGears(speeds);
    for (size_t i = 1; i < points.size(); ++i) sketch.Line(place(points[i - 1]), place(points[i]), red);
}

void Graph::Draw() const {
    sketch.Draw();
    if (!pen.font || !GetMenuTarget()) return;
    const FlatPoint screen = GetScreenScale();
    for (const Label& label : labels) {
        const bool turned = label.turned && pen.font->IsTrueType();
        const TextPen letters{pen.font, pen.scaleX * screen.x * label.scale,
                              pen.scaleY * screen.y * label.scale, GetMenuTarget()};
        letters.Draw(Translated(label.text), ToPixel(label.place.x), ToPixel(label.place.y), pen.colour,
                     turned ? label.anchor : label.uprightAnchor,
                     turned ? -std::numbers::pi_v<float> / 2 : 0);
    }
}

}  // namespace

GraphAxis::GraphAxis(double largest) {
    constexpr double farthest = 1e9;
    const double range = largest > 0 ? std::min(largest, farthest) : 1;
    int first = 1, second = 0, exponent = 0;
    std::sscanf(FormatText("%.1e", range).c_str(), "%d.%de%d", &first, &second, &exponent);
    const double base = std::pow(10.0, exponent);
    step = first < 2 ? base / 10 : first < 5 ? base / 2 : base;
    labelEvery = first < 2 ? 2 : 1;
    intervals = labelEvery * int(std::ceil(range / (step * labelEvery) - 1e-9));
}

float GraphAxis::GetFraction(double value) const {
    return float(std::clamp(value / (step * intervals), 0.0, 1.0));
}

void Options_PictureGarageGraph::Draw() {
    Graph graph(ToPixels(GetRect()), GetPen());
    const auto focused = std::exchange(garageState.focused, std::nullopt);
    const bool ofGears = !focused || (focused->IsGeneral() && focused->index >= GarageSetup::FinalDrive &&
                                      focused->index <= GarageSetup::RatioSet);
    if (ofGears) graph.AddGears();
    graph.Draw();
}

// --- the chart ------------------------------------------------------------------------------------

void Options_PictureGarageGearRatios::Draw() {
    constexpr float widestSpeed = 300, markedSpeed = 100;
    Options_Picture::Draw();
    const std::optional<MenuRect> marks = GetOffsetRect(0);
    const std::vector<float> speeds = GetGearSpeeds();
    if (!marks || speeds.empty()) return;
    const FlatRect unit = ToPixels(*marks);  // its height is negative: higher revs lie further up
    float& scale = garageState.chartScale;
    const auto place = [&](FlatPoint point) {
        return FlatPoint{unit.x + point.x * scale / markedSpeed * unit.width, unit.y + point.y * unit.height};
    };

    Sketch sketch;
    if (const float wanted = speeds.back() > widestSpeed ? 0.5f : 1; scale != wanted) {
        const float most = std::clamp(GetFrameTime() * 0.5f, 0.0001f, 0.1f);
        scale = std::clamp(wanted, scale - most, scale + most);
        sketch.Line(place({widestSpeed, 0}), place({widestSpeed, 1}), grey);
    }
    const float edge = float(ToPixels(MenuPoint{right, top}).x);
    const std::vector<FlatPoint> points = TraceGears(speeds);
    for (size_t i = 1; i < points.size(); ++i) {
        const FlatPoint from = place(points[i - 1]), to = place(points[i]);
        if (from.x >= edge) break;
        const float shown = to.x > edge ? (edge - from.x) / (to.x - from.x) : 1;
        sketch.Line(from, {std::lerp(from.x, to.x, shown), std::lerp(from.y, to.y, shown)}, red);
    }
    sketch.Draw();
}
