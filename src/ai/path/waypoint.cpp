#include "ai/path/waypoint.h"

#include <algorithm>

#include "ai/path/ground.h"
#include "foundation/units.h"
#include "game/dynman.h"

namespace {

// No walk along the links is longer: they may run in a circle.
constexpr int longestWalk = 10000;

// A byte of the reverb word: 0 stands for `least`, and 255 for `least` plus `range`.
struct ReverbField {
    static constexpr float least = 0.1f;
    int shift;
    float range;

    float Get(uint32_t word) const { return float(word >> shift & 255) / 255 * range + least; }
    void Set(uint32_t& word, float value) const {
        const auto byte = uint32_t(std::clamp((value - least) / range, 0.0f, 1.0f) * 255);
        word = (word & ~(255u << shift)) | byte << shift;
    }
};
constexpr ReverbField decay{16, 2.9f}, delay{8, 0.4f}, damping{0, 1.9f};

void SetReverbLevel(uint32_t& word, int shift, int level) {
    word = (word & ~(15u << shift)) | uint32_t(std::clamp(level, 0, 15)) << shift;
}

float PositiveAngleBetween(const Vec3& a, const Vec3& b) {
    constexpr float least = 0.02411f;
    const float lengths = a.Length() * b.Length();
    if (lengths == 0) return least;
    return std::max(std::acos(std::clamp(Dot(a, b) / lengths, -1.0f, 1.0f)), least);
}

// Fills a room table from its widest threshold down, as a walk ahead meets less and less room.
class RoomWatch {
  public:
    explicit RoomWatch(WaypointLine::RoomTable& filled) : table(filled) { table.fill(0); }
    void Meet(float room, float distance) {
        while (open > 0 && room <= float(open)) table[--open] = uint8_t(distance / 2);
    }
    void ReachHorizon() { std::fill_n(table.begin(), open, 255); }

  private:
    WaypointLine::RoomTable& table;
    size_t open = std::tuple_size_v<WaypointLine::RoomTable>;  // m, the widest threshold not yet met
};

// The first waypoint along the link that is not selected, and how many steps away it is.
std::pair<const Waypoint*, float> FindUnselected(const Waypoint& start, Waypoint* Waypoint::*link) {
    const Waypoint* at = start.*link;
    int steps = 1;
    for (; at->selected && at->*link && at->*link != at && at != &start && steps < longestWalk; ++steps)
        at = at->*link;
    return {at, float(steps)};
}

}  // namespace

void WaypointReverb::SetReverbRight(int level) { SetReverbLevel(word, 28, level); }
void WaypointReverb::SetReverbLeft(int level) { SetReverbLevel(word, 24, level); }
void WaypointReverb::SetReverbDecay(float value) { decay.Set(word, value); }
void WaypointReverb::SetReverbDelay(float value) { delay.Set(word, value); }
void WaypointReverb::SetReverbDamping(float value) { damping.Set(word, value); }
float WaypointReverb::GetReverbDecay() const { return decay.Get(word); }
float WaypointReverb::GetReverbDelay() const { return delay.Get(word); }
float WaypointReverb::GetReverbDamping() const { return damping.Get(word); }

void Waypoint::AddOccupant(int32_t slot) {
    const auto free = std::ranges::find_if(occupants, [](int32_t occupant) { return occupant < 0; });
    if (free != occupants.end()) *free = slot;
}

VehicleSlot* Waypoint::GetOccupant(int i) const {
    const int32_t slot = occupants[size_t(i)];
    return slot < 0 ? nullptr : &dynMan->slots[size_t(slot)];
}

void Waypoint::BlendRoadWidths() {
    if (!next || !prev || !prev->prev) return;
    const auto [before, back] = FindUnselected(*this, &Waypoint::prev);
    const auto [after, ahead] = FindUnselected(*this, &Waypoint::next);
    const float share = back / (back + ahead);
    float left = std::lerp(before->roadLeft, after->roadLeft, share);
    float right = std::lerp(before->roadRight, after->roadRight, share);
    // Width that one side of the road lacks is taken on the other side.
    if (roadLeft < left) {
        right += left - roadLeft;
        left = roadLeft;
    }
    if (right > roadRight) left += right - roadRight;
    roadLeft = std::min(roadLeft, left);
    roadRight = std::min(roadRight, right);
    cutEdgeLeft = roadLeft + cutLeft;
    cutEdgeRight = roadRight + cutRight;
}

