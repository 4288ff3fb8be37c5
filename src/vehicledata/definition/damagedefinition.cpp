#include "vehicledata/definition/damagedefinition.h"

#include "foundation/keywordfile.h"
#include "foundation/text.h"
#include "foundation/units.h"
#include "tyre/rigidring/rigidringtire.h"
#include "tyre/tiremanager.h"

namespace {

void ReadMassInertia(KeywordFile& file, const std::string& name, PartMassInertia& part) {
    file.Floats(name + "MassInertia", part.mass, part.inertia[0], part.inertia[1], part.inertia[2]);
    file.Floats(name + "CollParams", part.collision);
}

void ReadPart(KeywordFile& file, const std::string& name, DetachablePart& part) {
    if (!StartsWithNoCase(file.Key(), name)) return;
    file.Floats(name + "Detach", part.Detach);
    file.Floats(name + "Random", part.Random);
    file.Floats(name + "Pos", part.Pos);
    ReadMassInertia(file, name, part.massInertia);
}

void ReadInstance(KeywordFile& file, std::string_view key, std::string& name) {
    if (file.Quoted(key, name)) name.resize(std::min<size_t>(name.size(), 31));
}

// Reads a key with two names, of which the first is kept, in upper case.
void ReadInstancePair(KeywordFile& file, std::string_view key, std::string& name) {
    std::string text;
    if (!file.Quoted(key, text)) return;
    name = UpperCase(TrimBlanks(std::string_view(text).substr(0, text.find(','))));
    name.resize(std::min<size_t>(name.size(), 31));
}

void ReadLine(KeywordFile& file, DamageDefinition& damage) {
    file.Floats("RadiusAdd", damage.RadiusAdd);
    file.Floats("RadiusMult", damage.RadiusMult);
    file.Floats("RadiusMax", damage.RadiusMax);
    file.Floats("Engine", damage.Engine);
    file.Floats("AeroDiv", damage.AeroDiv);
    file.Floats("AeroMin", damage.AeroMin);
    file.Floats("VertMult", damage.VertMult);
    ReadPart(file, "FrontWing", damage.frontWing);
    ReadPart(file, "RearWing", damage.rearWing);
    file.Floats("TireCutDull", damage.TireCutDull);
    file.Floats("TireCutSharp", damage.TireCutSharp);
    file.Floats("WheelBend", damage.WheelBend);
    file.Floats("WheelDetach", damage.WheelDetach);
    file.Floats("WheelRandom", damage.WheelRandom);
    for (size_t i = 0; i < damage.wheels.size(); ++i)
        ReadMassInertia(file, "Wheel" + std::to_string(i), damage.wheels[i]);
    constexpr const char* corners[] = {"FLSuspIns", "FRSuspIns", "RLSuspIns", "RRSuspIns"};
    for (size_t i = 0; i < std::size(corners); ++i)
        ReadInstance(file, corners[i], damage.suspensionInstances[i]);
    for (size_t i = 0; i < damage.parts.size(); ++i)
        ReadPart(file, "Part" + std::to_string(i), damage.parts[i]);
    ReadInstancePair(file, "RadiatorCoverInstance", damage.RadiatorCoverInstance);
    ReadInstancePair(file, "DeactivateInstance", damage.DeactivateInstance);
    ReadInstancePair(file, "ActivateInstance", damage.ActivateInstance);
    file.Floats("WallSkidThresh", damage.WallSkidThresh);
}

// The tyre brand that the vehicle file itself names, even on a track that demands another one.
const TireBrand* FindNamedBrand(std::string_view vehicleFile, std::string_view qualifier) {
    std::string brandName;
    KeywordFile file;
    if (file.Open(vehicleFile)) {
        file.SetQuiet(true);
        bool general = false;
        while (file.NextLine()) {
            if (file.Text().starts_with('[')) general = file.Contains("[GENERAL]");
            if (general) file.Quoted("TireBrand", brandName);
        }
    }
    if (EndsWithNoCase(brandName, ".tbc")) brandName.resize(brandName.size() - 4);
    return tireManager.FindBrand(std::string(StripToFolder(vehicleFile)) + brandName, qualifier);
}

}  // namespace

bool ReadDamageFile(std::string_view fileName, DamageDefinition& damage) {
    KeywordFile file;
    if (!file.Open(fileName)) return false;
    while (file.NextLine()) {
        if (file.Contains("[PHYSICAL]"))
            while (file.NextKeyLine()) ReadLine(file, damage);
        else
            file.ReportIfCutOff();
    }
    return true;
}

std::array<WheelCollisionProfile, 4> ReadWheelCollisionProfiles(std::string_view vehicleFile,
                                                                std::string_view qualifier) {
    std::array<WheelCollisionProfile, 4> profiles;
    const TireBrand* brand = FindNamedBrand(vehicleFile, qualifier);
    const TireCompound* compound = brand ? brand->GetCompound(0) : nullptr;
    for (size_t w = 0; compound && w < profiles.size(); ++w) {
        const TireParameters& parameters = compound->wheels[w];
        WheelCollisionProfile& profile = profiles[w];
        profile.rimSize = float(parameters.Rim[0]);
        profile.radius = float(parameters.Radius);
        RigidRingTire tire;
        tire.LoadFromFile(nullptr, brand->GetTgmPath(parameters), parameters.Radius, 1, 0.5, 200000,
                          parameters.OptimumTemp + celsiusZero);
        if (!tire.IsLoaded()) continue;  // without a tyre the wheel is plainly round
        profile.radius = float(tire.GetRadius());
        profile.count = 72;
        for (int k = 0; k < 7; ++k) {
            const RigidRingTire::ProfilePoint point = tire.GetProfilePoint(k);
            profile.points.push_back({float(point.lateral), float(point.radial)});
        }
    }
    return profiles;
}
