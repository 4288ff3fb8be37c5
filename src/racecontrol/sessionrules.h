// What the mod's rules, the track and the player's settings together lay down for a session.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct SessionRules {
    static constexpr float defaultSpeed = 22.222221f;  // m/s, 80 km/h

    // --- for the whole weekend ---
    int32_t parcFerme = 0;  // 0 off, 1 on, 2 unless it rains
    int32_t blueFlags = 3;  // how strict, 0 to 6
    bool roadCourse = true;
    bool headlightsRequired = true;
    int32_t redLights = 4;  // red ones of the start light, 0 to 5
    bool pitOrderByQualifying = false;
    bool freezeOrder = false;  // the order is frozen when a full-course yellow comes out
    void ReadForWeekend();

    // --- for the session ---
    bool autoSkipFormation = false;  // the formation lap is cut short, for a fast rolling start
    int32_t startLocation = 0;       // which grid
    bool privateSession = false;     // the vehicles neither see nor touch each other
    bool fuelInResults = true;
    float pitSpeedLimit = defaultSpeed, formationSpeed = defaultSpeed;  // m/s
    float garageDepth = 0;                                              // m
    float wallRidingContinuous = 1.9f, wallRidingCumulative = 2.9f;     // s

    bool localYellows = true;
    float safetyCarThreshold = 1;  // how much trouble on the track brings it out
    float spinSeverity = 0;        // how much trouble a sliding vehicle is
    bool closePits = false;        // under a full-course yellow
    int32_t pitsClosedLaps = 0;    // of a caution, not counting the first
    static constexpr int32_t pitsNeverReopen = 99;
    float pitEntryReach = 200;  // m that the safety car needs before the pit entry to gather the field

    std::string day = "Wednesday";
    float startTimeOfDay = 32400;  // s after midnight
    float raceTimeScale = 1;       // how much shorter than the real event the race is
    float clockScale = 1;          // speed of the clock when it goes by the race's length
    float timeScale = 1;           // speed of the clock; 1: real time

    [[nodiscard]] int32_t ReadForSession();  // gives the type of start
    void ScaleRaceTime();                    // races only
    void ChooseTimeScale();
    void ChooseStartTimeOfDay(int32_t setting);

  private:
    void ReadCautionRules();
    void ReadDayAndTime();
    void ReadHostSettings();
    void ReadPrivacy();
    int32_t ChooseStartType();
};

// The name of a rule for the current session: in qualifying, "Laps" gives "QualifyLaps".
[[nodiscard]] std::string GetSessionRuleKey(std::string_view ending);