float Waypoint::DistanceOutside(const Vec3& point, bool road) const {
    constexpr float withoutCell = 50, halfHeight = 3;  // m
    constexpr float reach = 0.51f;  // of the way to each neighbour, so that cells overlap a little
    if (!prev || !next) return withoutCell;
    const Vec3 offset = point - position;
    const Vec3 ahead = next->position - position, back = prev->position - position;
    const float aheadLength = ahead.Length(), backLength = back.Length();
    if (aheadLength == 0 || backLength == 0) return withoutCell;

    const float aside = Dot(perpendicular, offset);
    const float across =
        aside < 0 ? -aside - (road ? roadLeft : wallLeft) : aside - (road ? roadRight : wallRight);
    const float along = std::max(Dot(ahead, offset) / aheadLength - reach * aheadLength,
                                 Dot(back, offset) / backLength - reach * backLength);
    const float outside =
        along > 0 && across > 0 ? std::sqrt(along * along + across * across) : std::max(along, across);
    return std::max(outside, std::fabs(Dot(normal, offset)) - halfHeight);
}

float Waypoint::RoomAhead(int offset, int line) const {
    if (offset == 0) return roomHorizon;
    const WaypointLine& entry = lines[size_t(line)];
    const WaypointLine::RoomTable& table = offset < 0 ? entry.roomLeft : entry.roomRight;
    return 2 * float(table[std::min(size_t(std::abs(offset)), table.size()) - 1]);
}

float Waypoint::LateralOffsetFromLine(const Vec3& point) const {
    const Vec3 across = Level(perpendicular);
    return Dot(across, point - (position + across * lines.front().lateral)) * across.Length();
}

void Waypoint::AllocateLines(int count) {
    if (count > 0) lines.assign(size_t(std::min(count, maxLines)), WaypointLine());
}

void Waypoint::UpdateLinePoints() {
    for (WaypointLine& line : lines) line.point = position + perpendicular * line.lateral;
}

void Waypoint::UpdateDerived() {
    if (lines.empty()) return;
    for (size_t k = 0; k < lines.size(); ++k) {
        if (next)
            lines[k].direction = next->lines[k].point - lines[k].point;
        else if (prev)
            lines[k].direction = lines[k].point - prev->lines[k].point;
    }
    const Vec3& point = lines.front().point;
    Vec3& direction = lines.front().direction;
    segmentLength = direction.Length();
    direction = direction.Normalized();
    if (branch) partnerDistance = (branch->lines.front().point - point).Length();

    heading = direction.z == 0 ? piF / 2 : std::atan(direction.x / direction.z) + (direction.z > 0 ? piF : 0);

    const Waypoint* ahead = next;
    for (float& angle : lookAheadAngles) {
        if (!ahead || !(ahead = ahead->next)) break;
        angle = PositiveAngleBetween(Level(direction), Level(ahead->lines.front().point - point));
    }
}

void Waypoint::UpdateLapDistance() {
    const bool beyondLine = prev && prev->lapDistance > lapDistance;
    if (prev && !beyondLine)
        lapDistance = prev->lapDistance + (lines.front().point - prev->lines.front().point).Length();
}

void Waypoint::ComputeRoomTables() {
    if (!next) return;
    for (size_t k = 0; k < lines.size(); ++k) {
        RoomWatch left(lines[k].roomLeft), right(lines[k].roomRight);
        const Waypoint* at = next;
        float distance = segmentLength;
        for (int steps = 0; at && distance >= 0 && distance < roomHorizon && steps < longestWalk; ++steps) {
            left.Meet(at->roadLeft + at->lines[k].lateral, distance);
            right.Meet(at->roadRight - at->lines[k].lateral, distance);
            distance += at->segmentLength;
            at = at->IsChainEnd() ? nullptr : at->next;
        }
        if (!at) continue;
        left.ReachHorizon();
        right.ReachHorizon();
    }
}
