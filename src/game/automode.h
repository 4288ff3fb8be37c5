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

    void Reset();   // called when the menus open; the time without input counts from here
    void Update();  // called in every frame, in the menus and while driving
    void Start();   // begins at once, however short the time without input is
    void End();     // ends the automatic race or replay
    // After the session: the profile gets back the settings that it had before the automatic race.
    void ReturnProfile();

    bool IsActive() const { return active; }
    bool IsQuickRaceOrReplay() const;

  private:
    void StartReplay();
    void UpdateShow();

    bool active = false;
    // How far the show of the started race or replay has come. The title stands in the letterbox.
    enum { loading, title, directed } stage = loading;
    double titleEnd = 0;   // s after the session's start, when the title disappears
    double resetTime = 0;  // s of the performance clock, when `Reset` was called
    std::unique_ptr<ProfileSettings> settingsBefore;
};

inline AutoMode* autoMode = nullptr;
