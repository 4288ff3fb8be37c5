#include "scene/animation.h"

#include "foundation/bytestream.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "scene/scene.h"

namespace {

constexpr std::string_view animationVersion = "GTAVIK_ANM_2.50";
constexpr size_t animationVersionSize = 16, trackNameSize = 32;

}  // namespace

// --- files -------------------------------------------------------------------------------------------------

int AnimationFile::Load(std::string_view fileName) {
    const std::string path(fileName);
    const std::unique_ptr<MasFile> file = MasOpenFile(fileName);
    if (!file) {
        SetEngineError(-1, "Error locating animation file %s", path.c_str());
        return -1;
    }
    ByteReader reader({file->Data(), size_t(file->Size())});
    uint8_t scrambled[animationVersionSize], plain[animationVersionSize];
    reader.Read(scrambled, animationVersionSize);
    UnscrambleBlock16(scrambled, plain, 0);
    if (reader.Failed() || std::memcmp(plain, animationVersion.data(), animationVersionSize) != 0) {
        SetEngineError(-1, "Wrong ANM version (or ANM version not allowed) for file %s", path.c_str());
        NotifyEngineError();
        return -1;
    }
    if (!ReadBody(reader)) {
        SetEngineError(-1, "Error loading animation file %s", path.c_str());
        return -1;
    }
    return 0;
}

bool AnimationFile::ReadBody(ByteReader& reader) {
    *this = AnimationFile();
    name = UpperCase(reader.GetText(64));
    kind = reader.Get<uint32_t>();
    const float frameRate = reader.Get<float>();
    if (!(frameRate > 0) || !std::isfinite(frameRate)) return false;
    frameTime = 1 / frameRate;
    duration = reader.Get<float>();
    if (kind & boneTracks && !ReadTracks(reader)) return false;
    if (kind & vertexFrames) {
        const uint32_t sets = reader.Get<uint32_t>();
        for (uint32_t i = 0; i < sets && !reader.Failed(); ++i) {
            auto& frames = vertexSets.emplace_back();
            const uint32_t count = reader.Get<uint32_t>();
            for (uint32_t j = 0; j < count && !reader.Failed(); ++j)
                reader.GetArray(frames.emplace_back(), reader.Get<uint32_t>());
        }
    }
    return !reader.Failed();
}

bool AnimationFile::ReadTracks(ByteReader& reader) {
    static_assert(sizeof(AnimKey) == 44);
    const uint32_t count = reader.Get<uint32_t>();
    for (uint32_t i = 0; i < count && !reader.Failed(); ++i) {
        AnimTrack& track = tracks.emplace_back();
        track.name = reader.GetText(trackNameSize);
        track.secondName = reader.GetText(trackNameSize);
        track.index = reader.Get<int32_t>();
        reader.GetArray(track.keys, reader.Get<uint32_t>());
        if (kind & referenceKey && !track.keys.empty()) {
            // The first key is the reference pose, not a part of the movement. A bone at rest has no other.
            if (track.keys.size() > 1) track.keys.erase(track.keys.begin());
            const float start = track.keys.front().time;
            for (AnimKey& key : track.keys) key.time -= start;
        }
        if (track.keys.empty()) return false;
        frameCount = std::max(frameCount, int32_t(track.keys.size()));
    }
    if (kind & referenceKey) frameCount = std::max(frameCount - 1, 1);
    duration = frameTime * float(frameCount);
    return !tracks.empty() && !reader.Failed();
}

int AnimationFile::Save(std::string_view fileName) const {
    ByteWriter file;
    uint8_t plain[animationVersionSize] = {}, scrambled[animationVersionSize];
    std::copy(animationVersion.begin(), animationVersion.end(), plain);
    ScrambleBlock16(plain, scrambled, 0);
    file.Put(scrambled);
    file.PutText(name, 64);
    file.Put(kind & ~referenceKey, 1 / frameTime, duration);
    if (kind & boneTracks) {
        file.Put(uint32_t(tracks.size()));
        for (const AnimTrack& track : tracks) {
            file.PutText(track.name, trackNameSize);
            file.PutText(track.secondName, trackNameSize);
            file.Put(track.index, uint32_t(track.keys.size()));
            file.PutArray(track.keys);
        }
    }
    if (kind & vertexFrames) {
        file.Put(uint32_t(vertexSets.size()));
        for (const auto& frames : vertexSets) {
            file.Put(uint32_t(frames.size()));
            for (const auto& vertices : frames) {
                file.Put(uint32_t(vertices.size()));
                file.PutArray(vertices);
            }
        }
    }
    if (WriteBinaryFile(fileName, file.bytes)) return 0;
    SetEngineError(-1, "Error writing animation file %s", std::string(fileName).c_str());
    return -1;
}

