// Plays the track's presentation before a race: the events of its ".cin" file, one after the other. Main
// thread.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "camera/presentation/rememberedcamera.h"
#include "foundation/keyvalue.h"

class Gridwalk;
class VehicleSlot;

struct CinematicEvent {
    enum Type {
        unknown,
        acquireControl,
        releaseControl,
        selectCamera,
        selectTarget,
        setLastCamera,
        startCommentary,
        stopCommentary,
        flyOver,
        gridwalk,
        wait,
        scriptEnd,
    };
    enum State { ready, armed, done };

    const KeyValueNode* entry = nullptr;
    Type type = unknown;
    float probability = 1;
    float time = 0;  // s of the event clock at which it is due
    int32_t iterations = 1;
    bool restartsClock = true;
    RememberedCamera camera{};
    VehicleSlot* target = nullptr;
    State state = ready;
};

class CinematicPlayer {
  public:
    CinematicPlayer();
    ~CinematicPlayer();

    [[nodiscard]] bool LoadTrackScript();
    [[nodiscard]] bool StartPresentation();  // false when the script has none
    void Begin();                            // does nothing once it has begun
    void Update();                           // called in every frame
    [[nodiscard]] bool IsRunning() const { return state == running; }
    void Stop() { Reset(); }
    void Reset();  // gives camera and viewed vehicle back

  private:
    oxaCam::oxaBaseCam* ResolveCameraTarget(std::string_view name) const;
    bool Parse(const KeyValueNode* entry);  // false at the end of the presentation
    bool StepEvent(float step);             // false: nothing more happens in this frame
    bool Perform(float step);

    enum { idle, started, running } state = idle;
    KeyValueTree script;
    CinematicEvent event;
    float eventClock = 0;  // s
    std::unique_ptr<Gridwalk> gridwalk;
    bool controlTaken = false;
    RememberedCamera originalCamera, lastCamera;
    VehicleSlot* originalViewed = nullptr;
};
