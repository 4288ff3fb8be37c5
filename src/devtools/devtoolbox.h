// The one tool bar that the editors within the game share. An editor fills it with its page of buttons and
// variables and asks once a frame which button was pressed. Without the bar nothing is added, and that
// counts as success. Main thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/tweakbar.h"

class DevToolBox {
  public:
    static constexpr std::string_view barName = "db_bar";
    static constexpr int32_t nothingPressed = -1;
    static constexpr size_t mostItems = 200;  // buttons, and as many checkboxes

    DevToolBox() = default;
    DevToolBox(const DevToolBox&) = delete;
    DevToolBox& operator=(const DevToolBox&) = delete;
    ~DevToolBox() { DeleteBar(); }

    static void CreateBar();  // does nothing when the bar exists
    static void DeleteBar();
    void Reset(std::string_view title = {});  // begins an empty page

    bool hotKeys = false;  // the first twelve buttons of a page get the keys 1 to 9, 0, - and =

    // Each function adds a button or a variable to the page. Variables must live until the next `Reset`.
    bool AddItem(std::string_view group, int32_t value, std::string_view label);
    bool AddIntVar(std::string_view name, int32_t& variable, int32_t maximum, std::string_view group = {});
    bool AddFloatVar(std::string_view name, float& variable, float minimum, float maximum, float step,
                     std::string_view group = {});
    bool AddBoolVar(std::string_view name, bool& variable, std::string_view definition = {});
    // The definition lists the values: " val='0 {tripod}, 1 {free}' ".
    bool AddEnumVar(std::string_view name, int32_t& variable, std::string_view definition);
    bool AddReadOnlyEnumVar(std::string_view name, const int32_t& variable, std::string_view definition);
    bool AddCallbackVar(std::string_view name, platform::BarVariable variable,
                        std::string_view definition = {});
    // `Poll` writes the checkboxes' states into the bits.
    bool AddFlagVar(std::string_view name, int32_t& bits, int32_t mask);
    bool Define(std::string_view text);  // for example "/connections close "

    [[nodiscard]] static std::optional<platform::Rect> GetPlacement();
    // The value of the button that was pressed since the last call, or `nothingPressed`.
    [[nodiscard]] int32_t Poll();

  private:
    struct Checkbox {
        bool on = false;
        int32_t mask = 0;
        int32_t* target = nullptr;
    };

    size_t buttonCount = 0;
    std::vector<Checkbox> checkboxes;
};
