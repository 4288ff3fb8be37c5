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
    void Advance(float step);  // says again that it is ready, until there is an answer
    void HandlePlayerVerify(const GameEvent& event);
    [[nodiscard]] bool IsVerified() const { return verified; }  // any thread

    // --- a host ---
    void HandlePlayerReady(const GameEvent& event);
    void AdmitNext(float step);
    static void SendScore(const VehicleSlot& slot, int node);
    void FollowAbsentees(float step);
    void BeginSession();
    void ForgetNode(int node);  // called when the node has left
    // The nodes that have been ready in this session. What any other node says of laps and flags is about the
    // session before, which has the same number when it is begun anew.
    NodeSet begun;

  private:
    // Drivers who have left the race, while a newcomer is shown them: he loads their vehicles, and then sees
    // them leave as the others did.
    struct Absentee {
        int newcomer, id, slot;
        float left;  // s
    };
    std::vector<Absentee> absentees;
    // Everything stands still while a vehicle loads, here and on each client. So players who need one are
    // admitted one after another, and a player who leaves before his turn has cost nothing.
    std::vector<GameEvent> waiting;  // their PlayerReady messages
    float untilNext = 0;             // s
    float lastStep = 0;              // s of the session
    // Nodes that get a vehicle even when the session is closed to newcomers. In a race that is begun anew
    // these are all who are there by then, also those who came too late for the one before. In any other
    // session they are those who were still waiting for a vehicle when it began.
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
