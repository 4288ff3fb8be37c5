// Answers for what is not built yet: the pieces that stand here are missing.
#include "ui/options.h"

void DrawMenus() {}
void AddChatOutputLine(std::string_view) {}
void SendChatMessage(std::string_view) {}
void DrawExitMenu() {}
