// What an AI driver does about one of the cars around it, in one step.
#pragma once

#include <optional>

#include "ai/driver/aidriver.h"

class Encounter {
  public:
    Encounter(AIDriver& who, Neighbour& with);
    bool Decide();  // true when nothing had to be done

  private:
    struct Sides {
        float left = 0, right = 0;
        float& operator[](Side side) { return side == Side::left ? left : right; }
    };

    // What the driver does about a car beside it; see sidebyside.cpp.
    void MarkBusySide(Side side);
    void NoteClearance();
    void KeepClear();
    void BoundShift(Side towards, float limit, float rate);
    float GetSqueeze(Side side) const;
    std::optional<int> FindLineBeside(Side side) const;
    bool TakeLineBeside(Side side, bool force, float rate, float minTime);
    void StayAhead();
    void StayAlongside();
    void HoldStation();
    bool MustHoldStation() const;
    bool IsOtherOffRoad() const;
    bool IsOnWayIntoPits() const;

    // How the driver passes the other car; see passing.cpp.
    bool Chase();
    bool IsDecisionStale() const;
    bool IsFasterCar() const;
    float EstimateClosingSpeed() const;
    Sides MeasureRooms() const;
    void WeighRooms(Sides& rooms) const;
    void CutRooms(Sides& rooms) const;
    void PlanPass();
    bool IsPassForbidden() const;
    bool IsLineTaken(Side side) const;
    bool Pass(Side side);

    // What the driver does behind the other car; see following.cpp.
    void Follow();
    void FollowInPitLane();
    void FollowSoftly(float margin);
    void Stalk();
    void BeginStalking();
    bool ShouldPullOut() const;
    int ChoosePullOutLine() const;

    AIDriver& driver;
    AIDriver& other;
    Neighbour& neighbour;
    OpponentRecord& record;
    DriverTraffic& traffic;
    const float now;        // s
    const float width;      // m, the mean of both cars'
    const float clearance;  // m that the driver wants between the cars' middles
    const int lines;        // driving lines between which it may choose to keep clear
};
