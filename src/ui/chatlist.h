// A list that is given every line of the session's chat, whether or not its page is shown.
#pragma once

#include "ui/widgets/scrollingselect.h"

class Options_ChatList : public Options_ScrollingSelect {
  public:
    virtual void AddChatLine(std::string_view text, uint32_t colour);
};
