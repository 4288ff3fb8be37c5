// Draws the world each frame, and owns what that needs through a session.
//
// Its life is in render.cpp, the work of a frame in render_frame.cpp, and what is drawn over the scene in
// render_overlays.cpp. Beside that:
//   render_visiblevehicles.cpp, render_screenfades.cpp, render_projectors.cpp, render_developmentkeys.cpp
//   framerate.cpp, autodetail.cpp: when a frame is due, and the keys for the frame rate
//   postfx/hdrprofile_choice.cpp: brightness and exposure
#pragma once

#include <array>
#include <memory>
#include <string_view>
#include <vector>

#include "foundation/engineerror.h"
#include "foundation/timer.h"

struct PluginRecord;
class PostFX;
class SceneMovers;

// What the display makes of the 256 levels of each colour.
enum class GammaRamp : int {
    black,
    bright,
    identity,
    twoLevels,
    fourLevels,
    eightLevels,
    sixteenLevels,
    lifted1,  // `lifted1` to `lifted4` brighten the dark levels, each more than the one before
    lifted2,
    lifted3,
    lifted4,
};

class Render : public GameComponent {
  public:
    Render();
    ~Render() override;

    void Enter();
    void Setup();
    void Init();
    void Restart();
    void RestoreAfterReset();  // after the render device was reset
    void Post();
    void Exit();

    // --- each pass of the main loop ---------------------------------------------------------------
    void DrawFrame();
    void Update(bool live);  // the updates before drawing; `live`: the picture moves on
    void DrawOverlays(bool withPlugins);
    bool drawing = true;  // this pass draws and presents the scene

    // --- which vehicles are drawn when there are too many -----------------------------------------
    void UpdateVisibleVehicles();
    void ForgetVisibleVehicles() { vehicleCountSeen = -1; }  // the next update shows or hides every vehicle

    // --- fades of the whole screen ----------------------------------------------------------------
    void SetGammaBlack();
    void FadeGamma(GammaRamp from, GammaRamp to, float seconds);
    GammaRamp gammaRamp = GammaRamp::black;  // the one that was set last

    // --- plug-ins that warp the picture for projectors --------------------------------------------
    void ParseOptions(std::string_view commandLine);
    static constexpr int screenPluginVersion = 5;  // plug-ins of this version or later are told of the screen

    std::unique_ptr<PostFX> postFX;  // exists from `Init` to `Post`
    bool postProcessing = false;

  private:
    void CreatePostFX();
    void HandleDevelopmentKeys();
    void HandleFramerateKeys();
    bool IsFrameDue();

    static constexpr size_t maxVehicles = 105;
    std::array<bool, maxVehicles> vehicleVisible{};
    int vehicleCountSeen = -1;

    std::unique_ptr<SceneMovers> movers;
    bool useMersive = false, useScalable = false, suppressWarpMessage = false;
    std::vector<PluginRecord*> displayPlugins;
    double framePeriod = 0;  // s, of the display
    FrameTimer frameTimer;

    int sceneDebugMode = 0, terrainDebugMode = 0;
    double sceneDebugStamp = 0;  // s of real time
    bool framerateKeyHeld = false;
};

inline Render* render = nullptr;
