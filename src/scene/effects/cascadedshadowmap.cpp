/*
 * Draws the depth of shadow casters into one map or atlas quarter per distance slice. Each frame,
 * `RenderShadowMaps` splits the range, fits a view along the light to every slice, gathers the
 * registered casters whose boxes reach it, then crops each projection to them and draws. Views,
 * volumes, mesh lists, caster boxes, biases and texture matrices share one index, with the ambient
 * cascade at `cascadeCount`. `Create` must have succeeded first, and the steps of a frame rely on
 * their order: casters are measured in the uncropped projection that fitting leaves behind.
 */
#include "scene/effects/cascadedshadowmap.h"

#include "foundation/text.h"
#include "foundation/units.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "scene/scene.h"

namespace {

ShadowMapOptions shadowMapOptions;

constexpr float cascadeFov = piF / 2;
constexpr uint32_t regularCasters = Mesh::shadowCaster | Mesh::shadowObject;
constexpr uint32_t ambientOnes = Mesh::ambientCaster | Mesh::ambientObject;

// Both abilities are needed; a plain test for a non-zero result would accept a device that has
// just one of them.
bool HasHardwareDepth() {
    constexpr uint32_t needed = depthTextures | shadowCompareTextures;
    return (renderDevice->flags & needed) == needed;
}

}  // namespace

void SetShadowMapOptions(int side, int cascades, bool reducedSides) {
    // The side is held to 4 to 4096 and the cascades to what the fixed arrays of
    // `CascadedShadowMap` have room for.
    shadowMapOptions = {side > 4095 ? 4096 : side < 5 ? 4 : side, std::clamp(cascades, 0, 8), reducedSides};
}
const ShadowMapOptions& GetShadowMapOptions() { return shadowMapOptions; }

// --- life --------------------------------------------------------------------------------------------------

CascadedShadowMap::CascadedShadowMap(Scene& owner) : scene(owner) {
    // This covers the ambient slot too, whose scale `CreateAmbientCascade` then raises.
    biases.fill(1e-5f);
    biasScales.fill(1);
}

// The views go before the textures they render to. Once the device is gone, what belongs to it is
// left alone.
CascadedShadowMap::~CascadedShadowMap() {
    for (View* view : views) scene.DestroyView(view);
    for (Texture* texture : textures) ReleaseTexture(texture);
    if (!renderDevice) return;
    for (Shader* shader : depthShaders) renderDevice->ReleaseShader(shader);
    renderDevice->flags &= ~presentOverlays;
    renderDevice->DestroyOverlayPolygons();  // shown or not, they refer to the maps' views
}

// A hardware depth map needs no colours. Without such maps the depth is written as a colour.
Texture* CascadedShadowMap::CreateMap(const std::string& name, int side, int hardwareFormat) {
    constexpr uint32_t kind =
        Texture::renderTarget | Texture::fullSize | Texture::videoTexture | Texture::uncompressed;
    const bool hardware = HasHardwareDepth();
    if (hardware) flags |= hardwareDepth;
    const uint32_t mapKind = hardware ? kind | Texture::depthTexture : kind;
    // `hardwareFormat` counts only with hardware depth; else the map is float32. If that cannot be
    // made, rgb565 is tried, and the result is null only when both fail.
    Texture* map = CreateTexture(name, side, side, hardware ? hardwareFormat : int(float32), mapKind);
    if (!map) map = CreateTexture(name, side, side, rgb565, mapKind);
    // The destructor releases what is listed here. The order matters: atlas pages are later found
    // by their index, so they have to be made first.
    if (map) textures.push_back(map);
    return map;
}

