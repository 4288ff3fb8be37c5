// What all cameras of a camera file have: pose, lens, shadow settings and a sound.
//
// A camera's position is a view's: the negated place in the world. Its orientation is a view's too, in rad.
// Targets and velocities are the world's.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/vector.h"

class CameraEntryReader;
class CameraEntryWriter;
class KeywordFile;
class SmartFile;
namespace beepSoundSystem {
class beepSound;
}

struct FieldOfView {
    float horizontal = 0, vertical = 0;  // degrees
    friend bool operator==(const FieldOfView&, const FieldOfView&) = default;
};

// What a camera follows in one frame.
struct CameraTarget {
    Vec3 position, angles, velocity;
    float frameTime = 0;  // s of real time since the last frame
    float step = 0;       // s of simulation time since the last frame; negative while a replay runs backwards
};

// Holds the state of one running camera. Copying a camera leaves this state out: the copy starts afresh, and
// a camera that is assigned to keeps its own.
template <class T>
struct NotCopied : T {
    NotCopied() = default;
    NotCopied(const NotCopied&) : T() {}
    NotCopied(NotCopied&&) = default;
    NotCopied& operator=(const NotCopied&) { return *this; }
    NotCopied& operator=(NotCopied&&) = default;
};

namespace oxaCam {

class oxaBaseCam {
  public:
    enum Kind : int32_t { local, fixed, tracking };
    enum Flags : int32_t {
        zoomFlag = 1,      // the lens follows the distance of the target
        chaseFlag = 2,     // the camera travels along its path as fast as the target moves
        shakeFlag = 4,     // fast vehicles shake the camera as they pass
        handHeldFlag = 8,  // the camera is never quite still
    };
    struct Lens {
        FieldOfView baseFov{60, 45};
        float nearClip = 0.5f, farClip = 500;  // m
        float lodMultiplier = 1;
        std::array<float, 2> size{1, 1}, center{0.5f, 0.5f};  // fractions of the screen
        float mipmapLodBias = 0;
        bool clear = false;
        std::array<int32_t, 3> color{};
    };
    struct Shadows {
        struct Cascade {
            float bias = 0, biasScale = 1, farDistance = 0;
        };
        std::array<Cascade, 4> cascades{{{0, 1, 2}, {0, 1, 8.7f}, {0, 1, 36}, {0, 1, 150}}};
        float minRange = 0.1f, maxRange = 150;  // m
        float splitRatio = 0.92f;
        bool own = false;  // the camera's file has shadow settings
    };
    struct Sound {
        std::string name;  // path below the folder "Ambient" of the sound folder
        float volume = 1;
        int32_t loop = 1, flags = 15;
    };

    virtual ~oxaBaseCam() = default;
    virtual Kind GetKind() const = 0;

    std::string name;
    Vec3 position, orientation;
    Lens lens;
    FieldOfView fov = lens.baseFov;  // the lens's present angles, which zoom and triggers change
    int32_t flags1 = 0, flags2 = 0;
    float listenerVolume = 1, rainVolume = 1;
    std::array<int32_t, 2> arrayPos{};
    Shadows shadows;  // a new camera takes the scene's shadow settings
    Sound sound;
    struct Running {
        Vec3 velocity;             // m/s
        bool snapPending = false;  // the next update jumps to its goal instead of easing toward it
        std::shared_ptr<beepSoundSystem::beepSound> sound;
    };
    NotCopied<Running> running;

    // --- camera files -----------------------------------------------------------------------------
    // Reads the block behind the line that named the camera. Lens angles and clip planes that it lacks are 0.
    void Parse(KeywordFile& file, std::string_view cameraName);
    virtual void Write(SmartFile& file, int indentation = 0) const = 0;

    // --- running ----------------------------------------------------------------------------------
    virtual void Update(const CameraTarget& target) = 0;
    virtual void Reset() {}
    virtual Vec3 GetPosition() const { return position; }  // where this camera's picture is heard from
    void Zoom(float amount, float time);                   // an amount above 0 brings the picture closer
    void StartSound();
    void StopSound() { running.sound.reset(); }

  protected:
    oxaBaseCam();
    oxaBaseCam(const oxaBaseCam&) = default;
    oxaBaseCam(oxaBaseCam&&) = default;
    oxaBaseCam& operator=(const oxaBaseCam&) = default;
    oxaBaseCam& operator=(oxaBaseCam&&) = default;

    virtual void BeginEntry() {}
    virtual void ReadKey(CameraEntryReader& entry) = 0;  // reads keys that only this kind of camera has
    void WriteCommonKeys(const CameraEntryWriter& entry, const FieldOfView& writtenFov) const;
    // Whether vehicles cast shadows in the farthest of many cascades.
    static void SetFarShadowCasters(bool moveables);

  private:
    void ReadCommonKey(CameraEntryReader& entry);
};

}  // namespace oxaCam

// The share of the way to a goal that is covered in `time` at `rate` (1/s), whatever the frame rate.
[[nodiscard]] float EaseShare(float rate, float time);
// The value, moved toward the goal by at most `step`.
[[nodiscard]] float MoveToward(float value, float goal, float step);
