#include "scene/renderbucket.h"

#include <bit>

#include "render/shaders/shader.h"
#include "scene/mesh.h"

void InitBucket(RenderBucket& bucket, int n) {
    using enum RenderBucket::Order;
    struct Use {
        int number;
        RenderBucket::Order order;
        bool feedsPrePass;
    };
    static constexpr Use uses[] = {
        {RenderPass::sky, nearestFirst, false},
        {RenderPass::blendedSky, farthestFirst, false},
        {RenderPass::solid, nearestFirst, true},
        {RenderPass::alphaTested, farthestFirst, true},
        {RenderPass::alternate, nearestFirst, true},
        {RenderPass::alternateBlended, farthestFirst, false},
        {RenderPass::blendedSolid, farthestFirst, true},
        {RenderPass::blended, farthestFirst, false},
        {RenderPass::fading, nearestFirst, false},
        {RenderPass::fadingBlended, farthestFirst, false},
        {RenderPass::screenReading, nearestFirst, false},
    };
    bucket.number = n;
    for (const Use& use : uses)
        if (use.number == n) bucket.order = use.order, bucket.feedsPrePass = use.feedsPrePass;
}

void RenderBucket::Add(Mesh& mesh, const Vec3* eye) {
    if (eye) mesh.eyeDistance = DistanceSquared(mesh.worldCentre, *eye);
    meshes.push_back({mesh.eyeDistance, &mesh});
}

// Fewer than three meshes stay in the order in which they came.
void RenderBucket::Sort() {
    if (meshes.size() < 3 || order == Order::none) return;
    // Distances are not negative, and the bits of such floats order as they do. Radix sort, 11 bits a round.
    constexpr int rounds = 3, bits = 11, slots = 1 << bits;
    const uint32_t flip = order == Order::nearestFirst ? 0 : 0xFFFFFFFF;
    const auto key = [&](const Item& item) { return std::bit_cast<uint32_t>(item.distance) ^ flip; };
    if (meshes.size() < 64) {  // by insertion: the library's stable sort would allocate
        for (auto item = meshes.begin(); item != meshes.end(); ++item)
            std::rotate(std::ranges::upper_bound(meshes.begin(), item, key(*item), {}, key), item, item + 1);
        return;
    }
    uint32_t starts[rounds][slots] = {};
    for (const Item& item : meshes)
        for (int round = 0; round < rounds; ++round) ++starts[round][key(item) >> round * bits & (slots - 1)];
    scratch.resize(meshes.size());
    for (int round = 0; round < rounds; ++round) {
        uint32_t sum = 0;
        for (uint32_t& start : starts[round]) sum += std::exchange(start, sum);
        for (const Item& item : meshes)
            scratch[starts[round][key(item) >> round * bits & (slots - 1)]++] = item;
        meshes.swap(scratch);
    }
}

void RenderBucket::Remove(const Mesh* mesh) {
    std::erase_if(meshes, [&](const Item& item) { return item.mesh == mesh; });
}

void PassList::Add(MeshPart& part, float distance) {
    const size_t n = size_t(number);
    if (!part.shader->listed[n]) {
        part.shader->listed[n] = true;
        shaders.push_back(part.shader);
    }
    Material::Pass& pass = part.material->passes[n];
    if (!pass.listed) {
        pass.listed = true;
        part.shader->passMaterials[n].push_back(part.material);
    }
    pass.nearest = std::min(pass.nearest, distance);
    pass.parts.push_back(&part);
}

void PassList::Clear() {
    const size_t n = size_t(number);
    for (Shader* shader : shaders) {
        for (Material* material : shader->passMaterials[n]) {
            Material::Pass& pass = material->passes[n];
            pass.parts.clear();
            pass.listed = false;
            pass.nearest = 1e12f;
        }
        shader->passMaterials[n].clear();
        shader->listed[n] = false;
    }
    shaders.clear();
}