const AnimTrack* AnimationFile::FindTrack(std::string_view trackName) const {
    for (const AnimTrack& track : tracks)
        if (TextEqualNoCase(track.name, trackName)) return &track;
    return nullptr;
}

// --- playing -----------------------------------------------------------------------------------------------

void Animation::Start() {
    flags |= flags & paused ? running : startRequested;
    flags &= ~(stopped | paused);
    clock.Start();
}

void Animation::Stop() {
    flags = (flags & ~(startRequested | paused | running | updated)) | stopped;
    clock.Stop();
}

void Animation::TogglePause() {
    if (flags & paused) {
        flags = (flags & ~paused) | running;
        clock.Start();
    } else {
        flags = (flags & ~(startRequested | running | updated)) | paused;
        clock.Stop();
    }
}

void Animation::PlayToEnd() {
    flags = (flags & ~(startRequested | stopped | updated)) | rewindAtEnd | running;
    clock.Start();
}

void Animation::Rewind() {
    flags = (flags & ~(startRequested | paused | running | updated | rewindAtEnd)) | stopped;
    clock.Restart(true);
    clockOffset = 0;
    startValue = file->kind & AnimationFile::referenceKey ? 1 : startValue;
    accumulated = 0;
    time = 0;
}

void Animation::Advance(double frameStep, bool ownClock) {
    if (flags & startRequested) flags = (flags & ~startRequested) | running;
    if (!(flags & (running | rewindAtEnd))) return;
    accumulated = ownClock ? clock.GetTime() - clockOffset : accumulated + frameStep;
    const double reached = rate * accumulated;
    if (reached >= file->duration)
        ReachEnd(reached);
    else
        time = float(reached < 0 ? std::fmod(reached, file->duration) + file->duration : reached);
}

void Animation::ReachEnd(double reached) {
    startValue = 0;
    if (flags & hold) {
        time = file->duration;  // the last key
        flags = (flags & ~(startRequested | running | updated | rewindAtEnd)) | paused;
        clock.Stop();
    } else if (flags & rewindAtEnd) {
        Rewind();
    } else {
        time = float(std::fmod(reached, file->duration));
        clockOffset += accumulated - time / rate;
        accumulated = time / rate;
    }
}

void Animation::ChooseKeys() {
    const int count = file->frameCount;
    currentKey = std::clamp(int(time / file->duration * float(count)), 0, count - 1);
    nextKey = currentKey + 1;
    if (nextKey >= count) nextKey = flags & hold ? currentKey : 0;
}

void Skeleton::Advance(double frameStep, bool ownClocks) {
    for (const auto& animation : animations) animation->Advance(frameStep, ownClocks);
}

// The animation that poses the skeleton: the last one that runs or is paused; when all are stopped, the
// first.
const Animation* Skeleton::FindPosing() const {
    const auto isActive = [](const auto& animation) {
        return (animation->flags & (Animation::paused | Animation::running)) != 0;
    };
    const auto found = std::find_if(animations.rbegin(), animations.rend(), isActive);
    return found != animations.rend() ? found->get() : animations.front().get();
}

namespace {

Matrix44 PoseAt(const Animation& animation, const std::vector<AnimKey>& keys) {
    // The keys are numbered by the longest track. A shorter one stays on its last key.
    const auto key = [&](int n) -> const AnimKey& { return keys[std::min(size_t(n), keys.size() - 1)]; };
    const AnimKey &current = key(animation.currentKey), &next = key(animation.nextKey);
    const bool wraps = animation.nextKey < animation.currentKey;
    // The animation begins with the first key, whatever its time: it may be cut out of a longer one.
    const float start = keys.front().time, currentTime = current.time - start;
    const float span = (wraps ? animation.file->duration : next.time - start) - currentTime;
    const float blend = span > 0 ? std::clamp((animation.time - currentTime) / span, 0.0f, 1.0f) : 0;

    const auto quaternion = [](const float(&q)[4]) { return Quaternion{q[3], q[0], q[1], q[2]}; };
    Quaternion rotation = Quaternion::Slerp(quaternion(current.rotation), quaternion(next.rotation), blend);
    rotation.Normalize();
    const Matrix33 turned = QuaternionToMatrix33(rotation);
    const Vec3 position = Vec3Lerp(current.position, next.position, blend);
    Matrix44 pose;
    pose.flags = 0;
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) pose.m[i][j] = turned.m[j][i];
        pose.m[3][i] = position[i];
    }
    return pose;
}

}  // namespace

void Skeleton::Evaluate(const Mesh& mesh) {
    for (const auto& animation : animations) animation->ChooseKeys();
    const Animation& posing = *FindPosing();
    for (size_t i = 0; i < bones.size(); ++i) {
        SkeletonBone& bone = bones[i];
        bone.local = bone.final = PoseAt(posing, posing.tracks[i]->keys);
        if (mesh.bones.size() < 2) continue;
        bone.final.SetProduct(mesh.bones[i].bind, bone.local);
        bone.final.PostMultiply(mesh.bones[i].offset);
    }
}

