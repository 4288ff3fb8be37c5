/*
 * Turns a description's few points into a closed lap of evenly spaced samples, and answers where
 * things lie along and across it. The constructor reads the settings, then Interpolate lays the
 * samples and derives direction, curvature and bank, and FindLine bends three driving lines into
 * the room they have. That order matters, because each step reads what the one before left in the
 * samples and the length. Afterwards At blends the samples for any distance, and the other methods
 * work out edges from the settings, mostly with Smooth for soft transitions.
 */
#include "track/line.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <stdexcept>

#include "kit/description.h"

namespace {

float Smooth(float t) {
    t = std::clamp(t, 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// The weights of four points for a curve without a jump in its bend, between the two in the middle.
std::array<float, 4> SplineWeights(float u) {
    // The weights add up to 1 and none is negative, so the curve stays among its points but need
    // not touch them: at u = 0 they are 1/6, 4/6, 1/6 and 0.
    const float v = 1 - u;
    return {v * v * v / 6, (3 * u * u * u - 6 * u * u + 4) / 6, (3 * v * v * v - 6 * v * v + 4) / 6,
            u * u * u / 6};
}

Vec3 CurvePoint(const std::vector<Vec3>& points, float t) {
    const int n = int(points.size()), i = int(t);
    const std::array<float, 4> weights = SplineWeights(t - float(i));
    Vec3 sum;
    // Adding n before the modulo keeps the index from going negative when i and k are both 0, and
    // closes the curve after the last point.
    for (int k = 0; k < 4; ++k) sum += points[size_t((i + k - 1 + n) % n)] * weights[size_t(k)];
    return sum;
}

// How much the way through three points bends, in 1/m; positive to the right.
double Bend(const Vec3d& a, const Vec3d& b, const Vec3d& c) {
    // One over the radius of the circle through the three points, so 0.01 on a circle of 100 m. No
    // two of them may coincide, or this divides by zero.
    return 2 * Cross(b - a, c - b).y / ((b - a).Length() * (c - b).Length() * (c - a).Length());
}

// Moves each of the line's points across the road until it bends like the mean of its neighbours: the line
// then winds into and out of the corners as gently as the edges allow.
void Straighten(std::vector<TrackSample>& places, float TrackSample::*line, float leftmost, float rightmost) {
    constexpr int rounds = 1500;
    const int count = int(places.size());
    const auto wrapped = [&](int i) -> TrackSample& { return places[size_t((i + count) % count)]; };
    const auto point = [&](int i) {
        const TrackSample& place = wrapped(i);
        return Vec3d(place.position.x, 0, place.position.z) + Vec3d(place.right) * double(place.*line);
    };
    for (int round = 0; round < rounds; ++round) {
        for (int i = 0; i < count; ++i) {
            // Points before i have already moved in this round and those after it have not, so a
            // change travels on at once instead of waiting for the next round.
            const Vec3d before = point(i - 1), here = point(i), after = point(i + 1);
            const double back = (here - before).Length(), ahead = (after - here).Length();
            const double wanted = std::lerp(Bend(point(i - 2), before, here), Bend(here, after, point(i + 2)),
                                            back / (back + ahead));
            // Moving the point also changes its neighbours' bend, by half as much the other way.
            const double shift = (Bend(before, here, after) - wanted) * back * ahead / 3;
            wrapped(i).*line = std::clamp(wrapped(i).*line + float(shift), leftmost, rightmost);
        }
    }
}

}  // namespace

TrackLine::TrackLine(const std::string& descriptionFile, float spacing) {
    std::vector<Vec3> points;
    Vec3 start;
    ReadDescription(descriptionFile, [&](SceneFileReader& reader) {
        Vec3 point;
        // The height comes last in the description, after the two level coordinates.
        if (reader.ReadFloats("POINT", point.x, point.z, point.y)) points.push_back(point);
        reader.ReadFloats("WIDTH", leftWidth, rightWidth);
        reader.ReadFloats("KERBRADIUS", kerbRadius);
        reader.ReadFloats("VERGE", verge);
        reader.ReadFloats("STARTLINE", start.x, start.z);
        reader.ReadFloats("PITLANE", pitEntry, pitExit);
        reader.ReadFloats("PITRAMP", pitRamp);
        reader.ReadFloats("PITMIDDLE", pitMiddle);
        reader.ReadFloats("PITWIDTH", pitWidth);
        reader.ReadFloats("BANKING", steepestBank, bankPerCurvature);
        reader.ReadFloats("FUELUSE", fuelUse);
        reader.ReadFloats("AIRANGE", aiRange);
        reader.ReadFloats("CAMERASTRETCH", cameraStretch);
        float count = 0;
        if (reader.ReadFloats("PITSTALLS", count, lastStall)) stallCount = int(count);
        if (reader.ReadFloats("DRIVINGLINES", count)) drivingLines = int(count);
        if (reader.ReadFloats("FINISHBOARD", count)) finishBoard = int(count);
        if (float distance = 0; reader.ReadFloats("BEND", distance)) bends.push_back(distance);
        if (float distance = 0; reader.ReadFloats("FOOTBRIDGE", distance)) footbridges.push_back(distance);
        if (Spot cone{}; reader.ReadFloats("CONE", cone.distance, cone.toTheRight)) cones.push_back(cone);
    });
    // The spline weighs four neighbours at a time; with fewer points the wrapped index would take
    // one of them twice.
    if (points.size() < 4) throw std::runtime_error(descriptionFile + ": a track needs four points");
    if (pitMiddle - pitWidth / 2 < rightWidth)
        throw std::runtime_error(descriptionFile + ": PITMIDDLE must lie right of the road");
    // Needs the banking settings read above, and fills the samples and the length that FindLine
    // depends on.
    Interpolate(points, spacing, start);
    // With 52 stalls, the last at 100 m, and a ramp of 90 m, the lines lie at -333 m and 125 m, so
    // the lane must begin at least 423 m before the start line and end at least 197 m after it.
    if (PitInLine() < PitWallStart() || PitOutLine() > PitWallEnd())
        throw std::runtime_error(descriptionFile + ": the pit lane is too short for its stalls");

    constexpr float margin = 1.5f;  // m from a car's middle to the edge, or to the middle of the road
    FindLine(&TrackSample::line, margin - leftWidth, rightWidth - margin);
    // On a road of 6 m to each side the left line keeps to -4.5 to -1.5 m and the right one to 1.5
    // to 4.5 m, so the two stay 3 m apart. Each side must be at least 3 m wide, since std::clamp
    // needs its bounds in order.
    FindLine(&TrackSample::leftLine, margin - leftWidth, -margin);
    FindLine(&TrackSample::rightLine, margin, rightWidth - margin);
}

void TrackLine::Interpolate(const std::vector<Vec3>& points, float spacing, const Vec3& start) {
    constexpr int steps = 200;  // from point to point
    std::vector<Vec3> fine;
    for (int i = 0; i < int(points.size()) * steps; ++i) fine.push_back(CurvePoint(points, float(i) / steps));
    const auto level = [](const Vec3& v) { return Vec3{v.x, 0, v.z}; };
    const auto toStart = [&](const Vec3& p) { return level(p - start).LengthSquared(); };
    // Puts the fine point nearest the start line first, so that distance 0 falls there. Heights
    // are left out here and in the lengths below, so all distances are level ones.
    std::rotate(fine.begin(),
                std::min_element(fine.begin(), fine.end(),
                                 [&](const Vec3& a, const Vec3& b) { return toStart(a) < toStart(b); }),
                fine.end());
    std::vector<float> lengths{0};
    for (size_t i = 0; i < fine.size(); ++i)
        lengths.push_back(lengths.back() + level(fine[(i + 1) % fine.size()] - fine[i]).Length());
    length = lengths.back();

    // A whole number of samples must fill the lap, so the real step differs a little from the
    // spacing: 1001 m at 4 m gives 250 samples, 4.004 m apart.
    const int count = int(std::lround(length / spacing));
    size_t at = 0;
    for (int i = 0; i < count; ++i) {
        TrackSample& sample = samples.emplace_back();
        sample.distance = length * float(i) / float(count);
        while (lengths[at + 1] < sample.distance) ++at;
        const float part = (sample.distance - lengths[at]) / (lengths[at + 1] - lengths[at]);
        sample.position = Vec3Lerp(fine[at], fine[(at + 1) % fine.size()], part);
    }
    const float step = length / float(count);
    const auto wrapped = [&](int i) -> TrackSample& { return samples[size_t((i + count) % count)]; };
    // Separate loops, because each step looks at neighbours on both sides: directions need all
    // positions, curvatures all directions, and banks all curvatures.
    for (int i = 0; i < count; ++i) {
        TrackSample& sample = wrapped(i);
        sample.forward = level(wrapped(i + 1).position - wrapped(i - 1).position).Normalized();
        sample.right = {sample.forward.z, 0, -sample.forward.x};
    }
    for (int i = 0; i < count; ++i)
        wrapped(i).curvature =
            Dot(wrapped(i + 2).forward - wrapped(i - 2).forward, wrapped(i).right) / (4 * step);
    for (int i = 0; i < count; ++i) {
        float sum = 0;
        for (int k = -5; k <= 5; ++k) sum += wrapped(i + k).curvature / 11;
        // The minus lowers the inside of a bend: to the right at 100 m radius, 0.01 * 1.4 gives a
        // bank of -0.014. The mean over 11 samples lets the bank build up gradually.
        wrapped(i).bank = -std::clamp(sum * bankPerCurvature, -steepestBank, steepestBank);
    }
}

// The line is found on few points first, where the long bends settle quickly, and then refined on all.
void TrackLine::FindLine(float TrackSample::*line, float leftmost, float rightmost) {
    constexpr float spacing = 20;
    const int count = int(length / spacing);
    std::vector<TrackSample> places;
    for (int i = 0; i < count; ++i) places.push_back(At(length * float(i) / float(count)));
    Straighten(places, line, leftmost, rightmost);
    for (TrackSample& sample : samples) {
        const float at = sample.distance / length * float(count);
        const std::array<float, 4> weights = SplineWeights(at - std::floor(at));
        // Adds to the field, which must still be zero, so run this once for each line. The weights
        // keep the result within the same bounds as the coarse points.
        for (int k = 0; k < 4; ++k)
            sample.*line += places[size_t((int(at) + k - 1 + count) % count)].*line * weights[size_t(k)];
    }
    Straighten(samples, line, leftmost, rightmost);
}

float TrackLine::SignedDistance(float distance) const {
    // std::fmod keeps the sign, hence the two cases below: on a lap of 1000 m, 990 becomes -10 and
    // -990 becomes 10.
    distance = std::fmod(distance, length);
    return distance > length / 2 ? distance - length : distance < -length / 2 ? distance + length : distance;
}

TrackSample TrackLine::At(float distance) const {
    distance = std::fmod(distance, length);
    if (distance < 0) distance += length;
    const float place = distance / length * float(samples.size());
    const auto near = [&](int k) -> const TrackSample& {
        // Adding the size first makes k = -1 work in unsigned arithmetic, and the modulo also
        // catches a place that rounds up to the size itself.
        return samples[(size_t(place) + samples.size() + size_t(k)) % samples.size()];
    };
    const TrackSample &a = near(0), &b = near(1);
    const float part = place - std::floor(place);
    // Along a curve through four samples: on their chords, waypoints would make the bends look uneven.
    const auto curved = [&](auto field) {
        const auto bendA = near(-1).*field - a.*field * 2.0f + b.*field,
                   bendB = a.*field - b.*field * 2.0f + near(2).*field;
        // The chord less a correction from the second differences, which gives the cubic through
        // all four samples. It meets a at part 0 and b at part 1; halfway the weights are -1/16,
        // 9/16, 9/16 and -1/16.
        return a.*field + (b.*field - a.*field) * part -
               (bendA * (2 - part) + bendB * (1 + part)) * (part * (1 - part) / 6);
    };
    TrackSample sample = a;
    sample.distance = distance;
    sample.position = curved(&TrackSample::position);
    // Blending two directions shortens them, so the length is restored, and right is derived anew
    // to stay square to forward.
    sample.forward = Vec3Lerp(a.forward, b.forward, part).Normalized();
    sample.right = {sample.forward.z, 0, -sample.forward.x};
    sample.curvature = std::lerp(a.curvature, b.curvature, part);
    sample.bank = std::lerp(a.bank, b.bank, part);
    for (const auto line : {&TrackSample::line, &TrackSample::leftLine, &TrackSample::rightLine})
        sample.*line = curved(line);
    return sample;
}

Vec3 TrackLine::Beside(const TrackSample& sample, float toTheRight) const {
    // Beyond the road the ground goes on level.
    const float banked = std::clamp(toTheRight, -leftWidth - 1, rightWidth + 1);
    return sample.position + sample.right * toTheRight + Vec3{0, sample.bank * banked, 0};
}

float TrackLine::BankLift(const TrackSample& sample) const {
    constexpr float gentle = 0.035f;
    // With 6 m to the right, a bank of 0.1 gives 0.065 * 7, or about 0.46 m; up to 0.035 it gives
    // 0.
    return std::max(std::fabs(sample.bank) - gentle, 0.0f) * (rightWidth + 1);
}

float TrackLine::KerbStrength(const TrackSample& sample) const {
    const float bend = std::fabs(sample.curvature) * kerbRadius;
    // With a kerbRadius of 100 m, the kerb starts to grow at a radius of 133 m and is whole from
    // 100 m down.
    return Smooth((bend - 0.75f) / 0.25f);
}

TrackLine::Edges TrackLine::PitLane(float distance) const {
    const float place = SignedDistance(distance);
    const float inside = std::min(place + pitEntry, pitExit - place);  // m from its nearer end
    if (inside <= 0) return {rightWidth, rightWidth};
    // The lane reaches full width in half the ramp but its place only at the end of it. With the
    // default sizes, 45 m in, it is 7 m wide with its middle at 13.25 m, halfway between 9.5 and
    // 17.
    const float swing = Smooth(inside / pitRamp), width = pitWidth * Smooth(inside / (pitRamp * 0.5f));
    const float middle = std::lerp(rightWidth + width / 2, pitMiddle, swing);
    return {std::max(middle - width / 2, rightWidth), middle + width / 2};
}

float TrackLine::RightEnd(float distance) const {
    constexpr float behindPits = 5;
    // The larger value wins, so a lane that has barely begun does not pull the end inwards: 6 + 5
    // m is still less than the 13 m of road and verge.
    return std::max(rightWidth + verge, ApronEnd(distance) + (InPits(distance) ? behindPits : 0));
}

bool TrackLine::HasTyreWall(const TrackSample& sample) const {
    return std::fabs(sample.curvature) * kerbRadius >= 1.5f;
}

float TrackLine::ApronEnd(float distance) const {
    constexpr float taper = 20;
    const float place = SignedDistance(distance),
                inside = std::min(place - PitInLine(), PitOutLine() - place);
    // Smooth gives 0 outside the pit lines, which leaves just the lane's own edge. The full depth
    // is reached 20 m inside them, 5 m short of the outermost stalls.
    return std::lerp(PitLane(distance).right, GarageFront() + garageDepth, Smooth(inside / taper));
}

// The length of a grid row. Two rows fill one picture of the road, and the pictures must close after a lap.
float TrackLine::GridRow() const { return length / std::round(length / 16) / 2; }

TrackLine::Spot TrackLine::GridPlace(int place) const {
    // The pole's place in rows, and the two columns in shares of the road's width, as the road's picture has
    // them.
    constexpr float pole = 1.1f, columns[] = {0.295f, 0.705f};
    // Each place is half a row behind the one before, on alternating sides. With rows of 8 m and 6
    // m of road to each side, place 0 is at -8.8 m and 2.46 m left, place 1 at -12.8 m and 2.46 m
    // right.
    return {-GridRow() * (pole + 0.5f * float(place)), std::lerp(-leftWidth, rightWidth, columns[place % 2])};
}
