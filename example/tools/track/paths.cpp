/*
 * Writes the text file that tells the AI where to drive on a track and where cars are placed.
 * MakeWaypoints walks along the lap and then the pit lane; for each step MakeWaypoint cuts the
 * track crosswise and turns that cut into distances from the path's own middle. WritePathFile
 * prints the header, the places and then the waypoints through WriteSafely. Waypoints refer to
 * each other by index, so their order in the vector is part of the format.
 */
#include "track/paths.h"

#include <algorithm>
#include <stdexcept>

#include "ai/path/aidatabase.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "kit/picture.h"
#include "track/line.h"

namespace {

constexpr float spacing = 5;  // m between waypoints, about
constexpr float leadIn = 25;  // m that the pit lane's path runs on the road before its asphalt begins
// In m. Limits the distance to a wall that a waypoint reports, however far away the rail is.
constexpr float farthestWall = 30;

// The direction of travel, from the points 1 m behind and ahead. Near the line, and for the pit
// lane before it, these distances are negative, so At has to accept values outside the lap.
Vec3 Tangent(const TrackLine& track, float distance) {
    return (track.At(distance + 1).position - track.At(distance - 1).position).Normalized();
}

// --- waypoints

// All in m to the right of the track's middle.
struct CrossSection {
    // Where the path itself runs: 0 on the lap, while the pit lane moves it to the right.
    float middle = 0;
    // In the order of the definepath lines that WritePathFile prints: Fastest, Left, Right, Road.
    std::array<float, 4> lines{};
    float roadLeft = 0, roadRight = 0, wallLeft = 0, wallRight = 0;
};

// The signed distance is negative before the start line, so one comparison covers a wall that runs
// across the line. One spacing is added at both ends so that the waypoints next to the wall's ends
// already reckon with it.
bool HasPitWall(const TrackLine& track, float distance) {
    const float place = track.SignedDistance(distance);
    return place > track.PitWallStart() - spacing && place < track.PitWallEnd() + spacing;
}

// A tyre wall takes room on one side only: on the left where the curvature is positive, on the
// right where it is negative.
CrossSection CutRoad(const TrackLine& track, const TrackSample& sample) {
    const float tyres = track.HasTyreWall(sample) ? TrackLine::tyreWallDepth : 0;
    // The drivers take the state of the road from the last line: it lies where they drive, which dries first.
    return {.lines = {sample.line, sample.leftLine, sample.rightLine, sample.line},
            .roadLeft = -track.leftWidth,
            .roadRight = track.rightWidth,
            .wallLeft = track.LeftRail() + (sample.curvature > 0 ? tyres : 0),
            .wallRight = HasPitWall(track, sample.distance)
                             ? track.PitWall() - TrackLine::pitWallThickness / 2
                             : track.RightRail(sample.distance) - (sample.curvature < 0 ? tyres : 0)};
}

// The lane swings out from the middle of the road, and its lines become one on the way.
CrossSection CutPitLane(const TrackLine& track, const TrackSample& sample) {
    const float place = track.SignedDistance(sample.distance);
    // Distance since the entry and distance left to the exit: the smaller one counts, so a single
    // ramp serves both ends. It starts 25 m outside the lane at 0 and reaches 1 after pitRamp.
    const float swing =
        Smooth(-leadIn, track.pitRamp, std::min(place + track.pitEntry, track.pitExit - place));
    const TrackLine::Edges lane = track.PitLane(place);
    CrossSection cut = CutRoad(track, sample);
    cut.middle = track.pitMiddle * swing;
    // The square pulls the lines together faster than the lane swings out: at a swing of 0.5 only
    // a quarter of a line's offset is left, at 1 none.
    for (float& line : cut.lines) line = cut.middle + line * (1 - swing) * (1 - swing);

    constexpr float pavedGap = 4;  // m; a wider one between road and lane is grass
    // With a narrower gap the left edge stays that of the road, since all between is paved.
    if (lane.left - track.rightWidth >= pavedGap) cut.roadLeft = lane.left;
    if (HasPitWall(track, place)) cut.wallLeft = track.PitWall() + TrackLine::pitWallThickness / 2;
    // Stall numbers rise against the direction of travel, so Stall(stallCount) is the near end of
    // the garages and Stall(-2) the far one.
    const bool garages = place > track.Stall(track.stallCount) && place < track.Stall(-2);
    cut.wallRight = garages ? track.GarageFront() : track.RightRail(place);
    // The apron may reach past the garage front on paper, but a car can't.
    cut.roadRight = std::min(track.ApronEnd(place), track.GarageFront());
    return cut;
}

// The cuts are measured from the track's middle, a waypoint's values from its own, so each is
// shifted here and widths come out positive on both sides. A lane with its middle at 12 and its
// left edge at 9 gets a roadLeft of 3.
Waypoint MakeWaypoint(const TrackLine& track, float distance, Waypoint::Branch branch) {
    const TrackSample sample = track.At(distance);
    const CrossSection cut =
        branch == Waypoint::mainPath ? CutRoad(track, sample) : CutPitLane(track, sample);
    Waypoint waypoint;
    waypoint.branchId = branch;
    waypoint.position = track.Beside(sample, cut.middle);
    // One metre of offset as a vector. Its length scales the lines below, should the track's
    // offset and the real distance differ.
    const Vec3 across = track.Beside(sample, cut.middle + 0.5f) - track.Beside(sample, cut.middle - 0.5f);
    waypoint.perpendicular = across.Normalized();
    waypoint.normal = Cross(Tangent(track, distance), across).Normalized();
    for (const float line : cut.lines)
        waypoint.lines.emplace_back().lateral = (line - cut.middle) * across.Length();
    waypoint.roadLeft = cut.middle - cut.roadLeft;
    waypoint.roadRight = cut.roadRight - cut.middle;
    waypoint.wallLeft = std::min(cut.middle - cut.wallLeft, farthestWall);
    waypoint.wallRight = std::min(cut.wallRight - cut.middle, farthestWall);
    waypoint.cutLeft = waypoint.cutRight = TrackLine::kerbWidth * track.KerbStrength(sample);
    waypoint.lapDistance = sample.distance;
    // Thirds of the lap, numbered 0 to 2: on 4000 m, a waypoint at 2700 gives 2.025 and so 2.
    waypoint.sectorId = int32_t(3 * sample.distance / track.length);
    const float place = track.SignedDistance(distance);
    // The limit applies from two spacings before the entry line, so that a car is already slow
    // when it gets there, and ends at the exit line. Waypoints of the lap beside the lane don't
    // get it.
    if (branch != Waypoint::mainPath && place > track.PitInLine() - 2 * spacing && place < track.PitOutLine())
        waypoint.specialEvent = Waypoint::speedLimit;
    return waypoint;
}

// The lap, then the pit lane with a waypoint beside each of the lap's.
std::vector<Waypoint> MakeWaypoints(const TrackLine& track) {
    // A whole number of steps must fill the lap, so the step is only about 5 m: 4321 m gives 864
    // steps of 5.0012 m.
    const int lap = int(std::lround(track.length / spacing));
    const float step = track.length / float(lap);
    // No waypoint lies on the finish line.
    const auto distanceOf = [&](int i) { return (float(i) + 0.5f) * step; };
    std::vector<Waypoint> waypoints;
    // Links each waypoint to its neighbours in the vector; the ends of both chains are put right
    // afterwards. The reference is used only within the call, as the next emplace_back may move
    // the vector's contents.
    const auto add = [&](int i, Waypoint::Branch branch) {
        const auto index = int32_t(waypoints.size());
        Waypoint& waypoint = waypoints.emplace_back(MakeWaypoint(track, distanceOf(i), branch));
        waypoint.prevIndex = index - 1;
        waypoint.nextIndex = index + 1;
    };
    for (int i = 0; i < lap; ++i) add(i, Waypoint::mainPath);
    // Closes the lap into a ring. This must happen before the pit lane is appended, while back()
    // is still the lap's last waypoint.
    waypoints.front().prevIndex = lap - 1;
    waypoints.back().nextIndex = 0;

    // Steps counted from the start line, negative before it. With an entry 300 m before the line,
    // an exit 200 m after it and steps of 5 m, fork is -67 and join 46.
    const int fork = -int((track.pitEntry + leadIn) / step) - 2,
              join = int((track.pitExit + leadIn) / step) + 1;
    // Fork and join themselves belong to the lap, so the lane fills the steps between them, here
    // -66 to 45.
    for (int i = fork + 1; i < join; ++i) add(i, Waypoint::firstPitLane);
    // The lane's first waypoint has index lap, as it follows directly on the ring. Adding lap to
    // the negative fork gives the index on the ring: 800 - 67 = 733.
    waypoints[size_t(lap + fork)].branchIndex = lap;
    waypoints[size_t(lap)].prevIndex = lap + fork;
    waypoints.back().nextIndex = join;
    return waypoints;
}

void WriteWaypoint(SmartFile& file, const Waypoint& w) {
    file.Printf("wp_pos=(%.4f,%.4f,%.4f)\n", w.position.x, w.position.y, w.position.z);
    file.Printf("wp_perp=(%.5f,%.5f,%.5f)\n", w.perpendicular.x, w.perpendicular.y, w.perpendicular.z);
    file.Printf("wp_normal=(%.5f,%.5f,%.5f)\n", w.normal.x, w.normal.y, w.normal.z);
    // The index k is what ties a lateral offset to its definepath line.
    for (size_t k = 0; k < w.lines.size(); ++k)
        file.Printf("wp_pathinfo2=(%zu,%.4f,-1,-1)\n", k, w.lines[k].lateral);
    file.Printf("wp_width=(%.2f,%.2f,%.2f,%.2f)\n", w.roadLeft, w.roadRight, w.wallLeft, w.wallRight);
    file.Printf("wp_dwidth=(%.2f,%.2f,%.2f,%.2f)\n", w.wallLeft, w.wallRight, w.cutLeft, w.cutRight);
    file.Printf("wp_score=(%d,%.2f)\n", w.sectorId, w.lapDistance);
    file.Printf("wp_wpse=(%d,0)\n", w.specialEvent);
    file.Printf("wp_branchID=(%d)\n", w.branchId);
    file.Printf("WP_PTRS=(%d,%d,%d,%d)\n", w.prevIndex, w.nextIndex, w.branchIndex, w.branchId);
}

// The state flags declare the lane, the pit and start places and the main path as finished, so
// they hold only as long as this file really writes them.
void WriteWaypoints(SmartFile& file, const TrackLine& track) {
    constexpr int32_t state = TrackState::corridorsFound | TrackState::hasPitLane |
                              TrackState::pitLocationsDone | TrackState::startLocationsDone |
                              TrackState::mainPathComplete;
    constexpr float teleportStart = 150;  // m before the line: where a skipped formation lap puts the leader
    const std::vector<Waypoint> waypoints = MakeWaypoints(track);
    file.Printf("[Waypoint]\ntrackstate=%d\ndrivinglines=%d\nLeftHandedPits=0\n", state, track.drivingLines);
    file.Printf("AIRange=(%.2f)\n", track.aiRange);
    // With more, opponents above 100 % would be faster than the car can be.
    file.Printf("BestAdjust=(1.02)\n");
    // Talent tells in the bends, also where the AI races side by side: no car reaches its top speed there.
    file.Printf("AISpec=(0,0,1,0)\n");
    // An index on the lap: 4000 m gives waypoint 770.
    file.Printf("teleportwp=(%d)\n", int((track.length - teleportStart) / spacing));
    // The same equal thirds that MakeWaypoint uses for sectorId.
    file.Printf("lap_length=%.2f\nsector_1_length=%.2f\nsector_2_length=%.2f\n", track.length,
                track.length / 3, track.length * 2 / 3);
    file.Printf("FuelUse=%.0f\nnumber_waypoints=%zu\n", track.fuelUse, waypoints.size());
    for (const Waypoint& waypoint : waypoints) WriteWaypoint(file, waypoint);
}

// --- places: each is where a car has its nose

enum class Facing { alongTrack, outOfGarage };

// Both keys come with their opening bracket, and for garages also with the spot's number, as in
// "GarPos=(0,"; the closing bracket is added here.
void WritePlace(SmartFile& file, const TrackLine& track, const std::string& positionKey,
                const std::string& anglesKey, const TrackLine::Spot& spot,
                Facing facing = Facing::alongTrack) {
    const TrackSample sample = track.At(spot.distance);
    const Vec3 position = track.Beside(sample, spot.toTheRight);
    const Vec3 forward = Tangent(track, spot.distance),
               right = track.Beside(sample, spot.toTheRight + 1) - position;
    Vec3 angles;
    // The garages are on the right, so a car that faces out of one looks to the left, against
    // `right`. The up vector is the same in both cases.
    std::ignore = OrientationFromVectors(facing == Facing::alongTrack ? forward : -right,
                                         Cross(forward, right), angles);
    file.Printf("%s%.3f,%.3f,%.3f)\n", positionKey.c_str(), position.x, position.y, position.z);
    file.Printf("%s%.4f,%.4f,%.4f)\n", anglesKey.c_str(), angles.x, angles.y, angles.z);
}

void WritePlaces(SmartFile& file, const TrackLine& track) {
    constexpr float behindPaint = 0.25f, noseInStall = 2.3f, noseInGarage = 0.4f, garagePitch = 2.5f;  // m
    file.Puts("[GRID]\n");
    for (int place = 0; place < TrackLine::gridPlaces; ++place) {
        const TrackLine::Spot box = track.GridPlace(place);
        file.Printf("GridIndex=%d\n", place);
        // Moves the nose back, so that the car stands behind the painted line and not on it.
        WritePlace(file, track, "Pos=(", "Ori=(", {box.distance - behindPaint, box.toTheRight});
    }

    file.Puts("\n[PITS]\n");
    for (int stall = 0; stall < track.stallCount; ++stall) {
        file.Printf("TeamIndex=%d\n", stall);
        WritePlace(file, track, "PitPos=(", "PitOri=(",
                   {track.Stall(stall) + noseInStall, track.StallMiddle()});
        // The spots lie side by side along the lane: 0 is 2.5 m ahead of the stall's mark, 1 level
        // with it and 2 is 2.5 m behind.
        for (int garage = 0; garage < TrackLocations::minGarageSpots; ++garage) {
            const std::string number = std::to_string(garage) + ",";
            WritePlace(
                file, track, "GarPos=(" + number, "GarOri=(" + number,
                {track.Stall(stall) + garagePitch * float(1 - garage), track.GarageFront() + noseInGarage},
                Facing::outOfGarage);
        }
    }

    constexpr float aheadOfLine = 20;  // m
    constexpr float aside = 3.2f;      // m: a car that leaves the last stall passes the safety car
    file.Puts(
        "\n[AUX]\n// The safety car, before the grid and parked at the end of the pits\nLocationIndex=0\n");
    WritePlace(file, track, "Pos=(", "Ori=(", {aheadOfLine, 0});
    file.Puts("LocationIndex=1\n");
    WritePlace(file, track, "Pos=(", "Ori=(", {track.Stall(-2) + noseInStall, track.StallMiddle() + aside});
    file.Puts("\n");
}

}  // namespace

// WriteSafely runs the lambda on the file it opens; its result is the only sign of failure, and
// turns into the exception.
void WritePathFile(const std::string& fileName, const TrackLine& track) {
    const bool written = WriteSafely(fileName, [&](SmartFile& file) {
        file.Puts("// Made by make_track.\n");
        file.Printf("[Features]\npitlanes=1\nstartinggrid=%d\npitspots=%d\n", TrackLine::gridPlaces,
                    track.stallCount);
        // The order gives each path its index and must match CrossSection::lines.
        for (const char* line : {"Fastest", "Left", "Right", "Road"})
            file.Printf("definepath=\"%s\"\n", line);
        file.Puts("\n");
        WritePlaces(file, track);
        WriteWaypoints(file, track);
    });
    if (!written) throw std::runtime_error("cannot write " + fileName);
}
