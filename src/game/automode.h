// The automatic run mode of Config.ini: when nobody touches the menus for a while, the program races, replays
// or hosts by itself.
#pragma once

#include "foundation/engineerror.h"

class AutoMode : public GameComponent {
  public:
    void Reset();   // the menus begin: the time without input counts anew
    void Update();  // every frame, in the menus and while driving
    void Start();   // at once
    void End();     // somebody wants the program back

    bool IsActive() const { return active; }
    bool IsQuickRaceOrReplay() const;

  private:
    void StartReplay();

    bool active = false;
    bool showing = false;  // the race or replay that it started is on the screen
    double resetTime = 0;  // s
};

inline AutoMode* autoMode = nullptr;
