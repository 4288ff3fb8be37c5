// How a tool bar looks: a window with a row for each entry. What the user does is only noted here, and
// carried out after the frame, because a callback may change the bars.
#include <imgui/imgui.h>
#include <imgui/imgui_stdlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "platform/tweakbar/content.h"

namespace platform {

namespace {

ImVec4 GetColor(const BarParameters& parameters, std::string_view key, ImVec4 otherwise) {
    const std::vector<double> rgb = parameters.Numbers(key);
    return rgb.empty() ? otherwise : ImVec4(float(rgb[0]) / 255, float(rgb[1]) / 255, float(rgb[2]) / 255, 1);
}

// --- numbers, texts, colours: true when the user has changed the value ----------------------------

bool EditNumber(double& value, const BarParameters& parameters, bool whole) {
    const std::optional<double> step = parameters.Number("step");
    std::optional<double> decimals = whole ? 0 : parameters.Number("precision");
    if (!decimals && step > 0) decimals = std::ceil(-std::log10(*step) - 1e-6);
    const std::string format =
        decimals ? "%." + std::to_string(int(std::clamp(*decimals, 0.0, 12.0))) + "f" : "%g";
    constexpr float stepsPerPixel = 0.25f;
    return ImGui::DragScalar("##value", ImGuiDataType_Double, &value,
                             float(step.value_or(whole ? 1 : 0.01)) * stepsPerPixel, nullptr, nullptr,
                             format.c_str());
}

template <class T>
requires std::is_arithmetic_v<T>
bool Edit(T value, const BarEntry& entry, BarValue& result) {
    double number = value;
    const bool changed = EditNumber(number, entry.parameters, std::is_integral_v<T>);
    result = number;
    return changed;
}

bool Edit(bool value, const BarEntry& entry, BarValue& result) {
    const std::string label = entry.parameters.Text(value ? "true" : "false") + "###value";
    const bool changed = ImGui::Checkbox(label.c_str(), &value);
    result = value;
    return changed;
}

bool Edit(std::string text, const BarEntry&, BarValue& result) {
    const bool changed = ImGui::InputText("##value", &text, ImGuiInputTextFlags_EnterReturnsTrue);
    result = text;
    return changed;
}

bool Edit(const BarColor& color, const BarEntry& entry, BarValue& result) {
    float rgba[] = {color.r, color.g, color.b, color.a};
    const int alpha =
        entry.parameters.Flag("coloralpha") ? ImGuiColorEditFlags_AlphaBar : ImGuiColorEditFlags_NoAlpha;
    const bool changed = ImGui::ColorEdit4("##value", rgba, ImGuiColorEditFlags_NoInputs | alpha);
    result = BarColor{rgba[0], rgba[1], rgba[2], rgba[3]};
    return changed;
}

bool EditChoice(int32_t value, const std::vector<BarChoice>& choices, BarValue& result) {
    const auto shown = std::ranges::find(choices, value, &BarChoice::value);
    if (!ImGui::BeginCombo("##value",
                           (shown == choices.end() ? std::to_string(value) : shown->label).c_str()))
        return false;
    bool changed = false;
    for (const BarChoice& choice : choices) {
        ImGui::PushID(choice.value);
        if (ImGui::Selectable(choice.label.c_str(), choice.value == value))
            result = choice.value, changed = true;
        ImGui::PopID();
    }
    ImGui::EndCombo();
    return changed;
}

// --- directions and rotations: a ball that is turned with the mouse -------------------------------

BarRotation operator*(const BarRotation& a, const BarRotation& b) {
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}

BarDirection Turn(const BarRotation& q, const BarDirection& v) {
    const BarRotation turned = q * BarRotation{v.x, v.y, v.z, 0} * BarRotation{-q.x, -q.y, -q.z, q.w};
    return {turned.x, turned.y, turned.z};
}

BarRotation Normalized(const BarRotation& q) {
    const double length = std::sqrt(q.x * q.x + q.y * q.y + q.z * q.z + q.w * q.w);
    return length > 0 ? BarRotation{q.x / length, q.y / length, q.z / length, q.w / length} : BarRotation();
}

struct Arrow {
    BarDirection direction;
    ImVec4 color;
};

// Draws the ball with its arrows, and gives the turn that a drag has made. x is to the right, or with
// axisx=-x to the left; y is up.
std::optional<BarRotation> DrawBall(std::initializer_list<Arrow> arrows, const BarParameters& parameters) {
    if (!parameters.Flag("opened") && parameters.Text("showval") != "false") return std::nullopt;
    const float radius = 2.5f * ImGui::GetFontSize(), right = parameters.Text("axisx") == "-x" ? -1 : 1;
    const ImVec2 corner = ImGui::GetCursorScreenPos(), centre(corner.x + radius, corner.y + radius);
    ImGui::InvisibleButton("##ball", {2 * radius, 2 * radius});
    ImDrawList& list = *ImGui::GetWindowDrawList();
    list.AddCircleFilled(centre, radius, ImGui::GetColorU32(ImGuiCol_FrameBg));
    for (const auto& [v, color] : arrows) {
        const double scale = radius / std::max(std::hypot(v.x, v.y, v.z), 1e-30);
        const ImVec2 tip(centre.x + right * float(v.x * scale), centre.y - float(v.y * scale));
        list.AddLine(centre, tip, ImGui::GetColorU32(color), 2);
        list.AddCircleFilled(tip, v.z >= 0 ? 4 : 2, ImGui::GetColorU32(color));  // larger toward the viewer
    }
    const ImVec2 drag = ImGui::GetIO().MouseDelta;
    if (!ImGui::IsItemActive() || (drag.x == 0 && drag.y == 0)) return std::nullopt;
    return Normalized({drag.y / (2 * radius), right * drag.x / (2 * radius), 0, 1});
}

bool EditComponents(std::initializer_list<double*> components, const BarParameters& parameters) {
    if (parameters.Text("showval") == "false") return false;
    bool changed = false;
    for (int n = 0; double* component : components) {
        ImGui::PushID(n++);
        ImGui::SetNextItemWidth(-FLT_MIN);
        changed |= EditNumber(*component, parameters, false);
        ImGui::PopID();
    }
    return changed;
}

bool Edit(BarDirection v, const BarEntry& entry, BarValue& result) {
    const auto turn =
        DrawBall({{v, GetColor(entry.parameters, "arrowcolor", {1, 1, 0, 1})}}, entry.parameters);
    if (turn) v = Turn(*turn, v);
    const bool typed = EditComponents({&v.x, &v.y, &v.z}, entry.parameters);
    result = v;
    return turn || typed;
}

bool Edit(BarRotation q, const BarEntry& entry, BarValue& result) {
    const auto turn = DrawBall({{Turn(q, {1, 0, 0}), {1, 0, 0, 1}},
                                {Turn(q, {0, 1, 0}), {0, 1, 0, 1}},
                                {Turn(q, {0, 0, 1}), {0, 0.4f, 1, 1}}},
                               entry.parameters);
    if (turn) q = *turn * q;
    const bool typed = EditComponents({&q.x, &q.y, &q.z, &q.w}, entry.parameters);
    result = Normalized(q);
    return turn || typed;
}

// --- rows -----------------------------------------------------------------------------------------

class BarPainter {
  public:
    BarPainter(const BarContent& content, std::vector<BarAction>& noted) : bar(content), actions(noted) {}

