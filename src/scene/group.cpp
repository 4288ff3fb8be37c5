#include "scene/group.h"

#include "foundation/containers.h"
#include "foundation/text.h"
#include "scene/scene.h"

Group::Group(Scene& owner) : scene(owner) {}
Group::~Group() { ReleaseInstances(); }

void Group::SetName(std::string_view text, int32_t kind) {
    name = UpperCase(text.substr(0, 31));
    type = kind;
}

void Group::AddName(std::vector<std::string>& names, std::string_view text) {
    text = text.substr(0, 63);
    if (std::find(names.begin(), names.end(), text) == names.end()) names.emplace_back(text);
}

void Group::AddInstance(Instance& instance) {
    if (instance.parent) return;  // a child stays with its parent, and is drawn with it
    if (std::unique_ptr<Instance> owned = scene.TakeInstance(&instance))
        instances.push_back(std::move(owned));
}

void Group::AddLight(Light& light) { AddOnce(lights, &light); }

void Group::ResolveInstances() {
    std::erase_if(instanceNames, [&](const std::string& wanted) {
        Instance* const instance = scene.FindInstance(wanted);
        if (instance) AddInstance(*instance);
        return instance != nullptr;
    });
}

void Group::ResolveLights() {
    std::erase_if(lightNames, [&](const std::string& wanted) {
        Light* const light = scene.FindLight(wanted);
        if (light) AddLight(*light);
        return light != nullptr;
    });
}

void Group::ResolveGroups(std::vector<std::string>& names, std::vector<Group*>& groups) {
    std::erase_if(names, [&](const std::string& wanted) {
        Group* const group = scene.FindGroup(wanted);
        if (group) AddOnce(groups, group);
        return group != nullptr;
    });
}
void Group::ResolveLinks() { ResolveGroups(linkNames, links); }
void Group::ResolveAdjacents() { ResolveGroups(adjacentNames, adjacents); }

void Group::ComputeBounds() {
    std::vector<Vec3d> points;
    for (const auto& instance : instances)
        for (const auto& mesh : instance->meshes)
            for (const MeshVertex& vertex : mesh->vertices)
                points.emplace_back(instance->IsMoveable()
                                        ? TransformPoint(vertex.position, instance->worldMatrix)
                                        : vertex.position);
    if (points.empty()) return;
    const OrientedBox box(points);
    centre = box.centre;
    for (int i = 0; i < 8; ++i) corners[i] = box.Corner(i & 1, i & 2, i & 4);
    double squared = 0;
    for (const Vec3d& point : points) squared = std::max(squared, (point - Vec3d(centre)).LengthSquared());
    radius = float(std::sqrt(squared));
    for (int i = 0; i < 6; ++i) {
        // Each axis of the box has two planes: that of its far side, then that of its near side.
        const bool far = i % 2 == 0;
        const Vec3 normal = Vec3(box.axes.Column(i / 2)) * (far ? 1.0f : -1.0f);
        planes[i] = {normal, -Dot(normal, far ? corners[7] : corners[0])};
    }
}

void Group::ReleaseInstances() {
    instances.clear();
    lights.clear(), links.clear(), adjacents.clear();
}
