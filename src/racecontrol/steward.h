// Race control: sessions, flags, standings.
#pragma once

#include <array>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "foundation/engineerror.h"
#include "foundation/vector.h"

struct GameEvent;
class Instance;

class Steward : public GameComponent {
  public:
    void Setup();
    void Init();
    void Restart();
    void UpdateFrame();        // main thread, every frame
    void UpdateStep();         // simulation thread, step A
    void FindPitBoxObjects();  // when the track scene has been made
    void StoreSessionBests();
    void BuildStartingGrid(int32_t session);  // of that session
    void WriteSessionResults();
    bool IsRoadCourse() const;  // the track is no oval
    // Events of race control.
    void ApplyScoreBoard(const GameEvent& event);
    void ApplyWorkerStates(const GameEvent& event);
    void ApplyCountDown(const GameEvent& event);
    void ApplyNextPhase(const GameEvent& event);
    void ApplyYellowFlag(int32_t newState, bool doubleFile);
    void ApplyPitExitLight(const GameEvent& event);
    void ApplyRaceLights(const GameEvent& event);
    void ApplyRaceState(const GameEvent& event);
    void ApplyLuckyDog(const GameEvent& event);
    void DropToBackOfGrid(int32_t slot);
    float skipFormationTime = std::numeric_limits<float>::max();  // s
    double GetPitLaneSpeedLimit() const;                          // m/s
    double GetPhaseStart() const;  // s of simulation time when the session's phase began
    bool IsSafetyCarOut() const;
    std::optional<Vec3> GetClosedPitExit() const;  // where its light stands while it is closed
    void Post();

    bool halfDistance = false;          // the session has run half its distance or time
    int32_t startType = 0;              // 0 standing, 1 formation lap and standing, 2 rolling
    bool pitOrderByQualifying = false;  // the pits are given by grid places
    bool pitBoxNumbersStale = false;    // a vehicle has got another pit

    // Scene objects, none where the track lacks one: "XPITIN", "XPITOUT", "XFINISH", "XSECTOR1", "XSECTOR2".
    std::array<Instance*, 5> timingObjects{};
    [[nodiscard]] bool IsPitBoxObject(const Instance& instance) const;  // a pit's door, tent or box
    // From the collision pass: a vehicle touches the finish line (0) or a sector's (1, 2), or one at the pit
    // lane's entry (-11) or exit (-25).
    void OnTimingLine(int32_t slot, int32_t line, const Vec3& point);
    void OnPitLine(int32_t slot, int32_t line, const Vec3& point);

    struct PitGroup {
        std::string name;
        int32_t share = 1;  // vehicles that it takes
    };
    std::vector<PitGroup> pitGroups;  // of the track
    std::string lastResultsFile;      // path
    float timeScale = 1;              // of the session: how much shorter than the real event it is
};

inline Steward* steward = nullptr;
