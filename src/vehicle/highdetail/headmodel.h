// The driver's head: a body of the car's model that hangs on the chassis by springs of its own. It feels the
// car, but the car doesn't feel it. The cockpit view moves with it.
#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "foundation/vector.h"

class pmModelBody;

class HeadModel {
  public:
    // Reads a head physics file. The neutral position is in the chassis frame. Without a head body the car
    // has no head, without a file the head has no springs.
    void Load(pmModelBody* headBody, std::string_view fileName, const Vec3d& neutral);
    // Finds where the head comes to rest, and makes that the neutral pose.
    void Settle(const pmModelBody& chassis);
    void ApplyForces(const pmModelBody& chassis);
    void Reset() { *this = HeadModel(); }

    struct Pose {
        Vec3d offset, angles;  // from the neutral pose, in the chassis frame
    };
    // The head's pose, scaled by the player's settings for the movement of the head.
    Pose GetPose(const pmModelBody& chassis, bool clamped) const;

  private:
    struct Spring {
        enum Kind { sliding, normal, freeDamping };
        Kind kind = normal;
        Vec3d direction{0, 1, 0};           // of a sliding spring, chassis frame
        Vec3d headPoint;                    // head frame
        Vec3d bodyPoint;                    // chassis frame
        double freeLength = 0;              // m; above 0: the spring acts only beyond it
        double stiffness = 0, damping = 0;  // N/m, N s/m
        double stiffnessSlope = notGiven, dampingSlope = notGiven;  // per metre of extension
        static constexpr double notGiven = -1e18;
    };
    void ReadLine(const class ConfigLine& line);
    Vec3d SpringForce(const Spring& spring, const Vec3d& extension, const Vec3d& speed,
                      const Vec3d& slideDirection) const;

    pmModelBody* head = nullptr;
    Vec3d neutralPosition;
    Vec3d minimumPosition, maximumPosition, minimumAngles, maximumAngles;
    std::vector<Spring> springs;
};
