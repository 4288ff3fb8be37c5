// The showroom: its motions, and the vehicle in the example's studios.
#include <gmock/gmock.h>

#include "../example/tools/kit/packarchive.h"
#include "content/career/career.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "game/dynman.h"
#include "game/settings/plrfile.h"
#include "render/textures/texture.h"
#include "render/textures/texturestage.h"
#include "scene/material.h"
#include "scene/scene.h"
#include "screens/gamemessage.h"
#include "screens/menustate.h"
#include "screens/showroom/vehicledisplay.h"
#include "support/gamemenus.h"
#include "ui/menucommands.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Spinner = Options_3DSpinner;

const std::string wren = "Forgeyard/Vehicles/Wren/";
const std::string displayPage = PageOf(Gizmo("APP_Picture_MainPageVehicleDisplay", "POS-W-H=(0,0,800,600)"));

Instance& Part(std::string_view name) {
    if (Instance* part = Spinner::scene->FindInstance(name, Spinner::vehicle)) return *part;
    throw std::runtime_error("no part " + std::string(name));
}

// Whatever rebuilds the scene loses this mark.
void MarkScene() { Spinner::scene->highlightValue1 = 77; }
bool IsSceneMarked() { return Spinner::scene && Spinner::scene->highlightValue1 == 77; }

const Texture& GetPaint(std::string_view material) {
    return *GetMaterialLibrary().FindMaterial(material)->stages.front().GetTexture(0);
}
std::string GetBodyTexture() { return UpperCase(GetPaint("WCCARBODY").name); }

std::string InstanceBlock(std::string_view name, std::string_view place = "0,0,0") {
    return "INSTANCE=" + std::string(name) + " {\nMOVEABLE=TRUE\nMESHFILE=WREN_TYREF.GMT\nPOS=(" +
           std::string(place) + ")\n}\n";
}

// --- motions --------------------------------------------------------------------------------------

TEST(ShowroomMotion, SettingsTakeTheNumbersBeforeTheFirstMismatch) {
    ShowroomViewSettings settings;
    for (const char* line : {"Distance = 9, 2, 12", "Distance=6", "Pitch = -0.3", "Yaw = 1, nan, 2",
                             "Rotate = 0", "// Rotate = 1"})
        settings.ReadLine(line);
    const auto numbers = [](const auto& s) { return std::vector{s.value, s.minimum, s.maximum}; };
    EXPECT_THAT(numbers(settings.distance), ElementsAre(6, 2, 12));
    EXPECT_THAT(numbers(settings.pitch), ElementsAre(-0.3f, -0.7f, -0.1f));
    EXPECT_THAT(numbers(settings.yaw), ElementsAre(1, 0, 0));
    EXPECT_EQ(settings.rotate, 0);
}

TEST(ShowroomMotion, TheCameraKeepsToItsLimitsAndComesToRest) {
    ShowroomViewSettings settings{.distance = {5, 4, 5.5f}, .yaw = {0, -1, 1}};
    ShowroomCamera camera{.pitch = -0.2f, .pitchVelocity = 0.001f, .yawVelocity = -0.001f};
    camera.Step(settings, {.right = true, .moved = {0, -40}}, false);
    EXPECT_EQ(settings.distance.value, 5.5f);
    EXPECT_EQ(camera.pitchVelocity, 0);
    EXPECT_EQ(camera.yawVelocity, 0);
    camera.Step(settings, {.right = true, .moved = {0, -40}}, true);
    EXPECT_FLOAT_EQ(settings.distance.value, 6.5f);

    for (const int32_t rotate : {1, 0}) {
        settings.rotate = rotate;
        for (int frame = 0; frame < 200; ++frame)
            camera.Step(settings, {.left = true, .moved = {20, -20}}, false);
        EXPECT_EQ(camera.pitch, -0.7f);
        EXPECT_EQ(camera.yaw, rotate ? 0 : -1);
    }
}

TEST(ShowroomMotion, TheTurntableGoesOnAsItWasLastPushed) {
    for (const auto& [push, rate] : {std::pair(30, -0.5f), {-30, 0.5f}, {0, 0}}) {
        Turntable table;
        table.Step({.left = true, .moved = {push, 0}}, 0.02f);
        for (int frame = 0; frame < 20000; ++frame) table.Step({}, 0.02f);
        table.angle = 0;
        for (int frame = 0; frame < 50; ++frame) table.Step({}, 0.02f);
        EXPECT_NEAR(table.angle, rate, 0.001f) << push;
    }
}

