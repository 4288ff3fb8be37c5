// What the bars of all kinds of object share.
#include "devtools/physicseditor/objectbars.h"

#include "world/vidman.h"

using platform::BarColor;
using platform::BarVariable;
using platform::ToolBar;
using pTavik::pmSubsystem;

namespace {

constexpr struct {
    std::string_view prefix;
    double refresh;  // s
    int x, y;        // pixels; a negative x counts from the right
} barKinds[] = {{"rbbar", 0.033, -380, 50}, {"bcbar", 0.025, 30, 500}, {"ssbar", 0.042, -380, 500}};

ToolBar* FindBar(BarKind kind, std::string_view label) {
    for (const auto& bar : platform::GetToolBars())
        if (bar->GetName().starts_with(barKinds[int(kind)].prefix) &&
            TextEqualNoCase(*bar->GetParameter("", "label"), label))
            return bar.get();
    return nullptr;
}

}  // namespace

ToolBar* FindBodyBar(std::string_view name) { return FindBar(BarKind::body, name); }

ToolBar* FindConstraintBar(std::string_view name) {
    for (const std::string_view prefix : groupPrefixes)
        if (ToolBar* bar = FindBar(BarKind::constraint, std::string(prefix).append(name))) return bar;
    return nullptr;
}

ToolBar* FindSubsystemBar(std::string_view name) { return FindBar(BarKind::subsystem, name); }

void DeleteObjectBars() {
    const auto& bars = platform::GetToolBars();
    for (size_t i = bars.size(); i-- > 0;) {
        const std::string name = bars[i]->GetName();
        if (std::ranges::any_of(barKinds, [&](const auto& kind) { return name.starts_with(kind.prefix); }))
            platform::DeleteToolBar(name);
    }
}

ToolBar& NewObjectBar(BarKind kind, std::string_view label) {
    static BarCascade cascades[std::size(barKinds)];
    const auto& [prefix, refresh, x, y] = barKinds[int(kind)];
    const int shift = cascades[int(kind)].Next();
    ToolBar& bar = NewNumberedBar(prefix);
    bar.Define("", FormatText("refresh=%.3f alpha=170 position='%d %d' size='290 400' valueswidth='100'",
                              refresh, (x < 0 ? vidMan->screenWidth + x : x) + shift, y + shift));
    bar.SetParameter("", "label", label);
    return bar;
}

BarBuilder BeginObjectBar(ToolBar& bar) {
    bar.RemoveAll();
    BarBuilder entries(bar);
    entries.CloseButton("Close and Unhighlight");
    return entries;
}

void CloseGroups(ToolBar& bar, std::initializer_list<std::string_view> groups) {
    for (const std::string_view group : groups) bar.SetParameter(group, "opened", "false");
}

// --- looks ----------------------------------------------------------------------------------------

void AddRepEntry(BarBuilder& entries, const char* label, const char* definition, bool& flag) {
    entries.Add(label, BarVariable::Of(flag), definition);
}

void AddRepEntry(BarBuilder& entries, const char* label, const char* definition, double& number) {
    entries.Add(label, BarVariable::Of(number), definition);
}

void AddRepEntry(BarBuilder& entries, const char* label, const char* definition, Vec3d& vector) {
    entries.Vector(
        label, definition, [&vector] { return vector; },
        [&vector](int axis, double to) { vector[axis] = to; });
}

void AddRepEntry(BarBuilder& entries, const char* label, const char* definition, int32_t& color) {
    const auto get = [&color] {
        const auto channel = [&](int shift) { return float(color >> shift & 0xFF) / 255; };
        return BarColor{channel(16), channel(8), channel(0), channel(24)};
    };
    const auto set = [&color](const BarColor& to) {
        uint32_t packed = 0;
        for (const float channel : {to.a, to.r, to.g, to.b})
            packed = packed << 8 | uint32_t(RoundFloatToInt(std::clamp(channel, 0.f, 1.f) * 255));
        color = int32_t(packed);
    };
    entries.Add(label, BarVariable::With<BarColor>(get, set), definition);
}
