#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/text.h"
#include "nullscene.h"
#include "scene/files/scenefilereader.h"
#include "scene/group.h"
#include "support/tracecapture.h"

using testing::ElementsAre;
using testing::HasSubstr;

TEST(SceneFileReader, ReadsLinesAndValues) {
    SceneFileReader reader;
    reader.OpenText(
        "\xEF\xBB\xBF  View = Main , Two  {  // a comment\r\n"
        "\n"
        "POS=(1.5, -2 ,3) Name=\"c:\\a b\"\n"
        "Size=100\n"
        "SearchPath = \"Cars (1, 2)\\a  b\\\"\n"
        "SearchPath=Cars (1, 2)\\a  b\\\n"
        "}\n"
        "a last line without an end");
    ASSERT_EQ(SceneFileReader::blockStart, reader.ReadLine());
    EXPECT_THAT(reader.ReadTuple("VIEW"), ElementsAre("MAIN", "TWO"));
    EXPECT_EQ(SceneFileReader::empty, reader.ReadLine());
    ASSERT_EQ(SceneFileReader::content, reader.ReadLine());
    float x = 0, y = 0, z = 0, w = 7;
    EXPECT_TRUE(reader.ReadFloats("POS", x, y, z, w));
    EXPECT_THAT((std::vector<float>{x, y, z, w}), ElementsAre(1.5f, -2, 3, 7)) << "what is absent stays";
    EXPECT_FALSE(reader.ReadFloats("OS", x));
    ASSERT_EQ(SceneFileReader::content, reader.ReadLine());
    int number = -1;
    EXPECT_TRUE(reader.ReadInts("SIZE", number));
    EXPECT_EQ(0, number) << "single numbers stand in parentheses: the first character is skipped";
    for (int i = 0; i < 2; ++i) {
        std::string path;
        ASSERT_EQ(SceneFileReader::content, reader.ReadLine());
        EXPECT_TRUE(reader.ReadQuoted("SEARCHPATH", path));
        EXPECT_EQ(path, "Cars (1, 2)\\a  b\\");
    }
    EXPECT_EQ(SceneFileReader::blockEnd, reader.ReadLine());
    EXPECT_EQ(SceneFileReader::endOfFile, reader.ReadLine());
}

TEST(SceneFile, LoadsAWholeScene) {
    NullScene test;
    renderDevice->backBufferWidth = 800, renderDevice->backBufferHeight = 600;
    WriteShape("ROAD"), WriteShape("CAR"), WriteShape("WHEEL", "RUBBER");
    test.folder.Write("more.scn", "FOGMODE=EXP\nFOGDENSITY=(0.25)\n");
    test.folder.Write("all.scn", R"(INCLUDEFILE="more.scn"
AMBIENTCOLOR=(255,0,51)
REFLECTPLANE=(0,2,0,1.5)
VIEW=MAINVIEW {
  FOV=(90,60)
  CLIPPLANES=(0.5,400)
  SIZE=(1,0.5)
  CENTER=(0.5,0.5)
  COLOR=(1,2,3)
  CLEAR=TRUE
  VIEW=MIRROR {
    SIZE=(200,100)
  }
}
LIGHT=SUN {
  TYPE=DIRECTIONAL
  DIR=(0,-2,0)
  COLOR=(255,128,0)
}
INSTANCE=CAR {
  MOVEABLE=TRUE
  MESHFILE=CAR.GMT LODIN=(5) LODOUT=(90) COLLTARGET=TRUE
  POS=(1,2,3)
  LIGHT=LAMP {
    TYPE=OMNI
    POS=(0,1,0)
    RANGE=(1,20)
  }
  INSTANCE=WHEEL {
    MOVEABLE=TRUE
    MESHFILE=WHEEL.GMT
    POS=(0,0,-1)
  }
}
INSTANCE=ROAD {
  VISGROUPS=(5)
  MESHFILE=ROAD.GMT HATTARGET=TRUE RENDER=FALSE
}
INSTANCE=SHADOW {
  MESHFILE=ROAD.GMT SHADOWOBJECT=(TRUE)
}
)");
    ASSERT_EQ(0, test.scene.InitFromFile("ALL.SCN", 0)) << GetEngineError().text;
    const Scene& scene = test.scene;
    EXPECT_EQ(Scene::fogExp, scene.GetFogMode());
    EXPECT_EQ(0.25f, scene.GetFogDensity());
    EXPECT_NEAR(0.2f, scene.GetAmbientColor().z, 1e-6f);
    EXPECT_EQ((Vec3{0, 1, 0}), scene.GetReflectPlane().normal);

    const View* const view = scene.FindView("mainview");
    ASSERT_TRUE(view);
    const ViewRect rect = view->GetViewport();
    EXPECT_THAT((std::vector<int>{rect.left, rect.top, rect.width, rect.height}),
                ElementsAre(0, 150, 800, 300));
    EXPECT_EQ(0x010203u, view->clearColor);
    EXPECT_EQ(scene.FindView("MIRROR"), view->children.at(0).get());

    ASSERT_EQ(1u, scene.dirLights.size()) << "the first sun of a file replaces the default one";
    EXPECT_EQ((Vec3{0, -1, 0}), scene.GetSun()->GetDirection());
    const Light* const lamp = scene.FindLight("LAMP");
    ASSERT_TRUE(lamp);
    EXPECT_EQ(scene.FindInstance("CAR"), lamp->parent);

    const Instance* const car = scene.FindInstance("car");
    ASSERT_TRUE(car && car->meshes.size() == 1);
    EXPECT_EQ((Vec3{1, 2, 3}), car->GetPosition());
    EXPECT_EQ(90, car->meshes[0]->lodOut);
    EXPECT_TRUE(car->meshes[0]->flags & Mesh::collisionTarget);
    EXPECT_EQ(car, scene.FindInstance("WHEEL")->parent);
    const Instance* const road = scene.FindInstance("ROAD");
    ASSERT_TRUE(road);
    EXPECT_EQ(5u, road->visGroups);
    EXPECT_EQ(Mesh::groundTarget | Mesh::hidden,
              road->meshes[0]->flags & (Mesh::groundTarget | Mesh::hidden));
    EXPECT_FALSE(scene.FindInstance("SHADOW")) << "of no use without shadows";
    EXPECT_EQ(4, CountSceneMeshes("ALL.SCN"));
}

