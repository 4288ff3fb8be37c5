/*
 * Tests how a mod's tracks and cars are read from disk, filtered and listed, and how a field of
 * opponents is drawn from them. A test first writes its files under the data root, then calls
 * Load, which writes the KVN file and loads the mod. After that it queries the catalogues, lists
 * and managers, which are globals, so a selection or list built by one call is what later calls
 * see. Faults in the mod's files are checked through the text of the trace.
 */
#include <gmock/gmock.h>

#include "../example/tools/kit/packarchive.h"
#include "content/catalogue/contentlists.h"
#include "content/catalogue/filteredtracklist.h"
#include "content/catalogue/filteredvehiclelist.h"
#include "content/catalogue/nationality.h"
#include "content/catalogue/trackcatalogue.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "content/opponentfield.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "game/dynman.h"
#include "game/game.h"
#include "game/settings/plrfile.h"
#include "racecontrol/steward.h"
#include "support/dataroot.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::UnorderedElementsAre;
using Flags = FilteredVehicleList::Flags;

// A mod of empty files, to which each test adds its tracks and cars.
class Catalogue : public testing::Test {
  protected:
    // These are the parts that the .veh files from AddCar refer to as "car" and "head", so a car
    // needs nothing else on disk unless a test names another part.
    Catalogue() {
        for (const char* name : {"car.hdv", "head.ini", "car.sfx", "car.gen", "car.cam"})
            root.Write("Forgeyard\\Vehicles\\" + std::string(name), "// empty\n");
    }
    void AddTrack(const std::string& path, const std::string& properties) {
        root.Write("Forgeyard\\Locations\\" + path + ".scn", "");
        root.Write("Forgeyard\\Locations\\" + path + ".gdb",
                   std::string(GetPathFileName(path)) + "\n{\n" + properties + "\n}\n");
    }
    // The file name becomes the description, by which List and DrawOpponents identify a car. The
    // text in more comes last, so a test can add a key or give one such as Sounds a second time.
    void AddCar(const std::string& path, const char* classes, const char* team = "T", const char* more = "") {
        root.Write(
            "Forgeyard\\Vehicles\\" + path + ".veh",
            FormatText("HDVehicle=\"car\"\nHeadPhysics=\"head\"\nSounds=\"car\"\nGraphics=\"car\"\n"
                       "Cameras=\"car\"\nClasses=\"%s\"\nTeam=\"%s\"\nDriver=\"Sam\"\nDescription=\"%s\"\n%s",
                       classes, team, std::string(GetPathFileName(path)).c_str(), more));
    }
    void Load(const std::string& definition = "") {
        root.Write("Forgeyard\\KVN\\test.kvn", "Mod Name = Test\n" + definition);
        ASSERT_TRUE(game->LoadMod("test.kvn"));
    }
    // Rebuilds the shared filteredVehicles and leaves it built, so a test can go on to examine
    // that same list. GetEntry ends the loop by returning null past the last entry.
    std::vector<std::string> List(const char* filter, uint32_t flags) {
        std::vector<std::string> names;
        filteredVehicles.Build(filter, flags);
        for (int i = 0; const VehicleEntry* entry = filteredVehicles.GetEntry(i); ++i)
            names.push_back(entry->description);
        return names;
    }
    // Counts draws by description for the player's current vehicle. A car that was not drawn has
    // no key, but reading it with [] gives 0.
    std::map<std::string, int> DrawOpponents(int wanted) {
        std::map<std::string, int> uses;
        for (const Opponent& drawn :
             GenerateOpponentsForVehicle(playerFile->vehicleFile.current, "*", wanted))
            ++uses[GetVehicleEntry(drawn.vehicleIndex)->description];
        return uses;
    }
    DataRoot root;
};

