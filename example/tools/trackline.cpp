/*
 * Turns a text description of a track into evenly spaced samples along a closed middle line and
 * answers questions about the road between them. The constructor does the whole build: it reads
 * points and settings, Interpolate lays the samples and derives direction, bend and bank, then
 * FindFastLine adds the driving line. That order is fixed, since FindFastLine calls At, which
 * needs the length and the samples. The methods that take a distance wrap it round the lap, so it
 * may be negative or beyond the end.
 */
#include "trackline.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "foundation/smartfile.h"
#include "scene/scenefilereader.h"

namespace {

// Level at both ends, so what grows with it starts and stops without a corner; 0.25 gives 0.16.
float Smooth(float t) {
    t = std::clamp(t, 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// A closed curve without a jump in its bend.
Vec3 CurvePoint(const std::vector<Vec3>& points, float t) {
    const int n = int(points.size()), i = int(t);
    const float u = t - float(i), v = 1 - u;
    // Weights of a uniform cubic B-spline. They add up to 6, and the curve passes near its points,
    // not through them: at u = 0 it is 1/6, 4/6 and 1/6 of three neighbours.
    const float weights[4] = {v * v * v, 3 * u * u * u - 6 * u * u + 4,
                              -3 * u * u * u + 3 * u * u + 3 * u + 1, u * u * u};
    Vec3 sum;
    for (int k = 0; k < 4; ++k) sum += points[size_t((i + k - 1 + n) % n)] * (weights[k] / 6);
    return sum;
}

}  // namespace

TrackLine::TrackLine(const std::string& descriptionFile, float spacing) {
    const std::optional<std::string> text = ReadWholeFile(descriptionFile);
    if (!text) throw std::runtime_error("cannot read " + descriptionFile);
    SceneFileReader reader;
    reader.OpenText(*text);
    std::vector<Vec3> points;
    Vec3 start;
    for (;;) {
        const SceneFileReader::Kind kind = reader.ReadLine();
        if (kind == SceneFileReader::endOfFile) break;
        Vec3 point;
        // Each line is tried against every keyword, so settings may stand in any order, and one
        // that is absent keeps its default from the header. Height comes last in a POINT.
        if (reader.ReadFloats("POINT", point.x, point.z, point.y)) points.push_back(point);
        reader.ReadFloats("WIDTH", leftWidth, rightWidth);
        reader.ReadFloats("KERBRADIUS", kerbRadius);
        reader.ReadFloats("VERGE", verge);
        reader.ReadFloats("STARTLINE", start.x, start.z);
        reader.ReadFloats("PITLANE", pitEntry, pitExit);
        reader.ReadFloats("PITRAMP", pitRamp);
        reader.ReadFloats("PITMIDDLE", pitMiddle);
        reader.ReadFloats("PITWIDTH", pitWidth);
        reader.ReadFloats("PITSTALLS", firstStall, lastStall);
    }
    if (points.size() < 4) throw std::runtime_error(descriptionFile + ": a track needs four points");
    Interpolate(points, spacing, start);
    FindFastLine();
}

void TrackLine::Interpolate(const std::vector<Vec3>& points, float spacing, const Vec3& start) {
    constexpr int steps = 200;  // from point to point
    std::vector<Vec3> fine;
    for (int i = 0; i < int(points.size()) * steps; ++i) fine.push_back(CurvePoint(points, float(i) / steps));
    const auto level = [](const Vec3& v) { return Vec3{v.x, 0, v.z}; };
    const auto toStart = [&](const Vec3& p) { return level(p - start).LengthSquared(); };
    // Distance 0 is the fine point nearest to STARTLINE, heights ignored, so the given start need
    // not lie on the curve.
    std::rotate(fine.begin(),
                std::min_element(fine.begin(), fine.end(),
                                 [&](const Vec3& a, const Vec3& b) { return toStart(a) < toStart(b); }),
                fine.end());
    // Holds one entry more than fine: the last closes the loop and is the length of the lap,
    // measured level.
    std::vector<float> lengths{0};
    for (size_t i = 0; i < fine.size(); ++i)
        lengths.push_back(lengths.back() + level(fine[(i + 1) % fine.size()] - fine[i]).Length());
    length = lengths.back();

    // A whole number of equal steps closes the loop without an odd gap: 1001 m at a spacing of 4
    // gives 250 samples 4.004 m apart.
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
    // Adds count only once, so an index may lie at most count below zero; the mean over k = -5 to
    // 5 needs at least five samples.
    const auto wrapped = [&](int i) -> TrackSample& { return samples[size_t((i + count) % count)]; };
    for (int i = 0; i < count; ++i) {
        TrackSample& sample = wrapped(i);
        sample.forward = level(wrapped(i + 1).position - wrapped(i - 1).position).Normalized();
        sample.right = {sample.forward.z, 0, -sample.forward.x};
    }
    // A pass of its own, because it reads forward on both sides of i. A right bend of 100 m radius
    // gives about 0.01.
    for (int i = 0; i < count; ++i)
        wrapped(i).curvature =
            Dot(wrapped(i + 2).forward - wrapped(i - 2).forward, wrapped(i).right) / (4 * step);
    constexpr float steepestBank = 0.035f, bankPerCurvature = 1.4f;
    for (int i = 0; i < count; ++i) {
        float sum = 0;
        for (int k = -5; k <= 5; ++k) sum += wrapped(i + k).curvature / 11;
        // The minus lowers the inside of the bend. A steady right bend of 100 m radius gives
        // -0.014; from 40 m radius down the limit holds.
        wrapped(i).bank = -std::clamp(sum * bankPerCurvature, -steepestBank, steepestBank);
    }
}

// The least bent way round that stays on the road, found on few points and smoothed in between.
void TrackLine::FindFastLine() {
    constexpr float spacing = 20, margin = 1.5f;
    constexpr int rounds = 3000;
    const int count = int(length / spacing);
    std::vector<TrackSample> places;
    for (int i = 0; i < count; ++i) places.push_back(At(length * float(i) / float(count)));
    const auto wrapped = [&](int i) -> TrackSample& { return places[size_t((i + count) % count)]; };
    const auto point = [&](int i) { return wrapped(i).position + wrapped(i).right * wrapped(i).line; };
    for (int round = 0; round < rounds; ++round) {
        for (int i = 0; i < count; ++i) {
            // The spot where the line through two neighbours on each side bends least. Places move
            // at once, so later ones in the same round already see it; only the sideways part is
            // used, held 1.5 m inside the road's edges.
            const Vec3 smooth =
                ((point(i - 1) + point(i + 1)) * 4 - point(i - 2) - point(i + 2)) * (1.0f / 6);
            TrackSample& place = wrapped(i);
            place.line = std::clamp(place.line + Dot(smooth - point(i), place.right), margin - leftWidth,
                                    rightWidth - margin);
        }
    }
    for (TrackSample& sample : samples) {
        // The weights of CurvePoint again: none is negative and their sixths add up to 1, so the
        // result stays within the clamped range. It is added to line, which must still be 0 here.
        const float at = sample.distance / length * float(count), u = at - std::floor(at), v = 1 - u;
        const float weights[4] = {v * v * v, 3 * u * u * u - 6 * u * u + 4,
                                  -3 * u * u * u + 3 * u * u + 3 * u + 1, u * u * u};
        for (int k = 0; k < 4; ++k) sample.line += wrapped(int(at) + k - 1).line * weights[k] / 6;
    }
}

float TrackLine::SignedDistance(float distance) const {
    // With a length of 1000, 1990 becomes 990 and then -10.
    distance = std::fmod(distance, length);
    return distance > length / 2 ? distance - length : distance < -length / 2 ? distance + length : distance;
}

TrackSample TrackLine::At(float distance) const {
    distance = std::fmod(distance, length);
    if (distance < 0) distance += length;
    const float place = distance / length * float(samples.size());
    // A tiny negative distance plus length can round to length itself; the modulo then leads back
    // to the first sample.
    const size_t i = size_t(place) % samples.size();
    const TrackSample &a = samples[i], &b = samples[(i + 1) % samples.size()];
    const float part = place - std::floor(place);
    TrackSample sample = a;
    sample.distance = distance;
    sample.position = Vec3Lerp(a.position, b.position, part);
    sample.forward = Vec3Lerp(a.forward, b.forward, part).Normalized();
    sample.right = {sample.forward.z, 0, -sample.forward.x};
    sample.curvature = std::lerp(a.curvature, b.curvature, part);
    sample.bank = std::lerp(a.bank, b.bank, part);
    sample.line = std::lerp(a.line, b.line, part);
    return sample;
}

Vec3 TrackLine::Beside(const TrackSample& sample, float toTheRight) const {
    // Beyond the road the ground goes on level.
    const float banked = std::clamp(toTheRight, -leftWidth - 1, rightWidth + 1);
    return sample.position + sample.right * toTheRight + Vec3{0, sample.bank * banked, 0};
}

float TrackLine::KerbStrength(const TrackSample& sample) const {
    // Bends to either side count. With kerbRadius 100 a kerb begins below a radius of 133 m and is
    // whole at 100 m.
    const float bend = std::fabs(sample.curvature) * kerbRadius;
    return Smooth((bend - 0.75f) / 0.25f);
}

TrackLine::Edges TrackLine::PitLane(float distance) const {
    const float place = SignedDistance(distance);
    const float inside = std::min(place + pitEntry, pitExit - place);  // m from its nearer end
    if (inside <= 0) return {rightWidth, rightWidth};
    // The lane reaches full width in half the ramp, while it still swings outwards. With the
    // defaults, 45 m inside gives width 7 and middle 13.25, so edges at 9.75 and 16.75; from 90 m
    // on they are 13.5 and 20.5.
    const float swing = Smooth(inside / pitRamp), width = pitWidth * Smooth(inside / (pitRamp * 0.5f));
    const float middle = std::lerp(rightWidth + width / 2, pitMiddle, swing);
    return {std::max(middle - width / 2, rightWidth), middle + width / 2};
}
