// Setup files: the choices of a setup as a keyword text file, with their values in comments.
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/dynman.h"
#include "vehicledata/setup/garagesetup.h"
#include "vehicledata/setup/setupselection.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

namespace {

using G = GarageSetup;

struct Entry {
    int number;  // the parameter's, as `GarageSetup` counts them
    const char* name;
};
struct Section {
    const char* header;
    std::vector<Entry> entries;
};

const std::vector<Section>& GetSections() {
    static const std::vector<Section> sections{
        {"[LEFTFENDER]", {{G::LeftFenderFlare, "Fender"}}},
        {"[RIGHTFENDER]", {{G::RightFenderFlare, "Fender"}}},
        {"[FRONTWING]", {{G::FW, "FW"}}},
        {"[REARWING]", {{G::RW, "RW"}}},
        {"[BODYAERO]", {{G::Radiator, "Radiator"}, {G::BrakeDuct, "BrakeDuct"}}},
        {"[SUSPENSION]",
         {{G::FrontAntiSway, "FrontAntiSway"},
          {G::RearAntiSway, "RearAntiSway"},
          {G::FrontToeIn, "FrontToeIn"},
          {G::RearToeIn, "RearToeIn"},
          {G::LeftCaster, "LeftCaster"},
          {G::RightCaster, "RightCaster"},
          {G::LeftTrackBar, "LeftTrackBar"},
          {G::RightTrackBar, "RightTrackBar"},
          {G::Front3rdPacker, "Front3rdPacker"},
          {G::Front3rdSpring, "Front3rdSpring"},
          {G::Front3rdSlowBump, "Front3rdSlowBump"},
          {G::Front3rdFastBump, "Front3rdFastBump"},
          {G::Front3rdSlowRebound, "Front3rdSlowRebound"},
          {G::Front3rdFastRebound, "Front3rdFastRebound"},
          {G::Rear3rdPacker, "Rear3rdPacker"},
          {G::Rear3rdSpring, "Rear3rdSpring"},
          {G::Rear3rdSlowBump, "Rear3rdSlowBump"},
          {G::Rear3rdFastBump, "Rear3rdFastBump"},
          {G::Rear3rdSlowRebound, "Rear3rdSlowRebound"},
          {G::Rear3rdFastRebound, "Rear3rdFastRebound"},
          {G::FrontWheelTrack, "FrontWheelTrack"},
          {G::RearWheelTrack, "RearWheelTrack"}}},
        {"[CONTROLS]",
         {{G::SteerLock, "SteerLock"},
          {G::RearBrake, "RearBrake"},
          {G::BrakePressure, "BrakePressure"},
          {G::HandfrontbrakePress, "HandfrontbrakePress"},
          {G::HandbrakePress, "HandbrakePress"}}},
        {"[ENGINE]",
         {{G::RevLimit, "RevLimit"},
          {G::EngineBoost, "EngineBoost"},
          {G::EngineBrakingMap, "EngineBrakingMap"}}},
    };
    return sections;
}

class SetupWriter {
  public:
    SetupWriter(const GarageSetup& garageSetup, SmartFile& target) : setup(garageSetup), file(target) {}

    void WriteAll() {
        WriteGeneral();
        for (const Section& section : GetSections()) {
            Begin(section.header);
            for (const Entry& entry : section.entries) General(entry.number, entry.name);
            file.Puts("\n");
        }
        WriteDriveline();
        for (int wheel = 0; wheel < 4; ++wheel) WriteWheel(wheel);
        Begin("[BASIC]");
        file.Printf("Downforce=%f\nBalance=%f\nRide=%f\nGearing=%f\nCustom=%d\n\n", double(setup.sliders[0]),
                    double(setup.sliders[1]), double(setup.sliders[2]), double(setup.sliders[3]),
                    setup.custom);
    }

  private:
    void Begin(const char* header) { file.Puts(std::string(header) + "\n"); }
    void General(int k, const char* name) {
        const GarageParameter& parameter = setup.general[size_t(k)];
        // Few cars let these be adjusted: a line is written only for a value other than the default.
        const bool isRare = k >= G::FrontWheelTrack && k <= G::CGHeight;
        if (isRare && parameter.chosen == parameter.defaultChoice) return;
        parameter.WriteLine(file, std::string(name) + "Setting");
    }

    void WriteGeneral() {
        Begin("[GENERAL]");
        constexpr size_t pieceLength = 128;
        const std::string notes = EscapeNotes(setup.notes);
        for (size_t at = 0;; at += pieceLength) {
            const std::string piece = notes.substr(at, pieceLength);
            file.Puts("Notes=\"" + piece + "\"\n");
            if (piece.size() < pieceLength) break;
        }
        file.Printf("Symmetric=%d\n", setup.symmetric);
        for (const Entry& entry :
             {Entry{G::CGRight, "CGRight"}, Entry{G::CGRear, "CGRear"}, Entry{G::Wedge, "Wedge"},
              Entry{G::FrontTireCompound, "FrontTireCompound"},
              Entry{G::RearTireCompound, "RearTireCompound"}, Entry{G::Fuel, "Fuel"},
              Entry{G::NumPitstops, "NumPitstops"}, Entry{G::Pitstop1, "Pitstop1"},
              Entry{G::Pitstop2, "Pitstop2"}, Entry{G::Pitstop3, "Pitstop3"}, Entry{G::CGHeight, "CGHeight"}})
            General(entry.number, entry.name);
        file.Puts("\n");
    }

