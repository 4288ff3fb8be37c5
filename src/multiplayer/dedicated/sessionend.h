// What a server without a player goes by when it moves the weekend on.
#pragma once

#include <vector>

class VehicleSlot;

[[nodiscard]] int CountClients();
[[nodiscard]] int CountHumanVehicles();
[[nodiscard]] bool IsLastRace();
[[nodiscard]] std::vector<VehicleSlot*> ListByGridPlace();

class SessionEndWatch {
  public:
    enum Verdict { goOn, nextSession, restartWeekend, nextEvent };

    [[nodiscard]] Verdict AutoSessionChange();  // every step; also pauses an empty server
    [[nodiscard]] bool IsSessionComplete();
    void Restart() { timer = 0; }

  private:
    bool IsTimedSessionComplete();

    double timer = 0;  // s since the session has been over
    int previousClients = 0;
    double lastTraceTime = 0;  // s
};
