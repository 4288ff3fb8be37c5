// What is read before a session: the start-up files, the mod with its catalogues, the player's own files, and
// the menus.
#include "ai/driver/chatphrases.h"
#include "camera/replay/replayformat.h"
#include "content/career/career.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/folderregistry.h"
#include "foundation/smartfile.h"
#include "game/commandline.h"
#include "game/game.h"
#include "game/settings/config.h"
#include "game/settings/mpfile.h"
#include "game/settings/plrfile.h"
#include "game/startup.h"
#include "input/controller.h"
#include "kit/packarchive.h"
#include "multiplayer/dedicated/serverconfig.h"
#include "multiplayer/netcomm.h"
#include "multiplayer/rules/banlist.h"
#include "screens/menustate.h"
#include "screens/replay/replaydescription.h"
#include "smallrace.h"
#include "support/gamemenus.h"
#include "target.h"
#include "ui/flow/batchrun.h"
#include "ui/script/oscreader.h"
#include "ui/widgets/spinbox.h"
#include "vehicledata/setup/setupselection.h"

namespace {

const std::string userFolder = "Forgeyard/UserData/", profileFolder = userFolder + "Tess/";

// Starts the program, which reads its start-up files and ends when it finds another instance running.
class StartTarget : public FuzzTarget {
  public:
    StartTarget() {
        if (!otherInstance.Take("Global\\Kelvane2Editor_APP_MUTEX_"))
            throw std::runtime_error("a program runs");
        AddFile("commandline.txt", {"game/startup", "ui/options", "multiplayer/session/launchoptions"},
                [this] { return Start(), !GetCommandLineText().empty(); },
                {"trace=3 +path=. +procmask=0xFF +profile \"Tess T\" +connect \"kv2://10.0.0.2:5 x\"\n",
                 "+dedicated +oneclick +maxplayers 9 +gamename Mine +portstart=7 +page=\"MAIN\"\n"});
        readers.push_back(
            {"data.path", {}, [this](auto text) { return FindDataFolder(text); }, {"here\\\n"}});
    }

  private:
    void Start() {
        (void)RunProgram("");
        // Takes back what the command line may have changed for the whole process.
        std::filesystem::current_path(start.folder);
        platform::SetProcessorMask(UINT64_MAX), platform::SetProcessPriority(platform::Priority::normal);
    }
    // The program creates the folder that the text names, so the text must not lead to any place outside.
    bool FindDataFolder(std::string_view text) {
        if (text.find("..") != std::string_view::npos) return false;
        WriteBytes("Core/data.path", "made/" + std::string(text));
        Start();
        const bool found = platform::FolderExists(MakePath(Folder::packages));
        std::filesystem::remove_all("made");
        WriteBytes("Core/data.path", ".\\\n");
        return found;
    }

    StartFolder start;
    platform::NamedLock otherInstance;
};

class ModTarget : public FuzzTarget {
  public:
    ModTarget() {
        const auto load = [this] { return Load(); };
        AddFile("Forgeyard/KVN/example.kvn", {"racecontrol", "content", "game/dynman", "game/game_mod"},
                load);
        AddFile(trackFolder + "Larkfield.gdb",
                {"racecontrol", "content/catalogue/track", "world/weather", "world/specialfx"}, load);
        AddFile(trackFolder + "vehicleconfig.ini", {"vehicledata/upgrades"}, load,
                {"\"WREN\":\nENGINE=1\n\n\"Other\"=\"WREN\"\n"});
        AddFile(carFolder + "wren.veh", {"content/catalogue/vehicleentry"}, load);
        AddFile(carFolder + "wrenSkins/WREN_GOLD.txt", {"content/catalogue/vehicleentry"}, load);
        AddFile("Forgeyard/Talent/wren.rcd", {"ai/driver/talent", "ai/driver/drivertalent"}, load);
        AddFile("Forgeyard/Talent/Dialog.ini", {"ai/driver/chatphrases"}, Talk);
    }

  private:
    bool Load() {
        race.Unload();
        ClearVehicleCatalogue();  // the catalogue would keep what it has read
        playerFile->gameDescription.Set("example.kvn");
        game->LoadStartMod();
        if (!race.Reload()) return false;
        return career.AwardLap(1) >= 0;
    }
    static bool Talk() {
        dialog.Load();
        const bool said = !(dialog.Compose("ANGRY") + dialog.Compose("WHINE")).empty();
        dialog.Clear();
        return said;
    }

