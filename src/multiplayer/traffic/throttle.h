// The game's events pass through here on their way from a host to its clients; messages about the session
// itself do not. Each client has a budget of bytes per second: reliable events go at once, the others in
// batches, and what is left is spent on the nearest vehicles' locations. Simulation thread.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "foundation/boundedlist.h"
#include "game/events/gameevent.h"
#include "game/vehicleslot.h"
#include "net/nettypes.h"

class NetCommThrottle {
  public:
    static constexpr int messageHeaderSize = 6;  // bytes: time stamp and code word

    // --- rates, in bytes per second ---
    [[nodiscard]] static int32_t RateFromKbps(int32_t kbps);        // what may be sent on such a line
    [[nodiscard]] static int32_t ClassBoundFromKbps(int32_t kbps);  // what may be received on it
    [[nodiscard]] static int32_t ConnectionClass(int32_t rate);     // 0 to 5
    [[nodiscard]] static float GetSendInterval(int32_t rate);       // s between two batches
    static void ApplyConnectionPreset();  // both rated speeds from "Net Connection Type"

    NetCommThrottle();
    // Puts one event on its way; by default `NetComm::SendEvent`.
    std::function<void(const GameEvent& event, int node)> send;

    void Reset(int32_t uploadKbps);
    void SetTotalRate(int32_t uploadKbps) { totalRate = RateFromKbps(uploadKbps); }
    void AssignPhases();
    void SetUnthrottled(int node, bool on);
    void ClearUnthrottled();
    void ClearNodeQueues(int node);
    void ForgetNode(int node);  // called when the node has left: the next one with its id starts afresh
    void ForgetSlot(int slot);  // called when its vehicle has left

    // --- a pass, in this order ---
    void PreparePass();  // calls the next four functions for the session's nodes and vehicles
    void BeginPass();
    void RegisterSlot(int slot, int ownerNode);
    void MarkNodeActive() { ++activeCount; }  // one more node that shares the line
    void ComputeShare();
    void Enqueue(const GameEvent& event);
    // For `ownSlot` and `viewedSlot`, -1 or 255 stands for none.
    void SendLowPriority(int node, int ownSlot, int viewedSlot, const std::optional<Vec3>& camera);

    void DebitNode(int node, int bytes);  // what was sent past the throttle; no node id: to every node
    [[nodiscard]] int32_t NodeRate(int node) const;

  private:
    struct ThrottleNode {
        bool phase = false, unthrottled = false;
        float sinceBatch = 0;                              // s
        float carry = 0;                                   // bytes, negative after overspending
        std::array<float, VehicleSlot::count> lastSent{};  // `runTime` of each vehicle's last location
        std::vector<GameEvent> generalQueue, objectQueue;
    };
    struct ThrottleSlot {
        NodeSet sent;  // the nodes that have been sent the stored location
        bool inGarage = true;
        int ownerNode = noNode;
        std::optional<GameEvent> location;
        Vec3 position, velocity;  // of the location, world
        // The forms in which the location travels, made when the first node needs them.
        std::optional<GameEvent> packed, compact;
    };
    struct Candidate {
        int slot = 0, ownerNode = noNode;
        Vec3 predictedPosition;
        float weight = 1;  // factor of its squared distance
    };
    struct ThrottlePriorityItem {
        int slot = 0;
        float key = 0;  // smaller is more urgent
    };
    struct View {
        int ownSlot, viewedSlot;
        const std::optional<Vec3>& camera;
    };

    void StoreLocation(const GameEvent& event);
    int Send(const GameEvent& event, int node) const;       // gives the bytes
    int SendBatch(int node, const View& view, int budget);  // gives what is left of the budget
    void GatherCandidates(float now);
    void RankSlots(int node, const View& view);
    void MoveUpWaiting(int node, int fullOnes);
    void SortObjects(const std::vector<GameEvent>& queue);
    int SendLocation(ThrottleSlot& slot, int node, bool full);
    [[nodiscard]] Vec3 PredictPosition(int slot, float now) const;

    double lastPass = 0;  // s
    float passTime = 0;   // s since the pass before
    double runTime = 0;   // s of all passes; the simulation's clock restarts with each session
    int32_t totalRate = -1, share = -1;
    int activeCount = 0;
    std::vector<GameEvent> immediate, general, objects;  // of this pass
    std::array<ThrottleNode, maxNodes> nodes;
    std::array<ThrottleSlot, VehicleSlot::count> slots;
    BoundedList<int, VehicleSlot::count> registered;
    BoundedList<Candidate, VehicleSlot::count> candidates;  // the registered vehicles that have a location
    BoundedList<ThrottlePriorityItem, VehicleSlot::count> slotOrder;  // for the node that is being served
    std::vector<const GameEvent*> objectOrder;                        // for the node that is being served
};
