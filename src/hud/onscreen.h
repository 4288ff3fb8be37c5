// What is drawn flat over the scene while a session runs, and what other rooms ask of it. Main thread, except
// where said.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "foundation/engineerror.h"

struct ScreenLine;

// The pages of the multi-function display on the HUD, and of the one in the cockpit.
struct MfdPage {
    enum : int32_t {
        timing,
        standings,
        pit,
        vehicleStatus,
        drivingAids,
        extraInfo,
        raceInfo,
        penalties,
        count
    };
};

class OnScreen : public GameComponent {
  public:
    void Enter();
    void Setup();
    void Init();
    void Restart();
    void DrawFrame();  // after the scene
    void Post();
    void Exit();

    // --- what the driver has chosen to see ---
    // The simulation thread reads `mfdMode` and `pitMenuKeyTime`: a crew waits for a driver who is still
    // choosing.
    std::atomic<int32_t> mfdMode{MfdPage::timing};
    std::atomic<float> pitMenuKeyTime{-30};  // s of the session
    int32_t pitMenuItem = 1;
    int32_t pitMenuFirstItem = 0, pitPanelFirstItem = 0;  // top entry of the list: in the cockpit, on the HUD

    static constexpr int standingsRows = 5;
    // What scrolling through the standings does at their end. The profile has one of these.
    enum StandingsFunc : int32_t { standingsEnd, standingsWrap, standingsAutoscroll };
    int32_t standingsScroll = 0;
    bool showVehicleLabels = false;

  private:
    void HandleDisplayKeys();
    void HandlePitMenuKeys();
    void HandleStandingsKeys();

    float autoscrollTimer = 1;  // s
};

inline OnScreen* onScreen = nullptr;

void SetMFDMode(int32_t mode);
void StepPitMenuSelection(bool up);

// Takes lines in pixels, which are drawn last in this frame; there is room for 50.
void QueueScreenQuad(std::span<const ScreenLine, 4> outline);
void FlushScreenQuads();

// --- the message centre; any thread ---
// A message has a level from 0 to 3. It is not shown when that is above the detail that the player wants.
// Removing takes away the messages that equal the text, or with `contains` those that have it in them.
void AddMessageCenterMessage(std::string_view text, int level = 0);
void RemoveMessageCenterMessage(std::string_view text, bool contains = false);
void ClearMessageCenter();
// These functions post an event that adds or removes the message.
void PostAddMessageEvent(std::string_view text);
void PostRemoveMessageEvent(std::string_view text, bool contains = false);
void ActivateChatInput(std::string_view text);
void DeactivateChatInput();

// --- pit stops; any thread ---
// The pit menu may come up by itself when a stop is requested or the pit lane entered, and go at its exit.
void OnAutomaticPitMenuEvent(bool isRequest);
void RevertTemporaryHudOption();
[[nodiscard]] std::optional<float> GetLastPitMenuChange();  // s of the session; none while the menu is hidden

// --- in the scene ---
void CreateGridMarker();
void UpdateGridMarker();  // every frame
// Draws an outline on the ground around a grid place or a pit spot, as large as the player's vehicle. Place
// -1 is the player's own.
void DrawBoxOutline(int32_t place, bool pit);
void DrawVehicleLabels();
bool DrawBusyIndicator();  // false when its picture is missing

// --- the pages of the broadcast overlay ---
inline constexpr int32_t noTvOverlayPage = -1, driverTvOverlayPage = 12, standingsTvOverlayPage = 18;
bool RequestTvOverlayPage(int32_t page, bool immediate = false);  // any thread; false when it is refused
[[nodiscard]] int32_t GetTvOverlayPage();                         // any thread
void AdvanceTvOverlayPage();
void StartDemoModeHeader();  // shows that the program drives by itself
void ShowRaceHudPage(bool show);
void ShowChosenHudParts();  // after the profile's choice has changed
