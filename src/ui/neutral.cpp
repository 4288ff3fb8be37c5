// Answers for what is not built yet: the pieces that stand here are missing.
#include "ui/menubuffers.h"
#include "ui/options.h"

#include "ui/optionsscreens.h"

#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"

// As with "+skipoptions": straight on to driving, and out of the program when the session ends.
void Options::ParseCommandLine(std::string_view text) {
    skipOptions = FindTextNoCase(text, "+skipoptions") != std::string_view::npos;
    delayRender = FindTextNoCase(text, "+delayrender") != std::string_view::npos;
}
int Options::Setup() {
    TRACE(2, "Entered Options::Setup()");
    return endProgram ? 1 : 0;
}
int32_t Options::NextState() {
    if (RealtimeExitRequest == RealtimeExit::leaveNow) endProgram = true;
    if (endProgram) return GameState::Post;
    return requestedSession >= 0 ? int32_t(GameState::Restart) : game->GetState();
}
void Options::Init() { TRACE(2, "Entered Options::Init()"); }
void Options::Restart() {
    TRACE(2, "Entered Options::Restart()");
    RealtimeExitRequest = RealtimeExit::driving;
}
void Options::Post() { TRACE(2, "Entered Options::Post()"); }
void Options::Exit() { TRACE(2, "Entered Options::Exit()"); }

void ApplyRequestedSession() { options->requestedSession = -1; }
bool SkipDisabledSessions() { return false; }
void Options_Screens::ParseCommandLine(std::string_view) {}
void GoToOptions(bool) {}
void GoToRealtime() {}
void DrawMenus() {}
void AddChatOutputLine(std::string_view) {}
void CreateMenuBuffers() {}
void DestroyMenuBuffers() {}
void RefreshMenuLayout() {}
