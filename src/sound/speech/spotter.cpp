/*
 * Tells the player by voice which sides of his car are occupied and when they are clear again. At
 * most once every quarter second, Run checks that he is racing, turns each other car on the track
 * into frames for now and soon, and hands them to Judge. Judge drops distant cars, gives the rest
 * a side at both points and counts them; ChooseCall puts the present counts into words, and Call
 * decides whether to say them. lastCall links the passes, since both the wording and the limit on
 * repeats depend on it.
 */
#include "sound/speech/spotter.h"

#include "ai/path/waypoint.h"
#include "camera/replay/interpolation.h"
#include "game/dynman.h"
#include "game/events/locationstate.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/pits/vehiclepitstate.h"
#include "racecontrol/steward.h"
#include "racecontrol/vehiclescoring.h"
#include "sound/chance.h"
#include "sound/commentary.h"
#include "sound/soundman.h"
#include "vehicle/vehicle.h"

namespace {

constexpr std::string_view clear = "Clear", clearInside = "Clear Inside", clearOutside = "Clear Outside",
                           carInside = "Car Inside", carsInside = "Cars Inside", carOutside = "Car Outside",
                           carsOutside = "Cars Outside", bothSides = "Cars Both Sides";
enum Point : size_t { atOnce, soon };
enum Side : size_t { insideOf, outsideOf };

// --- where the cars will be -----------------------------------------------------------------------

Vec3 NormalizedOr(const Vec3& v, const Vec3& otherwise) { return v == Vec3() ? otherwise : v.Normalized(); }

// The direction of travel weighs twice as much as the waypoint's, so a brief swerve turns the
// frame less than the car. Without a waypoint, the car's own up and velocity decide alone.
SpotterCar::Frame BuildTrackFrame(const Vehicle& car, const LocationState& state) {
    Matrix33 orientation;
    orientation.SetEuler(state.angles);
    Vec3 up = orientation.Column(1), ahead = state.velocity;
    if (const Waypoint* waypoint = car.GetNearestWaypointAt(state.position)) {
        up += waypoint->normal;
        ahead = 2.f * ahead.Normalized() + waypoint->lines.front().direction;
    }
    up = NormalizedOr(up, {0, 1, 0});
    // The order of the factors matters: up (0, 1, 0) and backward (0, 0, 1) give inside (1, 0, 0),
    // and inside with up gives (0, 0, 1) again. The second product also makes backward square to
    // up.
    const Vec3 inside = Cross(up, NormalizedOr(-ahead, {0, 0, -1})).Normalized();
    return {state.position, inside, Cross(inside, up)};
}

SpotterCar BuildSpotterFrames(const VehicleSlot& slot, float now) {
    const Vehicle& car = *slot.vehicle;
    SpotterCar record{{}, car.extents.front, car.extents.rear, car.extents.left, car.extents.right};
    const GameEvent state = slot.PackState(now);
    for (const Point point : {atOnce, soon}) {
        GameEvent later = ExtrapolateVehicleState(0, now + SpotterCar::foresight[point], state, 1);
        ClampToTrackWidth(later, car.centreHeight);
        record.frames[point] = BuildTrackFrame(car, LocationState::Read(later));
    }
    return record;
}

// A heading cosine of 0.9 is about 26 degrees, so a player who spins or crawls gets no calls.
bool IsRacing(const VehicleSlot& player) {
    constexpr float slowest = 15, straightEnough = 0.9f;  // m/s, and a cosine
    return !player.pitState->inPitLane && player.scoring->IsRunning() &&
           player.scoring->phase == RacePhase::racing && player.vehicle->velocity.Length() >= slowest &&
           player.vehicle->GetHeadingCosine() >= straightEnough;
}

bool IsOnTrack(const VehicleSlot& slot, float now) {
    // A remote car whose last state is older than the extrapolation limit is left out, as its
    // predicted place would be a guess.
    const bool lost = slot.GetControlMode() == remoteVehicle &&
                      std::fabs(slot.receivedTime - now) > mpFile->extrapolationTime;
    return slot.shown && !slot.pitState->inPitLane && !lost;
}

// --- how they lie to each other -------------------------------------------------------------------

// Metres, positive for a car behind and for one on the inside. A gap is 0 where the cars overlap.
struct Gap {
    float backwardOffset, backward;
    float lateralOffset, lateral;

