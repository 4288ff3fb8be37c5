// A line of the message centre that stands for as long as a check keeps asking for it. The checks run many
// times a second; the message centre hears only of changes, and now and then that the line is still wanted.
#pragma once

#include <string_view>

class StandingMessage {
  public:
    void Show(std::string_view text);      // translated
    void TakeBack(std::string_view text);  // every line that has the text in it
    // For a line that the caller puts together: true when it is time to post it.
    [[nodiscard]] bool TakeTurn();
    bool IsShown() const { return shown; }

  private:
    bool shown = false;
    float postTime = 0;  // s of simulation time
};
