// Random hands, for tests that let them loose on menus and editors: whatever they do must neither end the
// program nor spoil a file. Their seed alone decides what they do.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <random>
#include <string>
#include <string_view>

class RandomHands {
  public:
    explicit RandomHands(uint32_t seed) : dice(seed) {}

    int Below(int limit) { return int(dice() % uint32_t(limit)); }
    bool OneIn(int chances) { return Below(chances) == 0; }
    int Pick(std::initializer_list<int> choices) { return choices.begin()[Below(int(choices.size()))]; }
    std::string Text();  // often one that trips readers of files or format strings
    double Number();

    // Presses a button of a tool bar that shows, or sets one of its values.
    void WorkToolBars(const std::function<bool(std::string_view entry)>& mayTouch = {});

  private:
    std::mt19937 dice;
};
