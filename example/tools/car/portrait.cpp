/*
 * Renders a car into a picture of fixed size in software, in two stages. Add projects a mesh's
 * triangles through one fixed camera, keeps for each pixel the nearest surface's look, texture
 * place and normal, and marks the ground pixels beneath the car. Develop then works from the
 * pixels alone, with one livery's textures, so further liveries need no second pass over the
 * meshes. The blurred shadow is worked out at the first Develop and kept, so all meshes must be
 * added before it.
 */
#include "car/portrait.h"

#include <algorithm>
#include <cmath>

#include "kit/cards.h"

namespace {

constexpr Vec3 eye{6.6f, 2.35f, -6.4f}, target{0, 0.33f, -0.22f};
constexpr float focalLength = 2150;  // pixels
const Vec3 ahead = (target - eye).Normalized(), across = Cross(Vec3{0, 1, 0}, ahead).Normalized(),
           upward = Cross(ahead, across);

// The point's place in the portrait: x and y in pixels, z its nearness in 1/m.
Vec3 Project(const Vec3& point) {
    // The target lands on the picture's middle, 560, 280. It is 9.26 m from the eye, so a metre
    // across there takes 2150 / 9.26 = 232 pixels. Points must lie in front of the eye, or the
    // division below fails.
    const Vec3 seen = point - eye;
    const float nearness = 1 / Dot(seen, ahead);
    return {Portrait::width / 2 + Dot(seen, across) * nearness * focalLength,
            Portrait::height / 2 - Dot(seen, upward) * nearness * focalLength, nearness};
}

// Calls `visit` with each covered pixel's index and the weights of the corners there.
template <class Visit>
void Rasterize(const Vec3& a, const Vec3& b, const Vec3& c, Visit visit) {
    // Twice the signed area. Dividing by it makes the weights positive inside whichever way the
    // corners run, and makes them add up to 1.
    const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
    if (area == 0) return;
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    for (int y = std::max(int(top), 0); y <= std::min(int(bottom), Portrait::height - 1); ++y) {
        for (int x = std::max(int(left), 0); x <= std::min(int(right), Portrait::width - 1); ++x) {
            const auto weigh = [&](const Vec3& from, const Vec3& to) {
                return ((to.x - from.x) * (float(y) - from.y) - (to.y - from.y) * (float(x) - from.x)) / area;
            };
            const Vec3 weights{weigh(b, c), weigh(c, a), weigh(a, b)};
            if (weights.x >= 0 && weights.y >= 0 && weights.z >= 0)
                visit(size_t(y * Portrait::width + x), weights);
        }
    }
}

Paint Shade(const Paint& paint, Vec3 normal, float gloss) {
    static const Vec3 lamp = Vec3{0.55f, 0.8f, -0.15f}.Normalized(), halfway = (lamp - ahead).Normalized();
    // The margin of 0.2 spares blended normals that point slightly away near the car's outline.
    if (Dot(normal, ahead) > 0.2f) normal = -normal;  // a face seen from behind, as in the cockpit
    // A face that looks straight up gets 0.62 + 0.2 + 0.41 = 1.23, one that looks straight down
    // 0.42.
    const float light = 0.62f + 0.2f * normal.y + 0.5f * std::max(Dot(normal, lamp), 0.0f);
    const float highlight = 0.5f * std::pow(std::max(Dot(normal, halfway), 0.0f), 60.0f);
    const float rim = 0.3f * std::pow(1 - std::fabs(Dot(normal, ahead)), 4.0f);
    return Mix(paint * light, colour::white, gloss * (highlight + rim));
}

}  // namespace

