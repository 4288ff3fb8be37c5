// The notices that a server has closed its track, or opened the next one.
#include "content/catalogue/trackcatalogue.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "multiplayer/messages/wiremessage.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/chat.h"
#include "multiplayer/rules/consistency.h"
#include "racecontrol/field.h"
#include "ui/options.h"
#include "world/vidman.h"

namespace {

std::string GetCurrentTrackName() {
    const TrackEntry* track = GetCurrentTrackEntry();
    return track ? CopyStringN(track->name, 63) : "";
}

void TellEverybody(int type, const std::string& line) {
    GameEvent event = MakeNetEvent(EventCategory::system, type);
    netComm->SendEvent(event, SendKind::normal, noNode);
    SendChatMessage(line);
    TRACE(1, "%s", line.c_str());
}

}  // namespace

void ConsistencyRecord::AnnounceTrackOpen() {
    trackOpen = true;
    TellEverybody(SystemEvent::TrackOpened, TranslateText("*** Opening") + ' ' + GetCurrentTrackName());
}

void ConsistencyRecord::AnnounceTrackClosed() {
    trackOpen = false;
    TellEverybody(SystemEvent::TrackClosed, TranslateText("*** Closing track"));
}

void ConsistencyRecord::ShowServerTrackNotice(bool opened) {
    trackOpen = opened;
    trackOpenDelay = opened ? 5 : -1;
    if (!vidMan->HasScreen()) return;
    // The track that opens is not loaded here yet, so its name comes from the session's settings.
    const auto settings = opened ? netComm->GetSessionSettings() : std::nullopt;
    const std::string line = TranslateText(opened ? "*** The server opened" : "*** The server closed") + ' ' +
                             (settings ? settings->track : GetCurrentTrackName());
    NetChat::ShowMessage(line);
    TRACE(1, "%s", line.c_str());
}
