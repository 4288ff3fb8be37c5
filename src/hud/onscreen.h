// What is drawn flat over the scene while a session runs.
#pragma once

#include <optional>
#include <string_view>

#include "foundation/engineerror.h"

class OnScreen : public GameComponent {
  public:
    void Enter();
    void Setup();
    void Init();
    void Restart();
    void DrawFrame();  // after the scene
    void Post();
    void Exit();
};

inline OnScreen* onScreen = nullptr;

void UpdateGridMarker();  // main thread, every frame
void UpdateHudEditor();   // main thread, every frame

// The message centre: a line at a detail level 0-3; removing takes the lines that contain the text.
void AddMessageCenterMessage(std::string_view text, int level = 0);
void RemoveMessageCenterMessage(std::string_view text, bool contains = false);
void ClearMessageCenter();
// The same from any thread: the line changes when the main thread comes to it.
void PostAddMessageEvent(std::string_view text);
void PostRemoveMessageEvent(std::string_view text, bool contains = false);

// The pit menu may come up by itself when a stop is requested or the pit lane entered, and go at its exit.
void OnAutomaticPitMenuEvent(bool isRequest);
void RevertTemporaryHudOption();
[[nodiscard]] std::optional<float> GetLastPitMenuChange();  // s of the session; none while it does not show
void CreateGridMarker();

void StartDemoModeHeader();  // says that the program drives by itself
void ActivateChatInput(std::string_view text);
void DeactivateChatInput();

// The pages of the broadcast overlay. Any thread.
inline constexpr int32_t noTvOverlayPage = -1, driverTvOverlayPage = 12, standingsTvOverlayPage = 18;
void RequestTvOverlayPage(int32_t page);
[[nodiscard]] int32_t GetTvOverlayPage();
void SetTvOverlayRaceTable(bool on);  // the page of the broadcast overlay that goes with a view
