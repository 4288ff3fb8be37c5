/*
 * Paints a track's map from its samples and saves it in the sizes that the menus and the loading
 * screen use. The map's constructor finds the extent of the course and from it one scale and one
 * orientation; after that, every stroke goes through the same conversion from a distance along the
 * lap to a spot on the card. Widths and sideways offsets are in pixels, distances along the track
 * in metres. The course has to be painted before the words and the scale bar, which lie on top.
 */
#include "track/cards.h"

#include <algorithm>
#include <cmath>

#include "foundation/text.h"
#include "kit/cards.h"
#include "track/line.h"

namespace {

// The track from above, as large as the card allows, with its longer side across.
class Map {
  public:
    Map(CardSize size, const TrackLine& line) : picture(MakeCard(size, colour::night)), track(line) {
        const auto [top, bottom] =
            std::ranges::minmax(track.samples, {}, [](auto& s) { return s.position.x; });
        const auto [left, right] =
            std::ranges::minmax(track.samples, {}, [](auto& s) { return s.position.z; });
        // On an unturned card, z runs to the right and x downwards.
        middle = {(top.position.x + bottom.position.x) / 2, 0, (left.position.z + right.position.z) / 2};
        float across = right.position.z - left.position.z, down = bottom.position.x - top.position.x;
        // A course of 300 m across and 900 m down is turned, and then counts as 900 across and 300
        // down.
        if ((turned = down > across)) std::swap(across, down);
        // The tighter direction decides. On a card of 1152 by 504 pixels, 900 by 300 m allow 1.05
        // pixels per metre across and 1.14 down, so 1.05 is taken.
        scale = std::min(0.82f * float(size.width) / across, 0.68f * float(size.height) / down);
        road = 2 + float(size.height) / 64;
    }

    void PaintCourse() {
        // The pit lane begins before the finish line, at a negative distance, so the loop runs
        // through 0 without a break. Each step is one pixel long.
        for (float at = -track.pitEntry; at < track.pitExit; at += 1 / scale) {
            const float out = Smooth(-track.pitEntry, track.PitWallStart(), at) *
                              Smooth(track.pitExit, track.PitWallEnd(), at);
            Dot(Beside(at, out * road * 1.8f), road * 0.18f, colour::muted);
        }
        // The dark edge goes round the whole lap before the white road. Painted together, later
        // dark discs would cover the white ones before them.
        for (const auto& [radius, paint] : {std::pair(0.85f, colour::night), {0.5f, colour::white}})
            for (float at = 0; at < track.length; at += 0.7f / scale)
                Dot(Beside(at, 0), radius * road, paint);
        PaintStroke(picture, {Beside(0, -1.2f * road), Beside(0, 1.2f * road)}, road * 0.6f, colour::gold);
        // The first argument of `Beside` is in metres, hence the division by `scale`; the second
        // is in pixels. The tip lies farther along the lap than the tail, and both stand left of
        // the road.
        const float tip = 3.5f * road / scale, tail = 2.6f * road / scale,
                    aside = -2.4f * road;  // an arrow shows the way round
        PaintStroke(
            picture,
            {Beside(tail, aside - 0.7f * road), Beside(tip, aside), Beside(tail, aside + 0.7f * road)},
            road * 0.33f, colour::gold);
    }

    void PaintScale() {
        constexpr float metres = 100, margin = 24;
        const float y = float(picture.Height()) - margin;
        PaintStroke(picture, {{margin, y}, {margin + metres * scale, y}}, 2, colour::muted);
        PaintWords(picture, "100 m", margin, y - 12, 12, colour::muted);
    }

    Picture picture;

  private:
    Spot Beside(float distance, float pixelsToTheRight) const {
        const TrackSample sample = track.At(distance);
        // Only the position is scaled. The offset is already in pixels, so the road looks equally
        // wide for a short track and a long one.
        const Vec3 at = (sample.position - middle) * scale + sample.right * pixelsToTheRight;
        // The turn is a quarter rotation and no mirror image: right-hand bends stay right-hand
        // bends.
        return {float(picture.Width()) / 2 + (turned ? -at.x : at.z),
                float(picture.Height()) / 2 + (turned ? at.z : at.x)};
    }
    void Dot(Spot spot, float radius, const Paint& paint) {
        PaintDisc(picture, spot.x, spot.y, radius, paint);
    }

    // The map keeps a reference, so the track must outlive it.
    const TrackLine& track;
    Vec3 middle;
    bool turned;
    float scale, road;  // pixels: of a metre, across the road
};

// The picture that fills the screen while the track loads. The program draws its bar along the lower edge.
Picture PaintLoadingPicture(const std::string& title, const TrackLine& track) {
    Picture poster(wholeScreen.width, wholeScreen.height);
    poster.Fill([](float u, float v) {
        return Mix(colour::well, colour::night, Smooth(0, 0.7f, std::hypot(u - 0.5f, v - 0.5f)));
    });
    constexpr CardSize size{1152, 504};
    constexpr float left = 64, top = 152;
    Map map(size, track);
    map.PaintCourse();
    map.PaintScale();
    PaintPicture(poster, map.picture, {left, top, size.width, size.height});
    PaintWords(poster, title, left, 72, 52, colour::white);
    PaintWords(poster, FormatText("%d METRES", int(track.length)), left + 2, 120, 18, colour::gold);
    return poster;
}

}  // namespace

void PaintTrackCards(const std::string& stem, const TrackLine& track) {
    // Each card gets a map of its own at its own size, instead of a reduced copy, so that the
    // strokes keep a width that suits it. The whole map is returned because the scale bar still
    // needs its scale.
    const auto paint = [&](CardSize size) {
        Map map(size, track);
        map.PaintCourse();
        return map;
    };
    SaveAs(paint(card::medium).picture, stem + "SMicon.dds");
    SaveAs(paint(card::small).picture, stem + "icon.tga");
    Map venue = paint(card::large), large = paint(card::map);
    PaintWords(venue.picture, UpperCase(GetPathFileName(stem)), 24, float(card::large.height) - 26, 20,
               colour::white);
    SaveAs(venue.picture, stem + "Venue.tga");
    large.PaintScale();
    SaveAs(large.picture, stem + "Map.tga");
    SaveAs(PaintLoadingPicture(UpperCase(GetPathFileName(stem)), track), stem + "_LOADING.TGA");
}
