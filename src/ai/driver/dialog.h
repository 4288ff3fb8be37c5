// What AI drivers say in the chat.
#pragma once

class Dialog {
  public:
    void Load();
    void Clear();
};
inline Dialog dialog;
