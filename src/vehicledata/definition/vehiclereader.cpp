// Reads vehicle files and setup files, section by section. The larger groups of sections have source files of
// their own.
#include "vehicledata/definition/vehicledefinition.h"

#include "ai/path/aidatabase.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/contentfile.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "tyre/tiremanager.h"
#include "vehicledata/definition/vehiclereader.h"

namespace {

// Sections in which a vehicle file may describe bodies and joints, as prototype cars need them. They are read
// elsewhere.
constexpr std::string_view mechanismSections[] = {
    "[SYSTEMPARAMETERS]",   "[RIGIDBODY]", "[CONSTRAINT]",           "[TESTINGCONSTRAINT]",
    "[DISABLEDCONSTRAINT]", "[SUBSYSTEM]", "[RIGIDBODYGRAPHICSREP]", "[CONSTRAINTGRAPHICSREP]"};

// Has to be the same in all builds that play together.
constexpr int32_t tireIdentityAddend = 0x51ab;

bool IsRestrictorPlateTrack() {
    const std::optional<std::string> plate = GetTrackProperty("RestrictorPlate");
    return plate && (TextEqualNoCase(*plate, "true") || TextEqualNoCase(*plate, "yes") ||
                     std::atoi(plate->c_str()) == 1);
}

}  // namespace

// A line is compared with the headers in this order.
const VehicleDefinition::Reader::Section VehicleDefinition::Reader::sections[] = {
    {"[PLUGIN]", false, [](Reader& r) { r.ReadPlugins(); }},
    {"[GENERAL]", true, [](Reader& r) { r.ReadGeneral(); }},
    {"[PITMENU]", false, [](Reader& r) { r.ReadPitMenu(); }},
    {"[AIDPENALTIES]", false, [](Reader& r) { r.ReadAidPenalties(); }},
    {"[FRONTWING]", false, [](Reader& r) { r.ReadFrontWing(); }},
    {"[LEFTFENDER]", false, [](Reader& r) { r.ReadFender(r.car.leftFender, GarageSetup::LeftFenderFlare); }},
    {"[RIGHTFENDER]", false,
     [](Reader& r) { r.ReadFender(r.car.rightFender, GarageSetup::RightFenderFlare); }},
    {"[REARWING]", false, [](Reader& r) { r.ReadRearWing(); }},
    {"[BODYAERO]", true, [](Reader& r) { r.ReadBodyAero(); }},
    {"[DIFFUSER]", false, [](Reader& r) { r.ReadDiffuser(); }},
    {"[SUSPENSION]", true, [](Reader& r) { r.ReadSuspension(); }},
    {"[CONTROLS]", true, [](Reader& r) { r.ReadControls(); }},
    {"[ENGINE]", true, [](Reader& r) { r.ReadEngineSection(); }},
    {"[DRIVELINE]", true, [](Reader& r) { r.ReadDriveline(); }},
    {"[FRONTLEFT]", true, [](Reader& r) { r.ReadWheel(0); }},
    {"[FRONTRIGHT]", true, [](Reader& r) { r.ReadWheel(1); }},
    {"[REARLEFT]", true, [](Reader& r) { r.ReadWheel(2); }},
    {"[REARRIGHT]", true, [](Reader& r) { r.ReadWheel(3); }},
    {"[BASIC]", false, [](Reader& r) { r.ReadBasic(); }},
};

VehicleDefinition::VehicleDefinition() { undertray.fill({0, 0.1, 0}); }

bool VehicleDefinition::Read(std::string_view fileName, GarageSetup& setup, Mode mode,
                             std::string_view searchBase, std::string_view brandQualifier) {
    const std::string oldQualifier = std::exchange(qualifier, brandQualifier);
    const std::string_view ownFile = searchBase.empty() ? fileName : searchBase;
    if (!Reader(*this, setup, mode, ownFile).Read(fileName)) {
        qualifier = oldQualifier;
        return false;
    }
    if (mode != setupFile) this->fileName = ownFile;
    return true;
}

