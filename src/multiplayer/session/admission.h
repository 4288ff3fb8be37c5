// How a node comes to take part: after each start of a session a client says that it is ready, and the host
// answers with a slot and with how the session stands (latecomers.cpp).
#pragma once

#include <atomic>
#include <vector>

#include "multiplayer/netplayerinfo.h"
#include "net/nettypes.h"

class Admission {
  public:
    [[nodiscard]] static NetPlayerInfo DescribeLocalPlayer();  // without a slot
    static void SetSelfAsReady(int slot);                      // -1: a host takes one, a client keeps its own

    // --- a client ---
    void Restart();
    void Advance(float step);  // says it again until there is an answer
    void HandlePlayerVerify(const GameEvent& event);
    [[nodiscard]] bool IsVerified() const { return verified; }  // any thread

    // --- a host ---
    void HandlePlayerReady(const GameEvent& event);
    void AdmitNext(float step);
    static void SendScore(const VehicleSlot& slot, int node);
    void FollowAbsentees(float step);
    void BeginSession();
    void ForgetNode(int node);  // it has left
    // Who has been ready in this session. What another one says of laps and flags is about the one before,
    // which has the same number when it is begun anew.
    NodeSet begun;

  private:
    // Drivers who have left the race, while a newcomer is shown them: he loads their vehicles, and then sees
    // them leave as the others did.
    struct Absentee {
        int newcomer, id, slot;
        float left;  // s
    };
    std::vector<Absentee> absentees;
    // Everything stands still while a vehicle loads, here and on each client. Those who need one are admitted
    // one after another, and who has gone again by then has cost nothing.
    std::vector<GameEvent> waiting;  // their messages
    float untilNext = 0;             // s
    float lastStep = 0;              // s of the session
    // To a race that is begun anew, all who are there by then: those who came too late for the one before. To
    // any other session, those who were still waiting for a vehicle when it began.
    NodeSet invited;
    int32_t lastSession = -1;
    void ShowAbsentees(int newcomer);
    static void SendSessionState(int node, int ownSlot, bool again);

    std::atomic<bool> verified{false};
    float untilReady = 0;  // s
    bool asked = false;
};

// Laps and best lap in the 25 bits in which a joining node is told them.
[[nodiscard]] uint32_t PackLapWord(const VehicleSlot& slot);
void UnpackLapWord(uint32_t word, VehicleSlot& slot);
