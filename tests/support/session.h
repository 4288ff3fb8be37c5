// The real components on the example mod, taken through their real life cycle without a window. The test runs
// the steps and the frames itself, as fast as the processor goes:
//
//     Session session;                      // the profile is loaded: change settings and files now
//     session.SetUpRace(19, 10);
//     ASSERT_TRUE(session.Load());
//     session.RunUntil([] { return steward->AllVehiclesFinished(); }, 900);
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "support/dataroot.h"

class Vehicle;
class VehicleSlot;

class Session : public DataRoot {
  public:
    enum Screen { withoutScreen, inSmallWindow };
    // `prepare` may change the start folder's files before the mod is read.
    explicit Session(uint32_t seed = 1, const std::function<void(StartFolder&)>& prepare = {},
                     Screen screen = withoutScreen);
    ~Session();

    // --- before loading; without these: a test day on Larkfield, alone ---
    void SetOpponents(int count);
    // Sets up just the race, from a standing start, with the player in the first slot. Races are long, so
    // both this and `SetUpWeekend` put the player on slip curves, which take a sixth of the time.
    void SetUpRace(int opponents, int laps);
    void SetUpWeekend(int opponents, int laps);  // the sessions that the profile enables, from the first on
    void SelectTrack(std::string_view name);

    // Loads the session, up to the moment at which the player sits in the car. False when the track or a car
    // cannot be loaded. `choose` does what the menus would.
    [[nodiscard]] bool Load(const std::function<void()>& choose = {});
    // Ends this session and begins the next enabled one; false when there is none.
    [[nodiscard]] bool Advance();
    void Restart();  // the same session anew
    void Unload();   // writes what a session leaves; `Load` may follow

    // --- running: every `stepsPerFrame` steps a frame follows. The session goes on when the game would
    // leave.
    int stepsPerFrame = 8;
    std::function<void()> beforeStep;  // called before each step, to let a test's driver steer
    void Step();
    void Run(double seconds);
    // Runs until `done` holds, which is asked after every frame. False when the seconds have passed first.
    bool RunUntil(const std::function<bool()>& done, double seconds);
    double Time() const;  // s of the session

    VehicleSlot& Slot(int i = 0) const;
    Vehicle& Car(int i = 0) const;
    void HandPlayerToAI();

  private:
    void Begin();
    bool loaded = false;
    int64_t steps = 0;
};
