// The cameras and the viewed vehicle.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/engineerror.h"

class View;

class CameraManager : public GameComponent {
  public:
    void Init();
    void Restart();
    void Update();                                 // main thread, every frame
    std::string_view GetActiveCameraName() const;  // "" without a camera
    View* GetActiveView() const;                   // of the current camera, none without one
    void SelectStartingView(int32_t view);         // as the profile's "Starting View"
    void SetViewedSlot(int32_t slot);
    // Changes cameras by itself, each time after so many seconds.
    void StartTvDirector(int32_t shortest, int32_t longest);
    bool SelectView(int32_t type, bool cycling);  // true when the view changed to the type
    void SetFreeLook(bool on);                    // the free camera
    void ApplyFreeLook(bool on);                  // the mouse turns the view
    void AdvanceTracksideGroup();
    void Post();
};

inline CameraManager* cameraManager = nullptr;

// The screen's letterbox closes and opens; 0: at once.
void FadeScreenOut(float seconds);
void FadeScreenIn(float seconds);