// Does nothing when already created. On failure it returns -1 without setting `created`, and what
// was made so far stays listed for the destructor to free. `hasAmbient` is not copied from the
// options but set once the ambient map exists.
int CascadedShadowMap::Create(int side, int cascades, uint32_t options, Light* shadowLight) {
    if (flags & created) return 0;
    flags |= options & (atlas | reducedSides);
    light = shadowLight ? shadowLight : scene.GetSun();
    cascadeCount = std::clamp(cascades, 0, maxCascades);
    nearDistances.assign(size_t(cascadeCount), 0.5f);
    farDistances.assign(size_t(cascadeCount), 100);
    if (flags & atlas && CreateAtlas(side) != 0) return -1;
    if (CreateCascades(side, options) != 0) return -1;
    renderDevice->SetShaderDefine("USEAMBIENTSHADOW", "0", true);
    if (options & hasAmbient && CreateAmbientCascade(side) != 0) return -1;
    // A map of 2 by 2 texels that gets no view, so no cascade draws into it.
    if (!CreateMap("DepthShadowOff", 2, nullTarget)) return -1;
    flags |= created;
    renderDevice->SetShaderDefine("SHADERPROFILE", "30", true);
    FindDepthShaders();
    return 0;
}

int CascadedShadowMap::CreateAtlas(int side) {
    // A page holds four cascades, two by two, hence twice the side. Five cascades give (5 - 1) / 4
    // = 1 and so pages 0 and 1; four need page 0 alone. With none, -1 / 4 is cut to 0 and one page
    // is still made.
    for (int page = 0; page <= (cascadeCount - 1) / 4; ++page) {
        if (CreateMap(FormatText("CSM_Atlas%d", page), 2 * side, nullTarget)) continue;
        SetEngineError(-1, "Error creating shadow map atlas.");
        return -1;
    }
    renderDevice->SetShaderDefine("SHADOWATLAS", "1", true);
    return 0;
}

int CascadedShadowMap::CreateCascades(int side, uint32_t options) {
    constexpr int reduction = 512, smallest = 256;
    for (int i = 0; i < cascadeCount; ++i) {
        Texture* map = flags & atlas ? textures[size_t(i / 4)] : nullptr;
        // With a side of 1024 the reduced maps measure 1024, 512, 256 and 256. A side already
        // below 256 is kept for all cascades. In an atlas this size goes unused, as each cascade
        // has a quarter of its page.
        const int ownSide =
            options & reducedSides ? std::max(side - reduction * i, std::min(side, smallest)) : side;
        if (!map) map = CreateMap(FormatText("DepthShadow%2d", i), ownSide, nullTarget);
        if (!map) {
            SetEngineError(-1, "Error creating shadow map %d.", i);
            return -1;
        }
        CreateCascadeView(FormatText("CSM%.3dVIEW", i), *map, i, flags & atlas);
    }
    return 0;
}

// Has to run after `CreateCascades`, so that its view lands at index `cascadeCount`, behind those
// of the cascades.
int CascadedShadowMap::CreateAmbientCascade(int side) {
    Texture* const map = CreateMap("AmbientDepthShadow", side, float16);
    if (!map) {
        SetEngineError(-1, "Error creating shadow map %d.", cascadeCount);
        return -1;
    }
    CreateCascadeView("ABSCSM", *map, cascadeCount, false);
    flags |= hasAmbient;
    renderDevice->SetShaderDefine("USEAMBIENTSHADOW", "1", true);
    // Overrides the scale of 1 from the constructor, for this slot only.
    biasScales[size_t(cascadeCount)] = 5;
    return 0;
}

View* CascadedShadowMap::CreateCascadeView(const std::string& name, Texture& target, int index,
                                           bool inAtlas) {
    View* const view = scene.CreateView(name, View::secondList);
    view->SetRenderTarget(&target);
    if (inAtlas) {
        // The lowest bit of the index picks the column and the next one the row. Cascade 5 gives
        // column 1, row 0: the upper right quarter of page 1.
        const float width = float(target.width) / 2, height = float(target.height) / 2;
        view->SetViewport(float(index % 2) * width, float(index / 2 % 2) * height, width, height);
    }
    view->SetFOV(cascadeFov, cascadeFov, View::fixedFov);
    view->SetClipPlanes(0.5f, 100);
    view->SetClearColor(0xFFFFFFFF);
    // Cascades take moveable casters until `SetCascadeFlag` says otherwise.
    view->flags |= View::moveableCasters;
    views.push_back(view);
    view->Activate(View::activateTarget);
    renderDevice->ClearView(view, 0);
    return view;
}

