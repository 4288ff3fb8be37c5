// Short notes that stand in the top left corner of the menus for a while.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct MenuPen;

struct OptionsStatusLine {
    std::string text;
    float remaining = 0;  // s
};

class StatusLines {
  public:
    static constexpr float usualLifetime = 2.5f;  // s

    // Does nothing while the same text is showing.
    void Add(std::string_view text, float seconds = usualLifetime);
    void Age(float seconds);
    void Draw(const MenuPen& pen) const;
    const std::vector<OptionsStatusLine>& Get() const { return lines; }

  private:
    std::vector<OptionsStatusLine> lines;  // the oldest first
};
