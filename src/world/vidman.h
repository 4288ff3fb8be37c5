// The video manager: display mode, UI area, the track scene, and the clocks by which frames are drawn.
//
// Its life is in vidman.cpp. Beside that:
//   vidman_mode.cpp, systemrequirements.cpp: display modes, and what the computer must have
//   vidman_loadtrack.cpp, vidman_shadowquality.cpp, vidman_restart.cpp: the scene of a session
//   vidman_frameclock.cpp, framerate.cpp, autodetail.cpp, vidman_timinggraphs.cpp: frames and their times
//   vidman_loadingscreen.cpp, movieman.cpp, screenshot.cpp: pictures and movies
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/engineerror.h"
#include "foundation/timer.h"

class Polygon;
class Scene;
class Texture;
class VideoDriver;
namespace beepSoundSystem {
class beepSound;
}

// The part of the screen in which menus and overlays are laid out.
struct UIArea {
    int32_t left = 0, top = 0, width = 0, height = 0;
    bool narrowed = false;  // it leaves a part of the screen's width free
    // Finds the area: the middle one of three screens, or a 4:3 box on a wide screen, unless the widescreen
    // layout is on.
    [[nodiscard]] static UIArea Find(int32_t screenWidth, int32_t screenHeight, bool widescreen);
};

struct DisplayMode {
    int32_t width = 1024, height = 768;
    int32_t pixelFormat = 255;  // code of the render device
    int32_t refresh = 60;       // Hz
};

class VidMan : public GameComponent {
  public:
    VidMan();
    ~VidMan() override;

    // --- life: 0 for success ----------------------------------------------------------------------
    [[nodiscard]] int Enter();  // start-up checks, engine, mode, window, device
    [[nodiscard]] int Init();   // loads the session's scene
    void Restart();
    void Post();
    void Exit();

    // --- display modes ----------------------------------------------------------------------------
    [[nodiscard]] int SetVideoMode(DisplayMode mode);  // 1 when no driver has it
    [[nodiscard]] int SetupDevice(bool reset);         // for the current mode; 1 on failure
    // Applies the mode that the player has chosen, and stores it. Not while a session is loaded: every scene
    // is lost with the device.
    [[nodiscard]] int ChangeVideoMode(int32_t mode, bool windowed);
    // Looks for the mode in the current driver, then in the others. The driver that has it becomes the
    // current one. -1 when none has it.
    [[nodiscard]] int32_t FindModeIndex(const DisplayMode& mode);
    // Mode n of the configured driver. When it has no such mode: `otherwise`, and a trace line.
    [[nodiscard]] DisplayMode GetModeInfo(int32_t n, DisplayMode otherwise = {}) const;
    void SelectVideoDriver(int32_t n);  // ignores an unknown driver
    [[nodiscard]] int32_t GetModeBitDepth(int32_t n) const;
    [[nodiscard]] int32_t GetConfiguredModeBitDepth() const;

    VideoDriver* driver = nullptr;  // the current one
    int32_t driverIndex = 0;
    int32_t screenWidth = 1280, screenHeight = 960;  // of the back buffer
    int32_t pixelFormat = 6, refresh = 0;
    int32_t uiWidth = 1280, uiHeight = 960, uiLeft = 0, uiTop = 0;
    bool uiNarrowed = false;                  // stays true once the area was narrowed
    bool withoutScreen = false;               // set before Enter: no window, and a device that draws nothing
    [[nodiscard]] bool HasScreen() const;     // a dedicated server has none
    [[nodiscard]] bool HasSideViews() const;  // three screens, the outer ones with views of their own

    // --- frames -----------------------------------------------------------------------------------
    void Update();  // once per pass of the main loop, after drawing
    // Keeps the frame rate and presents the frame. Returns the device's answer: -2 when it was lost and is
    // back.
    int WaitFrame(bool delayVideoSwap = false);
    void AdvanceFrameClock();  // for loops outside the main loop
    void UpdateAutoDetail();
    void DrawTimingGraphs();

    // Seconds.
    double frameTime = 0;           // length of the last frame
    double graphicsStep = 0;        // how far the simulation time has moved since the last frame, 0..1
    double graphicsTime = 0;        // the simulation time at which vehicles and effects are drawn
    double clockAdjustment = 0.01;  // how far `graphicsTime` is ahead of the simulation
    double realTimeSinceRestart = 0;
    int32_t framesSinceRestart = 0;
    float detailScale = 1;     // 0.5..1, below 1 when frames take too long
    float mainThreadLoad = 0;  // 0..2

    // --- the session's scene ----------------------------------------------------------------------
    Scene* trackScene = nullptr;
    std::string sceneFile;
    bool shaderPurgePending = false;  // an option that changes the shaders was applied

    // --- loading screen, pictures, movies ---------------------------------------------------------
    static void LoadingScreen(float fraction, bool first);  // the bar only moves forward; 1 ends the screen
    void SetLoadingBarLayout();
    void SaveScreenshot();  // when the player asks for one in this frame
    // Fades the picture in and waits; if it is skippable, a key ends that. False when it cannot be loaded.
    bool ShowImage(std::string_view fileName, float seconds, bool skippable);
    bool PlayMovie(std::string_view fileName);  // true when it was played, or skipped
    std::unique_ptr<beepSoundSystem::beepSound> screenshotSound;

    int32_t cursorRequests = 0;

  private:
    bool StartGraphicsEngine();
    void CheckConfiguredDriver();
    DisplayMode ChooseMode() const;
    bool CheckMemory() const;
    void ApplyTextureSettings();
    uint32_t ChooseSceneFlags() const;
    void PurgeOldShaders();
    void SetUpShadowMap();
    void PrepareScene();
    bool PausesBeforeStart() const;
    void CreateDebugPolygons();
    void UpdateReadouts();
    void DrawTweakBars();
    void UpdateClock();
    void KeepFrameRate();
    void ClearScreen();
    void BeginLoadingScreen();
    void DrawLoadingScreen(float fraction);
    void EndLoadingScreen();

    struct Loading {
        struct {
            float left = 0, top = 0, width = 0, height = 0;
        } layout;                      // of the bar, in fractions of the UI area
        float drawn = -1;              // the fraction that was drawn last
        uint32_t barColor = 0xFF9900;  // RGB
        Texture* picture = nullptr;
    } loading;

    bool scenePrepared = false;  // once per loaded scene
    bool deviceWasReset = false;
    bool tweakBarsReady = false;
    bool timingGraphs = false;

    std::array<float, 4> recentFrames{};  // s, for the detail scale
    size_t recentFrame = 0;
    std::array<float, 3> frameHistory{};   // s
    std::array<uint8_t, 128> frameRing{};  // ms
    size_t frameRingIndex = 0;
    double limiterBalance = 0;  // s
    double steppedClock = 0;    // s, at the last frame
    Stopwatch pacing;
    std::array<Polygon*, 2> debugPolygons{};
};

inline VidMan* vidMan = nullptr;

// Open requests are counted: the cursor shows while there is one.
void RequestMouseCursor(bool show);