// The shader for solid meshes comes first, the one for stamped meshes second. A missing one is
// skipped, which leaves fewer than two and makes `RenderShadowMaps` return -2. The reference
// counted here is given back in the destructor.
void CascadedShadowMap::FindDepthShaders() {
    const bool hardware = flags & hardwareDepth;
    for (const char* name : {hardware ? "L2WriteDepthSolid" : "L2WriteFPDepth",
                             hardware ? "L2WriteDepthFaceStamp" : "L2WriteFPDepthFaceStamp"}) {
        Shader* const shader = renderDevice->FindShader(name, true);
        if (!shader) continue;
        ++shader->references;
        depthShaders.push_back(shader);
    }
}

// --- cascades ----------------------------------------------------------------------------------------------

void CascadedShadowMap::SetCascadeBias(float bias, int n) {
    // `n` may equal `cascadeCount`, which is the ambient slot; the arrays have one element more
    // than `maxCascades` for it. Other numbers are ignored.
    if (n >= 0 && n <= cascadeCount) biases[size_t(n)] = bias;
}
float CascadedShadowMap::GetCascadeBias(int n) const {
    // A number out of range gives 0, as in the other getters.
    return n >= 0 && n <= cascadeCount ? biases[size_t(n)] : 0;
}
void CascadedShadowMap::SetCascadeBiasScale(float scale, int n) {
    if (n >= 0 && n <= cascadeCount) biasScales[size_t(n)] = scale;
}
float CascadedShadowMap::GetCascadeBiasScale(int n) const {
    return n >= 0 && n <= cascadeCount ? biasScales[size_t(n)] : 0;
}

// Takes the near end from the cascade before and leaves the next cascade's near end as it is, so
// set the cascades in ascending order. Without `fixedSplits` the next `RenderShadowMaps` computes
// all distances anew.
void CascadedShadowMap::SetCascadeFar(float distance, int n) {
    if (n < 0 || n >= cascadeCount) return;
    farDistances[size_t(n)] = distance;
    nearDistances[size_t(n)] = n > 0 ? farDistances[size_t(n - 1)] : views.front()->nearClip;
}
float CascadedShadowMap::GetCascadeFar(int n) const {
    return n == cascadeCount ? ambientFar : n >= 0 && n < cascadeCount ? farDistances[size_t(n)] : 0;
}
float CascadedShadowMap::GetCascadeNear(int n) const {
    return n == cascadeCount ? ambientNear : n >= 0 && n < cascadeCount ? nearDistances[size_t(n)] : 0;
}

void CascadedShadowMap::SetCascadeFlag(bool moveableCasters, int n) {
    // The ambient view is left out here, unlike in the bias setters.
    if (n >= 0 && n < cascadeCount) views[size_t(n)]->SetFlag(View::moveableCasters, moveableCasters);
}

// Blends logarithmic with even splits; a ratio of 1 is purely logarithmic. From 1 to 100 m with
// two cascades and a ratio of 0.96, the logarithmic split is 10 and the even one 50.5, so the
// slices meet at 0.96 * 10 + 0.04 * 50.5 = 11.62 m.
void CascadedShadowMap::ComputeSplits(float nearDistance, float farDistance, float ratio) {
    constexpr float smallest = 0.01f;  // m: the splits grow by a factor, which 0 would not allow
    nearDistance = std::max(nearDistance, smallest), farDistance = std::max(farDistance, nearDistance);
    float previous = nearDistance;
    for (int i = 0; i < cascadeCount; ++i) {
        const float t = float(i + 1) / float(cascadeCount);
        const float logarithmic = nearDistance * std::pow(farDistance / nearDistance, t);
        const float even = nearDistance + (farDistance - nearDistance) * t;
        nearDistances[size_t(i)] = previous;
        // The last slice ends at exactly the far distance, free of rounding errors.
        previous = i == cascadeCount - 1 ? farDistance : ratio * logarithmic + (1 - ratio) * even;
        farDistances[size_t(i)] = previous;
    }
}

// --- casters -----------------------------------------------------------------------------------------------

