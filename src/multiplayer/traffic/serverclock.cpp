#include "multiplayer/traffic/serverclock.h"

#include "camera/replay/replayman.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/physicsthread.h"
#include "hud/onscreen.h"
#include "multiplayer/messages/netsender.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/session/sessionchanges.h"
#include "multiplayer/traffic/remotevehicles.h"
#include "net/netinterface.h"
#include "racecontrol/sessiontypes.h"

void ServerClock::Init() {
    lastRoundTrip = 0;
    smallestRoundTrip = FLT_MAX;
}

void ServerClock::Restart() {
    // What the host has answered before is its time in the session that has ended.
    netComm->net->DropSyncRequest();
    RequestSoon();
    lastHardSync = lastTarget = lastDifference = 0;
    waitingMessageRemoved = false;
}

void ServerClock::RequestSoon() { countdown = 1.5f; }

void ServerClock::SendSyncRequest() const {
    if (netComm->IsTrackChangePending()) return;
    netComm->net->SendSyncRequest();
    TRACE(2, "Sent Sync Event @ et=%f", game->GetSimTime());
}

void ServerClock::SyncTime(float step) {
    if (netComm->IsHosting() || !netComm->net) return;
    if ((countdown -= step) < 0) {
        SendSyncRequest();
        // Until the first answer comes, this client and the others see each other's vehicles in wrong places.
        constexpr float patience = 2;  // s
        countdown = waitingMessageRemoved ? syncInterval : patience;
    }
    const std::optional<SyncResult> answer = netComm->net->GetSyncResult();
    if (!answer || answer->data.empty()) return;
    const int32_t session = answer->data.front();
    if (session == game->GetSession())
        ApplyEstimate(answer->peerTime, float(answer->roundTrip));
    else if (session < SessionNumber::count)
        netComm->changes->ChangeSession(session);
}

void ServerClock::ApplyEstimate(double serverTime, float roundTrip) {
    constexpr double tolerated = 0.5, youngSession = 45;         // s
    constexpr double latest = INT32_MAX / 2 * Game::stepLength;  // s that the step counter can hold
    const double localTime = game->GetContinuousSimTime();
    if (!(std::fabs(serverTime) < latest)) return;
    TRACE(1, "Setting local ET to match estimated server time (server=%.3f, local %.3f)", serverTime,
          localTime);
    serverTime += NextRandomSigned() * netComm->sender->GetSimulatedInternet().clockJitter;
    lastRoundTrip = std::max(roundTrip, FLT_MIN);
    smallestRoundTrip = std::min<float>(smallestRoundTrip, lastRoundTrip);

    // Once the session is under way, time must not run backwards.
    const double difference = serverTime - localTime;
    if (difference > tolerated || (difference < -tolerated && localTime < youngSession))
        Jump(serverTime, localTime);
    else
        Bleed(serverTime, difference);
    if (!std::exchange(waitingMessageRemoved, true))
        PostRemoveMessageEvent(TranslateText("Waiting for server ..."));
}

void ServerClock::Jump(double serverTime, double localTime) {
    constexpr double shortRecording = 120, far = 5;  // s
    if (localTime < shortRecording && std::fabs(serverTime - localTime) > far) replayMan->SaveSessionReplay();
    game->SetSimTime(serverTime);
    netComm->remotes->ForgetSteps();
    physicsThread->AdjustNetworkClock(0, 0);
    lastHardSync = serverTime;
    lastTarget = lastDifference = 0;
    PostAddMessageEvent("Large time difference.  Suppressing vehicle physics momentarily...");
    PostAddMessageEvent(TranslateText("Synchronizing"));
}

// A quick answer is trusted more than a slow one, but none can be wrong by more than half its round trip.
void ServerClock::Bleed(double serverTime, double difference) {
    constexpr double rampTime = 64, settled = 240;  // s after a jump
    const double since = serverTime - lastHardSync, ramp = std::min(since / rampTime, 1.0);
    const double window = 0.5 * lastRoundTrip + 0.002;
    const double gain = (0.24 * smallestRoundTrip / lastRoundTrip + 0.08) * (since > settled ? 0.5 : 1);
    const double target = std::clamp(gain * difference, difference - window, difference + window);
    const double applied = lastTarget - physicsThread->GetClockAdjustment();
    const double drift = difference - (lastDifference - applied);
    physicsThread->AdjustNetworkClock(target, drift * ramp * gain);
    lastTarget = target;
    lastDifference = difference;
}
