// The vehicles of the session: the slots, which of them are in use, whose car the player drives and whose is
// viewed.
#pragma once

#include <array>
#include <atomic>
#include <deque>
#include <string>
#include <vector>

#include "foundation/engineerror.h"
#include "game/vehicleslot.h"

// How much the air behind and beside a car helps the next one. Cars with equal values share one record.
struct DraftingParams {
    static constexpr float unset = -5e50;

    float baseDropoff = unset;
    float leadingExponent = unset, followingExponent = unset;
    float vehicleWidth = unset;  // m
    float sideEffect = unset, sideLeadingExponent = unset, sideFollowingExponent = unset;

    bool operator==(const DraftingParams&) const = default;
};

class DynMan : public GameComponent {
  public:
    static constexpr int noSlot = -1;

    DynMan();
    ~DynMan();

    std::array<VehicleSlot, VehicleSlot::count> slots;

    VehicleSlot* FindSlot(int index) {  // null for an index that no slot has
        return index >= 0 && index < VehicleSlot::count ? &slots[size_t(index)] : nullptr;
    }

    // --- the slots in use ---
    int GetActiveCount() const { return int(slotMap.size()); }
    VehicleSlot* GetSlot(int i) const;  // the i-th active slot, null beyond the last. Never the safety car.
    void BuildSlotMap();                // called after vehicles have come or gone
    void ResetAllSlots();
    VehicleSlot& GetSafetyCar() { return slots[VehicleSlot::safetyCar]; }
    bool IsSafetyCarInUse() const { return safetyCarCount > 0; }
    int safetyCarCount = 0;  // 0 or 1
    bool sessionHasSafetyCar = false;

    // --- the player's slot and the viewed slot, each null when there is none ---
    void SetPlayerSlot(VehicleSlot* slot) { playerSlot = slot; }
    void SetViewedSlot(VehicleSlot* slot) { viewedSlot = slot; }
    VehicleSlot* GetPlayerSlot() const { return playerSlot; }
    VehicleSlot* GetViewedSlot() const { return viewedSlot; }
    int GetViewedMapIndex() const { return FindMapIndex(viewedSlot); }

    bool keepCurrentField = false;  // Init keeps the vehicles that are there

    // --- life ---
    [[nodiscard]] bool Init();
    void Restart();
    void Post();
    void ControlPass();                          // called in step A; the player's controls for car and pits
    void UpdateFrame();                          // on the main thread, under the game lock
    void UpdateVehicleFrame(VehicleSlot& slot);  // hands the vehicle's last state to its graphics and sound
    void SendPluginTelemetry();
    void ProcessPluginCommentary();

    // --- rules ---
    const DraftingParams* FindDraftingParams(DraftingParams values);  // unset values take their default
    // The highest of `RearFlapZone::states`, with which the vehicle may open its flap. 0: not earned.
    static constexpr int rearFlapMayOpen = 2;
    // A stretch of the track on which the rear flap is allowed, and what each slot has earned there.
    struct RearFlapZone {
        std::array<uint8_t, VehicleSlot::count> states{};
    };
    std::vector<RearFlapZone> rearFlapZones;  // when empty, the flap is allowed everywhere
    bool rearFlapsInSession = true;
    int GetRearFlapState(const VehicleSlot& slot) const;
    void ClearRearFlapStates();

    // The time that standings show: best lap, or in a race the total.
    std::string FormatVehicleTime(const VehicleSlot& slot) const;
    void DrawFlowDebug();
    std::atomic<bool> seatMoving{false}, mirrorMoving{false};  // for the sound that moving them makes

    struct DriverChange {
        bool pending = false;
        float time = 0;  // s
        int driver = 0;
    } pendingDriverChange;

  private:
    void AdjustSeatOrMirror();
    int FindMapIndex(const VehicleSlot* slot) const;

    struct {
        bool on = false;
        double switchTime = 0;  // s
    } flowDebug;
    std::vector<VehicleSlot*> slotMap;
    VehicleSlot *playerSlot = nullptr, *viewedSlot = nullptr;
    std::deque<DraftingParams> draftingParams;  // vehicles point to the records: a deque never moves them
};
inline DynMan* dynMan = nullptr;

[[nodiscard]] bool IsPlayerVehicleActive();