void CascadedShadowMap::AddCaster(Instance& instance) {
    constexpr uint32_t everyGroup = 0xF;
    bool regular = false, ambient = false;
    for (const auto& mesh : instance.meshes) {
        if (!(mesh->flags & (regularCasters | ambientOnes))) continue;
        // `CollectMeshes` passes over meshes without this flag, so one that is added to an
        // instance later casts no shadow until `AddCaster` runs again.
        mesh->flags |= Mesh::registeredCaster;
        // A mesh without any group would match no camera, so it joins all four.
        if (mesh->shadowGroups == 0) mesh->shadowGroups = everyGroup;
        regular |= (mesh->flags & regularCasters) != 0;
        ambient |= (mesh->flags & ambientOnes) != 0;
    }
    // Lists an instance once, however often it is added: moveable ones at the front, the others at
    // the back.
    const auto list = [&](std::vector<Instance*>& instances) {
        if (std::find(instances.begin(), instances.end(), &instance) != instances.end()) return;
        instances.insert(instance.IsMoveable() ? instances.begin() : instances.end(), &instance);
    };
    // Children are not listed themselves, as `CollectMeshes` reaches them through their parent.
    // Their meshes are still marked by the recursion below.
    if (!instance.parent && regular) list(casters);
    if (!instance.parent && ambient) list(ambientCasters);
    for (const auto& child : instance.children) AddCaster(*child);
}

// The lists do not own the instances, so call this before a listed one is destroyed. Its meshes
// keep their `registeredCaster` flag.
void CascadedShadowMap::RemoveCaster(const Instance& instance) {
    std::erase(casters, &instance);
    std::erase(ambientCasters, &instance);
}

void CascadedShadowMap::CollectCasters(const std::vector<Instance*>& instances, const Sweep& sweep) {
    for (Instance* instance : instances) {
        // One bit per cascade: an instance that reaches cascades 0 and 2 gets binary 101. The
        // ambient sweep uses bit `cascadeCount`.
        uint32_t hits = 0;
        for (int i = sweep.first; i < sweep.first + sweep.count; ++i) {
            if (instance->IsMoveable() && !(views[size_t(i)]->flags & View::moveableCasters)) continue;
            // `BoxIntersectsVolume` expects another order of corners than `BoundingBox` has.
            static constexpr int order[8] = {0, 3, 1, 2, 4, 7, 5, 6};
            Vec3 corners[8];
            for (int n = 0; n < 8; ++n) corners[n] = volumes[size_t(i)].transformed[order[n]];
            if (BoxIntersectsVolume(instance->box.min, instance->box.max, corners, sweep.direction))
                hits |= 1u << i;
        }
        if (hits) CollectMeshes(*instance, sweep, hits);
    }
}

void CascadedShadowMap::CollectMeshes(Instance& instance, const Sweep& sweep, uint32_t hits) {
    // An instance that is hidden or in other groups takes its whole tree with it.
    if (!instance.IsVisible() || !instance.IsInVisGroups(&sweep.camera)) return;
    for (const auto& mesh : instance.meshes) {
        if (!(mesh->flags & Mesh::registeredCaster) || !(mesh->flags & sweep.meshMask) ||
            mesh->flags & Mesh::outOfRange || !(mesh->shadowGroups & sweep.camera.shadowGroups) ||
            DistanceSquared(mesh->GetWorldCenter(), sweep.camera.eyePoint) >= mesh->GetShadowRange())
            continue;
        // Done before the corners are read below, which would otherwise show an earlier pose or
        // place.
        mesh->UpdateSkeleton();
        mesh->TransformBox();
        for (int i = sweep.first; i < sweep.first + sweep.count; ++i) {
            if (!(hits & 1u << i)) continue;
            // Measured in the projection that `FitCascade` has set and `CropCascade` has not
            // narrowed yet; `CropCascade` compares these boxes with others taken in that same
            // space.
            for (const Vec3& corner : mesh->box.transformed)
                casterBoxes[size_t(i)].Grow(TransformPoint(corner, views[size_t(i)]->viewProjection));
            CascadeMeshes& list = meshes[size_t(i)];
            (mesh->flags & Mesh::texturedShadow ? list.stamped : list.solid).push_back(mesh.get());
        }
    }
    // Children inherit the hits of their parent instead of being tested against the volumes on
    // their own.
    for (const auto& child : instance.children) CollectMeshes(*child, sweep, hits);
}

