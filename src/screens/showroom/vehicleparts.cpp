#include "screens/showroom/vehicleparts.h"

#include "collision/objects/instancevertices.h"
#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/shaders/shader.h"
#include "scene/scene.h"
#include "vehicledata/upgrades/vehicleupgrades.h"
#include "world/vehiclegraphics/tyredeformation.h"
#include "world/vehiclegraphics/vehiclepart.h"

namespace {

constexpr struct Wheel {
    std::string_view tyre, spindle;
    float roll;  // rad
} wheelParts[] = {{"LFTIRE", "LFSPINDLE", 0.041f},
                  {"RFTIRE", "RFSPINDLE", -0.041f},
                  {"LRTIRE", "LRSPINDLE", 0.016f},
                  {"RRTIRE", "RRSPINDLE", -0.016f}};

Instance* FindPart(const Instance& vehicle, std::string_view name) {
    return vehicle.scene->FindInstance(name, &vehicle);
}

Instance* FindNumbered(const Instance& vehicle, std::string_view name, int number) {
    return FindPart(vehicle, FormatText("%s_%d", UpperCase(name).c_str(), number));
}

// Finds a part of a wheel by its number. The name of the first one may lack it.
Instance* FindWheelPart(const Instance& vehicle, std::string_view name, int number) {
    Instance* numbered = FindNumbered(vehicle, name, number);
    return numbered || number > 0 ? numbered : FindPart(vehicle, name);
}

// The ground is far below, so that nothing flattens the tyre.
void SetTyreShaderConstants(VertexShader&, View*, MeshPart*) {
    constexpr float registers[][4] = {{1, 0, 0, 0},
                                      {0, 1, 0, 0},
                                      {0, 0, 1, 0},
                                      {0, 0, 0, 1},
                                      {0, 1, 0, -100},
                                      {0, 0.2f, 0.3f, 0.3f},
                                      {0, 0, 1.f / 62, 0.001f},
                                      {1e-18f, 0.9f, 0.9f, 8},
                                      {1, 127, 32, 512},
                                      {8388608, 16384, 32, 16},
                                      {2, 2, 2, 2}};
    SetVertexShaderConstants(TyreDeformation::firstRegister, &registers[0][0], int(std::size(registers)));
}

void PrepareTyre(Instance& tyre, float roll) {
    tyre.SetTextureAnimationFrame(0);
    tyre.SetOrientation({0, 0, roll});
    for (const auto& mesh : tyre.meshes) {
        mesh->SetAllVertexColors(0);  // no vertex has a sample of the tread
        mesh->flags &= ~Mesh::verticesReady;
    }
    const Shader* shader = renderDevice->FindShader(TyreDeformation::shaderName, false);
    // A session that goes on behind the menus has set the shader up already, and in a way that leaves these
    // tyres as they are.
    if (const ShaderPass* pass = shader ? shader->GetPass(0) : nullptr;
        pass && pass->vertex && !pass->vertex->callback)
        pass->vertex->SetCallback(pass->vertex->constants | userDefinedConstants, SetTyreShaderConstants);
}

// The instances of an upgrade type are numbered from 1, or from 0 when its base level names a mesh for them,
// too.
int GetFirstNumber(const UpgradeType& type, std::string_view instance) {
    const auto namesMesh = [&](const UpgradeToken& token) {
        return ContainsNoCase(token.name, instance) && ContainsNoCase(token.value, ".gmt");
    };
    return !type.levels.empty() && std::ranges::any_of(type.levels.front().tokens, namesMesh) ? 0 : 1;
}

void PlaceSpindlesAt(const Instance& vehicle, std::string_view tyreName, const Vec3& position) {
    for (const Wheel& wheel : wheelParts)
        if (TextEqualNoCase(wheel.tyre, tyreName))
            for (int i = 0; Instance* spindle = FindNumbered(vehicle, wheel.spindle, i); ++i)
                spindle->SetPosition(position);
}

}  // namespace

void PrepareWheels(Instance& vehicle) {
    Vec3 sum;
    int count = 0;
    for (const Wheel& wheel : wheelParts)
        for (int i = 0; Instance* tyre = FindWheelPart(vehicle, wheel.tyre, i); ++i) {
            PrepareTyre(*tyre, wheel.roll);
            sum += tyre->GetPosition(), ++count;
            if (Instance* spindle = FindWheelPart(vehicle, wheel.spindle, i))
                spindle->SetPosition(tyre->GetPosition());
        }
    if (count < 2) return;
    const Vec3 centre{sum.x / float(count), 0, sum.z / float(count)};
    TranslateInstanceVertices(vehicle, centre);
    for (const auto& child : vehicle.children) child->Move(-centre);
}

void ShowInstalledParts(Instance& vehicle, const VehicleUpgrades& upgrades, const UpgradeList& installed) {
    for (const UpgradeType& type : upgrades.types) {
        const int level = installed.GetLevel(type.name);
        for (const std::string& name : type.instances)
            for (int i = GetFirstNumber(type, name); Instance* part = FindNumbered(vehicle, name, i); ++i) {
                if (i != level) {
                    part->Hide();
                    continue;
                }
                part->SetVisibility(1, 1, true);
                PlaceSpindlesAt(vehicle, name, part->GetPosition());
            }
    }
}

void HideCockpit(Instance& vehicle) {
    for (const std::string_view name : {"COCKPIT", "MIRROR"})
        if (Instance* part = FindPart(vehicle, name)) part->Hide();
}

void StandOnFloor(Instance& vehicle) {
    MeshBounds bounds = ComputeMeshBounds(vehicle);
    for (const auto& child : vehicle.children)
        if (child->IsVisible()) AddPartToBounds(*child, bounds);
    if (bounds.IsEmpty()) return;
    const Vec3 position = vehicle.GetPosition();
    vehicle.SetPosition({position.x, -bounds.minimum.y, position.z});
}

void CentreSteering(Instance& vehicle) {
    const Instance* arms = FindPart(vehicle, "ARMS");
    if (!arms || arms->meshes.empty()) return;
    if (Animation* steering = arms->meshes.front()->FindAnimation("CATSTEER"))
        steering->SetTime(steering->GetLength() / 2);
}
