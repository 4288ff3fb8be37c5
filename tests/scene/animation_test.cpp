/*
 * Writes small animation files, loads them through a scene, binds them to meshes and moves the
 * clock by hand to see where bones, boxes and instances end up. The path is the same in the tests
 * with a scene: WriteAnimation, LoadAnimation, BindAnimation, Start, then UpdateSkeleton, which
 * advances by the scene's frameStep. The files go into the folder of the NullScene, so it has to
 * exist before anything is written. One test leaves files and scene out and drives an Animation
 * directly, to check its time and key.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nullscene.h"

using testing::HasSubstr;

namespace {

// Writes an animation that lifts each bone by one metre from key to key.
void WriteAnimation(const std::string& name, const std::vector<std::string>& bones, int keys,
                    float start = 0) {
    constexpr float frameRate = 4;
    AnimationFile file;
    file.name = name;
    file.kind = AnimationFile::boneTracks;
    file.frameTime = 1 / frameRate;
    // Each key has the number of its track as z, so a test can tell from a bone's position which
    // track it was given. The reference to the track holds just until the next emplace_back.
    for (size_t i = 0; i < bones.size(); ++i) {
        AnimTrack& track = file.tracks.emplace_back();
        track.name = bones[i], track.index = int32_t(i);
        for (int key = 0; key < keys; ++key)
            track.keys.push_back(
                {start + float(key) / frameRate, {0, float(key), float(i)}, {}, {0, 0, 0, 1}});
    }
    // A failed ASSERT leaves this helper but not the test that called it.
    ASSERT_EQ(0, file.Save(name + ".anm"));
}

}  // namespace

TEST(Animation, ReadsFilesOnce) {
    NullScene test;
    WriteAnimation("WAVE", {"ARM"}, 5);
    // The copy has another file name but still carries WAVE inside.
    test.folder.Write("same.anm", test.folder.Read("WAVE.anm"));
    AnimationFile* const file = test.scene.LoadAnimation("wave.anm");
    ASSERT_TRUE(file) << GetEngineError().text;
    // The duration counts a frame for each key, 5 * 0.25, and so goes beyond the last key at 1.0.
    EXPECT_EQ(1.25f, file->duration);
    EXPECT_EQ(file, test.scene.LoadAnimation("same.anm")) << "the name inside counts";

    std::string bytes = test.folder.Read("WAVE.anm");
    // The first two begin as a proper animation and break later, so the error names the file. The
    // other two fail at the version, before anything else is read.
    const struct {
        std::string bytes;
        const char* message;
    } damaged[] = {
        {bytes.substr(0, bytes.size() - 9), "Error loading animation file bad.anm"},
        {bytes.substr(0, 92) + "\xFF\xFF\xFF\xFF" + bytes.substr(96), "Error loading animation file bad.anm"},
        {"no animation at all", "Wrong ANM version"},
        {"", "Wrong ANM version"}};
    for (const auto& each : damaged) {
        test.folder.Write("bad.anm", each.bytes);
        EXPECT_EQ(nullptr, test.scene.LoadAnimation("bad.anm"));
        EXPECT_THAT(GetEngineError().text, HasSubstr(each.message));
    }
    // Neither the copy nor a failed load adds an entry to the list.
    EXPECT_EQ(1u, test.scene.animationFiles.size());
}

TEST(Animation, PlaysToItsEndInFourWays) {
    AnimationFile file;
    // Four frames in two seconds make half a second a frame: 1.1 falls on key 2, and 2.5 wraps
    // round to 0.5, key 1. Holding at 2 gives 3, the last key, not 4.
    file.duration = 2, file.frameCount = 4;
    const struct {
        uint32_t mode;
        double seconds;
        float time;
        bool playing;
        int key;
    } cases[] = {{0, 1.1, 1.1f, true, 2},
                 {0, 2.5, 0.5f, true, 1},
                 {Animation::hold, 2.5, 2, false, 3},
                 {Animation::rewindAtEnd, 2.5, 0, false, 0}};
    for (const auto& each : cases) {
        Animation animation(file);
        animation.flags |= each.mode;
        animation.Start();
        animation.Advance(each.seconds, false);
        // Advance moves the time; the key is worked out from it here, so the order matters.
        animation.ChooseKeys();
        EXPECT_NEAR(each.time, animation.time, 1e-5f);
        EXPECT_EQ(each.playing, animation.IsPlaying());
        EXPECT_EQ(each.key, animation.currentKey);
    }
}

TEST(Animation, MovesBonesAndBoxes) {
    NullScene test;
    MaterialLibrary library;
    library.CreateMaterial("SKIN", 0, 0, {}, "L2DIFFUSET0");
    const std::unique_ptr<Mesh> made = MakePrimitive(Scene::box);
    // The first number is the parent's index, with -1 for the root.
    made->bones = {{-1, "ROOT", {}, {}, {}}, {0, "TIP", {}, {}, {}}};
    ASSERT_EQ(0, made->SaveGMTFile({}, "man", library));
    // The tracks stand in the opposite order to the mesh's bones, so binding by position would be
    // noticed.
    WriteAnimation("WALK", {"TIP", "ROOT"}, 4);
    WriteAnimation("SHORT", {"ROOT"}, 4);
    // This one has enough tracks but lacks TIP, which leads to the second error rather than the
    // first.
    WriteAnimation("OTHER", {"ROOT", "HEAD"}, 4);

    Instance* const man = test.scene.CreateInstance("MAN", "man.gmt", Instance::moveable);
    ASSERT_TRUE(man) << GetEngineError().text;
    Mesh& mesh = *man->meshes[0];
    EXPECT_EQ(-1, mesh.BindAnimation(*test.scene.LoadAnimation("short.anm")));
    EXPECT_EQ("Not enough bones in anim file SHORT to match mesh", GetEngineError().text);
    EXPECT_EQ(-1, mesh.BindAnimation(*test.scene.LoadAnimation("other.anm")));
    EXPECT_EQ("Mesh man: Bone TIP could not be found in anim file OTHER", GetEngineError().text);
    ASSERT_EQ(0, mesh.BindAnimation(*test.scene.LoadAnimation("walk.anm"))) << GetEngineError().text;

    test.scene.flags &= ~Scene::animateTextures;  // the scene's own clock stands still
    // At 0.375, halfway between the keys at 0.25 and 0.5, the height lies halfway between 1 and 2.
    test.scene.frameStep = 0.375;                 // between the second and the third key
    mesh.FindAnimation("walk")->Start();
    mesh.UpdateSkeleton();
    mesh.UpdateSkeleton();  // changes nothing: a skeleton moves once a frame
    // Row 3 of the matrix holds the translation, and its element 1 is the height.
    const auto heightOf = [&](size_t bone) { return mesh.skeleton->bones[bone].final.m[3][1]; };
    EXPECT_NEAR(1.5f, heightOf(0), 1e-5f);
    EXPECT_EQ(1, mesh.skeleton->bones[0].final.m[3][2]) << "found by its name, not by its place";
    EXPECT_NEAR(1.5f, mesh.box.GetCentre().y, 1e-4f);
    EXPECT_GT(mesh.radius, 0.8f) << "the skin stands out around the bones";
}

// The keys of an animation that was cut out of a longer one do not begin at time 0.
TEST(Animation, BeginsWithItsFirstKey) {
    NullScene test;
    // The keys lie at 0.25, 0.5, 0.75 and 1.0 with heights 0 to 3. A step of 0.125 is half a key,
    // so the first update must already show 0.5.
    WriteAnimation("LIFT", {"ANY"}, 4, 0.25f);
    Instance* const box = AddShape(test.scene, "BOX", {});
    Mesh& mesh = *box->meshes[0];
    ASSERT_EQ(0, mesh.BindAnimation(*test.scene.LoadAnimation("lift.anm")));
    Animation& lift = *mesh.FindAnimation("LIFT");
    test.scene.flags &= ~Scene::animateTextures;
    test.scene.frameStep = 0.125;
    // The second pass holds at the end instead of looping. Up to the last key, both must give the
    // same heights.
    for (const uint32_t mode : {0u, Animation::hold}) {
        lift.Rewind();
        lift.flags |= mode;
        lift.Start();
        for (const float height : {0.5f, 1.0f, 1.5f, 2.0f, 2.5f, 3.0f}) {
            // Without this the skeleton would count as already moved in this frame, and the next
            // call would change nothing.
            mesh.ClearSkeletonUpdated();
            mesh.UpdateSkeleton();
            EXPECT_NEAR(height, box->GetPosition().y, 1e-5f);
        }
    }
}

// A mesh without bones moves as a whole.
TEST(Animation, MovesInstances) {
    NullScene test;
    WriteAnimation("LIFT", {"ANY"}, 4);
    WriteAnimation("TWO", {"A", "B"}, 4);
    Instance* const box = AddShape(test.scene, "BOX", {});
    Mesh& mesh = *box->meshes[0];
    // Without bones there is nothing to match by name, so a single track fits whatever it is
    // called, and two are refused with a code of their own.
    EXPECT_EQ(-2, mesh.BindAnimation(*test.scene.LoadAnimation("two.anm")));
    ASSERT_EQ(0, mesh.BindAnimation(*test.scene.LoadAnimation("lift.anm")));
    test.scene.flags &= ~Scene::animateTextures;
    test.scene.frameStep = 0.25;
    mesh.FindAnimation("LIFT")->Start();
    mesh.UpdateSkeleton();
    // The movement must reach both the matrix and the position that the instance reports.
    EXPECT_NEAR(1, box->worldMatrix.m[3][1], 1e-5f);
    EXPECT_NEAR(1, box->GetPosition().y, 1e-5f);
}