TEST_F(Catalogue, TracksAreFilteredSortedAndChosen) {
    AddTrack("A\\Short", "Filter Properties = CUP OVAL\nVenueName = Moor\nEventName = Sprint");
    AddTrack("A\\Long", "Filter Properties = CUP\nVenueName = Moor\nEventName = Classic");
    AddTrack("B\\long", "VenueName = Twin");
    AddTrack("C\\Plain 1.2", "VenueName = alder");
    AddTrack("D\\Other", "Filter Properties = RALLY");
    // With 32 characters this name is one too long, hence "by 1 character" in the trace and no
    // such track in the list.
    AddTrack("E\\" + std::string(32, 'x'), "");
    // The value of the second line lacks its quotes, so that line is reported and a single
    // configuration remains for the tracks of folder A.
    root.Write("Forgeyard\\Locations\\A\\vehicleconfig.ini", "\"GT\"=\"Wet\"\n\"F3\"=Dry\n");
    Load("Track Filter = CUP\nSceneOrder\n{\nShort\n}\n");

    std::vector<std::string> names;
    for (int i = 0; const TrackEntry* track = GetTrackEntry(i); ++i) names.push_back(track->name);
    EXPECT_THAT(names, ElementsAre("Long", "Short", "Plain 1.2"));
    // The folder, the letter case and a .scn ending do not matter, but the ".2" must not be cut
    // off as if it were an extension.
    for (const char* file : {"plain 1.2", "Moved\\Plain 1.2.SCN"}) EXPECT_EQ(FindTrackIndexByFile(file), 2);
    // Nothing has been selected yet, and Short is current although it stands second in the
    // catalogue.
    EXPECT_EQ(GetEventName(), "Sprint");
    ASSERT_EQ(GetCurrentTrackEntry()->vehicleConfigs.size(), 1u);
    // Both .scn files are empty, so the scenes' contents cannot be what makes the checksums
    // differ.
    EXPECT_NE(GetTrackEntry(0)->checksum, GetTrackEntry(1)->checksum);
    for (const char* text : {"long.scn matches an existing scene", "by 1 character",
                             "Erroneous line->\"F3\"=Dry", "Plain 1.2.gdb gives no \"Filter Properties\""})
        EXPECT_THAT(root.ReadTrace(), HasSubstr(text));

    SelectTrackByName("LONG");
    // A file that is not in the catalogue leaves the selection as it was, so the AI database below
    // is still that of Long.
    SelectTrackByFile("Nowhere\\Unknown.scn");
    SetCurrentTrackFiles(*playerFile);
    EXPECT_THAT(playerFile->aiDatabaseFile.current, testing::EndsWith("A\\Long.AIW"));

    FilteredTrackList list;
    ASSERT_EQ(BuildFilteredTrackList(list, "*", "Moor"), 2);
    // The first item has the higher scene order, so the list is not sorted by ascending
    // sceneOrder.
    EXPECT_GT(list.items[0].sceneOrder, list.items[1].sceneOrder);
    EXPECT_EQ(GetFilteredTrackEntry(list, 2), nullptr);
    EXPECT_EQ(BuildFilteredTrackList(list, "*!OVAL"), 1);
}

TEST_F(Catalogue, ATracksDatabaseMayBeInUtf8) {
    // A hex escape takes in every hex digit that follows it. The letters after these, s and r, are
    // not hex digits; a name going on with a to f would need a split literal.
    AddTrack("A\\\xC3\x96sterring", "TrackName = N\xC3\xBCrnberg Ring");
    Load();
    // The two UTF-8 bytes C3 BC come back as the single byte FC, which is the same letter in
    // Windows-1252.
    EXPECT_EQ(GetTrackName(), "N\xFCrnberg Ring");
}