VehicleDefinition::Reader::Reader(VehicleDefinition& definition, GarageSetup& garageSetup, Mode readMode,
                                  std::string_view searchBase)
    : car(definition),
      setup(garageSetup),
      mode(readMode),
      ownFile(searchBase),
      searchFolder(StripToFolder(searchBase)) {}

bool VehicleDefinition::Reader::Read(std::string_view fileName) {
    if (fileName.empty() || !file.Open(fileName)) return false;
    file.SetName(ownFile);
    if (mode == setupFile && !HasOnlyChoices()) return false;
    if (mode == vehicleFile) setup.Reset();
    file.SetQuiet(mode != vehicleFile);
    restrictorPlate = IsRestrictorPlateTrack() && HasRestrictorPlate();
    while (file.NextLine()) {
        if (ReadSection()) continue;
        if (mode == vehicleFile && file.Text().starts_with('[') &&
            std::ranges::none_of(mechanismSections, [&](auto header) { return file.Contains(header); }))
            file.Report("%s is no section of a vehicle file and is ignored", file.Text().c_str());
        file.ReportIfCutOff();
    }
    if (mode == vehicleFile) ReportMissingSections();
    // The notes are whole only now.
    if (mode == setupFile && notesBegun) setup.notes = UnescapeFileName(setup.notes);
    setup.ApplyRules();
    return file.WereAllFinite() && engineFilesFinite;
}

// A setup file comes from anywhere: it may choose, but not change the car.
bool VehicleDefinition::Reader::HasOnlyChoices() {
    constexpr std::string_view others[] = {
        "NOTES=", "DOWNFORCE=", "BALANCE=", "RIDE=", "GEARING=", "CUSTOM=", "SYMMETRIC="};
    while (file.NextLine()) {
        const std::string& line = file.Text();
        const size_t equals = line.find('=');
        if (equals == std::string::npos || line.substr(0, equals).ends_with("SETTING")) continue;
        if (std::any_of(std::begin(others), std::end(others),
                        [&](auto key) { return line.starts_with(key); }))
            continue;
        TRACE(1, "%s is an illegal .SVM file", file.Name().c_str());
        TRACE(1, "Offending line: %s", line.c_str());
        return false;
    }
    file.Rewind();
    return true;
}

// A car that has no engine for such tracks drives there with its usual one.
bool VehicleDefinition::Reader::HasRestrictorPlate() {
    bool found = false;
    while (!found && file.NextLine()) found = TextEqualNoCase(file.Key(), "RestrictorPlate");
    file.Rewind();
    return found;
}

bool VehicleDefinition::Reader::ReadSection() {
    size_t found = 0;
    while (found < std::size(sections) && !file.Contains(sections[found].header)) ++found;
    if (found == std::size(sections)) return false;
    sectionsRead |= 1u << found;
    sections[found].read(*this);
    return true;
}

void VehicleDefinition::Reader::ReportMissingSections() const {
    for (size_t i = 0; i < std::size(sections); ++i)
        if (sections[i].needed && !(sectionsRead >> i & 1))
            file.Report("No section %s: the car keeps its defaults", sections[i].header);
}

void VehicleDefinition::Reader::Adjustables(std::initializer_list<Adjustable> list) {
    for (const Adjustable& a : list)
        if (setup.general[a.parameter].Read(file, a.name, a.scale)) return;
}

std::string VehicleDefinition::Reader::FindNamedFile(KeywordFile& lines, std::string_view key,
                                                     std::string_view extension) {
    std::string name;
    if (!lines.Quoted(key, name)) return {};
    std::string found = FindContentFileQuietly(searchFolder, name, extension);
    if (found.empty()) lines.Report("Could not find %s", name.c_str());
    return found;
}

void VehicleDefinition::Reader::ReadPlugins() {
    while (file.NextKeyLine()) {
        if (std::string text; file.Quoted("Plugin", text)) AddPlugin(text);
        file.Flags("TyreThermalMode", car.TyreThermalMode);
        file.Plain("DifferentialInitialTorque", car.DifferentialInitialTorque);
    }
}