    void DrawGroup(std::string_view group);

  private:
    void DrawButton(const BarEntry& entry);
    void DrawVariable(const BarEntry& entry);
    void DrawSubGroup(const BarEntry& entry);

    const BarContent& bar;
    std::vector<BarAction>& actions;
};

// `cutLabel` is the item's label where there was no room for all of it.
void ShowHelp(const BarParameters& parameters, const std::string& cutLabel = {}) {
    const std::string* help = parameters.Find("help");
    if (!help && cutLabel.empty()) return;
    if (!ImGui::IsItemHovered(ImGuiHoveredFlags_AllowWhenDisabled)) return;
    ImGui::BeginTooltip();
    ImGui::PushTextWrapPos(30 * ImGui::GetFontSize());
    if (!cutLabel.empty()) ImGui::TextUnformatted(cutLabel.c_str());
    if (help) ImGui::TextUnformatted(help->c_str());
    ImGui::PopTextWrapPos();
    ImGui::EndTooltip();
}

void BarPainter::DrawButton(const BarEntry& entry) {
    const std::string* key = entry.parameters.Find("key");
    const std::string label = (key ? "[" + *key + "] " : "") + entry.GetLabel();
    if (!entry.press) {
        ImGui::TextUnformatted(label.c_str());
    } else {
        ImGui::BeginDisabled(entry.IsReadOnly());
        if (ImGui::Button((label + "###button").c_str(), {-FLT_MIN, 0}))
            actions.push_back({bar.name, entry.name, {}});
        ImGui::EndDisabled();
    }
    ShowHelp(entry.parameters);
}

void BarPainter::DrawVariable(const BarEntry& entry) {
    const float width = float(bar.parameters.Number("valueswidth").value_or(100));
    const ImVec2 corner = ImGui::GetCursorScreenPos();
    const float valueLeft = corner.x + std::max(ImGui::GetContentRegionAvail().x - width, 0.0f);
    ImGui::PushClipRect(corner, {valueLeft - 2, corner.y + ImGui::GetFrameHeight()}, true);
    ImGui::AlignTextToFramePadding();
    const std::string label = entry.GetLabel();
    ImGui::TextUnformatted(label.c_str());
    const bool isCut = corner.x + ImGui::CalcTextSize(label.c_str()).x > valueLeft - 2;
    ShowHelp(entry.parameters, isCut ? label : "");
    ImGui::PopClipRect();

    ImGui::SetCursorScreenPos({valueLeft, corner.y});
    ImGui::BeginGroup();
    ImGui::BeginDisabled(entry.IsReadOnly());
    ImGui::SetNextItemWidth(-FLT_MIN);
    const BarValue value = entry.value.get();
    const std::vector<BarChoice>* choices = entry.GetChoices();
    BarValue result;
    if (choices ? EditChoice(std::get<int32_t>(value), *choices, result)
                : std::visit([&](const auto& held) { return Edit(held, entry, result); }, value))
        actions.push_back({bar.name, entry.name, result});
    ImGui::EndDisabled();
    ImGui::EndGroup();
}

void BarPainter::DrawSubGroup(const BarEntry& entry) {
    const bool wasOpen = entry.parameters.Flag("opened");
    ImGui::SetNextItemOpen(wasOpen);
    const bool open = ImGui::TreeNodeEx("group", ImGuiTreeNodeFlags_Framed, "%s", entry.GetLabel().c_str());
    ShowHelp(entry.parameters);
    if (open != wasOpen) actions.push_back({bar.name, entry.name, open, true});
    if (!open) return;
    DrawGroup(entry.name);
    ImGui::TreePop();
}

void BarPainter::DrawGroup(std::string_view group) {
    for (const BarEntry& entry : bar.entries) {
        if (entry.GetGroup() != group || !entry.parameters.Flag("visible")) continue;
        ImGui::PushID(entry.name.c_str());
        if (entry.kind == BarEntry::button) DrawButton(entry);
        if (entry.kind == BarEntry::variable) DrawVariable(entry);
        if (entry.kind == BarEntry::separator) ImGui::Separator();
        if (entry.kind == BarEntry::group) DrawSubGroup(entry);
        ImGui::PopID();
    }
}

std::string AsPair(const ImVec2& v) { return std::to_string(int(v.x)) + " " + std::to_string(int(v.y)); }

}  // namespace

void LayOutToolBar(ToolBar& toolBar, std::vector<BarAction>& actions) {
    BarContent& bar = toolBar.GetContent();
    BarParameters& parameters = bar.parameters;
    if (!parameters.Flag("visible")) return;
    if (std::exchange(bar.placementChanged, false)) {
        const Rect rect = toolBar.GetRect();
        // A bar that reached below the screen could not be scrolled to its end.
        const float room = ImGui::GetIO().DisplaySize.y - float(rect.top);
        const float height = room > 0 ? std::min(float(rect.Height()), room) : float(rect.Height());
        ImGui::SetNextWindowPos({float(rect.left), float(rect.top)});
        ImGui::SetNextWindowSize({float(rect.Width()), height});
        ImGui::SetNextWindowCollapsed(parameters.Flag("iconified"));
    }
    if (std::exchange(bar.raise, false)) ImGui::SetNextWindowFocus();
    ImGui::SetNextWindowBgAlpha(float(parameters.Number("alpha").value_or(220)) / 255);
    const ImVec4 tint = GetColor(parameters, "color", {0.3f, 0.5f, 0.8f, 1});
    constexpr float dim = 0.55f;
    for (const ImGuiCol part : {ImGuiCol_TitleBg, ImGuiCol_TitleBgActive, ImGuiCol_TitleBgCollapsed})
        ImGui::PushStyleColor(part, {tint.x * dim, tint.y * dim, tint.z * dim, 1});
    const bool open = ImGui::Begin((parameters.Text("label", bar.name) + "###" + bar.name).c_str(), nullptr,
                                   ImGuiWindowFlags_NoSavedSettings);
    ImGui::PopStyleColor(3);
    ShowHelp(parameters);
    constexpr std::array fontScales{0.85f, 1.0f, 1.25f};
    ImGui::SetWindowFontScale(
        fontScales[size_t(std::clamp(parameters.Number("fontsize").value_or(2), 1.0, 3.0)) - 1]);
    parameters.values["iconified"] = ImGui::IsWindowCollapsed() ? "true" : "false";
    parameters.values["position"] = AsPair(ImGui::GetWindowPos());
    if (open) {
        parameters.values["size"] = AsPair(ImGui::GetWindowSize());
        BarPainter(bar, actions).DrawGroup("");
    }
    ImGui::End();
}

}  // namespace platform