    // A car that overlaps the player in both directions has lateral 0 and so has no side to name.
    bool IsAbreast() const { return backward == 0 && lateral != 0; }
};

Gap SpotterRelativeGap(const SpotterCar& car, const SpotterCar& reference, Point point) {
    const SpotterCar::Frame& frame = reference.frames[point];
    const Vec3 way = car.frames[point].position - frame.position;
    const float c = Dot(way, frame.backward), e = Dot(way, frame.inside);
    // The clamp removes the part of the offset that the two bodies cover. With 4.5 m from the
    // car's rear to the player's front, an offset of -6 leaves a gap of -1.5, and one of -3 leaves
    // 0. The absolute values keep the lower bound at or below the upper, as std::clamp requires.
    return {
        c, c - std::clamp(c, -std::fabs(car.rear + reference.front), std::fabs(reference.rear + car.front)),
        e, e - std::clamp(e, -std::fabs(car.left + reference.right), std::fabs(reference.left + car.right))};
}

struct Neighbour {
    const SpotterCar* car;
    std::array<Gap, 2> gaps;
    std::array<std::optional<Side>, 2> sides;  // now and soon; none when the car is not alongside

    bool IsNear(float behind) const {
        // In m, and as a share of `behind`: the player sees the cars ahead, so only the nearest count.
        constexpr float beside = 10, aheadShare = 0.4f;
        // Sideways it is enough that the span between the two points touches the 10 m band: 14 m
        // now and 6 m soon passes. Lengthwise both points must lie within the limits; with
        // `behind` at 20, that is from 8 m ahead to 20 m behind.
        const auto [right, left] = std::minmax(gaps[atOnce].lateral, gaps[soon].lateral);
        const auto [first, last] = std::minmax(gaps[atOnce].backward, gaps[soon].backward);
        return left > -beside && right < beside && last < behind && first > -aheadShare * behind;
    }

    // A car that is alongside now keeps its side. One that comes alongside soon gets the side on which it
    // will be, and one that passes the player in between gets the side on which it passes.
    void FindSides() {
        const auto sideOf = [](float lateral) { return lateral > 0 ? insideOf : outsideOf; };
        const auto& [a, b] = gaps;
        if (a.IsAbreast()) sides[atOnce] = sideOf(a.lateral);
        if (b.IsAbreast()) {
            sides[soon] = sides[atOnce].value_or(sideOf(b.lateral));
        } else if (a.backwardOffset * b.backwardOffset < 0) {
            // Opposite signs mean that the car passes, and they keep the divisor from being zero.
            // From 12 m behind to 6 m ahead the crossing is 12 / 18, two thirds of the way;
            // lateral offsets of -3 and -4.5 then give -4, the outside.
            const float crossing = a.backwardOffset / (a.backwardOffset - b.backwardOffset);
            sides[soon] =
                sides[atOnce].value_or(sideOf(std::lerp(a.lateralOffset, b.lateralOffset, crossing)));
        }
    }
};

// How many cars are on that side: 0, 1, or 2 when there are cars side by side.
int CountAbreast(std::span<const Neighbour> neighbours, Side side, Point point) {
    int count = 0;
    for (size_t i = 0; i < neighbours.size(); ++i) {
        if (neighbours[i].sides[point] != side) continue;
        count = 1;
        // Cars in a line overlap sideways and still count as 1. Only a lateral gap between two of
        // them, seen in the frame of the later one in the list, makes it 2.
        for (const Neighbour& earlier : neighbours.first(i))
            if (earlier.sides[point] == side &&
                SpotterRelativeGap(*earlier.car, *neighbours[i].car, point).lateral != 0)
                return 2;
    }
    return count;
}

}  // namespace

void RunSpotter() {
    static Spotter spotter;
    spotter.Run(float(game->GetSimTime()));
}

