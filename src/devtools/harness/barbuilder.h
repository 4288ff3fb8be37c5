// Fills the tool bars of the test tools, group by group. An entry without `set` is only shown.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "foundation/units.h"
#include "foundation/vector.h"
#include "platform/tweakbar.h"

class BarBuilder {
  public:
    using Variable = platform::BarVariable;
    explicit BarBuilder(platform::ToolBar& toFill) : bar(toFill) {}

    void Group(std::string_view name) { group = name; }  // the group of the entries that follow; "" for none

    // The functions from `Button` to `Orientation` add entries. `Set` and `Help` change the entry that was
    // added last.
    BarBuilder& Button(std::string_view name, std::function<void()> press);
    BarBuilder& CloseButton(std::string_view name);  // deletes the bar
    BarBuilder& Add(std::string_view name, Variable variable, std::string_view definition = {});
    BarBuilder& Number(std::string_view name, std::string_view definition, std::function<double()> get,
                       std::function<void(double)> set = {});
    BarBuilder& Flag(std::string_view name, std::function<bool()> get, std::function<void(bool)> set);
    BarBuilder& Choice(std::string_view name, std::string_view list, std::function<int32_t()> get,
                       std::function<void(int32_t)> set);
    BarBuilder& Text(std::string_view name, std::function<std::string()> get,
                     std::function<void(const std::string&)> set);
    void Separator();

    // Three numbers. The "*" in their names stands for X, Y and Z; `set` is given the axis and its value.
    BarBuilder& Vector(std::string_view names, std::string_view definition, std::function<Vec3d()> get,
                       std::function<void(int, double)> set = {});
    // Adds three angles in degrees and a ball to turn. Their names begin with the prefix.
    BarBuilder& Orientation(std::string_view prefix, std::function<Matrix33d()> get,
                            std::function<void(const Matrix33d&)> set);

    BarBuilder& Set(std::string_view key, std::string_view value);
    BarBuilder& Help(std::string_view text) { return text.empty() ? *this : Set("help", text); }

    platform::ToolBar& bar;

  private:
    std::string InGroup(std::string_view definition) const;
    BarBuilder& Added(std::string_view name, bool accepted);

    std::string group;
    std::vector<std::string> latest;
};

// Defines a list of choices, whose values count up from `first`.
void DefineNumberedChoices(std::string_view list, const std::vector<std::string>& labels, int32_t first = 0);

// Makes a bar. Its name is the prefix with the lowest number that is free.
platform::ToolBar& NewNumberedBar(std::string_view prefix);

// Shifts each new bar of a kind a little, so that it does not cover the one before.
class BarCascade {
  public:
    int Next();  // pixels by which the next bar is shifted

  private:
    int shift = 0;
};