void Portrait::Add(const MeshBuilder& mesh, const Vec3& place) {
    mesh.VisitTriangles([&](const std::string& material, const Corner& a, const Corner& b, const Corner& c) {
        const MaterialLook& look = looks.at(material);
        // Such materials leave neither colour nor shadow.
        if (look.blended || look.drawnInto) return;
        const auto inAir = [&](const Corner& corner) { return Project(corner.position + place); };
        const auto onGround = [&](const Corner& corner) {
            return Project({corner.position.x + place.x, 0, corner.position.z + place.z});
        };
        Rasterize(onGround(a), onGround(b), onGround(c),
                  [&](size_t i, const Vec3&) { pixels[i].shadowed = true; });
        const Vec3 nearnesses{inAir(a).z, inAir(b).z, inAir(c).z};
        Rasterize(inAir(a), inAir(b), inAir(c), [&](size_t i, const Vec3& w) {
            Pixel& pixel = pixels[i];
            // Nearness, unlike depth, is linear across the screen, so the corners' weights give it
            // exactly. Empty pixels hold 0 and take the first surface; at a tie the earlier one
            // stays.
            if (Dot(w, nearnesses) <= pixel.nearness) return;
            // This points into the caller's material table, which must outlive the portrait.
            pixel.look = &look;
            pixel.nearness = Dot(w, nearnesses);
            pixel.uv = {Dot(w, Vec3{a.uv.u, b.uv.u, c.uv.u}), Dot(w, Vec3{a.uv.v, b.uv.v, c.uv.v})};
            pixel.normal = (a.normal * w.x + b.normal * w.y + c.normal * w.z).Normalized();
        });
    });
}

// The shadow on the ground, blurred by running means, twice along each axis.
const std::vector<float>& Portrait::GetShadow() {
    if (!shadow.empty()) return shadow;
    for (const Pixel& pixel : pixels) shadow.push_back(pixel.shadowed);
    for (const auto& [stride, reach] : {std::pair(1, 20), {width, 7}, {1, 20}, {width, 7}}) {
        const std::vector<float> sharp = shadow;
        const int count = width * height;
        const auto at = [&](int i) { return i >= 0 && i < count ? sharp[size_t(i)] : 0; };
        for (int start = 0; start < stride; ++start) {
            float sum = 0;
            for (int i = start - reach * stride; i < count; i += stride) {
                // The sum covers `reach` pixels to either side, and each step adds one pixel and
                // drops one. It starts `reach` steps early to fill up, and reads from the copy
                // because `shadow` is being overwritten.
                sum += at(i + reach * stride) - at(i - (reach + 1) * stride);
                if (i >= 0) shadow[size_t(i)] = sum / float(2 * reach + 1);
            }
        }
    }
    return shadow;
}

Picture Portrait::Develop(const std::string& folder, const std::string& livery) {
    constexpr std::string_view defaultLivery = "WREN_07";
    std::map<const MaterialLook*, Picture> textures;
    const auto getTexture = [&](const MaterialLook& look) -> Picture& {
        if (const auto known = textures.find(&look); known != textures.end()) return known->second;
        std::string file = look.texture;
        // With the livery WREN_11, a name that begins with WREN_07 begins with WREN_11 instead;
        // other textures are shared by all liveries.
        if (file.starts_with(defaultLivery)) file.replace(0, defaultLivery.size(), livery);
        if (look.frames > 1) file.insert(file.find('.'), "00");
        return textures.emplace(&look, LoadPicture(folder + '\\' + file)).first->second;
    };

    Picture picture(width, height);
    const std::vector<float>& darkness = GetShadow();
    for (size_t i = 0; i < pixels.size(); ++i) {
        const Pixel& pixel = pixels[i];
        Paint& out = picture.At(int(i % width), int(i / width));
        // Running sums can leave tiny remainders, so very faint shadow counts as none.
        out = {0, 0, 0.02f, darkness[i] > 0.002f ? 0.75f * darkness[i] : 0};
        if (!pixel.look) continue;
        Picture& texture = getTexture(*pixel.look);
        // Textures repeat: -0.25 becomes 0.75, which is texel 192 of 256. The limit catches
        // fractions that round up to 1.
        const auto texel = [](float at, int size) {
            return std::min(int((at - std::floor(at)) * float(size)), size - 1);
        };
        const Paint paint =
            texture.At(texel(pixel.uv.u, texture.Width()), texel(pixel.uv.v, texture.Height()));
        const auto tint = [&](int shift) { return float(pixel.look->color >> shift & 0xFF) / 255; };
        out = Shade({paint.r * tint(16), paint.g * tint(8), paint.b * tint(0)}, pixel.normal,
                    pixel.look->shader == "L2PAINTT0" ? 1 : 0.3f);
    }
    return picture;
}