// --- drawing -----------------------------------------------------------------------------------------------

void CascadedShadowMap::FitCascade(const View& camera, int index, float nearDistance, float farDistance,
                                   const Vec3& d) {
    // Half the side is at least half the distance, so at 10 m the slice reaches 5 m or more to
    // each side, however narrow the camera's field of view.
    const float nearSide = std::max(nearDistance / 2, nearDistance * std::tan(camera.vFov / 2));
    const float farSide = std::max(farDistance / 2, farDistance * std::tan(camera.hFov / 2));
    BoundingBox slice;
    Vec3 near[8], far[8];
    FillCorners({-nearSide, -nearSide, nearDistance}, {nearSide, nearSide, nearDistance}, near);
    FillCorners({-farSide, -farSide, farDistance}, {farSide, farSide, farDistance}, far);
    // Each set is flat in z and so holds its four corners twice. Four from the near end and four
    // from the far end make up the slice, in the usual order of corners.
    for (int i = 0; i < 8; ++i) slice.corners[i] = i < 4 ? near[i] : far[i];
    // These bounds are in camera space and serve only for the centre. After `Transform` they are
    // computed again, in world space.
    slice.ComputeMinMax(slice.corners);
    const Vec3 centre = TransformPoint(slice.GetCentre(), camera.worldMatrix);

    View& view = *views[size_t(index)];
    // Rounding can leave a normalized y slightly beyond 1, for which `asin` gives no number, hence
    // the clamp. Straight down, with y = -1, the first angle is -90 degrees and the second 0.
    view.SetOrientation({std::asin(std::clamp(d.y, -1.0f, 1.0f)), std::atan2(-d.x, d.z), 0});
    view.SetPosition(-centre);
    view.SetClipPlanes(nearDistance, farDistance);
    // The lower limit keeps the radius above 0 when a slice has no depth, as when both ends of the
    // range are equal.
    view.radius = std::max((farDistance - nearDistance) / 2, 0.01f);
    view.Activate(View::activateView | View::activateProjection | View::activateOrthographic);
    slice.Transform(camera.worldMatrix);
    slice.ComputeMinMax();
    volumes[size_t(index)] = slice;
    // Last frame's meshes and extents have to go before `CollectCasters` adds to them.
    meshes[size_t(index)].solid.clear(), meshes[size_t(index)].stamped.clear();
    casterBoxes[size_t(index)].SetEmpty();
}

void CascadedShadowMap::BeginTarget(int index) {
    View& view = *views[size_t(index)];
    const bool hardware = flags & hardwareDepth;
    // A cascade with a map of its own clears it alone. The ambient one also turns colour writing
    // on again, which the atlas branch may have switched off.
    if (IsAmbient(index) || !(flags & atlas)) {
        view.Activate(View::activateTarget | View::activateViewport);
        if (IsAmbient(index)) renderDevice->SetColorWriteMask(RenderDevice::allColors);
        renderDevice->ClearView(&view, 0);
        return;
    }
    // The first cascade on a page clears it for all four, so the cascades must be drawn in
    // ascending order: 4 selects and clears page 1, while 5, 6 and 7 only move the viewport.
    // Clearing later would wipe out their neighbours.
    if (index % 4 == 0) {
        view.Activate(View::activateTarget);
        const Texture& page = *textures[size_t(index / 4)];
        // The viewport spans the whole page here, so that the clearing is not confined to one
        // quarter.
        renderDevice->SetViewport(0, 0, float(page.width), float(page.height));
        constexpr uint32_t farthest = 0xFFFFFFFF;  // the depth, in maps that hold it as a colour
        renderDevice->Clear(farthest, nullptr, true);
        if (hardware) renderDevice->SetColorWriteMask(0);
    }
    view.Activate(View::activateViewport);
}

