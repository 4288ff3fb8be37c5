// How a host kicks out a node: it asks it to leave, and cuts it off when it does not. Under the step lock.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "net/nettypes.h"

[[nodiscard]] std::string DescribeBoot(std::string_view name, std::string_view reason);  // what others read

class NodeBoots {
  public:
    void BootNode(int node, std::string_view reason = {}, std::string_view name = {});
    void BootSpectators();
    // An AI opponent is taken out of the game, a person's node booted.
    void RemoveSlotOccupant(int slot, bool clearAIMask, std::string_view reason = {});
    static void SendDisableDrive(int node);

    void CheckSlotTimeouts();  // every step
    // Called when the node table has been rebuilt. True when a node was cut off: the table is then out of
    // date.
    [[nodiscard]] bool ForcePendingBoots();
    [[nodiscard]] bool IsBeingBooted(int node) const;
    void ForgetNode(int node);  // called when the node has left

    std::function<double()> clock = platform::PerformanceTime;  // s

  private:
    struct Attempt {
        float simTime;    // s
        double realTime;  // s; simulation time stands during a pause and starts anew with each session
    };
    std::array<std::optional<Attempt>, maxNodes> attempts;
};
