/*
 * Moves the driver's head as a body on damped springs, and reports how far it stands from a
 * neutral pose. Load reads springs and limits from a text file, Settle then shifts the springs'
 * chassis ends until gravity is balanced in the neutral pose, ApplyForces adds the spring forces
 * to the head, and GetPose reads the result for the view. They share the head body, which the
 * model only points to. Without one no springs are read, so ApplyForces has nothing to loop over.
 */
#include "vehicle/highdetail/headmodel.h"

#include "foundation/configline.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "game/settings/plrfile.h"
#include "physics/modelbody.h"

void HeadModel::Load(pmModelBody* headBody, std::string_view fileName, const Vec3d& neutral) {
    Reset();
    head = headBody;
    neutralPosition = neutral;
    if (!head) return;
    SmartFile file;
    if (!file.OpenRead(fileName)) return;
    std::string text;
    ConfigLine line;
    while (file.Gets(text))
        if (line.Normalize(text) == ConfigLine::content) ReadLine(line);
    // A slope that no line gave still holds the marker, a huge negative number that would swamp
    // the stiffness in SpringForce.
    for (Spring& spring : springs) {
        if (spring.stiffnessSlope == Spring::notGiven) spring.stiffnessSlope = 0;
        if (spring.dampingSlope == Spring::notGiven) spring.dampingSlope = 0;
    }
}

// Handles one line at a time, and the order of lines matters: a Spring line opens a spring, and
// the spring keys after it fill that one.
void HeadModel::ReadLine(const ConfigLine& line) {
    const auto readVector = [&line](std::string_view key, Vec3d& v) {
        return line.ReadDoubles(key, v.x, v.y, v.z);
    };
    // The inverse is stored beside the mass, so both change together. Zero or a negative mass is
    // ignored.
    if (double mass; line.ReadDoubles("HeadMass", mass) && mass > 0) {
        head->mass = mass;
        head->inverseMass = 1 / mass;
    }
    if (Vec3d inertia; readVector("HeadInertia", inertia) && std::min({inertia.x, inertia.y, inertia.z}) > 0)
        head->SetInertia(inertia);
    static_cast<void>(readVector("MinPos", minimumPosition));
    static_cast<void>(readVector("MaxPos", maximumPosition));
    // The file gives degrees, while GetPose compares radians.
    if (readVector("MinOri", minimumAngles)) minimumAngles *= radiansPerDegree;
    if (readVector("MaxOri", maximumAngles)) maximumAngles *= radiansPerDegree;

    if (std::string kind; line.ReadTextPair("Spring", kind)) {
        constexpr std::string_view kinds[] = {"SLIDING", "NORMAL", "FREEDAMPING"};
        // The place in the list becomes the enum value, so both must keep the same order: NORMAL
        // is 1, Spring::normal. An unknown kind adds no spring, and the keys that follow then
        // change the one before.
        for (int i = 0; i < 3; ++i)
            if (TextEqualNoCase(kind, kinds[i])) springs.emplace_back().kind = Spring::Kind(i);
    }
    if (springs.empty()) return;  // the keys below belong to the last spring
    Spring& spring = springs.back();
    static_cast<void>(readVector("SpringDir", spring.direction));
    static_cast<void>(readVector("SpringHead", spring.headPoint));
    // The file measures this point from the neutral head position, the spring stores it from the
    // chassis' origin.
    if (Vec3d point; readVector("SpringBody", point)) spring.bodyPoint = point + neutralPosition;
    static_cast<void>(line.ReadDoubles("SpringCollLen", spring.freeLength));
    if (line.ReadDoubles("SpringParams", spring.stiffness, spring.damping)) {
        constexpr double usualSlope = 6.666666666666666;  // twice as stiff at 0.15 m
        // Only fills a slope not yet given, so SpringSquared wins whether it comes before or
        // after. SpringForce counts at most 0.05 m of extension here: a stiffness of 3000 gets a
        // slope of 20000, and so reaches at most 3000 + 20000 * 0.05 = 4000.
        if (spring.stiffnessSlope == Spring::notGiven) spring.stiffnessSlope = spring.stiffness * usualSlope;
        if (spring.dampingSlope == Spring::notGiven) spring.dampingSlope = 0;
    }
    static_cast<void>(line.ReadDoubles("SpringSquared", spring.stiffnessSlope, spring.dampingSlope));
}