    SmallRace race;
};

class ProfileTarget : public FuzzTarget {
  public:
    ProfileTarget() {
        WriteSeedFiles();
        const auto play = [this] { return Play(); };
        AddFile(profileFolder + "Tess.plr", {}, play);
        AddFile(profileFolder + "Controller.ini", {}, play, {ReadBytes(userFolder + "Controller/Wheel.ini")});
        AddFile(profileFolder + "example.cch", {"content/career"}, [this] { return UseCareer(); });
        AddFile(profileFolder + "FavoriteAndFixedSetups.gal", {"vehicledata/setup/setupselection"}, [this] {
            LoadFavorites(), (void)FindFavoriteSetup(race.Slot());
            return !setupSelection.favorites.empty();
        });
        AddFile(userFolder + "Config.ini", {"game/settings/config"},
                [] { return Config().ParseCommandLine(""), true; });
        AddFile(userFolder + "Multiplayer.ini", {}, UseNetworkSettings);
        readers.push_back({"a host's settings",
                           {},
                           [this](std::string_view bytes) { return UseHostSettings(bytes); },
                           {GetOwnSettings().Write()}});
        AddFile(userFolder + "bans.txt", {}, UseBans, {"10.1.2.3 77 Mal\n"});
        AddFile(platform::DiskPath(ServerConfig::GetConfigPath()), {"multiplayer/dedicated/serverconfig"},
                UseRotation);
        AddFile(userFolder + "batch.txt", {}, [] { return BatchRun().RunBatchStep(); }, {"Tess\\Tess.plr\n"});
    }

  private:
    void WriteSeedFiles() {
        (void)playerFile->CreateProfile("Tess"), (void)playerFile->LoadProfile();
        career.EnterSeason("Wren Cup", career.vehicles.at(0)->ID);
        race.Reload();
        (void)PlayerGarageSetup.WriteFile("any.svm", nullptr, true), SetFavoriteSetup("any.svm");
        race.Unload();
        ServerConfig server;
        server.ReadConfig(), server.WriteConfig();
        for (const char* name : {"Tess.plr", "Controller.ini", "example.cch"})
            sound[profileFolder + name] = ReadBytes(profileFolder + name);
    }
    // Puts the profile's files back. A session saves them, with all that it has taken from the input.
    void RestoreProfile() {
        race.Unload();
        std::filesystem::remove_all(profileFolder);
        for (const auto& [path, bytes] : sound) WriteBytes(path, bytes);
        (void)playerFile->LoadFile("Tess\\Tess.plr");
    }
    bool Play() {
        constexpr int mostOpponents = 2;  // more would be valid, but only take time
        controller->LoadForProfile("");
        bool played = playerFile->LoadFile("Tess\\Tess.plr");
        race.SetOpponents(std::min<int>(playerFile->Current().opponents, mostOpponents));
        played = played && race.Reload();
        RestoreProfile();
        return played;
    }
    bool UseCareer() {
        career.Reset();
        const bool read = career.Load(playerFile->GetCareerFile());
        for (const auto& vehicle : career.vehicles) (void)vehicle->SaleValue();
        for (int i = 0; i < career.GetCurrentSeasonRaceCount(); ++i) (void)career.GetCurrentRaceInfo(i);
        playerFile->SetGameMode(championshipMode);
        if (career.StartCurrentSeasonRace()) career.RecordCurrentSeasonRace();
        career.AccumulateRaceStats();
        (void)playerFile->SaveCareerStatus();
        RestoreProfile();
        return read;
    }
    static bool UseNetworkSettings() {
        const bool read = mpFile->Load();
        return read && !GetOwnSettings().Write().empty();
    }
    static NetSessionSettings GetOwnSettings() {
        NetSessionSettings settings;
        settings.FillFromLocal();
        return settings;
    }
    // Applies a host's settings, as a client does on joining.
    bool UseHostSettings(std::string_view bytes) {
        const std::optional<NetSessionSettings> settings = NetSessionSettings::Read(AsBytes(bytes));
        const bool installed = settings && !settings->Apply();
        RestoreProfile();
        game->LoadStartMod();
        return installed;
    }
    static bool UseBans() {
        BanList bans;
        bans.LoadBans();
        return std::ranges::any_of(bans.GetEntries(), [](const BanEntry& ban) {
            return ban.Recognises({"10.1.2.3", 77, "Mal"});
        });
    }
    static bool UseRotation() {
        ServerConfig server;
        server.ReadConfig();
        return server.TakeNextEvent().has_value();
    }

    SmallRace race;
    std::map<std::string, std::string> sound;
};

class MenuTarget : public FuzzTarget {
  public:
    MenuTarget() {
        const auto browse = [this] { return Browse(); };
        const std::string folder = "Forgeyard/Options/UIDATA/";
        AddFile(folder + "ui.osc", {"ui/script", "ui/widgets", "ui/runcode", "screens/widgettype"}, browse,
                SplitIntoPages(SmallRace::ExampleFile(folder + "ui.osc")));
        AddFile(folder + "credits.txt", {"screens/general/credits"}, browse);
        AddFile(folder + "car.txt", {}, browse);
        AddFile("Forgeyard/Showroom/Noon.ini", {"screens/showroom"}, browse);
        playerFile->helmet.Set("any");
        AddFile("Forgeyard/Helmets/any.txt", {}, browse, {"Painted by Ada\nin 1971\n"});
        menuState.HighlightedKVNFile = "any.kvn";
        AddFile("Forgeyard/KVN/any.kvn", {"screens/mods"}, browse,
                {"Size = 12-MB\nTracks = 2\nLayouts = 3\nCars = 1\nSkins = 4\nRating = 4.5-stars\n"});
        AddFile(platform::DiskPath(playerFile->GetProfileFolder()) + "CustomPluginOptions.ini",
                {"screens/settings/pluginspinbox"}, [this] { return ChoosePluginOption(); },
                {"[Gain]\nNumber=3\nSetting=1\nStartValue=0.5\nIncValue=0.25\nPrecision=2\nPostfix=\" x\"\n"
                 "WrapAround=1\nEnum[0]=\"Low\"\n"});
        AddFile("any.Vcr", {}, [this] { return DescribeReplay(); }, {MakeReplayHeader()});
    }

