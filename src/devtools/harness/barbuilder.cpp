#include "devtools/harness/barbuilder.h"

#include <utility>

#include "foundation/text.h"
#include "foundation/tracelog.h"

using platform::BarRotation;

std::string BarBuilder::InGroup(std::string_view definition) const {
    return (group.empty() ? "" : "group='" + group + "' ") + std::string(definition);
}

BarBuilder& BarBuilder::Added(std::string_view name, bool accepted) {
    latest.clear();
    if (accepted)
        latest.emplace_back(name);
    else
        TRACE(1, "%s: %s", bar.GetName().c_str(), platform::GetToolBarError().c_str());
    return *this;
}

BarBuilder& BarBuilder::Button(std::string_view name, std::function<void()> press) {
    return Added(name, bar.AddButton(name, std::move(press), InGroup("")));
}

BarBuilder& BarBuilder::CloseButton(std::string_view name) {
    return Button(name, [barName = bar.GetName()] { platform::DeleteToolBar(barName); });
}

BarBuilder& BarBuilder::Add(std::string_view name, Variable variable, std::string_view definition) {
    return Added(name, bar.AddVariable(name, std::move(variable), InGroup(definition)));
}

BarBuilder& BarBuilder::Number(std::string_view name, std::string_view definition,
                               std::function<double()> get, std::function<void(double)> set) {
    return Add(name, Variable::With<double>(std::move(get), std::move(set)), definition);
}

BarBuilder& BarBuilder::Flag(std::string_view name, std::function<bool()> get,
                             std::function<void(bool)> set) {
    return Add(name, Variable::With<bool>(std::move(get), std::move(set)));
}

BarBuilder& BarBuilder::Choice(std::string_view name, std::string_view list, std::function<int32_t()> get,
                               std::function<void(int32_t)> set) {
    return Add(name, Variable::With<int32_t>(std::move(get), std::move(set)).From(list));
}

BarBuilder& BarBuilder::Text(std::string_view name, std::function<std::string()> get,
                             std::function<void(const std::string&)> set) {
    return Add(name, Variable::With<std::string>(std::move(get), std::move(set)));
}

void BarBuilder::Separator() { bar.AddSeparator({}, InGroup("")); }

BarBuilder& BarBuilder::Vector(std::string_view names, std::string_view definition,
                               std::function<Vec3d()> get, std::function<void(int, double)> set) {
    std::vector<std::string> added;
    for (int axis = 0; axis < 3; ++axis) {
        std::string& name = added.emplace_back(names);
        name[name.find('*')] = "XYZ"[axis];
        std::function<void(double)> setAxis;
        if (set) setAxis = [set, axis](double value) { set(axis, value); };
        Number(
            name, definition, [get, axis] { return get()[axis]; }, setAxis);
    }
    latest = added;
    return *this;
}

BarBuilder& BarBuilder::Orientation(std::string_view prefix, std::function<Matrix33d()> get,
                                    std::function<void(const Matrix33d&)> set) {
    constexpr const char* angleNames[] = {" X (Euler Pitch deg)", " Y (Euler Yaw deg)",
                                          " Z (Euler Roll deg)"};
    const std::string access = set ? "" : " readonly=true";
    for (int axis = 0; axis < 3; ++axis)
        Number(
            std::string(prefix) + angleNames[axis], "step=0.05 precision=4" + access,
            [get, axis] { return get().GetEuler()[axis] * degreesPerRadian; },
            [get, set, axis](double degrees) {
                Vec3d angles = get().GetEuler();
                angles[axis] = degrees / degreesPerRadian;
                Matrix33d turned;
                turned.SetEuler(angles);
                set(turned);
            });

    // The bar's ball has its x axis pointing the other way, so y and z change their signs.
    const auto getBall = [get] {
        const Quaternion q = get().ToQuaternion();
        return BarRotation{q.x, -q.y, -q.z, q.w};
    };
    const auto setBall = [set](const BarRotation& ball) {
        Matrix33d turned;
        turned.FromQuaternion({float(ball.w), float(ball.x), float(-ball.y), float(-ball.z)});
        turned.Orthonormalize();  // a quaternion has only single precision
        set(turned);
    };
    return Add(std::string(prefix) + " (Quaternion)", Variable::With<BarRotation>(getBall, setBall),
               "axisx=-x opened=true" + access);
}

BarBuilder& BarBuilder::Set(std::string_view key, std::string_view value) {
    for (const std::string& name : latest) bar.SetParameter(name, key, value);
    return *this;
}

void DefineNumberedChoices(std::string_view list, const std::vector<std::string>& labels, int32_t first) {
    std::vector<platform::BarChoice> choices;
    for (const std::string& label : labels) choices.push_back({first++, label});
    platform::DefineBarChoices(list, std::move(choices));
}

platform::ToolBar& NewNumberedBar(std::string_view prefix) {
    for (int n = 0;; ++n)
        if (platform::ToolBar* bar = platform::NewToolBar(std::string(prefix) + std::to_string(n)))
            return *bar;
}

int BarCascade::Next() {
    constexpr int step = 15, span = 75;
    return std::exchange(shift, (shift + step) % span);
}
