/*
 * Draws a 1280 by 960 picture with a track's title, its length in whole metres and a map of its
 * line, and saves it to the given path. The map is stamped as discs one metre apart: the whole
 * dark outline first, then the white line, since a later disc covers earlier ones where the track
 * passes close to itself. The gold start disc comes last.
 */
#include "track/poster.h"

#include <algorithm>
#include <cmath>

#include "foundation/text.h"
#include "kit/picture.h"
#include "track/line.h"

void PaintLoadingPicture(const std::string& path, const std::string& title, const TrackLine& track) {
    constexpr Paint night{0.02f, 0.04f, 0.1f}, blue{0.07f, 0.17f, 0.4f}, gold{0.96f, 0.72f, 0.1f},
        white{0.94f, 0.94f, 0.92f};
    Picture poster(1280, 960);
    poster.Fill(
        [&](float u, float v) { return Mix(blue, night, Smooth(0, 0.75f, std::hypot(u - 0.5f, v - 0.5f))); });
    poster.Text(title, 0.5f, 0.11f, 0.075f, white);
    poster.Rect(0.3f, 0.175f, 0.7f, 0.18f, gold);
    poster.Text(FormatText("%d METRES", int(track.length)), 0.5f, 0.22f, 0.025f, gold);

    // Seen from above, with z to the right and x down.
    const auto [top, bottom] = std::ranges::minmax(track.samples, {}, [](auto& s) { return s.position.x; });
    const auto [left, right] = std::ranges::minmax(track.samples, {}, [](auto& s) { return s.position.z; });
    const float aspect = float(poster.Width()) / float(poster.Height());
    const Vec3 middle{(top.position.x + bottom.position.x) / 2, 0, (left.position.z + right.position.z) / 2};
    // The tighter limit wins: 400 m in x by 1200 m in z gives min(0.0014, 0.00089), so the map
    // fills 0.8 of the width.
    const float scale = std::min(0.56f / (bottom.position.x - top.position.x),
                                 0.8f * aspect / (right.position.z - left.position.z));
    const auto dot = [&](float distance, float radius, const Paint& paint) {
        const Vec3 at = (track.At(distance).position - middle) * scale;
        poster.Disc(0.5f + at.z / aspect, 0.585f + at.x, radius, paint);
    };
    for (float distance = 0; distance < track.length; distance += 1) dot(distance, 0.011f, night);
    for (float distance = 0; distance < track.length; distance += 1) dot(distance, 0.006f, white);
    dot(0, 0.014f, gold);
    poster.Save(path);
}