    void WriteDriveline() {
        Begin("[DRIVELINE]");
        General(G::FinalDrive, "FinalDrive");
        General(G::Reverse, "Reverse");
        // A reader takes the gears one by one and keeps them in their order, so none may be left out.
        const bool oneList = !setup.gearTable.gears.empty();  // all gears choose from one list
        int choice = 0;
        for (int gear = 0; gear < 9; ++gear) {
            const GarageParameter& parameter = setup.general[size_t(G::Gear1 + gear)];
            choice = oneList ? std::max(choice, parameter.chosen) : parameter.chosen;
            if (parameter.present)
                file.Printf("Gear%dSetting=%d//%s\n", gear + 1, choice, parameter.valueText.c_str());
        }
        for (const Entry& entry : {Entry{G::RatioSet, "RatioSet"}, Entry{G::DiffPump, "DiffPump"},
                                   Entry{G::DiffPower, "DiffPower"}, Entry{G::DiffCoast, "DiffCoast"},
                                   Entry{G::DiffPreload, "DiffPreload"}, Entry{G::RearSplit, "RearSplit"}})
            General(entry.number, entry.name);
        file.Puts("\n");
    }

    void WriteWheel(int wheel) {
        constexpr const char* headers[] = {"[FRONTLEFT]", "[FRONTRIGHT]", "[REARLEFT]", "[REARRIGHT]"};
        Begin(headers[wheel]);
        for (const Entry& entry : {Entry{G::Camber, "Camber"}, Entry{G::Pressure, "Pressure"},
                                   Entry{G::Packer, "Packer"}, Entry{G::Spring, "Spring"},
                                   Entry{G::SpringRubber, "SpringRubber"}, Entry{G::RideHeight, "RideHeight"},
                                   Entry{G::SlowBump, "SlowBump"}, Entry{G::FastBump, "FastBump"},
                                   Entry{G::SlowRebound, "SlowRebound"}, Entry{G::FastRebound, "FastRebound"},
                                   Entry{G::BrakeDisc, "BrakeDisc"}, Entry{G::BrakePad, "BrakePad"}})
            setup.wheels[size_t(wheel)][size_t(entry.number)].WriteLine(file,
                                                                        std::string(entry.name) + "Setting");
        file.Puts("\n");
    }

    // A quote or a line end would end the text for its reader.
    static std::string EscapeNotes(std::string_view notes) {
        std::string text;
        for (size_t i = 0; i < notes.size(); ++i) {
            const char c = notes[i];
            const bool escape = c == '"' || uint8_t(c) < ' ' || notes.substr(i, 2) == "+~";
            text += escape ? FormatText("+~%02X", unsigned(c)) : std::string(1, c);
        }
        return text;
    }

    const GarageSetup& setup;
    SmartFile& file;
};

// Names the car that the setup belongs to; the garage's list reads the first two lines.
void WriteHeader(SmartFile& file, const VehicleSlot& slot) {
    const VehicleEntry* entry = GetVehicleEntry(slot.vehicleIndex);
    if (!entry) return;
    const UpgradeCode code = slot.GetUpgradeCode();
    std::array<int32_t, 2> numbers;
    std::memcpy(numbers.data(), code.data(), code.size());
    file.Printf("VehicleClassSetting=\"%s\"\nUpgradeSetting=(%d,%d)\n//VEH=%s\n",
                GetVehicleClasses(*entry, nullptr, true).c_str(), numbers[0], numbers[1],
                slot.vehicleFile.c_str());
    if (entry->upgrades) {
        file.Printf("//UpgradeClass=%s\n", entry->upgrades->DetermineClass(*slot.upgrades).c_str());
        for (const UpgradeType& type : entry->upgrades->types)
            file.Printf("//%s=%d\n", type.name.c_str(), slot.upgrades->GetLevel(type.name));
    }
    file.Puts("//Note: settings commented out if using the default\n\n");
}

}  // namespace

bool GarageSetup::WriteFile(std::string_view path, const VehicleSlot* slot, bool refreshTexts) {
    if (refreshTexts) FormatAllValues();
    if (!slot && dynMan && IsPlayerVehicleActive()) slot = dynMan->GetPlayerSlot();

    const bool written = WriteSafely(path, [&](SmartFile& file) {
        if (slot) WriteHeader(file, *slot);
        SetupWriter(*this, file).WriteAll();
    });
    if (!written) {
        TRACE(1, "Failed to open %s for writing", std::string(path).c_str());
        return false;
    }
    modified = false;
    return true;
}

bool GarageSetup::ReadFile(std::string_view path) {
    const GarageSetup before = *this;
    // What the file leaves out has the car's own setting, whatever was chosen before.
    for (int i = 0; i < parameterCount; ++i) GetParameter(i).chosen = GetParameter(i).defaultChoice;
    notes.clear();
    if (!GarageDefinition.Read(path, *this, VehicleDefinition::setupFile)) {
        *this = before;
        return false;
    }
    modified = false;
    return true;
}