  private:
    static void ShrinkPictures(StartFolder& start) {
        SmallRace::CutDown(start);
        const std::string archive = "Forgeyard/Options/UIDATA/uibttn.mas";
        std::string fault;
        std::vector<PackedFile> pictures;
        for (const auto opened = MasArchive::Open(archive, fault);
             const MasArchive::Entry& entry : opened->Entries())
            pictures.push_back({entry.name, start.Read("Core/slresources/NOCLOUD.DDS")});
        start.Write(archive, PackArchive(pictures));
    }
    static std::string TextPage() {
        return PageOf(Gizmo("APP_Animation_Credits") +
                      Gizmo("APP_Selbox_VehicleDescription", "CAPTION1=\"car.txt\"") +
                      Gizmo("APP_Picture_VehicleDisplay") + Gizmo("APP_Selbox_HelmetDescription") +
                      Gizmo("APP_Selbox_KVN_Info_Icons") + Gizmo("APP_SpinBox_Custom_Plugin", "NAME=Gain") +
                      Gizmo("APP_Selbox_ReplayDescription"));
    }
    static std::string MakeReplayHeader() {
        ReplayHeader header;
        header.mod = "example.kvn", header.entries[0].resize(1);
        SmartFile file;
        if (file.OpenWrite("seed.Vcr")) header.WriteHeader(file, {.end = 100});
        file.Close();
        return ReadBytes("seed.Vcr");
    }
    // Each page of the script as a script of its own, with its attribute sets and the main font.
    static Seeds SplitIntoPages(const std::string& script) {
        Seeds pages;
        for (size_t start = 0; (start = script.find("\n  PAGE=", start + 1)) != std::string::npos;) {
            const std::string page = script.substr(start, script.find("\n  }", start) + 4 - start) + '\n';
            pages.push_back(ScriptOf(FindDefinitions(script, page + "\"Body\"") + LayerBlock("MAIN", page)));
        }
        return pages;
    }
    // The fonts and attribute sets that the text names.
    static std::string FindDefinitions(const std::string& script, const std::string& text) {
        std::string found;
        for (const std::string kind : {"\nOPTIONSFONT=", "\nATTRIBUTESET="})
            for (size_t start = 0; (start = script.find(kind, start + 1)) != std::string::npos;) {
                const size_t name = start + kind.size();
                if (text.find(script.substr(name, script.find('\n', name) - name)) != std::string::npos)
                    found += script.substr(start, script.find("\n}", start) + 2 - start);
            }
        return found + '\n';
    }

    // Enters and draws every page, and lets the menu builder write the script back.
    bool Browse() {
        CloseOptionsScreens();
        menuResult = MenuResult::none;
        RunOptionsScreens(0, false);
        if (!optionsScreens) return false;
        for (const auto& layer : optionsScreens->layers)
            for (const auto& page : layer->pages) {
                optionsScreens->ShowPage(page.get());
                optionsScreens->RefreshTopLayer();
                optionsScreens->Draw();
            }
        return optionsScreens->GetTopLayer() && optionsScreens->reader->WriteOSC();
    }
    bool ChoosePluginOption() {
        if (!Browse()) return false;
        auto& option = menus.Find<Options_SpinBox>(APP_SpinBox_Custom_Plugin);
        option.Step(true), option.Apply();
        return optionsScreens->Draw();
    }
    bool DescribeReplay() {
        constexpr int linesOfFault = 4;
        if (!Browse()) return false;
        auto& description = menus.Find<Options_ReplayDescription>(APP_Selbox_ReplayDescription);
        description.Describe("any.Vcr");
        return optionsScreens->Draw() && description.GetItemCount() > linesOfFault;
    }

    GameMenus menus{{.script = TextPage(), .prepare = ShrinkPictures}};
};

}  // namespace

std::unique_ptr<FuzzTarget> MakeStartTarget() { return std::make_unique<StartTarget>(); }
std::unique_ptr<FuzzTarget> MakeModTarget() { return std::make_unique<ModTarget>(); }
std::unique_ptr<FuzzTarget> MakeProfileTarget() { return std::make_unique<ProfileTarget>(); }
std::unique_ptr<FuzzTarget> MakeMenuTarget() { return std::make_unique<MenuTarget>(); }