TEST_F(Catalogue, MistakesInTheFilesOfAModAreNamedWithTheirLines) {
    AddTrack("A\\Long", "Latitude = 470\nLongitude = -2.5\nRaceLaps = -3\nRaceDate = 31 February");
    Load("Max Opponents = -5\nTrack Filtr = CUP\nVehicle Filter = LORRY\nSceneOrder\n{\nLong\nLogn\n}\n");
    for (const char* text :
         {"Latitude cannot be 470 (", "Long.gdb, line 3)", "RaceLaps cannot be -3", "RaceDate needs a date",
          "Long.gdb, line 6)", "Max Opponents cannot be -5 (test.kvn, line 2)", "is it \"Track Filter\"?",
          "No car that can be used has a class of the KVN filter LORRY",
          "SceneOrder names Logn, but the series has no such track (test.kvn, line 8)"})
        EXPECT_THAT(root.ReadTrace(), HasSubstr(text));
    // A negative longitude is valid, so -2.5 must not be reported.
    EXPECT_THAT(root.ReadTrace(), testing::Not(HasSubstr("Longitude")));
}

TEST_F(Catalogue, VehiclesSurviveARebuildAndTheirSlotsFollow) {
    AddCar("A\\gt", "GT", "T", "Category=\"Z\"");
    AddCar("B\\GT", "GT");
    AddCar("A\\cup", "CUP");
    AddCar("A\\pace", "PaceCar");
    AddCar("A\\broken", "GT", "T", "Sounds=\"missing\"");
    Load("Vehicle Filter = GT|CUP\n");
    ASSERT_EQ(GetVehicleEntries().size(), 3u);
    EXPECT_THAT(root.ReadTrace(), HasSubstr("has the same filename"));
    ASSERT_TRUE(SelectVehicleByFileName("gt"));
    // This pointer is kept across the second Load on purpose: the entry must stay at its address
    // while the catalogue is rebuilt.
    const VehicleEntry* gt = GetCurrentVehicleEntry();
    dynMan->slots[3].SetVehicle(gt->catalogueIndex);

    Load("Vehicle Filter = GT\n");
    EXPECT_EQ(GetVehicleEntries().size(), 2u);
    // The index is read from the slot again, because the rebuild may have moved the car to another
    // one.
    EXPECT_EQ(GetVehicleEntry(dynMan->slots[3].vehicleIndex), gt);
    EXPECT_EQ(GetCategoryLabel(*gt), "Z");
    EXPECT_EQ(ReadVehicleKey(*gt, "Driver"), "Sam");
}

TEST_F(Catalogue, ACameraThatNoFileHasTurnsWithItsVehicle) {
    // Replaces the fixture's empty car.cam, so it must come before Load. The file defines the
    // cockpit without a turning rate and does not mention the nose.
    root.Write("Forgeyard\\Vehicles\\car.cam", "LocalCam=COCKPIT\n{\nRadius=(0)\n}\n");
    AddCar("A\\gt", "GT");
    Load();
    const auto& cameras = GetVehicleEntry(0)->cameras.named;
    EXPECT_GT(cameras[VehicleCameras::nose].orientationRate.y, 100);
    EXPECT_EQ(cameras[VehicleCameras::cockpit].orientationRate.y, 0) << "as its file says";
}

TEST_F(Catalogue, AVehicleFindsItsFilesInAnArchiveThatAllShare) {
    AddCar("A\\loud", "GT", "T", "Sounds=\"packed\"");
    AddCar("A\\plain", "GT");
    // packed.sfx exists only inside this archive, which lies in Vehicles itself and not in the
    // car's folder A.
    root.Write("Forgeyard\\Vehicles\\shared.mas", PackArchive({{"packed.sfx", "// empty\n"}}, true));
    Load();
    EXPECT_THAT(List("*", Flags::skipUnlockTest), ElementsAre("loud", "plain"));
    EXPECT_THAT(root.ReadTrace(), testing::Not(HasSubstr("Skipping vehicle")));
}

