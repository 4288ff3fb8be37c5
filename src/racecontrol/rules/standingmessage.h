// A line of the message centre that stands for as long as a check keeps asking for it. The checks run many
// times a second; the message centre hears only of changes, and now and then that the line is still wanted.
#pragma once

#include <string_view>

class StandingMessage {
  public:
    void Show(std::string_view text);      // translates the text
    void TakeBack(std::string_view text);  // removes every line that has the text in it
    // For a caller that puts its line together itself: true when it is time to post that.
    [[nodiscard]] bool TakeTurn();
    bool IsShown() const { return shown; }

  private:
    bool shown = false;
    float postTime = 0;  // s of simulation time
};
