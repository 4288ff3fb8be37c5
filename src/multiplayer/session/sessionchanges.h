// The host decides when the weekend moves to another session or track, and its clients follow.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>

struct GameEvent;

class SessionChanges {
  public:
    void Reset();    // called when the network session has been left
    void Init();     // called when a track is loaded
    void Restart();  // called when a session of the weekend begins

    // From any thread. A dedicated server has restarted when it returns; others do with the next frame.
    void ChangeSession(int32_t next);

    // --- a host; main thread ---
    // False when no session follows. Else the caller has the game restart.
    bool AdvanceSession(bool straightToRace);
    // Called before the track that is now current is loaded; false when this node doesn't host. A host with a
    // player then leaves the old track by itself.
    bool StartNewEvent();
    static void SetTrackOpen(bool open);
    void PublishLongerRace();  // within a step: tells those who join of a limit that has grown

    // Without menus nobody presses "next session": a host moves on, and its clients wait for that. False
    // where the weekend ends.
    [[nodiscard]] bool MoveOnWithoutMenus();

    // --- a client; simulation thread ---
    void HandleSyncNotify(const GameEvent& event);
    void HandleTrackToLoad();
    void HandleTrackOpened();
    void FollowServerSession(const GameEvent& event);  // to the session of the first message on a new track
    void Advance(float step);

    // --- any thread ---
    // The session's number has changed, or is about to, and the game has not restarted yet.
    [[nodiscard]] bool IsRestartPending() const { return restartPending; }
    [[nodiscard]] bool IsTrackChangePending() const { return trackChangePending; }
    // The track is left for another one with the same players: the menus do not open in between.
    std::atomic<bool> newEventFollows{false};
    std::atomic<float> syncNoticeTimer{0};  // s

  private:
    void GoToSession(int32_t next);
    void PublishUsualRace();
    void BeginTrackChange(float wait);
    void LeaveForNewEvent();

    std::atomic<bool> restartPending{false}, trackChangePending{false};
    std::atomic<bool> longerRacePublished{false};
    float trackChangeCountdown = 0;  // s
    bool followServerSession = false, trackAnnounced = false;
    bool awaitingOpening = false;  // until the host opens the next track, what it sends is about the last one
    std::optional<int32_t> announcedSession;
    float untilAsking = 0;  // s
};