TEST_F(Catalogue, AVehicleMayLieInAnArchiveBelowItsMakersFolder) {
    AddCar("Ace\\gt", "GT");
    const std::string folder = "Forgeyard\\Vehicles\\Ace\\";
    const std::string text = root.Read(folder + "gt.veh");
    // With the loose file gone, the car can be found only in an archive. Of the two copies packed
    // below, the one under .trash must not be used.
    ASSERT_TRUE(DeleteFileForced(root.Path() + folder + "gt.veh"));
    root.Write(folder + "GT 72\\gt.mas", PackArchive({{"gt.veh", text}}, true));
    root.Write(folder + ".trash\\gt.mas", PackArchive({{"gt.veh", text}}, true));
    const auto getFolder = [this] {
        Load();
        EXPECT_THAT(List("*", Flags::skipUnlockTest), ElementsAre("gt"));
        return std::string(GetVehicleEntry(0)->GetFolder());
    };
    EXPECT_THAT(getFolder(), testing::EndsWith("Ace\\GT 72\\"));
    root.Write(folder + "gt.veh", text);
    EXPECT_THAT(getFolder(), testing::EndsWith("Vehicles\\Ace\\")) << "the one further up is the one in use";
}

TEST_F(Catalogue, AVehicleFindsItsFilesAboveTheFolderThatItNames) {
    AddCar("Ace\\a", "GT", "T", "Sounds=\"snd\\own\"");
    AddCar("Ace\\b", "GT", "T", "Sounds=\"snd/own\"");
    // There is no snd folder: the sound lies one level above the place both cars name, one with a
    // backslash and the other with a slash.
    root.Write("Forgeyard\\Vehicles\\Ace\\own.sfx", "// empty\n");
    Load();
    EXPECT_THAT(List("*", Flags::skipUnlockTest), ElementsAre("a", "b"));
}

TEST_F(Catalogue, AFolderThatDiffersInLetterCaseAloneHidesNoVehicle) {
    AddCar("Ace\\ace", "GT", "T", "Sounds=\"own\"");
    root.Write("Forgeyard\\Vehicles\\Ace\\own.sfx", "// empty\n");
    // Where the file system tells letter case apart this is a second folder, and a search that
    // looked only here would miss own.sfx.
    root.Write("Forgeyard\\Vehicles\\ACE\\patch.hdv", "// empty\n");
    Load();
    EXPECT_THAT(List("*", Flags::skipUnlockTest), ElementsAre("ace"));
}

TEST_F(Catalogue, ListsShowWhatTheirUsersMayChoose) {
    AddCar("b", "GT", "Red");
    AddCar("a", "GT NO_AI", "Blue");
    AddCar("c", "CUP AI_ONLY", "Green");
    AddCar("pace", "PACECAR", "Stewards");
    Load();
    const VehicleEntry& reserved = *GetVehicleEntry(FindVehicleIndex("a.veh"));
    EXPECT_EQ(GetVehicleClasses(reserved, nullptr, true), "GT") << "as setup files name them";
    EXPECT_THAT(List("*", Flags::excludeNoAI), ElementsAre("b", "c", "pace"));
    EXPECT_THAT(List("*", Flags::excludeAIOnly | Flags::excludePaceCar), ElementsAre("a", "b"));
    // CUP is included although its only car, c, was just left out by the flags, while the special
    // words such as NO_AI are not.
    EXPECT_EQ(filteredVehicles.allClassesExpression, "|CUP|GT");
    // The names are not needed here; the call sets the filter that the flags below reflect, 1 for
    // the wanted GT and 4 for the excluded CUP.
    List("GT !CUP", 0);
    RefreshVehicleFilter();
    EXPECT_THAT(filteredVehicles.classFlags, ElementsAre(0, 4, 1, 0));  // AI_ONLY, CUP, GT, NO_AI

    // After this failed selection the player's team is Blue, that of car a, which comes before b
    // in the list.
    EXPECT_FALSE(filteredVehicles.SelectByFile("unknown.veh"));
    EXPECT_EQ(playerFile->team.current, "Blue");
    EXPECT_EQ(teamManager.GetListedCount(), 2);
    EXPECT_TRUE(teamManager.SelectByName("red", false));
    EXPECT_THAT(playerFile->vehicleFile.current, testing::EndsWith("B.VEH"));

    EXPECT_EQ(modManager.GetModNameForFile("test.kvn"), "Test");
    EXPECT_TRUE(nationalityManager.Select(GetNationalityIndex("Zimbabwean")));
    EXPECT_EQ(nationalityManager.current, 165);
    // Index 165 is the last nationality, so 166 must be refused.
    EXPECT_FALSE(nationalityManager.Select(166));
}

