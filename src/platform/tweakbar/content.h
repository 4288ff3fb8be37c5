// What a tool bar holds, shared by the bars' bookkeeping and their drawing.
#pragma once

#include <map>

#include "platform/tweakbar.h"

namespace platform {

// The keys of a definition, in lower case, with their values.
class BarParameters {
  public:
    std::map<std::string, std::string, std::less<>> values;

    const std::string* Find(std::string_view key) const;
    std::string Text(std::string_view key, std::string_view otherwise = {}) const;
    std::optional<double> Number(std::string_view key) const;
    std::vector<double> Numbers(std::string_view key) const;
    bool Flag(std::string_view key) const { return Text(key) == "true"; }
};

struct BarEntry {
    enum Kind { button, variable, separator, group };

    Kind kind = separator;
    std::string name;
    BarParameters parameters;
    std::function<void()> press;
    BarVariable value;

    std::string GetGroup() const { return parameters.Text("group"); }
    std::string GetLabel() const { return parameters.Text("label", name); }
    bool IsReadOnly() const { return parameters.Flag("readonly") || (kind == variable && !value.set); }
    const std::vector<BarChoice>* GetChoices() const;  // none: it is not a choice
};

struct BarContent {
    std::string name;
    BarParameters parameters;
    std::vector<BarEntry> entries;  // a group stands where it was first named
    bool placementChanged = true;   // by the program, since it was last drawn
    bool raise = false;
    std::optional<uint32_t> refilled;  // ms, when it was filled anew; none once it is drawn
    std::string page;                  // the label that the bar had when it was last filled
    uint32_t pageTime = 0;             // ms, when it was filled under another label than before

    BarEntry* Find(std::string_view entry);
};

// What the user has done to an entry: pressed it, given it a value, or opened or closed a group.
struct BarAction {
    std::string bar, entry;
    std::optional<BarValue> value;
    bool folds = false;
};

void LayOutToolBar(ToolBar& bar, std::vector<BarAction>& actions);  // within a frame of the library
void DeleteAllToolBars();

}  // namespace platform