// Returns the force on the head, in world axes. The distance runs from the head's end to the
// chassis' end, so a positive pull draws the head towards its mount.
Vec3d HeadModel::SpringForce(const Spring& spring, const Vec3d& distance, const Vec3d& speed,
                             const Vec3d& slideDirection) const {
    constexpr double slopeRange = 0.05;  // m
    const Vec3d along = spring.kind == Spring::sliding ? slideDirection : distance.Normalized();
    // For a sliding spring this is signed, for the other kinds it is the plain length.
    const double extension = Dot(along, distance);
    // The sign is kept, so a sliding spring with a positive slope is stiffer one way than the
    // other: 3000 with slope 20000 gives 4000 at 0.05 m and 2000 at -0.05 m.
    const double inRange = std::clamp(extension, -slopeRange, slopeRange);
    if (spring.freeLength > 0 && std::fabs(extension) < spring.freeLength) return {};
    // Beyond a free length the whole extension counts, not just the excess, so the force sets in
    // with a jump.
    const double pull = (spring.stiffness + spring.stiffnessSlope * inRange) * extension;
    const double damping = spring.damping + spring.dampingSlope * inRange;
    // Damps motion in all directions, not only along the spring.
    if (spring.kind == Spring::freeDamping) return along * pull + speed * damping;
    const double force = pull + Dot(along, speed) * damping;
    // A spring with a free length is a cushion: it never holds the head back.
    return spring.freeLength > 0 && force * extension < 0 ? Vec3d() : along * force;
}

// Adds to the force and torque already on the head, so they must be cleared before each step, as
// Settle does.
void HeadModel::ApplyForces(const pmModelBody& chassis) {
    for (const Spring& spring : springs) {
        const Vec3d onHead = head->orientation * spring.headPoint;
        const Vec3d onChassis = chassis.orientation * spring.bodyPoint;
        const Vec3d distance = chassis.position + onChassis - head->position - onHead;
        const Vec3d speed = chassis.velocity + Cross(chassis.angularVelocity, onChassis) - head->velocity -
                            Cross(head->angularVelocity, onHead);
        head->AddForceAtPoint(onHead,
                              SpringForce(spring, distance, speed, chassis.orientation * spring.direction));
    }
}

void HeadModel::Settle(const pmModelBody& chassis) {
    if (!head) return;
    constexpr double step = 0.000625, still = 1e-10;
    // At most 40.96 s of simulated time.
    constexpr int mostSteps = 65536;
    // Squared, to compare with LengthSquared: the force left over may accelerate the head by no
    // more than 0.00001 m/s².
    const double forceLimit = std::pow(head->mass * 1e-5, 2);
    const double torqueLimit =
        std::pow(std::min({head->inertia.x, head->inertia.y, head->inertia.z}) * 1e-5, 2);
    bool settled = false;
    for (int i = 0; i < mostSteps && !settled; ++i) {
        head->force = {0, -gravity * head->mass, 0};
        head->torque = {};
        ApplyForces(chassis);
        head->StepSemiImplicit(step);
        settled = head->velocity.LengthSquared() < still && head->angularVelocity.LengthSquared() < still &&
                  head->force.LengthSquared() < forceLimit && head->torque.LengthSquared() < torqueLimit;
    }
    // A head that never came to rest stays where the search left it, with its springs unchanged.
    if (!settled) return;
    // Moving the springs' ends against the sag makes the neutral pose the resting one.
    const Vec3d sag = chassis.orientation.TransposeTimes(head->position - chassis.position) - neutralPosition;
    Matrix33d tilt;
    tilt.SetTransposeProduct(chassis.orientation, head->orientation);
    // Undoes sag and tilt about the neutral position: a head that sank 0.01 m has its mounts
    // raised by 0.01 m.
    for (Spring& spring : springs)
        spring.bodyPoint = tilt.TransposeTimes(spring.bodyPoint - neutralPosition - sag) + neutralPosition;
    head->position = chassis.position + chassis.orientation * neutralPosition;
    head->orientation = chassis.orientation;
    // Depends on the orientation, which was just set directly.
    head->UpdateWorldInverseInertia();
    head->velocity = {};
    head->SetAngularVelocity({});
    head->force = head->torque = {};
}

HeadModel::Pose HeadModel::GetPose(const pmModelBody& chassis, bool clamped) const {
    if (!head) return {};
    const double share = playerFile ? double(playerFile->headPhysics.current) : 1;
    // Turning is scaled by both settings: at 0.5 each, offsets keep half and angles a quarter.
    const double turnShare = playerFile ? share * double(playerFile->headRotation.current) : 1;
    Matrix33d relative;
    relative.SetTransposeProduct(chassis.orientation, head->orientation);
    Pose pose{
        (chassis.orientation.TransposeTimes(head->position - chassis.position) - neutralPosition) * share,
        relative.GetEuler() * turnShare};
    for (int i = 0; clamped && i < 3; ++i) {
        // The limits apply after the scaling. If a file has them crossed, the minimum wins.
        pose.offset[i] = std::max(minimumPosition[i], std::min(maximumPosition[i], pose.offset[i]));
        pose.angles[i] = std::max(minimumAngles[i], std::min(maximumAngles[i], pose.angles[i]));
    }
    return pose;
}
