#include "collision/objects/objectposes.h"

#include "camera/replay/replayman.h"
#include "collision/objects/looseobjectbody.h"
#include "collision/objects/looseobjects.h"
#include "scene/instance.h"

void ObjectPoses::Publish(LooseObjectBody& loose, double time) {
    const std::lock_guard guard(lock);
    if (loose.poseRecord < 0) {
        loose.poseRecord = int32_t(poses.size());
        poses.emplace_back();
    }
    const pTavik::pmRigidBody& body = loose.body;
    poses[size_t(loose.poseRecord)] = {
        &loose, time, body.position, body.velocity, body.orientation, body.angularVelocity};
}

void ObjectPoses::PublishRecorded(const LooseObjectBody& body, const Vec3& position, const Vec3& angles) {
    const std::lock_guard guard(lock);
    const RecordedPose pose{&body, position, angles};
    const auto known = std::find_if(recorded.begin(), recorded.end(),
                                    [&](const RecordedPose& other) { return other.body == &body; });
    if (known != recorded.end())
        *known = pose;
    else
        recorded.push_back(pose);
}

void ObjectPoses::Clear() {
    const std::lock_guard guard(lock);
    for (const Pose& pose : poses) pose.body->poseRecord = -1;
    poses.clear();
    recorded.clear();
}

void ObjectPoses::PlaceInstances(double now) {
    constexpr double longestWay = 0.1;  // s since its last pose: the object has stopped publishing by then
    const std::lock_guard guard(lock);
    recorded.clear();
    for (size_t i = 0; i < poses.size();) {
        const Pose& pose = poses[i];
        const double passed = now - pose.time;
        Instance* const instance = pose.body->instance;
        if (instance && !instance->parent) {
            Matrix33d orientation = pose.orientation;
            const double speed = pose.angularVelocity.Length();
            if (speed * passed != 0)
                orientation.RotateAxisAngleSmall(speed * passed, pose.angularVelocity / speed);
            instance->SetPositionAndOrientation(Vec3(pose.position + pose.velocity * passed),
                                                Vec3(orientation.GetEuler()));
        }
        if (std::fabs(passed) <= longestWay) {
            ++i;
            continue;
        }
        pose.body->poseRecord = -1;
        if (i + 1 < poses.size()) {
            poses[i] = poses.back();
            poses[i].body->poseRecord = int32_t(i);
        }
        poses.pop_back();
    }
}

void ObjectPoses::PlaceRecordedInstances() {
    const std::lock_guard guard(lock);
    for (const RecordedPose& pose : recorded)
        if (Instance* const instance = pose.body->instance; instance && !instance->parent)
            instance->SetPositionAndOrientation(pose.position, pose.angles);
    recorded.clear();
}

void UpdateObjectGraphics(double now) {
    if (replayMan->viewActive)
        objectPoses.PlaceRecordedInstances();
    else
        objectPoses.PlaceInstances(now);
}
