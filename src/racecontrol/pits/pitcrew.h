// A pit crew: figures below one instance of the scene, whose animations begin at cues of the planned stop.
//
// Any thread may say what the crew is to do; the scene follows in `Update`, on the main thread.
#pragma once

#include <array>
#include <mutex>
#include <string_view>
#include <vector>

#include "racecontrol/pits/crewfigure.h"

class KeyValueNode;

// The work of the crew at one stop. Times are in s.
struct CrewTimeline {
    float wait = 0;  // until the crew is ready
    std::array<bool, 4> wheelChanged{};
    std::array<float, 4> wheelTimes{};  // extra time that a wheel takes
    bool fuel = false;
    float fuelDelay = 0, fillTime = 0;
    float workingTime = 0;
};

// Moments of a stop, in s from its start. Crew files name them by their numbers.
struct CrewCues {
    enum : int32_t {
        frontJackUp,
        frontJackDown,
        rearJackUp,
        rearJackDown,
        arrival,
        release,
        fuelOn,
        fuelOff,
        firstWheel,  // front left, front right, rear left, rear right
        afterLastWheel = firstWheel + 4,
        // The cues from here on are for a stop/go penalty.
        penaltyRelease = 14,
        penaltyHalfWay = 18,
        penaltyFirstQuarter = 20,
        penaltySecondQuarter,
        penaltyThirdQuarter,
    };
    static constexpr float never = 99999;

    std::array<float, AnimationTrack::noCue + 1> times{};

    static CrewCues ForStop(const CrewTimeline& timeline);
    static CrewCues ForStopGo(float seconds);
};

class PitCrew {
  public:
    // Without a scene, or without the mesh of its root, the crew is empty. Its figures are read from the
    // file, where there is one.
    PitCrew(Scene* scene, std::string_view crewFile, std::string_view name);
    ~PitCrew();

    void Place(const Vec3& position, const Vec3& angles);  // where the reference point of its vehicle is
    void Show(bool idleOnly);
    void Hide();
    bool IsVisible() const;
    // Shows the figures that stand in for parts of the vehicle, such as wheels, or puts them away after the
    // stop. False when the crew has none.
    bool ShowForStop(bool working);
    void SetStopTimeline(const CrewTimeline& timeline) { SetCues(CrewCues::ForStop(timeline)); }
    void SetStopGoTimeline(float seconds) { SetCues(CrewCues::ForStopGo(seconds)); }
    void SetStartTime(float time);  // s of simulation time; the animations run from then on

    void Update(float now, float frameTime, bool inPicture = true);

  private:
    struct Member {
        Figure figure;
        bool visibleAtRest = true;
        bool governed = false;  // without it an idle crew shows the figure even when `visibleAtRest` is off
        int32_t animationSlot = -1;  // 0 or more: the figure stands in for a part of the vehicle
        bool shown = false;
    };
    struct Editor {
        bool active = false;
        size_t selected = 0;
        float clock = 0;  // s
    };

    void ReadFigures(std::string_view crewFile);
    void AddFigure(const KeyValueNode& description);
    void SetCues(const CrewCues& cues);
    void UpdateScene(bool seen);
    void UpdateEditor(float frameTime);
    void WritePositions() const;

    mutable std::mutex lock;
    Instance* root = nullptr;
    std::vector<Member> members;
    Vec3 rootPosition, rootAngles;
    int32_t poseRefreshes = 0;  // frames in which the figures are still to be posed anew
    bool visible = false, animating = false, castsShadows = false;
    float startTime = 0;  // s
    Editor editor;
};