TEST(ShowroomMotion, APushTurnsTheTableAsFarAtEveryFrameRate) {
    for (const int rate : {30, 60, 240}) {
        Turntable table{.angle = 0, .spinSpeed = 500};
        for (int frame = 0; frame < rate; ++frame) table.Step({}, 1 / float(rate));
        EXPECT_NEAR(table.angle, -6.1f, 0.1f) << rate;
    }
}

// --- the vehicle ----------------------------------------------------------------------------------

TEST(Showroom, ShowsTheProfilesVehicleOnTheFloorAndTurnsIt) {
    GameMenus menus({.script = displayPage});
    menus.Wait(0.1f);
    ASSERT_TRUE(Spinner::vehicle) << menus.ReadTrace();
    EXPECT_EQ(playerFile->showroom.current, "Midnight.mas") << "in place of one that is missing";
    EXPECT_EQ(Spinner::settings.yaw.value, 0.7f) << "from the file beside it";
    EXPECT_EQ(menus.Read("Forgeyard/UserData/tmpvehicle.scn"), "");
    EXPECT_NEAR(Spinner::vehicle->GetPosition().y, 0, 0.04f);
    EXPECT_NEAR(Part("LFTIRE").GetPosition().z, -Part("RRTIRE").GetPosition().z, 1e-5f);
    EXPECT_EQ(Part("LFSPINDLE").GetPosition(), Part("LFTIRE").GetPosition());
    EXPECT_FLOAT_EQ(Part("RFTIRE").GetOrientation().z, -0.041f);

    menus.MoveTo({400, 300});
    menus.Press();
    menus.MoveTo({300, 300});
    const float pushed = Spinner::turntable.spinSpeed;
    menus.Release();
    EXPECT_LT(pushed, 0);
    EXPECT_EQ(Spinner::scene->FindInstance("SHWFLOOR")->GetOrientation(), Spinner::vehicle->GetOrientation());

    playerFile->displayDriverStats.SetClamped(true);
    menus.Frame();
    EXPECT_FALSE(menus.Screens().FindGizmos<Spinner>().front()->IsVisible());
}

TEST(Showroom, ALiveryIsPaintedOnAndAnotherVehicleIsBuiltAnew) {
    GameMenus menus({.script = displayPage, .window = true});
    menus.Wait(0.06f);
    EXPECT_GT(GetPaint("WCHELMET").width, 8) << "the livery's, and not a stand-in for a missing picture";
    MarkScene();
    playerFile->playerLivery.Set("wren_71.tga");
    menus.Wait(0.06f);
    EXPECT_TRUE(IsSceneMarked());
    EXPECT_THAT(GetBodyTexture(), HasSubstr("WREN_71"));

    playerFile->SetVehicle(GetVehicleEntry(FindVehicleIndex("wren_88.veh"))->file);
    playerFile->playerLivery.Set("");
    menus.Wait(0.06f);
    EXPECT_FALSE(IsSceneMarked());
    EXPECT_THAT(GetBodyTexture(), HasSubstr("WREN_88"));
}

TEST(Showroom, APictureThatWasPaintedOverIsReadAgainOnRequest) {
    constexpr int side = 8;  // pixels
    GameMenus menus({.script = displayPage, .window = true});
    playerFile->playerLivery.Set("wren_71.tga");
    menus.Wait(0.06f);
    std::string picture(18 + 3 * side * side, '\0');
    picture[2] = 2, picture[12] = picture[14] = side, picture[16] = 24;
    menus.Write(wren + "wren_71.tga", picture);
    EXPECT_EQ(RunCode("Force Skin Reload"), 0);
    menus.Wait(0.06f);
    const Texture* body = GetMaterialLibrary().FindMaterial("WCCARBODY")->stages.front().GetTexture(0);
    EXPECT_THAT(body->name, HasSubstr("WREN_71"));
    EXPECT_LE(body->width, side);
}

