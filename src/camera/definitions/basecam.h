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
    float frameTime = 0;  // s on the wall
    float step = 0;       // s of the simulation; negative while a replay runs backwards
};

// What belongs to one camera while it runs: a copy of the camera neither gets nor loses it.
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
        chaseFlag = 2,     // it travels along its path as fast as the target moves
        shakeFlag = 4,     // fast vehicles shake it as they pass
        handHeldFlag = 8,  // it is never quite still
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
        bool own = false;  // the camera's file names some of them
    };
    struct Sound {
        std::string name;  // below "Ambient" of the sound folder
        float volume = 1;
        int32_t loop = 1, flags = 15;
    };

    virtual ~oxaBaseCam() = default;
    virtual Kind GetKind() const = 0;

    std::string name;
    Vec3 position, orientation;
    Lens lens;
    FieldOfView fov = lens.baseFov;  // as zoom and triggers have left it
    int32_t flags1 = 0, flags2 = 0;
    float listenerVolume = 1, rainVolume = 1;
    std::array<int32_t, 2> arrayPos{};
    Shadows shadows;  // a new camera takes those of the scene
    Sound sound;
    struct Running {
        Vec3 velocity;             // m/s
        bool snapPending = false;  // the next update does not ease
        std::shared_ptr<beepSoundSystem::beepSound> sound;
    };
    NotCopied<Running> running;

    // --- camera files -----------------------------------------------------------------------------
    // Reads the block behind the line that named the camera. Lens keys that it lacks read as 0.
    void Parse(KeywordFile& file, std::string_view cameraName);
    virtual void Write(SmartFile& file, int indentation = 0) const = 0;

    // --- running ----------------------------------------------------------------------------------
    virtual void Update(const CameraTarget& target) = 0;
    virtual void Reset() {}
    virtual Vec3 GetPosition() const { return position; }  // of the sound's listener
    void Zoom(float amount, float time);                   // above 0: closer
    void StartSound();
    void StopSound() { running.sound.reset(); }

  protected:
    oxaBaseCam();
    oxaBaseCam(const oxaBaseCam&) = default;
    oxaBaseCam(oxaBaseCam&&) = default;
    oxaBaseCam& operator=(const oxaBaseCam&) = default;
    oxaBaseCam& operator=(oxaBaseCam&&) = default;

    virtual void BeginEntry() {}
    virtual void ReadKey(CameraEntryReader& entry) = 0;  // those of its kind
    void WriteCommonKeys(const CameraEntryWriter& entry, const FieldOfView& writtenFov) const;
    // Whether vehicles cast shadows in the farthest of many cascades.
    static void SetFarShadowCasters(bool moveables);

  private:
    void ReadCommonKey(CameraEntryReader& entry);
};

}  // namespace oxaCam

// The share of the way to a goal that is covered in that time at that rate (1/s), whatever the frame rate.
[[nodiscard]] float EaseShare(float rate, float time);
// Toward the goal by at most the step.
[[nodiscard]] float MoveToward(float value, float goal, float step);