// Narrows the projection to what casts shadows into the slice. Its size changes in steps, so that the shadows
// do not shimmer while the camera moves. False when nothing casts a shadow there.
bool CascadedShadowMap::CropCascade(int index) {
    View& view = *views[size_t(index)];
    const BoundingBox& casting = casterBoxes[size_t(index)];
    const auto toClip = [&](const Vec3(&corners)[8]) {
        BoundingBox box;
        for (const Vec3& corner : corners) box.Grow(TransformPoint(corner, view.viewProjection));
        return box;
    };
    const BoundingBox slice = toClip(volumes[size_t(index)].transformed);
    Vec3 low = slice.min, high = slice.max;
    if (!(flags & sliceOnlyCrop)) {
        Vec3 corners[8];
        FillCorners(scene.bounds.min, scene.bounds.max, corners);
        // Empty bounds hold huge reversed values, so the slice stands in for them.
        const BoundingBox whole = scene.bounds.IsEmpty() ? slice : toClip(corners);
        for (int axis = 0; axis < 2; ++axis) {
            // What remains is the part shared by slice, casters and scene. A slice from -0.8 to
            // 0.8 with casters from -0.2 to 1.5 in a larger scene leaves -0.2 to 0.8.
            low[axis] = std::max({slice.min[axis], casting.min[axis], whole.min[axis]});
            high[axis] = std::min({slice.max[axis], casting.max[axis], whole.max[axis]});
        }
    }
    // The near end follows the casters alone, since one between the light and the slice still
    // throws its shadow in. The far end stops at the slice, as what lies behind it cannot.
    low.z = casting.min.z;
    high.z = flags & sliceOnlyCrop ? casting.max.z : std::min(casting.max.z, slice.max.z);
    // Written as a negation so that values that are not numbers fail as well. It returns before
    // the projection is touched, and the sizes used below are thus above 0.
    if (!(low.x < high.x && low.y < high.y && low.z < high.z)) return false;

    constexpr float step = 32;
    const float halfWidth = float(view.width) / 2, halfHeight = float(view.height) / 2;
    // Rounding the divisor up makes the scale no larger than 2 / size, so the contents still fit.
    // A size of 1.3 gives 32 / ceil(20.8) = 32 / 21 = 1.524 instead of 1.538. The scale never
    // exceeds 32.
    const auto scale = [](float size) { return step / std::ceil(step * size / 2); };
    // Clip space is 2 wide, so a texel measures 1 / half. For a map 1024 wide, 0.3 becomes 154 /
    // 512 = 0.3008.
    const auto snap = [](float value, float half) { return std::round(value * half) / half; };
    Matrix44 crop;
    crop.flags = 0;
    crop.m[0][0] = scale(high.x - low.x);
    crop.m[1][1] = scale(high.y - low.y);
    // Together with the offset in z this maps the depth range to 0 to 1: from 0.2 to 0.7, the
    // scale is 2 and the offset -0.4.
    crop.m[2][2] = 1 / (high.z - low.z);
    crop.m[3][0] = snap(-0.5f * (high.x + low.x) * crop.m[0][0], halfWidth);
    crop.m[3][1] = snap(-0.5f * (high.y + low.y) * crop.m[1][1], halfHeight);
    crop.m[3][2] = -low.z * crop.m[2][2];
    view.projection.PostMultiply(crop);
    // Needed already here, as the origin below must be projected with the crop included.
    view.viewProjection.SetProduct(view.transform.matrix, view.projection);
    // Shifts the map so that the world's origin falls on a whole texel: else the shadows' edges would crawl.
    const Vec3 origin = TransformPoint({}, view.viewProjection);
    view.projection.m[3][0] += snap(origin.x, halfWidth) - origin.x;
    view.projection.m[3][1] += snap(origin.y, halfHeight) - origin.y;
    view.viewProjection.SetProduct(view.transform.matrix, view.projection);
    return true;
}

