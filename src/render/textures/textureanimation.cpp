// Texture animations of scenes, materials, meshes and their parts: the clock, the steps, and which texture a
// stage shows.
#include <cmath>

#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "render/textures/videostream.h"
#include "scene/material.h"
#include "scene/scene.h"

namespace {

constexpr int framesOfPart = int(std::size(MeshPart().stageFrames));  // stages whose frame a part knows

// Runs the action on the stage of that number, or on every stage, of each part's material.
template <class Action>
int ForEachAnimatedStage(Mesh& mesh, const Material* material, int stage, Action action) {
    int sum = 0;
    for (MeshPart& part : mesh.parts) {
        // Without a given material, the parts of all materials are visited. A stage that several
        // parts share comes up once for each of them, so the sum counts parts and not stages.
        if (!part.material || (material && part.material != material)) continue;
        std::vector<TextureStage>& stages = part.material->stages;
        // Stages beyond the part's frame table are left out, as the part has no place to keep
        // their frame.
        for (int n = 0; n < std::min(int(stages.size()), framesOfPart); ++n)
            if (stage < 0 || stage == n) sum += action(stages[size_t(n)], part, n);
    }
    return sum;
}

template <class Action>
int ForEachAnimatedStage(Instance& instance, const Material* material, int stage, Action action) {
    int sum = 0;
    for (const auto& mesh : instance.meshes) sum += ForEachAnimatedStage(*mesh, material, stage, action);
    return sum;
}

void ShowLoopStart(const TextureStage& stage, MeshPart& part, int n) {
    // The table holds signed bytes, in which a value below zero means the way back of a ping-pong.
    // A loop start of 200 would turn into -56, so it is capped at 127.
    part.stageFrames[n] = int8_t(std::min<int>(stage.GetPartLoopStart(&part), INT8_MAX));
}

// The reflection that a stage shows: the material's own, else that of the nearest mapper that follows no
// instance.
Texture* FindReflection(const Material& material, const MeshPart* part, TextureStage& stage) {
    // The material's own mapper settles the matter: when it is switched off, the stage shows
    // nothing rather than the reflection of a neighbour.
    if (const ReflectionMapper* mapper = material.reflectionMapper)
        return mapper->flags & ReflectionMapper::enabled ? mapper->GetTexture() : nullptr;
    const Instance* instance = part && part->mesh ? part->mesh->instance : nullptr;
    if (!instance || !instance->scene) return nullptr;
    const ReflectionMapper* nearest = nullptr;
    float distance = 1e12f;
    for (const auto& mapper : instance->scene->reflectionMappers) {
        const float d = (mapper->position - instance->GetPosition()).Length();
        if (mapper->flags & ReflectionMapper::untracked && d < distance) nearest = mapper.get(), distance = d;
    }
    // In a scene without an untracked mapper the stage falls back on the texture it loaded.
    return nearest ? nearest->GetTexture() : stage.textures;
}

}  // namespace

void Scene::AdvanceTextureAnimations(double step) {
    frameStep = step;
    // This moves clocks, not frames. `StepFrame` reads the wrap flag that each clock leaves on its
    // stage, so a part stepped twice between two calls moves twice on the same wrap.
    for (TextureStage* stage : GetMaterialLibrary().animatedStages) stage->AdvanceClock(float(step));
}

int MeshPart::StepTextureAnimations() {
    if (!(flags & animatedStages) || !material) return 0;
    for (int n = 0; n < std::min(int(material->stages.size()), framesOfPart); ++n) {
        const TextureStage& stage = material->stages[size_t(n)];
        if (stage.frameCount <= 1) continue;
        // Parts that share a stage move on at the same wrap, each from its own frame.
        const TextureStage::Step step = stage.StepFrame(this, stageFrames[n]);
        stageFrames[n] = int8_t(step.frame);
        // The end of one part's animation acts on the whole instance. The -1 stored above makes
        // frame 0 the next one if the part is stepped again.
        if (step.ended && mesh && mesh->instance) mesh->instance->SetVisibility(0, 0);
    }
    return 0;
}

