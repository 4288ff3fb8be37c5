#include "screens/general/slidingmessage.h"

#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"

void ShowGameMessage(std::string_view text, bool immediate) {
    menuState.GameMessageText = text;
    menuState.GameMessageNew = true;
    menuState.GameMessageImmediate = immediate;
    const bool driving = game->IsRunning() && !options->monitorMode;
    // Drawing may enter a page, whose widgets may call this function: that message waits for the next frame.
    static bool drawing = false;
    if (!immediate || !optionsScreens || driving || std::exchange(drawing, true)) return;
    optionsScreens->Draw();
    drawing = false;
}

void PostGameNoticeEvent(std::string_view text, bool immediate) {
    constexpr size_t longest = 159;
    text = text.substr(0, longest);
    const EventHandle event = eventQueues->mainLoop.AddEvent();
    event->Init(Delivery::unrecorded, EventCategory::vfx, float(game->GetSimTime()),
                immediate ? VfxEvent::GameNoticeNow : VfxEvent::GameNotice, int(text.size()));
    event->PutText(0, text);
}

std::string_view GetGameMessage() { return menuState.GameMessageText; }

void Options_GameMessage::Update() {
    // A frame that loads a page may be long, and counts only as `longestFrame`.
    constexpr float duration = 3, longestFrame = 0.1f;  // s
    std::string& message = menuState.GameMessageText;
    // A new message slides in anew. Another layer's message line may have taken `GameMessageNew`, so the text
    // is compared as well.
    if (std::exchange(menuState.GameMessageNew, false) || (state == showing && caption1 != message)) Hide();

    if (state == hidden) {
        if (!message.empty()) SetState(slidingIn);
    } else if (state == slidingIn) {
        if (attributes && frameIndex < attributes->CountSubFrames(slidingIn)) return;
        Show();
        PlaySound(GizmoSound::click);
    } else if ((shownTime += std::min(GetFrameTime(), longestFrame)) > duration) {
        Hide();
        message.clear();
    }
}

void Options_GameMessage::Draw() {
    if (std::exchange(menuState.GameMessageImmediate, false)) {
        menuState.GameMessageNew = false;
        Show();
        DrawFrame();
    } else if (state == showing) {
        Options_Text::Draw();
    }
}

void Options_GameMessage::Show() {
    SetState(showing);
    frameIndex = 0;
    shownTime = 0;
    SetText(menuState.GameMessageText);
}

void Options_GameMessage::Hide() {
    SetState(hidden);
    frameIndex = 0;
    caption1.clear();
}