TEST(SceneFile, LeavesOutOtherVisibilityGroups) {
    NullScene test;
    WriteShape("BOX");
    test.folder.Write("a.scn",
                      "INSTANCE=OUTER {\n  VISGROUPS=(2)\n  INSTANCE=INNER {\n    MESHFILE=BOX.GMT\n  }\n"
                      "  MESHFILE=BOX.GMT\n}\nINSTANCE=OTHER {\n  MESHFILE=BOX.GMT\n}\n");
    SetLoadVisGroups(2, false);
    EXPECT_EQ(0, test.scene.InitFromFile("a.scn", 0)) << GetEngineError().text;
    SetLoadVisGroups(2, true);
    EXPECT_EQ(1, test.scene.GetInstanceCount());
    EXPECT_TRUE(test.scene.FindInstance("OTHER"));
}

TEST(SceneFile, RefusesWhatItCannotLoad) {
    const TempFolder folder;
    const NullDeviceScope device;
    WriteShape("BOX");
    const struct {
        const char *text, *message;
    } cases[] = {
        {"INSTANCE=A {\n  MESHFILE=BOX.GMT\n}\nINSTANCE=B {\n  MESHFILE=GONE.GMT\n}\n", "GONE.GMT"},
        {"INCLUDEFILE=\"bad.scn\"\n", "bad.scn"},  // the file includes itself
        {"LIGHT=L {\n  COLOR=(1,1,1)\n}\n", "Light L"},
        {"MASFILE=GONE.MAS\n", "GONE.MAS"},
        {"INSTANCE=A {\n  MESHFILE=BOX.GMT\n  ANIMFILE=GONE.ANM\n}\n", "GONE.ANM"},
    };
    for (const auto& each : cases) {
        folder.Write("bad.scn", each.text);
        EXPECT_EQ(nullptr, CreateScene("bad.scn", 0));
        EXPECT_THAT(GetEngineError().text, HasSubstr(each.message));
        EXPECT_THAT(GetEngineError().text, HasSubstr("Error initializing scene file bad.scn"));
        EXPECT_TRUE(GetSceneList().empty());
        EXPECT_EQ(0, GetMaterialLibrary().Count()) << "what it had loaded is gone";
        EXPECT_EQ(nullptr, GetCurrentScene());
    }
}