TEST_F(Catalogue, OpponentsUseTheVehiclesEvenlyWithinTheClassLimits) {
    for (const char* name : {"a", "b", "c"}) AddCar(name, "GT");
    for (const char* name : {"d", "e"}) AddCar(name, "CUP");
    AddCar("pace", "PACECAR");
    AddTrack("Free", "");
    AddTrack("Limited", "Max Vehicles Per Class\n{\nGT = 2\n}");
    Load();
    playerFile->SetVehicle("a.veh");

    SelectTrackByName("Free");
    auto uses = DrawOpponents(12);
    EXPECT_EQ(uses["a"], 1);
    // With the single a these make twelve: 1+3+3+3+2. Counting the player's own a as well,
    // thirteen places over five cars give two or three to each. Which car comes up short is not
    // fixed, so the order is ignored.
    EXPECT_THAT((std::array{uses["b"], uses["c"], uses["d"], uses["e"]}), UnorderedElementsAre(3, 3, 3, 2));
    SelectTrackByName("Limited");
    uses = DrawOpponents(12);
    // The limit of two holds for the drawn GT cars together, and the player's own GT is not
    // counted in it.
    EXPECT_EQ(uses["a"] + uses["b"] + uses["c"], 2);

    AutoChangeOpponentFilter();
    EXPECT_EQ(playerFile->mode[grandPrixMode].allowedVehicles.current, "GT");
}

TEST_F(Catalogue, AFieldOfOneVehicleHasThePlayerFirstAndDifferentNames) {
    AddCar("a", "GT");
    Load();
    playerFile->Current().opponents.SetClamped(4);
    BuildSinglePlayerField("GT");
    ASSERT_EQ(dynMan->GetActiveCount(), 5);
    EXPECT_EQ(dynMan->GetPlayerSlot()->GetControlMode(), localPhysics);
    std::set<std::string> names;
    // The only .veh names Sam as its driver, so five different names cannot come from that file
    // alone.
    for (int i = 0; const VehicleSlot* slot = dynMan->GetSlot(i); ++i) names.insert(slot->GetDriverName());
    EXPECT_EQ(names.size(), 5u);

    // No car matches this filter, which leaves the player alone on the track.
    BuildSinglePlayerField("NOTHING");
    EXPECT_EQ(dynMan->GetActiveCount(), 1);
}

TEST_F(Catalogue, APrivateTestDayIsDrivenAloneButNoRace) {
    AddCar("a", "GT");
    Load();
    steward->rules.privateSession = true;  // as an earlier weekend may have left it
    // The race runs first, while the rule set above is still in force, to show that it does not
    // empty the grid. Both runs use the same options, so the mode alone decides between 5 cars,
    // the player and four opponents, and 1.
    for (const bool race : {true, false}) {
        race ? playerFile->SetupQuickRace() : playerFile->SetupTestDay();
        playerFile->Current().opponents.SetClamped(4);
        playerFile->Current().privatePractice.SetClamped(1);
        playerFile->Current().flagRules.SetClamped(0);
        game->SetRaceGridPlaces(SessionNumber::practice);
        BuildSinglePlayerField("GT");
        EXPECT_EQ(dynMan->GetActiveCount(), race ? 5 : 1);
    }
}

}  // namespace
