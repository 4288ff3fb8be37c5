// The automatic run mode of Config.ini: when nobody touches the menus for a while, the program races, replays
// or hosts by itself.
#pragma once

#include <memory>

#include "foundation/engineerror.h"

struct ProfileSettings;

class AutoMode : public GameComponent {
  public:
    AutoMode();
    ~AutoMode() override;

    void Reset();   // the menus begin: the time without input counts anew
    void Update();  // every frame, in the menus and while driving
    void Start();   // at once
    void End();     // somebody wants the program back
    // The session is over: the settings are again those of before its race.
    void ReturnProfile();

    bool IsActive() const { return active; }
    bool IsQuickRaceOrReplay() const;

  private:
    void StartReplay();
    void UpdateShow();

    bool active = false;
    // Of the race or replay that it started. The title stands in the letterbox.
    enum { loading, title, directed } stage = loading;
    double titleEnd = 0;   // s since the session's start
    double resetTime = 0;  // s
    std::unique_ptr<ProfileSettings> settingsBefore;
};

inline AutoMode* autoMode = nullptr;