void VehicleDefinition::Reader::AddPlugin(const std::string& text) {
    const auto slot = std::find(car.plugins.begin(), car.plugins.end(), "");
    if (slot == car.plugins.end()) return;
    std::string path = MakePath(Folder::plugins, text);
    if (text.find('.') == std::string::npos) path += ".dll";
    SmartFile test;
    *slot = test.OpenRead(path) ? path : FindContentFile(searchFolder, text, ".DLL");
}

void VehicleDefinition::Reader::ReadGeneral() {
    while (file.NextKeyLine()) {
        if (file.Ints("Rules", car.Rules)) setup.Rules = car.Rules;
        if (int flags = 0; file.Ints("GarageDisplayFlags", flags))
            setup.GarageDisplayFlags = car.GarageDisplayFlags = uint32_t(flags);
        file.Positive().Numbers("Mass", car.Mass);
        file.Numbers("Inertia", car.Inertia);
        if (file.Numbers("CGHeight", car.CGHeight))
            setup.general[GarageSetup::CGHeight].ResetTo(car.CGHeight);
        if (file.Plain("WedgePushrod", car.WedgePushrod)) setup.WedgePushrod = car.WedgePushrod;
        file.Numbers("GraphicalOffset", car.GraphicalOffset);
        ReadUndertray();
        if (file.Quoted("TireBrand", car.TireBrand)) FindTireBrand();
        file.Numbers("FuelTankPos", car.FuelTankPos);
        file.Numbers("FuelTankMotion", car.FuelTankMotion);
        ReadAITuning();
        if (std::string text; file.Quoted("Notes", text)) {
            setup.notes = notesBegun ? setup.notes + text : text;
            notesBegun = true;
        }
        file.Flags("Symmetric", setup.symmetric);
        file.Ints("CollisionBodyChecksum", car.CollisionBodyChecksum);
        if (std::string found = FindNamedFile(file, "DamageFile", ".INI"); !found.empty()) {
            if (mode != references && !ReadDamageFile(found, car.damage))
                TRACE(1, "Could not open %s", found.c_str());
            car.damageFile = found;
        }
        Adjustables({{GarageSetup::CGHeight, "CGHeight"},
                     {GarageSetup::CGRight, "CGRight"},
                     {GarageSetup::CGRear, "CGRear"},
                     {GarageSetup::Wedge, "Wedge"},
                     {GarageSetup::FrontTireCompound, "FrontTireCompound"},
                     {GarageSetup::RearTireCompound, "RearTireCompound"},
                     {GarageSetup::Fuel, "Fuel"},
                     {GarageSetup::NumPitstops, "NumPitstops"},
                     {GarageSetup::Pitstop1, "Pitstop1"},
                     {GarageSetup::Pitstop2, "Pitstop2"},
                     {GarageSetup::Pitstop3, "Pitstop3"}});
    }
    if (playerFile && playerFile->relativeFuelStrategy) RebasePitFuel();
}

void VehicleDefinition::Reader::ReadUndertray() {
    if (!ContainsNoCase(file.Key(), "Undertray")) return;
    constexpr const char* corners[] = {"FLUndertray", "FRUndertray", "RLUndertray", "RRUndertray"};
    const bool hadBothForms = hasCornerPoints && !car.cornerUndertray;
    for (size_t i = 0; i < std::size(corners); ++i)
        if (file.Numbers(corners[i], car.undertray[i])) hasCornerPoints = true;
    file.Numbers("UndertrayParams", car.UndertrayParams);
    for (size_t i = 0; i < car.undertray.size(); ++i)
        if (file.Numbers(FormatText("Undertray%02zu", i), car.undertray[i])) car.cornerUndertray = false;
    if (hasCornerPoints && !car.cornerUndertray && !hadBothForms)
        file.Report(
            "Beside numbered points the corners of the floor count from the middle of the car as well");
}