void Spotter::Run(float now) {
    constexpr float interval = 0.25f;  // s
    // The absolute value lets the spotter go on at once when simulation time jumps back.
    if (std::fabs(now - lastRun) < interval) return;
    lastRun = now;
    if (playerFile->spotterDetail == 0 || steward->rules.roadCourse || !IsPlayerVehicleActive()) return;
    const VehicleSlot& player = *dynMan->GetPlayerSlot();
    // Forgetting the last call keeps the next one from referring to cars met before the
    // interruption.
    if (!IsRacing(player)) {
        lastCall = {};
        return;
    }
    std::array<SpotterCar, VehicleSlot::count> others;
    size_t count = 0;
    for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i)
        if (slot != &player && IsOnTrack(*slot, now)) others[count++] = BuildSpotterFrames(*slot, now);
    Judge(BuildSpotterFrames(player, now), {others.data(), count}, playerFile->spotterBehind, now);
}

void Spotter::Judge(const SpotterCar& player, std::span<const SpotterCar> others, float behind, float now) {
    // Each entry points into `others`, so this array must not outlive the call.
    std::array<Neighbour, VehicleSlot::count> near;
    size_t count = 0;
    for (const SpotterCar& car : others) {
        Neighbour neighbour{
            &car, {SpotterRelativeGap(car, player, atOnce), SpotterRelativeGap(car, player, soon)}, {}};
        if (!neighbour.IsNear(behind)) continue;
        neighbour.FindSides();
        near.at(count++) = neighbour;
    }
    const auto cars = [&](Side side, Point point) { return CountAbreast({near.data(), count}, side, point); };
    // A car 5 m behind now and alongside soon counts 0 and then 1, so its side is closing.
    const auto isClosing = [&](Side side) { return cars(side, atOnce) == 0 && cars(side, soon) > 0; };

    if (count == 0)
        lastCall = {};
    else if (isClosing(insideOf) || isClosing(outsideOf))
        lastCall = clear;  // the road is clear now, but not for long enough to say so
    else
        Call(ChooseCall(cars(insideOf, atOnce), cars(outsideOf, atOnce)), now);
}

std::string_view Spotter::ChooseCall(int inside, int outside) const {
    if (inside > 0 && outside > 0) return bothSides;
    // When one of two occupied sides empties, the news is the free side: with a car left inside,
    // the call is "Clear Outside".
    if (inside > 0) return lastCall == bothSides ? clearOutside : inside > 1 ? carsInside : carInside;
    if (outside > 0) return lastCall == bothSides ? clearInside : outside > 1 ? carsOutside : carOutside;
    // The side is named in only some of the calls, for variety, and only if the last call was
    // about cars on that side alone.
    const bool namesTheSide = chance::Unit() < 0.5f;
    if (namesTheSide && (lastCall == carInside || lastCall == carsInside)) return clearInside;
    if (namesTheSide && (lastCall == carOutside || lastCall == carsOutside)) return clearOutside;
    return clear;
}

void Spotter::Call(std::string_view call, float now) {
    constexpr float usualGap = 3.5f, stillTheSame = 7, justSaid = 5.25f;  // s
    // For a car that comes near without being alongside, "clear" counts as said before.
    if (call == clear && lastCall.empty()) {
        // 5.25 s is longer than the usual repeatGap but shorter than stillTheSame, so the call is
        // not held back, yet is passed on as a repeat. Both lines must come before the play time
        // is fetched and compared.
        RaiseLastPlayTime(clear, now - justSaid);
        lastCall = clear;
    }
    const std::optional<float> played = GetLastPlayTime(call);
    const auto repeatsWithin = [&](float seconds) {
        return call == lastCall && played && std::fabs(now - *played) < seconds;
    };
    if (repeatsWithin(repeatGap)) return;
    TriggerCommentaryEvent(call, false, repeatsWithin(stillTheSame));
    // Keeping a view is enough, because the calls are string literals that last as long as the
    // program.
    lastCall = call;
    repeatGap = usualGap * (1 + 0.2f * chance::Signed());
}
