// The example mod cut down so far that it loads in moments: Larkfield is a ring on flat ground, the Wren has
// plain graphics, and the player races one opponent.
#pragma once

#include "support/session.h"

inline const std::string trackFolder = "Forgeyard/Locations/Larkfield/",
                         carFolder = "Forgeyard/Vehicles/Wren/";

class SmallRace : public Session {
  public:
    enum Sound { silent, withSound };
    explicit SmallRace(Sound sound = silent);
    static void CutDown(StartFolder& folder);

    // The example's file as it was before it was cut down.
    static std::string ExampleFile(const std::string& path);
    // Loads the session anew and drives. False when it cannot be loaded.
    bool Reload(const std::function<void()>& choose = {});
    // Begins the loaded session anew with just a part of it loaded again, which takes a fraction of the time.
    bool RestartWith(const std::function<void()>& reload);
    // A moment of racing: the cars set off at speed, and the player steers.
    void Drive(int steps = 24);
    void DriveInEveryView();

  private:
    bool isReady = false;  // a session is loaded
    int restarts = 0;      // since the session was loaded
};