void VehicleDefinition::Reader::ReadAITuning() {
    if (!StartsWithNoCase(file.Key(), "AI")) return;
    AITuning& ai = car.ai;
    file.Floats("AISlipReaction", ai.AISlipReaction);
    file.Ints("AIMinPassesPerTick", ai.AIMinPassesPerTick);
    file.Numbers("AIRotationThreshold", ai.AIRotationThreshold);
    file.Numbers("AINegSuspForceMult", ai.AINegSuspForceMult);
    file.Numbers("AIEvenSuspension", ai.AIEvenSuspension);
    file.Numbers("AISpringRate", ai.AISpringRate);
    file.Numbers("AIDamperSlow", ai.AIDamperSlow);
    file.Numbers("AIDamperFast", ai.AIDamperFast);
    file.Numbers("AIDownforceZArm", ai.AIDownforceZArm);
    file.Numbers("AIDownforceBias", ai.AIDownforceBias);
    file.Numbers("AITorqueStab", ai.AITorqueStab);
    file.Numbers("AIFuelMult", ai.AIFuelMult);
    file.Numbers("AIPerfUsage", ai.AIPerfUsage);
    file.Numbers("AITableParams", ai.AITableParams);
}

void VehicleDefinition::Reader::FindTireBrand() {
    const auto find = [this](std::string name) {
        name.resize(std::min<size_t>(name.size(), 63));
        if (EndsWithNoCase(name, ".tbc")) name.resize(name.size() - 4);
        car.TireBrand = searchFolder + name;  // another car's brand may have the same name
        return tireManager.FindBrand(car.TireBrand, car.qualifier);
    };
    const std::string own = car.TireBrand;
    const std::optional<std::string> demanded = GetTrackProperty("TireBrandOverride");
    const auto* brand = demanded ? find(*demanded) : nullptr;
    if (!brand) brand = find(own);  // also where the track demands tyres that the mod does not have
    setup.SetTireBrand(car.TireBrand, car.qualifier);
    if (!brand) {
        file.Report("*.hdv file references unknown tire compound \"%s\"",
                    std::string(GetPathFileName(car.TireBrand)).c_str());
        return;
    }
    for (const GarageSetup::General k : {GarageSetup::FrontTireCompound, GarageSetup::RearTireCompound})
        setup.general[k].SetChoices(int(brand->compounds.size()));
    car.tireFile = brand->Path;
    car.tireFileIdentity = int32_t(uint32_t(brand->Checksum) + uint32_t(tireIdentityAddend));
}

// For a player who plans his stops by the fuel to add: the first choice is then to add none.
void VehicleDefinition::Reader::RebasePitFuel() {
    for (const GarageSetup::General k :
         {GarageSetup::Pitstop1, GarageSetup::Pitstop2, GarageSetup::Pitstop3}) {
        GarageParameter& fuel = setup.general[k];
        fuel.choices += int(std::lrint(std::clamp(fuel.min / std::max(fuel.step, 0.001), 0.0, 1000.0)));
        fuel.min = 0;
    }
}

void VehicleDefinition::Reader::ReadEngineSection() {
    ReadEngine(file, 0);
    const std::optional<std::string> trackFactor = GetTrackProperty("PlayerFuelMult");
    const double fuelPerLap = car.engine.FuelConsumption * car.engine.FuelEstimate *
                              (aiDatabase ? double(aiDatabase->FuelUse) : 0) *
                              (game ? game->FuelMult.load() : 1) *
                              (trackFactor ? std::strtod(trackFactor->c_str(), nullptr) : 1);
    setup.lapsPerFuel = fuelPerLap > 0 ? 1 / fuelPerLap : 0;
}

void VehicleDefinition::Reader::ReadBasic() {
    while (file.NextKeyLine()) {
        constexpr const char* names[] = {"Downforce", "Balance", "Ride", "Gearing"};
        for (size_t i = 0; i < std::size(names); ++i) {
            float& slider = setup.sliders[i];
            if (!file.Floats(names[i], slider) || (slider >= 0 && slider <= 1)) continue;
            file.Report("%s is %g, but the slider goes from 0 to 1", names[i], double(slider));
            slider = std::clamp(slider, 0.f, 1.f);
        }
        file.Flags("Custom", setup.custom);
    }
}