// --- meshes ------------------------------------------------------------------------------------------------

int Mesh::BindAnimation(AnimationFile& file) {
    const auto refuse = [&](int code, const std::string& text) {
        SetEngineError(code, "%s", text.c_str());
        NotifyEngineError();
        return code;
    };
    const char *animationName = file.name.c_str(), *meshName = name.c_str();
    if (file.tracks.size() < bones.size())
        return refuse(-1, FormatText("Not enough bones in anim file %s to match mesh", animationName));
    if (bones.empty() && file.tracks.size() > 1)
        return refuse(-2, FormatText("Animation %s has more than 1 bone and cannot be assigned to mesh %s",
                                     animationName, meshName));
    if (file.tracks.empty()) return refuse(-1, FormatText("Animation %s has no bones", animationName));
    if (FindAnimation(file.name)) return 0;

    std::vector<const AnimTrack*> tracks;
    for (const MeshBone& bone : bones) {
        tracks.push_back(file.FindTrack(bone.name));
        if (!tracks.back())
            return refuse(-1, FormatText("Mesh %s: Bone %s could not be found in anim file %s", meshName,
                                         bone.name.c_str(), animationName));
    }
    if (bones.empty()) tracks.push_back(&file.tracks.front());

    if (!skeleton) {
        skeleton = std::make_unique<Skeleton>();
        BoundingBox joints;
        for (const MeshBone& bone : bones) {
            skeleton->bones.push_back({bone.name, bone.parent, {}, {}});
            joints.Grow({bone.rest.m[3][0], bone.rest.m[3][1], bone.rest.m[3][2]});
        }
        if (bones.empty()) skeleton->bones.push_back({file.name, -1, {}, {}});
        for (int axis = 0; axis < 3 && !bones.empty(); ++axis)
            for (const MeshVertex& vertex : vertices)
                skeleton->skinMargin =
                    std::max({skeleton->skinMargin, vertex.position[axis] - joints.max[axis],
                              joints.min[axis] - vertex.position[axis]});
        if (instance) instance->flags |= Instance::animated;
    }
    auto animation = std::make_unique<Animation>(file);
    animation->tracks = std::move(tracks);
    if (skeleton->animations.empty()) {
        animation->Start();
        animation->TogglePause();
    } else {
        animation->Stop();
    }
    skeleton->animations.push_back(std::move(animation));
    if (Scene* const scene = instance ? instance->scene : nullptr) {
        std::vector<Mesh*>& list = scene->animatedMeshes;
        if (std::find(list.begin(), list.end(), this) == list.end()) list.push_back(this);
    }
    return 0;
}

Animation* Mesh::FindAnimation(std::string_view animationName) const {
    if (!skeleton) return nullptr;
    for (const auto& animation : skeleton->animations)
        if (TextEqualNoCase(animation->file->name, animationName)) return animation.get();
    return nullptr;
}

int Mesh::GetAnimationCount() const { return skeleton ? int(skeleton->animations.size()) : 0; }

void Mesh::ClearSkeletonUpdated() {
    if (skeleton) skeleton->flags &= ~Skeleton::updated;
}

void Mesh::UpdateSkeleton() {
    if (!skeleton || skeleton->flags & Skeleton::updated) return;
    skeleton->flags |= Skeleton::updated;
    const Scene* const scene = instance ? instance->scene : nullptr;
    skeleton->Advance(scene ? scene->frameStep : 0, !scene || scene->flags & Scene::animateTextures);
    skeleton->Evaluate(*this);
    flags &= ~(centreValid | boxValid);
    if (skeleton->bones.size() >= 2) {
        BoundingBox posed;
        for (size_t i = 0; i < bones.size(); ++i) {
            Matrix44 placed;
            placed.SetProduct(bones[i].rest, skeleton->bones[i].final);
            posed.Grow({placed.m[3][0], placed.m[3][1], placed.m[3][2]});
        }
        // The skin stands out around the bones by as much as it did when the mesh was made.
        const float m = skeleton->skinMargin;
        const Vec3 margin{m, m, m};
        box.SetFromMinMax(posed.min - margin, posed.max + margin);
        localCentre = box.GetCentre();
        radius = (box.max - localCentre).Length();
    } else if (instance) {
        EngineTransform placed = instance->transform;
        placed.matrix = skeleton->bones.front().final;
        placed.position = {placed.matrix.m[3][0], placed.matrix.m[3][1], placed.matrix.m[3][2]};
        placed.angles = GetMatrixAngles(placed.matrix);
        instance->SetTransform(placed);
        instance->UpdateTransform(nullptr);
    }
}
