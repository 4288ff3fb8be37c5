// What AI drivers say in the chat: the mod's "Dialog.ini". A line of a type is put together from one piece of
// each of the type's lists.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct DialogEntry {
    std::string type;
    std::vector<std::vector<std::string>> pieceLists;
};

class Dialog {
  public:
    void Load();  // without the file nothing changes
    void Clear() { entries.clear(); }
    [[nodiscard]] std::string Compose(std::string_view type) const;  // letter case counts; "" when unknown

  private:
    std::vector<DialogEntry> entries;
};
inline Dialog dialog;