Texture* Material::GetStageTexture(MeshPart* part, TextureStage& stage) {
    // `TextureStage::Load` sets the count to 0 for the kinds that have no texture.
    if (stage.frameCount <= 0) return nullptr;
    if (stage.frameCount > 1) {
        // The stage has to be an element of this material's `stages`, because its place there is
        // the index into the part's frame table.
        const int n = int(&stage - stages.data());
        int frame = 0;
        if (part && n >= 0 && n < framesOfPart && !(stage.GetPartFlags(part) & TextureStage::firstFrame)) {
            // The sign only tells the direction of a ping-pong, so -2 shows the same picture as 2.
            frame = std::abs(int(part->stageFrames[n]));
            // A part counts places in the sequence: with the sequence 0, 2, 1, place 1 shows frame
            // 2. A place past its end is taken as the frame number itself.
            if (frame < int(stage.sequence.size())) frame = stage.sequence[size_t(frame)];
        }
        return stage.GetTexture(frame >= 0 && frame < stage.frameCount ? frame : 0);
    }
    if (stage.flags & TextureStage::video && stage.movie) {
        // With decoding switched off the texture is still given, with the picture it already had.
        if (textureSettings.videoDecoding && stage.textures) stage.movie->DecodeFrame(*stage.textures);
        return stage.textures;
    }
    if (stage.flags & TextureStage::reflection) return FindReflection(*this, part, stage);
    if (stage.kind == TextureStage::frameBuffer && !(stage.flags & TextureStage::video)) {
        constexpr uint32_t withoutFrameBuffer = 0x100;  // of the device's flags
        if (renderDevice->flags & withoutFrameBuffer) return renderDevice->frameBufferNull;
        if (renderDevice->screenCopy) return renderDevice->screenCopy;
        if (renderDevice->IsOffscreenTargetActive()) return renderDevice->hdBackBuffer;
        return renderDevice->alternateTarget ? renderDevice->alternateTarget : renderDevice->backBuffer;
    }
    return stage.textures;
}

// --- actions on the stages of parts -------------------------------------------------------------------

int Instance::FreezeTextureAnimations(const Material* material, int stage) {
    return ForEachAnimatedStage(*this, material, stage, [](TextureStage& one, MeshPart& part, int n) {
        if (one.frameCount <= 1) return 0;
        // `firstFrame` stops `StepFrame` and makes `GetStageTexture` show frame 0, whatever loop
        // start is stored here. A part for which the stage keeps no state gets the frame but not
        // the flag.
        ShowLoopStart(one, part, n);
        one.SetPartFlags(&part, TextureStage::firstFrame);
        return 0;
    });
}

int Instance::PlayTextureAnimations(const Material* material, int stage) {
    return ForEachAnimatedStage(*this, material, stage, [](TextureStage& one, MeshPart& part, int n) {
        if (one.frameCount <= 1) return 0;
        // Playing starts again from the loop start, not from where the animation stood.
        ShowLoopStart(one, part, n);
        one.ClearPartFlags(&part, TextureStage::firstFrame | TextureStage::held);
        return 0;
    });
}

int Instance::RewindTextureAnimations(const Material* material, int stage) {
    return ForEachAnimatedStage(*this, material, stage, [](TextureStage& one, MeshPart& part, int n) {
        ShowLoopStart(one, part, n);
        // `held` stops only the stepping, so the part shows its loop start, unlike after a freeze.
        one.SetPartFlags(&part, TextureStage::held);
        return 0;
    });
}

int Instance::SetTextureAnimationFrame(int frame, const Material* material, int stage) {
    int refused = 0;
    for (const auto& mesh : meshes) refused += mesh->SetTextureAnimationFrame(frame, material, stage);
    return refused;
}

int Mesh::SetTextureAnimationFrame(int frame, const Material* material, int stage) {
    return ForEachAnimatedStage(*this, material, stage, [&](TextureStage& one, MeshPart& part, int n) {
        if (one.frameCount <= 1) return 0;
        // The loop end itself is accepted: with an end of 8, frames 0 to 8 pass and 9 counts as
        // refused. A part put on 8 stays there, since `StepFrame` leaves a frame at or past the
        // end alone.
        if (frame < 0 || one.GetPartLoopEnd(&part) < frame) return 1;
        part.stageFrames[n] = int8_t(std::min<int>(frame, INT8_MAX));
        return 0;
    });
}

int Mesh::GetAnimatedFrameCount(const Material* material, int stage) const {
    const auto count = [&](const Material* one) {
        // A negative stage gives 0 here; it does not mean every stage, as it does in the actions
        // above.
        const bool inside = one && stage >= 0 && stage < int(one->stages.size());
        const int frames = inside ? one->stages[size_t(stage)].frameCount : 0;
        return frames > 1 ? frames : 0;
    };
    // A given material answers directly, whether or not a part of this mesh uses it.
    if (material) return count(material);
    for (const MeshPart& part : parts)
        if (const int frames = count(part.material)) return frames;
    return 0;
}