TEST(SceneFile, SortsInstancesIntoGroups) {
    NullScene test;
    WriteShape("BOX");
    test.folder.Write("a.scn",
                      "GROUPMETHOD=DYNAMIC\nINSTANCE=HOUSE {\n  MESHFILE=BOX.GMT\n}\n"
                      "GROUP=TOWN {\n  TYPE=INSTANCE\n  INSTANCE=HOUSE\n  INSTANCE=HOUSE\n  INSTANCE=GONE\n"
                      "  LINK=PARK\n}\nGROUP=PARK {\n}\n");
    ASSERT_EQ(0, test.scene.InitFromFile("a.scn", 0)) << GetEngineError().text;
    const Group* const town = test.scene.FindGroup("TOWN");
    ASSERT_TRUE(town);
    EXPECT_TRUE(test.scene.statics.empty());
    EXPECT_EQ(test.scene.FindInstance("HOUSE"), town->instances.at(0).get());
    EXPECT_EQ(1, test.scene.GetInstanceCount());
    EXPECT_EQ(test.scene.FindInstance("HOUSE"), test.scene.GetInstance(0)) << "as collisions look for it";
    EXPECT_THAT(town->instanceNames, ElementsAre("GONE"));
    EXPECT_THAT(town->links, ElementsAre(test.scene.FindGroup("PARK")));
    EXPECT_NEAR(0.508f * std::sqrt(3.0f), town->radius, 1e-4f);
    for (const Plane& plane : town->planes) EXPECT_NEAR(-0.508f, plane.Distance(town->centre), 1e-4f);
}

TEST(SceneFile, TakesQuotesAndTabs) {
    NullScene test;
    WriteShape("BOX");
    test.folder.Write("a.scn",
                      "INSTANCE=\"XFINISH\" {\nMESHFILE=BOX.GMT\tLODIN=( 5 ) LODOUT=( 90, 1 )\n}\n"
                      "INSTANCE=XSECTOR1\t{\n\tMESHFILE = \"BOX.GMT\"\n}\n");
    ASSERT_EQ(0, test.scene.LoadSceneFile("a.scn", 0)) << GetEngineError().text;
    const Instance* const line = test.scene.FindInstance("XFINISH");
    ASSERT_TRUE(line && test.scene.FindInstance("XSECTOR1"));
    EXPECT_EQ(5, line->meshes[0]->lodIn);
    EXPECT_EQ(90, line->meshes[0]->lodOut);
}

TEST(SceneFile, CountsMeshesWhereverTheBraceStands) {
    NullScene test;
    test.folder.Write("a.scn",
                      "INSTANCE=A\n{\nMESHFILE=A.GMT\nINSTANCE=B {\nMESHFILE=B.GMT\n}\n}\nMESHFILE=C.GMT\n");
    EXPECT_EQ(CountSceneMeshes("a.scn"), 2);
}

TEST(SceneFile, TellsOfABlockThatNeverEnds) {
    const TraceCapture trace;
    NullScene test;
    test.folder.Write("whole.scn", "VIEW=A {\r\n} // end of A");  // without a last line feed
    test.folder.Write("open.scn", "\nVIEW=A {\n\nVIEW=B {\n}\n");
    EXPECT_EQ(0, test.scene.InitFromFile("whole.scn", 0));
    EXPECT_EQ(0, test.scene.InitFromFile("open.scn", 0));
    EXPECT_THAT(trace.Lines(),
                ElementsAre(HasSubstr("missing in the block that begins here (open.scn, line 2)")));
}

TEST(SceneFile, RefusesEndlessNesting) {
    for (const char* line : {"VIEW=A {\n", "INSTANCE=A {\n"}) {
        NullScene test;
        std::string text;
        for (int i = 0; i < 200000; ++i) text += line;
        test.folder.Write("deep.scn", text);
        EXPECT_NE(test.scene.LoadSceneFile("deep.scn", 0), 0) << line;
    }
}

TEST(SceneFile, AGroupLeavesANestedInstanceWithItsParent) {
    NullScene test;
    WriteShape("BOX");
    test.folder.Write("a.scn", "INSTANCE=A {\nMESHFILE=BOX.GMT\nINSTANCE=B {\nMESHFILE=BOX.GMT\n}\n}\n");
    ASSERT_EQ(test.scene.LoadSceneFile("a.scn", 0), 0);
    Group group(test.scene);
    group.AddInstance(*test.scene.FindInstance("B"));
    EXPECT_EQ(test.scene.FindInstance("A")->children.size(), 1u);
}

TEST(Material, CodesDifferWithoutRegardToLetterCase) {
    std::set<std::string, LessNoCase> codes;
    for (int i = 0; i < 200; ++i) {
        Material material;
        material.MakeCode();
        EXPECT_TRUE(codes.insert(material.code).second) << material.code;
    }
}
