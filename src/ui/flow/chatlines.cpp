// The chat's lines on their way from the session to the lists of the menus.
#include "ai/driver/aidriver.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/events/eventqueue.h"
#include "game/events/eventtypes.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "racecontrol/results/results.h"
#include "ui/chatlist.h"
#include "ui/drivercolours.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"

namespace {

void PostChatLine(std::string_view text) {
    constexpr size_t longest = 159;
    text = text.substr(0, longest);
    const EventHandle event = eventQueues->mainLoop.AddEvent();
    event->Init(Delivery::unrecorded, EventCategory::vfx, float(game->GetSimTime()), VfxEvent::AddChatMsg,
                int(text.size()));
    event->PutText(0, text);
}

// The colour of the driver who says the line. Messages of the program itself have the usual font colour:
// black would be hard to read on most lists.
uint32_t ChooseColour(std::string_view line) {
    for (int i = 0; const VehicleSlot* slot = playerFile->chatColors ? dynMan->GetSlot(i) : nullptr; ++i)
        if (!slot->GetDriverName().empty() && line.starts_with(slot->GetDriverName()))
            return GetDevColourBySlot(uint32_t(slot->index));
    return fontColour;
}

}  // namespace

void SendChatMessage(std::string_view text) {
    AddResultsStreamEntry("Chat", {}, text);
    PostChatLine(text);
}

void AddChatOutputLine(std::string_view text) {
    if (!game->IsMainThread()) return PostChatLine(text);
    if (optionsScreens)
        for (Options_ChatList* list : optionsScreens->FindGizmos<Options_ChatList>())
            list->AddChatLine(text, ChooseColour(text));

    if (!netComm->IsHosting() && !IsTrackLearningMode()) return;
    for (int i = 0; VehicleSlot* slot = dynMan->GetSlot(i); ++i)
        if (slot->aiDriver) slot->aiDriver->OnChatLine(text);
}
