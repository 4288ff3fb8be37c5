// A person's hand on a development tool bar: it presses buttons and sets values by their names, and fails the
// test, with the bar's entries, for a name that is not there.
//
//     BarHand bar{[&] { session.Run(0.02); }};  // the shared bar; a frame follows each action
//     bar.Press("Enter AIW Editor", "path sub menu");
//     bar.Set("Current Path", "Left");
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "devtools/devtoolbox.h"

struct BarHand {
    std::function<void()> afterAction = {};
    std::string barName{DevToolBox::barName};

    // A name is an entry's whole name, or else the beginning of just one: labels often end in a state.
    void Press(std::string_view button) const;
    void Press(std::string_view first, auto... others) const { Press(first), Press(others...); }
    void Set(std::string_view name, const platform::BarValue& value) const;  // a choice by value or label
    template <class T>
    T Get(std::string_view name) const {
        return std::get<T>(GetValue(name));
    }
    // Drags with the left mouse button over the picture, beside the bar.
    void DragBeside(int fromX, int fromY, int toX, int toY) const;

    bool IsOpen() const;
    std::string Title() const;                 // "" without the bar
    std::vector<std::string> Entries() const;  // in order
    bool Has(std::string_view wholeName) const;

  private:
    platform::ToolBar& Bar() const;
    std::string FindEntry(std::string_view name) const;
    platform::BarValue GetValue(std::string_view name) const;
};
