// The video manager: display mode, UI area, the track scene, and the clocks by which frames are drawn.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/engineerror.h"

class Scene;

class VidMan : public GameComponent {
  public:
    [[nodiscard]] int Enter();  // each gives 0 for success
    [[nodiscard]] int Init();
    void Restart();
    void Post();
    void Exit();

    void Update();  // once per pass of the main loop
    // True when the movie was played, or skipped.
    bool PlayMovie(std::string_view fileName);
    void AdvanceFrameClock();  // for loops outside it

    // The back buffer, and the part of it in which menus and overlays are laid out.
    int32_t screenWidth = 1280, screenHeight = 960;
    int32_t uiWidth = 1280, uiHeight = 960, uiLeft = 0, uiTop = 0;

    Scene* trackScene = nullptr;  // of the loaded session

    // Seconds.
    double frameTime = 0;     // length of the last frame
    double graphicsStep = 0;  // how far the simulation time has moved since the last frame, 0..1
    double graphicsTime = 0;  // the simulation time at which vehicles and effects are drawn
    double realTimeSinceRestart = 0;
    float detailScale = 1;  // 0.5..1, below 1 when frames take too long
};

inline VidMan* vidMan = nullptr;
