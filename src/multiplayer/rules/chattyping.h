// Chat from inside the car: a line that is typed into the display's chat box, or one of the profile's quick
// chat lines at the press of its control. Main thread.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

class ChatTyping {
  public:
    void Update();  // every frame, before the game looks at its keys
    void Close();   // gives the keyboard back; what was typed is dropped

  private:
    void HandleControls();
    void HandleKey(uint16_t key);

    std::optional<std::string> typed;  // none while the box is closed
};
