// Liveries: each slot gets its own copies of the materials that can be painted, with the textures of its
// skin.
#pragma once

#include <array>
#include <string>
#include <string_view>

class Instance;
class VehicleSlot;
struct VehicleEntry;

struct SkinKind {
    enum : int {
        body = 0,
        steeringWheel = 8,
        helmet = 12,
        firstOfPitCrew = 13,
        firstExtra = 17,
        pitBox = 27,
        count = 28,
        ofVehicle = 28,  // all but the pit box
    };
};
using SkinNames = std::array<std::string, SkinKind::count>;

void NameVehicleMaterials(int slot);  // gives the materials that were loaded last the slot's suffix
// Puts the slot's skins on the materials whose names end in `suffix`; without one, on the slot's own
// materials.
void ApplyVehicleSkins(VehicleSlot& slot, int kind = SkinKind::ofVehicle, std::string_view suffix = {});
// Paints only materials that the owner uses; without an owner, any. Returns the body's texture, below the
// vehicle's folder.
std::string LoadVehicleSkins(const VehicleEntry& entry, const SkinNames& skins, std::string_view suffix,
                             const Instance* owner, int kind);
void LoadShowroomSkins(int catalogueIndex, const SkinNames& skins, const Instance* owner);
