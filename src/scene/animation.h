// Skeletal animation: key-framed bone tracks from ANM files, the playback state of each, and the skeleton
// that they give a mesh.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/timer.h"
#include "foundation/transform.h"
#include "scene/mesh.h"

class ByteReader;

struct AnimKey {
    float time = 0;  // s
    Vec3 position;
    Vec3 unused;
    float rotation[4] = {0, 0, 0, 1};  // quaternion x, y, z, w
};

struct AnimTrack {
    std::string name, secondName;
    int32_t index = 0;
    std::vector<AnimKey> keys;
};

class AnimationFile {
  public:
    static constexpr uint32_t boneTracks = 1, vertexFrames = 2, referenceKey = 4;

    std::string name;  // upper case
    uint32_t kind = 0;
    float frameTime = 1;  // s
    float duration = 0;   // s
    int32_t frameCount = 0;
    std::vector<AnimTrack> tracks;
    std::vector<std::vector<std::vector<MeshVertex>>> vertexSets;  // set, frame, vertex

    int Load(std::string_view fileName);  // 0, or -1 after an engine error
    int Save(std::string_view fileName) const;
    [[nodiscard]] const AnimTrack* FindTrack(std::string_view trackName) const;

  private:
    bool ReadBody(ByteReader& reader);
    bool ReadTracks(ByteReader& reader);
};

class Animation {
  public:
    static constexpr uint32_t startRequested = 0x100, stopped = 0x200, paused = 0x400, running = 0x800;
    static constexpr uint32_t updated = 0x1000;
    static constexpr uint32_t hold = 0x2000;         // at the end the animation stays on its last key
    static constexpr uint32_t rewindAtEnd = 0x4000;  // at the end it is rewound and stopped

    explicit Animation(AnimationFile& animationFile) : file(&animationFile) {}

    uint32_t flags = stopped;
    FrameTimer clock;
    double clockOffset = 0;  // s of the clock's time that finished loops took
    int32_t startValue = 0;
    int32_t currentKey = 0, nextKey = 0;
    double accumulated = 0;  // s since the present loop began
    float time = 0;          // s from the first key: the place in the animation
    float rate = 1;
    AnimationFile* file;
    std::vector<const AnimTrack*> tracks;  // one for each bone of the skeleton

    void Start();
    void Stop();
    void TogglePause();
    void PlayToEnd();
    void Rewind();
    void SetTime(float seconds) { time = seconds; }
    bool IsPlaying() const { return flags & (startRequested | running); }
    float GetLength() const { return file->duration; }
    void Advance(double frameStep, bool ownClock);
    void ChooseKeys();

  private:
    void ReachEnd(double reached);
};

struct SkeletonBone {
    std::string name;
    int32_t parent = -1;  // index of a bone of the mesh
    Matrix44 local;       // its pose in the mesh
    Matrix44 final;       // moves the mesh's vertices with the bone
};

class Skeleton {
  public:
    static constexpr uint32_t updated = 0x1000;

    uint32_t flags = 0;
    std::vector<std::unique_ptr<Animation>> animations;
    std::vector<SkeletonBone> bones;
    float skinMargin = 0;  // m by which the mesh stands out around its bones

    void Advance(double frameStep, bool ownClocks);
    void Evaluate(const Mesh& mesh);

  private:
    const Animation* FindPosing() const;
};
