// Sends the safety car out in front of the leader, counts the laps that it leads and lets it come in. An AI
// driver drives it. In a session without a safety car nothing here does anything.
#pragma once

#include <cstdint>

class SafetyCar {
  public:
    bool deployed = false;
    bool waitingForLeader = false;  // it was sent out ahead of the leader, who has not closed up yet
    bool gathersField = false;      // it leads at a slower pace, since somebody is still catching up
    int32_t lapsRun = 0;            // at the head of the field
    float deployTime = 0;           // s
    float deployDistance = 0;       // m of the lap, where it came out

    void Update();                    // the authority, every step of a race
    void ChoosePace();                // clients too, since the driver of their own car goes by it
    void Deploy(bool waitForLeader);  // lets the safety car drive off
    void SetDeployed(bool on);        // also tells everybody
    void SetDeployedQuiet(bool on);
    void Arm();            // counts its laps anew, for a new caution
    void SendToPits();     // at the end of this lap
    void ReturnToStart();  // at once
    // Notes that the safety car has crossed the line at which a sector begins; false when it was in that
    // sector already.
    bool SetMode(int32_t newSector);
    void CountLap();
    void HoldDrivingLine();  // it keeps to the side for a while, to let somebody by
    void StopWaitingForLeader() { waitingForLeader = false; }

    float GetTrackDistance() const;  // m
    float GetLapDistance() const;    // m; does not wrap before the car has crossed the line

  private:
    int32_t sector = 0;
    bool wasInPitLane = true;  // as its driver's route had it a step ago
    float holdLineUntil = -1;  // s

    void WaitForLeader();
    void DeployInWindow();
    bool StaysOut() const;
};
inline SafetyCar safetyCar;
