// Places the instances of loose objects: the simulation thread publishes the objects' poses, and the main
// thread moves each instance to where its object is at the time of the frame. While the game runs, nobody
// else may move these instances.
#pragma once

#include <mutex>
#include <vector>

#include "foundation/vector.h"

class LooseObjectBody;

class ObjectPoses {
  public:
    void Publish(LooseObjectBody& body, double time);
    // The pose that the replay view shows instead of the object's own.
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
