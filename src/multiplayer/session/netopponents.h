// The AI opponents of a network game. The host adds and drives them; clients learn from the session's
// settings which slots hold one, and ask who they are. Adding and removing is for the main thread.
#pragma once

#include <atomic>
#include <optional>
#include <vector>

#include "multiplayer/netplayerinfo.h"

struct VehicleEntry;

struct NetAIEntry {
    NetPlayerInfo info;                  // its livery may name a team; this program's hosts leave it empty
    std::optional<double> lastSendTime;  // s of the wall clock

    void Fill(const VehicleEntry& vehicle, int slot);
};

class NetOpponents {
  public:
    void Reset();  // called while no track is loaded

    const std::vector<NetAIEntry>& GetEntries() const { return entries; }  // under the step lock
    const NetAIEntry* Find(int slot) const;                                // under the step lock
    [[nodiscard]] int GetAICount() const { return count; }
    [[nodiscard]] static int GetMaxVehicles();  // by the season's "Max Opponents"

    // --- a host ---
    [[nodiscard]] bool CanAddAI(int wanted) const;
    void AddAIToNetGame(int wanted);
    bool RemoveAI(int slot, bool clearAIMask);  // false when none sits there
    void RemoveAll();
    void MarkGridEdited() { gridEdited = true; }
    [[nodiscard]] bool IsGridEdited() const { return gridEdited; }
    void HandleAIRequest(const GameEvent& event);

    // --- a client ---
    void HandleAIInfo(const GameEvent& event);
    void FollowMask(uint32_t aiSlotMask);  // forgets those that have gone, and asks for the unknown

  private:
    bool AddOne();
    static void SendAIInfo(NetAIEntry& entry);

    std::vector<NetAIEntry> entries;
    std::atomic<int> count{0};
    bool gridEdited = false;
    std::optional<double> lastRequestTime;  // s of the wall clock
};
