// Answers for what is not built yet: the pieces that stand here are missing.
#include "screens/gamemessage.h"

void ShowGameMessage(std::string_view, bool) {}
