// Reads one vehicle or setup file, and the files that it names, for VehicleDefinition::Read.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "foundation/keywordfile.h"
#include "vehicledata/definition/vehicledefinition.h"

class VehicleDefinition::Reader {
  public:
    Reader(VehicleDefinition& definition, GarageSetup& setup, Mode mode, std::string_view searchBase);
    [[nodiscard]] bool Read(std::string_view fileName);

  private:
    static constexpr int mostGears = 9;

    struct Adjustable {
        GarageSetup::General parameter;
        const char* name;
        double scale = 1;
    };

    struct Section {
        const char* header;
        bool needed;  // reported when a car's file lacks it
        void (*read)(Reader& reader);
    };
    static const Section sections[];

    bool HasOnlyChoices();
    bool HasRestrictorPlate();
    bool ReadSection();  // false unless the current line is the header of one
    void ReportMissingSections() const;

    void ReadPlugins();
    void ReadGeneral();
    void ReadPitMenu();
    void ReadAidPenalties();
    void ReadFrontWing();
    void ReadRearWing();
    void ReadFender(FenderDefinition& fender, GarageSetup::General flare);
    void ReadBodyAero();
    void ReadDiffuser();
    void ReadSuspension();
    void ReadControls();
    void ReadEngineSection();
    void ReadDriveline();
    void ReadWheel(int wheel);
    void CheckSprings(int wheel, int line) const;
    void ReadBasic();

    void ReadUndertray();
    void ReadAITuning();
    void FindTireBrand();
    void RebasePitFuel();
    void AddPlugin(const std::string& text);

    void ReadEngine(KeywordFile& lines, int depth);
    void ReadEngineLine(KeywordFile& lines);
    void ReadTorquePoint(KeywordFile& lines, std::vector<TorquePoint>& points);

    void ReadWing(WingDefinition& wing, const std::string& prefix);
    void ReadSway(AntiSwayDefinition& bar, const std::string& axle, size_t index);

    void LabelGears();
    void SpreadGears(int settingCount);

    void Adjustables(std::initializer_list<Adjustable> list);
    // The full name of a file that a line of this key names; "" for other keys and missing files.
    std::string FindNamedFile(KeywordFile& lines, std::string_view key, std::string_view extension);

    VehicleDefinition& car;
    GarageSetup& setup;
    const Mode mode;
    const std::string ownFile;  // the car's own file; a copy with upgrades may be read in its place
    std::string searchFolder;
    KeywordFile file;
    bool engineFilesFinite = true;
    uint32_t sectionsRead = 0;
    bool restrictorPlate = false;
    bool notesBegun = false;       // a line of notes was read, to which the next one is added
    bool hasCornerPoints = false;  // points at the corners of the floor
};