void CascadedShadowMap::DrawCascade(int index) {
    View& view = *views[size_t(index)];
    CascadeMeshes& list = meshes[size_t(index)];
    // The map is cleared even when nothing is cast, else it would keep the shadows of an earlier
    // frame.
    BeginTarget(index);
    const bool drawn = !(list.solid.empty() && list.stamped.empty()) && CropCascade(index);
    const float bias = biases[size_t(index)], biasScale = biasScales[size_t(index)];
    // Comes after the crop, whose projection it has to contain, and is set for an empty cascade
    // too. With hardware depth the bias is applied while drawing, so it is 0 here rather than
    // counted twice.
    textureMatrices[size_t(index)].SetProduct(
        view.viewProjection, ClipToTexture(view.width, view.height, flags & hardwareDepth ? 0 : bias));
    if (!drawn) return;

    const auto isNearer = [](const Mesh* a, const Mesh* b) { return a->eyeDistance < b->eyeDistance; };
    for (std::vector<Mesh*>* casting : {&list.solid, &list.stamped})
        if (casting->size() > 2) std::sort(casting->begin(), casting->end(), isNearer);
    if (flags & hardwareDepth) {
        renderDevice->SetRenderState(platform::RenderState::depthBias, bias);
        renderDevice->SetRenderState(platform::RenderState::slopeDepthBias, biasScale);
    }
    renderDevice->DrawDepthCasters(view, list.solid, list.stamped, depthShaders, IsAmbient(index));
}

int CascadedShadowMap::RenderShadowMaps(View& camera) {
    // Without regular casters nothing is drawn, not even the ambient map.
    if (!(flags & enabled) || casters.empty() || views.empty() || depthShaders.size() < 2) return -2;
    // Fetched anew each time, which replaces the light that was given to `Create`.
    light = scene.GetSun();
    Vec3 sunDirection = direction;
    // `direction` also serves when the scene has no directional sun.
    if (!(flags & ownDirection) && light && light->type == Light::directional)
        sunDirection = light->GetDirection();
    sunDirection = sunDirection.Normalized();
    if (sunDirection == Vec3()) return -2;

    if (!(flags & fixedSplits)) ComputeSplits(scene.minShadowRange, scene.maxShadowRange, splitRatio);
    // Holds with `fixedSplits` as well: the first slice starts at the scene's shortest shadow
    // range.
    if (cascadeCount > 0) nearDistances[0] = scene.minShadowRange;
    views.front()->Activate(View::activateConstants);

    // All volumes must stand before the casters are collected, as each instance is tested against
    // every cascade in one pass.
    for (int i = 0; i < cascadeCount; ++i)
        FitCascade(camera, i, nearDistances[size_t(i)], farDistances[size_t(i)], sunDirection);
    CollectCasters(casters, {camera, sunDirection, 0, cascadeCount, regularCasters});
    if (flags & hasAmbient) {
        const Vec3 down{0, -1, 0};
        FitCascade(camera, cascadeCount, ambientNear, ambientFar, down);
        CollectCasters(ambientCasters, {camera, down, cascadeCount, 1, ambientOnes});
    }
    // Ascending order, for the atlas pages, with the ambient cascade last.
    for (int i = 0; i < SlotCount(); ++i) DrawCascade(i);
    // Drawing that follows would otherwise inherit the bias and the closed colour mask.
    if (flags & hardwareDepth) {
        renderDevice->SetRenderState(platform::RenderState::depthBias, 0.0f);
        renderDevice->SetRenderState(platform::RenderState::slopeDepthBias, 0.0f);
        renderDevice->SetColorWriteMask(RenderDevice::allColors);
    }
    return 0;
}

// --- the scene's side --------------------------------------------------------------------------------------

int Scene::CreateCascadedShadowMap(int side, int cascades, uint32_t options) {
    if (shadowMaps) return 0;
    shadowMaps = std::make_unique<CascadedShadowMap>(*this);
    if (shadowMaps->Create(side, cascades, options) == 0) return 0;
    // Kept aside, as tearing the maps down could replace the error. It is set again through "%s",
    // so that a percent sign in the text is not read as a format.
    const EngineError reason = GetEngineError();
    shadowMaps.reset();
    SetEngineError(-1, "%s", reason.text.c_str());
    return -1;
}

