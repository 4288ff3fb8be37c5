// How what is seen of the loose objects gets to its place: the simulation thread publishes their poses, the
// main thread draws them as they are at the time of each frame. Nobody else moves their instances meanwhile.
#pragma once

#include <mutex>
#include <vector>

#include "foundation/vector.h"

class LooseObjectBody;

class ObjectPoses {
  public:
    void Publish(LooseObjectBody& body, double time);
    // What the replay view shows in place of it.
    void PublishRecorded(const LooseObjectBody& body, const Vec3& position, const Vec3& angles);
    void Clear();

    // Main thread.
    void PlaceInstances(double now);
    void PlaceRecordedInstances();

  private:
    struct Pose {
        LooseObjectBody* body;
        double time;  // s
        Vec3d position, velocity;
        Matrix33d orientation;
        Vec3d angularVelocity;
    };
    struct RecordedPose {
        const LooseObjectBody* body;
        Vec3 position, angles;
    };

    std::mutex lock;
    std::vector<Pose> poses;
    std::vector<RecordedPose> recorded;
};
inline ObjectPoses objectPoses;