TEST(Showroom, UpgradesAndSignsFollowTheCareer) {
    const auto prepare = [](StartFolder& folder) {
        std::string car =
            "SEARCHPATH=\"<TEAMDIR>\"\nINSTANCE=SLOT<ID> {\nMOVEABLE=TRUE\nMESHFILE=WREN_BODY.GMT\n";
        for (const char* name : {"SPOILER_0", "SPOILER_1", "SPOILER_2", "LFTIRE_0", "LFSPINDLE_0", "COCKPIT"})
            car += InstanceBlock(name);
        car += InstanceBlock("LFTIRE_1", "0,-1,0") + "}\n";
        for (const char* sign : {"LOCKED", "PURCHASED", "NOT_PURCHASED"}) car += InstanceBlock(sign);
        folder.Write(wren + "wren_spinner.gen", car);
        folder.Write(
            wren + "wren_upgrades.ini",
            "UnlockExperience=500\nBaseVehiclePrice=1\n"
            "UpgradeType=\"Wing\"\nInstance=\"spoiler\"\nUpgradeLevel=\"None\"\nUpgradeLevel=\"Low\"\n"
            "UpgradeLevel=\"High\"\n"
            "UpgradeType=\"Tyre\"\nInstance=\"lftire\"\nUpgradeLevel=\"Small\"\nGEN=<LFTIRE>=a.gmt\n"
            "UpgradeLevel=\"Large\"\n");
    };
    GameMenus menus({.script = displayPage, .prepare = prepare});
    career.vehicles.clear(), career.Experience = 100;
    playerFile->SetVehicle(GetVehicleEntry(FindVehicleIndex("wren_88.veh"))->file);
    menus.Wait(0.1f);
    const auto shown = [](std::initializer_list<const char*> names, const Instance* parent = nullptr) {
        std::vector<std::string> visible;
        for (const char* name : names)
            if (Spinner::scene->FindInstance(name, parent)->IsVisible()) visible.push_back(name);
        return visible;
    };
    const auto signs = [&] { return shown({"LOCKED", "PURCHASED", "NOT_PURCHASED"}); };
    const auto parts = [&] {
        return shown({"SPOILER_0", "SPOILER_1", "SPOILER_2", "LFTIRE_0", "LFTIRE_1", "COCKPIT"},
                     Spinner::vehicle);
    };
    EXPECT_EQ(GetGameMessage(), "Additional experience points needed: 400");
    EXPECT_THAT(signs(), ElementsAre("LOCKED"));
    EXPECT_THAT(parts(), ElementsAre("SPOILER_0", "LFTIRE_0"));
    career.Experience = 500;
    menus.Frame();
    EXPECT_THAT(signs(), ElementsAre("NOT_PURCHASED"));
    ASSERT_TRUE(career.BuyVehicle(playerFile->vehicleFile.current));
    menus.Frame();
    EXPECT_THAT(signs(), ElementsAre("PURCHASED"));

    MarkScene();
    const float height = Spinner::vehicle->GetPosition().y;
    menuState.currentUpgrades.InstallLevel("Wing", 2);
    menuState.currentUpgrades.InstallLevel("Tyre", 1);
    menuState.ShowroomRefreshRequest = true;
    menus.Frame();
    EXPECT_THAT(parts(), ElementsAre("SPOILER_0", "SPOILER_2", "LFTIRE_1"));
    EXPECT_EQ(Part("LFSPINDLE_0").GetPosition(), Part("LFTIRE_1").GetPosition());
    EXPECT_NEAR(Spinner::vehicle->GetPosition().y, height + 1, 1e-4f);

    dynMan->keepCurrentField = true;
    menus.Screens().FindGizmos<Spinner>().front()->OnPageEnter();
    EXPECT_THAT(parts(), ElementsAre("SPOILER_0", "LFTIRE_0")) << "what was only tried on";
    EXPECT_FALSE(dynMan->keepCurrentField);
    EXPECT_TRUE(IsSceneMarked());
}

TEST(Showroom, StaysEmptyWithoutARoom) {
    const auto prepare = [](StartFolder& folder) {
        folder.Write("Forgeyard/Showroom/Midnight.mas", "no archive");
        folder.Write("Forgeyard/Showroom/Noon.mas", PackArchive({{"readme.txt", "no scene"}}));
    };
    GameMenus menus({.script = displayPage, .prepare = prepare});
    menus.Wait(0.1f);
    EXPECT_FALSE(Spinner::scene);
    EXPECT_THAT(menus.ReadTrace(), HasSubstr("couldn't find ANY installed showroom"));
}

TEST(Showroom, EnterFillsTheScreenAndTheSceneGivesWayToASession) {
    GameMenus menus;
    menus.GoTo("SHOWROOM_CHOICE");
    menus.Key(ScanCode::enter);
    EXPECT_EQ(menus.Page(), "SHOWROOM") << "the key that leads there does no more";
    menus.Wait(0.1f);
    MarkScene();
    for (const char* page : {"SHOWROOM_FULLSCREEN", "SHOWROOM"}) {
        menus.Key(ScanCode::enter);
        menus.Wait(0.1f);
        EXPECT_EQ(menus.Page(), page);
    }
    EXPECT_TRUE(IsSceneMarked());

    playerFile->mode[grandPrixMode].opponents.SetClamped(0);
    menus.StartSession();
    EXPECT_FALSE(Spinner::scene || Spinner::vehicle);
    menus.LeaveSession();
    menus.Wait(0.1f);
    EXPECT_TRUE(Spinner::vehicle);
}

}  // namespace