void Scene::EnableShadows(bool on) {
    if (shadowMaps)
        shadowMaps->flags = on ? shadowMaps->flags | CascadedShadowMap::enabled
                               : shadowMaps->flags & ~CascadedShadowMap::enabled;
    // The views are told even when the scene has no shadow maps.
    for (const auto& view : views) view->SetShadowMapsEnabled(on);
}

void Scene::AddShadowInstance(Instance& instance) {
    // Without shadow maps the instance is not remembered, so it has to be added again once they
    // exist.
    if (shadowMaps) shadowMaps->AddCaster(instance);
}
void Scene::RemoveShadowInstance(const Instance& instance) {
    if (shadowMaps) shadowMaps->RemoveCaster(instance);
}

// A row of small pictures of the maps at the upper edge of the screen.
void Scene::ShowShadowMaps(bool on) {
    if (!shadowMaps) return;
    const float width = 0.08f * float(renderDevice->backBufferWidth);
    // 4/3 of the width's fraction, which makes the pictures square on a 4:3 screen: 81.9 pixels
    // each way at 1024 by 768.
    const float height = 0.10666667f * float(renderDevice->backBufferHeight);
    const float top = 0.02f * float(renderDevice->backBufferHeight);
    const int count = int(shadowMaps->views.size()), slots = count + 2;
    const bool hardware = shadowMaps->flags & CascadedShadowMap::hardwareDepth;
    // Shows a part of the picture, given as fractions of it, in place i of the row.
    const auto addQuad = [&](int i, Texture* picture, const char* shader, float u, float v, float du,
                             float dv) -> Polygon* {
        Polygon* const quad = picture ? CreatePolygon(Polygon::screen, picture) : nullptr;
        if (!quad || quad->AllocateVertices(Polygon::screen, 4) != 0) return nullptr;
        // The row ends 4 pixels from the right edge. Its last two places are reserved even when
        // they stay empty.
        const float left = float(renderDevice->backBufferWidth) - float(slots - i) * (width + 4);
        for (int n = 0; n < 4; ++n) {
            // Goes around the picture: upper left, upper right, lower right, lower left.
            const float x = n == 1 || n == 2 ? 1 : 0, y = n >= 2 ? 1 : 0;
            quad->SetScreenVertex(n, left + x * width, top + y * height, 0, u + x * du, v + y * dv,
                                  0xFFFFFFFF);
        }
        quad->SetLayerShader(renderDevice->FindShader(shader, true), 0);
        renderDevice->AddOverlayPolygon(quad);
        return quad;
    };
    // The pictures are made once; later calls only switch their display on or off.
    const bool made = renderDevice->GetOverlayPolygon(0);
    for (int i = 0; i < count && !made; ++i) {
        const View& view = *shadowMaps->views[size_t(i)];
        Texture* const map = view.renderTarget;
        const char* const shader = hardware                      ? "L2ReadDepth"
                                   : map->pixelFormat == rgb8888 ? "L2ReadRGBADepth"
                                   : map->pixelFormat == float16 ? "L2Default"
                                                                 : "L2ReadFPDepth";
        const auto across = float(map->width), down = float(map->height);
        // In an atlas the view covers only its quarter: a left edge of 1024 on a page 2048 wide
        // gives 0.5.
        Polygon* const quad = addQuad(i, map, shader, float(view.left) / across, float(view.top) / down,
                                      float(view.width) / across, float(view.height) / down);
        if (!quad) return;
        // Refers to the view itself, so each picture is drawn with the clip distances of the
        // moment. The polygon must not be drawn after that view is gone.
        quad->GetLayer(0)->before = [&view](Polygon&) {
            const float range[4] = {0, view.nearClip, view.farClip, 0};
            SetPixelShaderConstants(4, range, 1);
        };
    }
    if (!made && renderDevice->flags & screenAfterShadowMaps) {
        addQuad(count, FindTexture("RenderTarget00"), "L2ReadFPDepth", 0, 0, 1, 1);
        addQuad(count + 1, renderDevice->screenCopy, "L2ScreenT0", 0, 0, 1, 1);
    }
    renderDevice->flags = on ? renderDevice->flags | presentOverlays : renderDevice->flags & ~presentOverlays;
}