int Instance::GetAnimatedFrameCount(const Material* material, int stage) const {
    for (const auto& mesh : meshes)
        if (const int frames = mesh->GetAnimatedFrameCount(material, stage)) return frames;
    return 0;
}

// --- the state that a stage keeps for a part ----------------------------------------------------------

namespace {
// The limit is the material's number of stages, not the size of the part's frame table. Where this
// gives none, the getters below return 0 and the setters do nothing.
TextureStage* GetStage(const MeshPart& part, int n) {
    return part.material && n >= 0 && n < int(part.material->stages.size())
               ? &part.material->stages[size_t(n)]
               : nullptr;
}
}  // namespace

uint8_t MeshPart::GetStageFlags(int n) const {
    const TextureStage* stage = GetStage(*this, n);
    return stage ? stage->GetPartFlags(this) : uint8_t(0);
}
void MeshPart::SetStageFlags(int n, uint8_t bits) {
    // The bits are also dropped when the stage keeps no state for this part.
    if (TextureStage* stage = GetStage(*this, n)) stage->SetPartFlags(this, bits);
}
void MeshPart::ClearStageFlags(int n, uint8_t bits) {
    if (TextureStage* stage = GetStage(*this, n)) stage->ClearPartFlags(this, bits);
}
uint8_t MeshPart::GetStageMode(int n) const {
    const TextureStage* stage = GetStage(*this, n);
    return stage ? stage->GetPartMode(this) : uint8_t(0);
}
void MeshPart::SetStageMode(int n, uint8_t mode) {
    if (TextureStage* stage = GetStage(*this, n)) stage->SetPartMode(this, mode);
}
uint8_t MeshPart::GetStageLoopStart(int n) const {
    const TextureStage* stage = GetStage(*this, n);
    return stage ? stage->GetPartLoopStart(this) : uint8_t(0);
}
void MeshPart::SetStageLoopStart(int n, uint8_t frame) {
    if (TextureStage* stage = GetStage(*this, n)) stage->SetPartLoopStart(this, frame);
}
uint8_t MeshPart::GetStageLoopEnd(int n) const {
    const TextureStage* stage = GetStage(*this, n);
    return stage ? stage->GetPartLoopEnd(this) : uint8_t(0);
}
void MeshPart::SetStageLoopEnd(int n, uint8_t frame) {
    if (TextureStage* stage = GetStage(*this, n)) stage->SetPartLoopEnd(this, frame);
}

void TextureStage::AdvanceClock(float step) {
    const float cycle = animationPeriod / animationSpeed;
    // A speed of 0 makes the cycle infinite, or NaN when the period is 0 too; neither may reach
    // the clock.
    if (!(cycle > 0) || !std::isfinite(cycle)) return;  // the clock stands still
    // With a cycle of 50, a clock of 48 and a step of 5 give 53 without a wrap; the next call sets
    // the flag and leaves 3. The call after that clears the flag again.
    if (animationClock >= cycle) {
        flags |= clockWrapped;
        animationClock = std::fmod(animationClock, cycle);
    } else if (animationClock < 0) {
        animationClock += cycle;
    } else {
        flags &= ~uint32_t(clockWrapped);
        animationClock += step;
    }
}

TextureStage::Step TextureStage::StepFrame(const MeshPart* part, int current) const {
    const PartState state = GetState(part);
    if (state.flags & (firstFrame | held) || current >= state.loopEnd || !(flags & clockWrapped))
        return {current};
    const int next = current + 1, end = state.loopEnd;
    switch (state.mode & 0xF) {
        case loop:
            // The end is exclusive: a loop from 2 to 6 runs 2, 3, 4, 5, 2.
            return {next >= end ? state.loopStart : next};
        case clamp:
            return {std::min(next, end - 1)};
        case pingPong:
            // With an end of 4 the values run 0, 1, 2, 3, -2, -1, 0, 1. The last frame gives 1 - 3
            // = -2, and counting up from there leads back through 0, so only this turn needs a
            // case.
            return {current == end - 1 ? 1 - current : next};  // negative on the way back
        case once:
            return next < end ? Step{next} : Step{-1, true};
        default:
            return {current};
    }
}
