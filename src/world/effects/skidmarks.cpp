// Marks that tyres leave on the road, and vehicles on walls, piece by piece.
#include "world/effects/effectsclock.h"
#include "world/effects/reaction.h"
#include "world/effects/smokeandskids.h"
#include "world/specialfx.h"

namespace {

// Lays tyre and wall marks as quads whose corners are written once, when the piece is taken from
// the ring. `UpdateSkids` remembers the last edge of each wheel and joins it to the present one,
// so that successive pieces share an edge. Wet marks also store the opacity of both ends, from
// which the update pass fades them.
float GetOpacity(uint32_t color) { return float(color >> 24) / opaqueMark; }

}  // namespace

ReactionParticle& Reaction::TakeMark() {
    ReactionParticle& particle = AcquireParticle();
    particle.birth = GetEffectsTime();
    // Age does not end a mark; `AddSkidQuad` sets a nearer end for wet ones.
    particle.death = std::numeric_limits<double>::infinity();
    return particle;
}

void Reaction::AddSkidQuad(const SkidEnd& front, const SkidEnd& rear) {
    if (particles.empty()) return;
    ReactionParticle& particle = TakeMark();
    if (type == RT_WETSKID) {
        particle.death = particle.birth + duration;
        particle.frontOpacity = GetOpacity(front.color);
        // The rear edge was the front of the piece before, which has begun to fade, so one step of
        // fading is taken off to hide the seam.
        particle.rearOpacity =
            std::clamp(GetOpacity(rear.color) - GetEffectsStep() * inverseDuration, 0.f, 1.f);
    }
    system->SetVertex(particle.index, 0, rear.centre + rear.half, rear.color);
    system->SetVertex(particle.index, 1, front.centre + front.half, front.color);
    system->SetVertex(particle.index, 2, front.centre - front.half, front.color);
    system->SetVertex(particle.index, 3, rear.centre - rear.half, rear.color);
}

void Reaction::AddWallMark(const Vec3& position, const Vec3& normal, float opacity) {
    if (particles.empty()) return;
    const int32_t index = TakeMark().index;
    // The helper must not be parallel to the normal, or the cross product would vanish; on floors
    // and ceilings the x axis serves.
    const Vec3 helper = std::abs(normal.y) > 0.99f ? Vec3{1, 0, 0} : Vec3{0, 1, 0};
    const Vec3 along = Cross(helper, normal).Normalized();
    const Vec3 u = along * (scale.x / 2), v = Cross(normal, along).Normalized() * (scale.y / 2);
    const uint32_t color = WhiteWithAlpha(opacity * opaqueMark);
    for (int corner = 0; const Vec3& offset : {u + v, u - v, -u - v, v - u})
        system->SetVertex(index, corner++, position + offset, color);
}

void SpecialFX::UpdateSkids(WheelSkids& wheel, const TerrainMaterial& ground, const Vec3& point,
                            const Vec3& normal) {
    constexpr float shortest = 0.1f, longest = 20;                           // m, length of a piece
    constexpr float strongest[] = {opaqueMark, opaqueMark, opaqueMark / 4};  // by the kind of mark
    const Vec3 moved = point - wheel.lastCentre;
    const float length = moved.Length();
    // The last edge stays as it is, so short moves add up: three of 0.04 m in a line give a piece
    // of 0.12 m.
    if (length <= shortest) return;

    // With a unit normal at right angles to the movement, the product is as long as `moved`, so
    // the division leaves `halfWidth`.
    const Vec3 half = Cross(normal, moved) * (wheel.halfWidth / length);
    std::array<uint32_t, WheelSkids::kinds> colors;
    colors.fill(WhiteWithAlpha(0));
    // A jump of 20 m or more lays nothing, but the edge below still moves on with an alpha of 0,
    // so no mark spans the gap.
    if (length < longest && AreEffectsLaid())
        for (const int index : ground.reactions) {
            Reaction& reaction = reactions[size_t(index)];
            if (reaction.type < RT_SKID || reaction.type > RT_WETSKID) continue;
            // Relies on the three kinds of skid standing together in the enum, in the order of
            // `WheelSkids`.
            const auto kind = size_t(reaction.type - RT_SKID);
            colors[kind] = WhiteWithAlpha(wheel.opacities[kind] * strongest[kind]);
            // One visible end is enough, which lets a mark fade in or out along a piece.
            if ((colors[kind] | wheel.lastColors[kind]) >> 24 != 0)
                reaction.AddSkidQuad({point, half, colors[kind]},
                                     {wheel.lastCentre, wheel.lastHalf, wheel.lastColors[kind]});
        }
    wheel.lastCentre = point, wheel.lastHalf = half, wheel.lastColors = colors;
}

void SpecialFX::AddWallSkid(const Vec3& position, const Vec3& normal, float opacity) {
    constexpr float lift = 0.02f;  // m, so that the wall does not show through
    if (wallSkid) wallSkid->AddWallMark(position + normal * lift, normal, opacity);
}
