// The development tool bars over the picture: lists of buttons and variables that a definition string
// arranges. Main thread. Bars can be made, filled and worked without a window; only drawing needs one.
//
// A definition is a list of key=value, the value in apostrophes when it has blanks; keys in any letter case.
//   bar:    label help position='x y' size='w h' valueswidth color='r g b' alpha fontsize refresh visible
//           iconified (iconify)
//   entry:  label help group visible (show, hide) readonly (readwrite) key min max step precision true false
//           val='0 {one}, 1 {other}'; directions and rotations: opened showval arrowcolor axisx;
//           colours: coloralpha (alpha)
//   group:  label help group visible opened (open, close); it exists while an entry is in it
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <variant>
#include <vector>

#include "platform/rect.h"

namespace platform {

class GraphicsDevice;
struct WindowMessage;
struct BarContent;

struct BarColor {  // 0 to 1
    float r = 0, g = 0, b = 0, a = 1;
    friend bool operator==(const BarColor&, const BarColor&) = default;
};
struct BarDirection {
    double x = 0, y = 0, z = 0;
    friend bool operator==(const BarDirection&, const BarDirection&) = default;
};
struct BarRotation {  // a unit quaternion
    double x = 0, y = 0, z = 0, w = 1;
    friend bool operator==(const BarRotation&, const BarRotation&) = default;
};
// The types that a variable can have.
using BarValue =
    std::variant<bool, int32_t, uint32_t, float, double, std::string, BarColor, BarDirection, BarRotation>;

struct BarChoice {
    int32_t value = 0;
    std::string label;
};

// How a bar reads and changes a value. Without `set` the value is only shown.
struct BarVariable {
    std::function<BarValue()> get;
    std::function<void(const BarValue&)> set;  // is given the type that `get` answers
    std::string choices;  // of an int32_t: the name of its list (DefineBarChoices), or ""

    // BarVariable::Of(gain): the variable must outlive its entry.
    template <class T>
    static BarVariable Of(T& variable) {
        using Plain = std::remove_const_t<T>;
        if constexpr (std::is_const_v<T>)
            return With<Plain>([&variable] { return variable; });
        else
            return With<T>([&variable] { return variable; }, [&variable](const T& v) { variable = v; });
    }
    // BarVariable::With<float>([&] { return ...; }, [&](float value) { ... })
    template <class T>
    static BarVariable With(std::function<T()> read, std::function<void(const T&)> write = {}) {
        BarVariable variable;
        variable.get = [read] { return BarValue(std::in_place_type<T>, read()); };
        if (write) variable.set = [write](const BarValue& value) { write(std::get<T>(value)); };
        return variable;
    }
    [[nodiscard]] BarVariable From(std::string_view list) const { return {get, set, std::string(list)}; }
};

// A callback may change or delete any bar, also its own.
class ToolBar {
  public:
    explicit ToolBar(std::string_view name);  // for NewToolBar alone
    ~ToolBar();
    const std::string& GetName() const;

    // --- filling: false, with nothing added, for a name that is taken or a faulty definition ---
    bool AddButton(std::string_view name, std::function<void()> press, std::string_view definition = {});
    bool AddVariable(std::string_view name, BarVariable variable, std::string_view definition = {});
    bool AddSeparator(std::string_view name = {}, std::string_view definition = {});
    bool Remove(std::string_view name);  // an entry, or a group with all in it
    void RemoveAll();

    // --- parameters of an entry or group; of the bar itself for the name "" ---
    bool Define(std::string_view name, std::string_view definition);
    bool SetParameter(std::string_view name, std::string_view key, std::string_view value);
    [[nodiscard]] std::optional<std::string> GetParameter(std::string_view name, std::string_view key) const;
    [[nodiscard]] Rect GetRect() const;  // "position" and "size", as the user has left them

    // --- what a person does with it: false for an unknown or read-only entry ---
    [[nodiscard]] std::vector<std::string> ListEntries() const;  // in order, without separators
    bool Press(std::string_view name);
    // Numbers of any type are converted and kept within min and max; a choice also takes its label.
    bool SetValue(std::string_view name, const BarValue& value);
    [[nodiscard]] std::optional<BarValue> GetValue(std::string_view name) const;

    BarContent& GetContent() const { return *content; }  // for the other pieces of this layer

  private:
    std::unique_ptr<BarContent> content;
};

// A bar lives until it is deleted or the session's bars end: keep its name, not its pointer.
ToolBar* NewToolBar(std::string_view name);  // none when the name is taken
[[nodiscard]] ToolBar* FindToolBar(std::string_view name);
[[nodiscard]] const std::vector<std::unique_ptr<ToolBar>>& GetToolBars();  // oldest first
bool DeleteToolBar(std::string_view name);
void RaiseToolBar(std::string_view name);
// "Bar key=value ...", "Bar/entry key=value ..." or "Bar/'an entry' key=value ...".
bool DefineToolBar(std::string_view text);
// Makes or replaces the named list of choices.
void DefineBarChoices(std::string_view list, std::vector<BarChoice> choices);
[[nodiscard]] const std::string& GetToolBarError();  // why the last call failed

[[nodiscard]] bool StartToolBars(void* window);  // false when they cannot be drawn
void SetToolBarArea(int width, int height);      // pixels
void WorkToolBars();  // every frame: reads their variables, and does what the person has asked for
void DrawToolBars(GraphicsDevice& device);           // after WorkToolBars, into the back buffer
bool OfferToToolBars(const WindowMessage& message);  // true when a bar took it
void EndToolBars();                                  // deletes all bars

}  // namespace platform
