// A named group of a scene file: instances that move out of the scene's lists into it, lights, and linked and
// adjacent groups.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "scene/boundingbox.h"

class Instance;
class Light;
class Scene;

class Group {
  public:
    enum Type : int32_t { plain = 0, storage = 64, instanceGroup = 128 };

    explicit Group(Scene& owner);
    ~Group();
    Group(const Group&) = delete;
    Group& operator=(const Group&) = delete;

    int32_t type = plain;
    std::string name;  // upper case
    float radius = 0;
    Vec3 corners[8];
    Vec3 centre;
    Plane planes[6];
    std::vector<std::string> instanceNames, lightNames, linkNames, adjacentNames;  // names not looked up yet
    std::vector<std::unique_ptr<Instance>> instances;
    std::vector<Light*> lights;
    std::vector<Group*> links, adjacents;

    void SetName(std::string_view text, int32_t kind);
    void AddInstanceName(std::string_view text) { AddName(instanceNames, text); }
    void AddLightName(std::string_view text) { AddName(lightNames, text); }
    void AddLinkName(std::string_view text) { AddName(linkNames, text); }
    void AddAdjacentName(std::string_view text) { AddName(adjacentNames, text); }

    void AddInstance(Instance& instance);
    void AddLight(Light& light);

    void ResolveInstances();
    void ResolveLights();
    void ResolveLinks();
    void ResolveAdjacents();
    void ComputeBounds();
    void ReleaseInstances();

  private:
    static void AddName(std::vector<std::string>& names, std::string_view text);
    void ResolveGroups(std::vector<std::string>& names, std::vector<Group*>& groups);

    Scene& scene;
};
