// Movies in the menus: a panel that plays one over and over, and a button that starts and stops one.
#pragma once

#include <memory>
#include <string>

#include "ui/widgets/clickbutton.h"

class VideoStream;

struct ReleaseMovie {
    void operator()(VideoStream* movie) const;
};
using OwnedMovie = std::unique_ptr<VideoStream, ReleaseMovie>;

// Plays a movie over and over. CAPTION1 names it. CAPTION2 is the pause between two runs in seconds, or "no"
// or "off" for a still picture.
class Options_BinkAnimation : public Options_BaseGizmo {
  public:
    void Draw() override;
    void Initialize() override;

  private:
    bool IsAnimated() const;

    OwnedMovie movie;
    std::string loadedName;
    float pauseTimer = 0, loopPause = 0;  // s
};

// A button that starts and stops a movie in the screen's corner. CAPTION2 names the movie, a file of the UI
// folder.
class Options_BinkAnimButton : public Options_ClickButton {
  public:
    void Draw() override;
    int OnPress() override;
    void Initialize() override;

    bool IsPlaying() const { return playing; }

  private:
    OwnedMovie movie;
    std::string loadedName;
    bool playing = false;
};
