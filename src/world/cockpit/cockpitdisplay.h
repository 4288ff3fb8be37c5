// The instruments of a cockpit: needles, readouts and a display that are drawn into the textures of its
// materials, and lights that change their materials' frames.
#pragma once

#include <array>
#include <vector>

#include "world/cockpit/cockpitinfo.h"
#include "world/cockpit/gauges.h"
#include "world/cockpit/onboardpages.h"

class Instance;
class Material;
class Mesh;
class VehicleSlot;

class CockpitDisplay {
  public:
    void Setup(const CockpitInfo& info, Instance& body);
    [[nodiscard]] bool IsSetUp() const { return isSetUp; }
    void Update(const VehicleSlot& slot);  // each frame, of the viewed vehicle
    void Clear() const;                    // restores the textures, which other vehicles may share
    void ResetPeaks();
    void Release() { *this = {}; }

  private:
    struct Dial {
        OwnedTexture face;  // kept alive: another vehicle's texture may have this name
        NeedleGauge needle;
    };
    struct Readout {
        Texture* target = nullptr;
        OwnedFont font;
        FlatPoint scale{1, 1};
        uint32_t colour = opaqueWhite;

        TextPen GetPen() const { return {font.get(), scale.x, scale.y, target}; }
    };
    struct Light {
        Mesh* mesh;
        const Material* material;
        int number;
    };
    using Materials = std::vector<const Material*>;  // by number; null where the model lacks it

    void SetUpDials(const CockpitInfo& info);
    void SetUpReadouts(const CockpitInfo& info, Instance& body);
    void SetUpLights(const CockpitInfo& info, Instance& body);
    static void FindLights(Instance& instance, const Materials& materials, std::vector<Light>& lights);
    void Print(CockpitInfo::Readout readout, std::string_view text) const;
    void DrawReadouts(const VehicleSlot& slot) const;
    void DrawDials();
    void UpdateLights(bool withStatus, bool withRevs) const;
    static void SwitchLights(const std::vector<Light>& lights, uint32_t pattern);

    bool isSetUp = false;
    std::array<Dial, CockpitInfo::gaugeCount> dials;
    std::array<Readout, CockpitInfo::lcd + 1> readouts;
    std::vector<Light> rpmLights, statusLights;
    OnboardPages pages;
};
