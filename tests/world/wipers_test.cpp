#include "world/vehiclegraphics/wipers.h"

#include <gtest/gtest.h>

#include "render/textures/texturestage.h"
#include "scene/animation.h"
#include "scene/instance.h"
#include "scene/material.h"

namespace {

TEST(Wiper, GathersSpeedAndFinishesItsSweep) {
    AnimationFile file;
    file.duration = 1;
    Animation sweep(file);
    WiperSlot wiper{.animations = {&sweep}, .rates = {0.5f, 1}};
    for (const auto& [state, rate] : {std::pair(wiperNormal, 0.5f), {wiperFast, 1}}) {
        wiper.state = state;
        for (int frame = 0; frame < 20; ++frame) wiper.Update(0.125f);
        EXPECT_EQ(sweep.rate, rate);
    }
    wiper.state = wiperOff;
    wiper.Update(0.125f);
    EXPECT_TRUE(sweep.IsPlaying());
    EXPECT_TRUE(sweep.flags & Animation::rewindAtEnd);

    wiper.state = wiperNormal;  // again, before it has come to rest
    wiper.Update(0.125f);
    EXPECT_TRUE(sweep.IsPlaying());
    EXPECT_FALSE(sweep.flags & Animation::rewindAtEnd);
}

TEST(RainGlass, GetsWetAndIsWiped) {
    Material glass;
    glass.name = "WIPED_ZONE";
    glass.stages.resize(3);
    Instance body(nullptr);
    Mesh& pane = *body.AddMesh(std::make_unique<Mesh>());
    pane.name = "RAIN_PLANE";
    MeshPart& part = pane.parts.emplace_back();
    part.material = &glass;
    for (TextureStage& stage : glass.stages) stage.frameCount = 56, stage.AddPartState(&part);

    RainGlassZone zone;
    zone.Find(&body, {}, 1);
    EXPECT_TRUE(pane.flags & Mesh::hidden);
    zone.SetRain(RainGlassZone::heavy);
    EXPECT_FALSE(pane.flags & Mesh::hidden);
    EXPECT_EQ(part.stageFrames[2], 28);
    EXPECT_EQ(part.stageFrames[1], 3);

    part.stageFrames[2] = 36;  // the drops have come: they go on in a loop
    zone.SetRain(RainGlassZone::heavy);
    EXPECT_EQ(part.GetStageLoopStart(2), 38);
    EXPECT_EQ(part.GetStageMode(2), TextureStage::loop);

    zone.SetWiperMode(wiperNormal);
    EXPECT_EQ(part.GetStageFlags(1), 0);
    EXPECT_EQ(part.GetStageLoopEnd(1), 55);
    zone.SetWiperMode(wiperFast);
    EXPECT_EQ(glass.stages[1].animationSpeed, 3);

    zone.SetWiperMode(wiperOff);
    EXPECT_NE(part.GetStageFlags(1), 0);
    zone.SetWiperMode(wiperFast);  // from off to fast at once, as after a look at a replay
    EXPECT_EQ(part.GetStageFlags(1), 0);
    body.meshes.clear();  // the engine does not know this mesh, so the instance must not release it
}

}  // namespace
