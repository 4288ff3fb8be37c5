// Plays the track's presentation before a race. Main thread.
#pragma once

class CinematicPlayer {
  public:
    [[nodiscard]] bool LoadTrackScript();
    [[nodiscard]] bool StartPresentation();  // false when the script has none
    void Begin();                            // takes over the camera; nothing once it has
    void Update();
    [[nodiscard]] bool IsRunning() const;
    void Stop();
    void Reset();
};
