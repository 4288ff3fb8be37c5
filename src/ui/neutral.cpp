// Answers for what is not built yet: the pieces that stand here are missing.
#include "ui/menubuffers.h"
#include "ui/options.h"

#include "ui/optionsscreens.h"

void Options_Screens::ParseCommandLine(std::string_view) {}
void DrawMenus() {}
void AddChatOutputLine(std::string_view) {}
void CreateMenuBuffers() {}
void DestroyMenuBuffers() {}
void RefreshMenuLayout() {}
void SendChatMessage(std::string_view) {}
void DrawExitMenu() {}
