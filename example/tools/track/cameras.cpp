// Two groups of cameras, each of which covers the whole lap: posts at the rail, and cranes that travel along
// with the car. Camera files hold places negated.
#include "track/cameras.h"

#include <stdexcept>

#include "camera/definitions/cameraentry.h"
#include "camera/definitions/trackingcam.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "track/lamps.h"
#include "track/line.h"
#include "track/officials.h"

namespace {

struct CameraGroup {
    int bit;
    float height;  // m above the road
    float lens;    // degrees from top to bottom, for a near car
    bool travels;
};
constexpr CameraGroup posts{1, 3.6f, 20, false}, cranes{2, 9.5f, 27, true};
constexpr float craneStretch = 200;  // m of the lap that each crane shows, roughly

// Whether the camera of a stretch stands on the left. It stands outside the stretch's bend, from where all of
// it can be seen, but never among the garages.
bool StandsLeft(const TrackLine& track, float from, float to) {
    float turn = 0;
    for (float distance = from; distance < to; distance += 4) {
        if (track.InPits(distance)) return true;
        turn += track.At(distance).curvature;
    }
    return turn > 0;
}

bool IsAtPitWall(const TrackLine& track, float distance) {
    const float place = track.SignedDistance(distance);
    return place > track.PitWallStart() && place < track.PitWallEnd();
}

// Where a camera stands on the right: at the rail, or at the pit wall, in front of the roofs that the crews
// have there.
float GetRightEdge(const TrackLine& track, float distance) {
    constexpr float beforeRoofs = 0.6f;
    return IsAtPitWall(track, distance) ? track.PitWall() - beforeRoofs : track.RightRail(distance);
}

Vec3 AboveRail(const TrackLine& track, float distance, bool left, float height, float behind = 0) {
    const float rail = left ? track.LeftRail() - behind : GetRightEdge(track, distance) + behind;
    return track.Beside(track.At(distance), rail) + Vec3{0, height, 0};
}

// How far cars pass from the left rail, or from the right edge.
float GetRoom(const TrackLine& track, float distance, bool left) {
    const TrackSample sample = track.At(distance);
    const auto [leftmost, rightmost] = std::minmax({sample.line, sample.leftLine, sample.rightLine});
    return left ? leftmost - track.LeftRail() : GetRightEdge(track, distance) - rightmost;
}

// The place of a post. Where cars pass close, it is a little behind the rail, for a whole car to fit into the
// picture. Behind the pit wall, the roofs would fill the picture.
Vec3 FindPost(const TrackLine& track, float distance, bool left) {
    constexpr float nearest = 11;
    const float mostBehind = !left && IsAtPitWall(track, distance) ? 0 : 2;
    const float behind = std::clamp(nearest - GetRoom(track, distance, left), 0.0f, mostBehind);
    return AboveRail(track, distance, left, posts.height, behind);
}

// Whether the grandstand, or something that stands at the left rail, is in the way of a camera there.
bool IsViewBlocked(const TrackLine& track, float distance) {
    const auto isNear = [&](const std::vector<float>& places, float reach) {
        return std::ranges::any_of(
            places, [&](float place) { return std::fabs(track.SignedDistance(place - distance)) < reach; });
    };
    // The box of a light is large, and would hide the cars that come or go.
    return track.IsAtStand(distance) || isNear(FindMarshalPosts(track), 10) ||
           isNear(FindCautionLights(track), 30) || isNear(FindMasts(track), 3);
}

// The nearest place with a free view, rather before what is in the way than behind it.
float FindFreePlace(const TrackLine& track, float wanted) {
    constexpr float mostBack = 30;
    for (float back = 0; back <= mostBack; ++back)
        if (!IsViewBlocked(track, wanted - back)) return wanted - back;
    float place = wanted;
    while (IsViewBlocked(track, place)) place += 1;
    return place;
}

// Whether there is a beam over this part of the road. It would hide the car from a crane that travels above
// it.
bool PassesBeam(const TrackLine& track, float from, float to) {
    const auto isBetween = [&](float beam) {
        const float past = track.SignedDistance(beam - from);
        return past > 0 && past < to - from;
    };
    return isBetween(0) || std::ranges::any_of(track.footbridges, isBetween);
}

void WriteCamera(SmartFile& file, const TrackLine& track, const CameraGroup& group, int number, float from,
                 float to) {
    using Camera = oxaCam::oxaBaseCam;
    // A car is seen coming for longer than going.
    float place = std::lerp(from, to, 0.65f);
    // No operator can follow a fast car that passes right before him.
    constexpr float leastRoom = 6;
    bool left = StandsLeft(track, from, to);
    if (!group.travels && GetRoom(track, place, left) < leastRoom) left = !left;
    if (left) place = FindFreePlace(track, place);
    const Vec3 post = FindPost(track, place, left);

    // Under a beam a crane goes low and near, where it needs a wider lens.
    const bool isLow = group.travels && PassesBeam(track, from, to);
    const float lens = isLow ? 36 : group.lens, height = isLow ? 4.4f : group.height;

    const CameraEntryWriter entry(file, 0, FormatText("TrackingCam=TRACKING%.3d", number));
    entry.Vector("Position", -post);
    entry.Line("Fov=(%g, %g)", lens * 4 / 3, lens);
    entry.Line("ClipPlanes=(1, 4000)");
    entry.Line("Size=(1, 1)");
    entry.Line("Center=(0.5, 0.5)");
    entry.Line("LODMultiplier=(3)");  // a long lens shows far things large
    entry.Line("MaxShadowRange=(250)");
    entry.Line("Flags1=(%d)", Camera::zoomFlag | (group.travels ? Camera::chaseFlag : Camera::shakeFlag));
    entry.Line("PositionOffset=(0, 0.2, 0)");
    entry.Line("Groups=%d", group.bit);
    constexpr int zones = 8;
    for (int zone = 0; zone < zones; ++zone) {
        entry.Vector("ActivationLocation",
                     -track.At(std::lerp(from, to, (float(zone) + 0.5f) / zones)).position);
        entry.Line("ActivationRadius=(25)");
    }
    if (!group.travels) return;

    // The crane starts ahead of the car and is overtaken.
    constexpr int points = 8;
    constexpr float first = 0.1f, last = 0.8f;
    std::vector<Vec3> positions;
    for (int point = 0; point < points; ++point) {
        const float share = std::lerp(first, last, float(point) / (points - 1));
        positions.push_back(-AboveRail(track, std::lerp(from, to, share), left, height));
    }
    MovementPath path;
    path.SetPoints(positions);
    entry.Line("MovementRate=(%.2f)", path.GetLength() / (to - from));
    path.Write(file, 2);
}

// The sounds around the track stand in the same file.
void WriteAmbientSounds(SmartFile& file) {
    constexpr struct {
        // The attenuation holds range, shape and radius of the full volume.
        const char *kind, *attenuation, *instance;
    } sounds[] = {{"crowd", "90, 0.9, 25", "STAND"},
                  {"airhorn", "70, 0.9, 15", "STAND"},
                  {"announcer", "25, 1, 10", "STAND"},
                  {"pithorn", "60, 0.6, 10", "PITLIGHTIN"}};
    for (const auto& [kind, attenuation, instance] : sounds)
        file.Printf("AMBIENTSOUND=%s\n{\n  ATTENUATION=(%s)\n  INSTANCE=%s\n}\n", kind, attenuation,
                    instance);
}

}  // namespace

void WriteCameraFile(const std::string& fileName, const TrackLine& track) {
    const bool written = WriteSafely(fileName, [&](SmartFile& file) {
        int number = 0;
        for (const auto& [group, wanted] : {std::pair(posts, track.cameraStretch), {cranes, craneStretch}}) {
            const int count = std::max(int(std::lround(track.length / wanted)), 1);
            const float stretch = track.length / float(count);
            // The program may change to the other group at the finish line. So a group's first camera is on
            // from half a stretch before that line.
            for (int i = 0; i < count; ++i)
                WriteCamera(file, track, group, number++, stretch * (float(i) - 0.5f),
                            stretch * (float(i) + 0.5f));
        }
        WriteAmbientSounds(file);
    });
    if (!written) throw std::runtime_error("cannot write " + fileName);
}
