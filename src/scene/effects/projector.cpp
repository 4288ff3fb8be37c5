/*
 * Projects a texture, a movie or a rendered target into the scene through a view of its own.
 * Creation sets the size and the shader, then makes the view and places it; the placement setters
 * need that view and mark the matrices `outOfDate`. Once per frame Update follows the parent,
 * rebuilds stale matrices and tests the projector's frustum against the camera. RenderTarget draws
 * instances into the projector's texture, and the functions at the end create, list and find the
 * projectors that the scene owns.
 */
#include "scene/effects/projector.h"

#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/scene.h"

namespace {

constexpr size_t maxTextureName = 128;

}  // namespace

Projector::Projector(Scene& owner) : scene(&owner) {}

// The scene owns the view and lists visible projectors by plain pointer, so both must be told
// before this object goes. The stage leaves the library's animated stages before its memory is
// freed.
Projector::~Projector() {
    if (view) scene->DestroyView(view);
    std::erase(scene->visibleProjectors, this);
    if (stage) GetMaterialLibrary().RemoveAnimatedStage(stage.get());
    if (stage && !(flags & noTarget)) stage->Unload();
    if (shader && renderDevice) renderDevice->ReleaseShader(shader);
}

int Projector::Init(uint32_t options) {
    flags |= options;
    // The floating-point shader needs both flags; either one alone leads to the strip shader.
    const char* const shaderName = (options & (sceneShader | floatTarget)) == (sceneShader | floatTarget)
                                       ? "L1SHADOWPROJECTFP"
                                       : "L1PROJECTSTRIP";
    // The index is the projector's coming place in its list, since it is added only after
    // creation: the first gets 0 and the names PROJ000VIEW and PROJ000TEX. Projectors with
    // `sceneShader` have no number and use -1.
    index = options & sceneShader
                ? -1
                : int32_t((options & blended ? scene->projectors2 : scene->projectors).size());
    shader = renderDevice->FindShader(shaderName, true);
    if (shader) ++shader->references;
    stage = std::make_unique<TextureStage>();
    return 0;
}

// A second call on a created projector succeeds without any change.
int Projector::CreateTextured(const Placement& placement, std::string_view texture, int frames,
                              uint32_t options) {
    if (flags & created) return 0;
    if (Init(options) != 0) return -1;
    stage->SetName(texture.substr(0, maxTextureName), 0);
    stage->frameCount = std::clamp(frames, 1, 127);
    // A movie name is recognised in upper or lower case and takes precedence over the frame count.
    // Otherwise more than one frame makes a looping sequence: 3 frames play as 0, 1, 2.
    if (ContainsNoCase(texture, ".BIK")) {
        stage->kind = TextureStage::movieFile;
        stage->animationSettings = TextureStage::videoStream;
    } else if (stage->frameCount > 1) {
        stage->kind = TextureStage::pictureSequence;
        stage->animationSettings = TextureStage::loop;
        for (int i = 0; i < stage->frameCount; ++i) stage->sequence.push_back(i);
    }
    if (stage->Load(nullptr, {}, 0, true) != 0) {
        // The stage must leave the library before it is freed; the null pointer then tells the
        // destructor that nothing is left to unload.
        GetMaterialLibrary().RemoveAnimatedStage(stage.get());
        stage.reset();
        return -1;
    }
    Texture* const frame = stage->GetTexture(0);
    // The size has to be known before CreateView, which makes the viewport from it.
    if (frame) width = frame->width, height = frame->height;
    if (CreateView(placement) != 0) return -1;
    flags |= created | targetLost;
    // A texture that is itself a render target is drawn into directly; `targetCreated` keeps
    // CreateTarget from replacing it.
    if (frame && frame->Has(Texture::renderTarget)) {
        view->SetRenderTarget(frame);
        flags |= targetCreated;
    }
    return 0;
}

int Projector::CreateRenderTarget(const Placement& placement, int targetWidth, int targetHeight,
                                  uint32_t options) {
    if (flags & created) return 0;
    constexpr int defaultSide = 64;
    width = targetWidth > 0 ? targetWidth : defaultSide;
    height = targetHeight > 0 ? targetHeight : defaultSide;
    // Init comes before the size is adjusted, because the lines below read the options from
    // `flags`.
    if (Init(options) != 0) return -1;
    // Counting starts at 1, so reductions 0 and 1 keep the full size and 3 halves twice: 256 by
    // 256 becomes 64 by 64. Halving ends once either side is 16 or less.
    for (int level = 1; level < textureSettings.reduction && !(flags & noTarget); ++level)
        if (width > 16 && height > 16) width /= 2, height /= 2;
    // A floating-point target takes the size of the active colour target, whatever was asked for
    // or reduced above.
    if (const Texture* screen = renderDevice->GetActiveColorTarget();
        screen && flags & floatTarget && !(flags & noTarget))
        width = screen->width, height = screen->height;
    if (CreateView(placement) != 0) return -1;
    if (!(flags & noTarget) && CreateTarget(false) != 0) return -1;
    flags |= created | targetLost;
    return 0;
}

int Projector::CreateView(const Placement& placement) {
    if (!view) view = scene->CreateView(FormatText("PROJ%.3dVIEW", index), View::secondList);
    view->clearColor = 0;
    view->SetViewport(0, 0, float(width), float(height));
    view->SetEnabled(true);
    offset = placement.offset;
    // The order matters: SetRadius works out its angle from the far plane, and SetPosition needs
    // the direction and the offset.
    view->SetClipPlanes(placement.nearClip, placement.farClip);
    SetRadius(placement.radius);
    SetDirection(placement.direction, 0);
    SetPosition(placement.position);
    flags |= outOfDate;
    view->Activate(View::activateView | View::activateProjection);
    return 0;
}

// With `reuse` a texture that the stage still holds is kept and only cleared, which is how a
// target returns after ReleaseTargetVideo. Without it, or without a texture, a new one is made.
int Projector::CreateTarget(bool reuse) {
    if (flags & targetCreated) return 0;
    Texture* target = stage->GetTexture(0);
    if (!target || !reuse) {
        const std::string targetName = FormatText("PROJ%.3dTEX", index);
        const uint32_t kind = Texture::renderTarget | Texture::videoTexture | Texture::uncompressed |
                              Texture::noZBuffer | (flags & alternativeTarget ? Texture::systemTexture : 0u);
        const int format = renderDevice->GetRenderTargetFormat(1, flags & floatTarget);
        target = CreateTexture(targetName, width, height, format, kind);
        if (!target) {
            // Eviction may free enough video memory for a second attempt; only when that fails too
            // is it an error.
            renderDevice->EvictTextures(false);
            target = CreateTexture(targetName, width, height, format, kind);
        }
        if (!target) {
            SetEngineError(-1, "Error allocating projector target surface");
            return -1;
        }
        stage->textures = target;
        stage->textureName = target->name;
        view->SetRenderTarget(target);
        view->Activate(View::activateProjection);
        flags |= outOfDate;
    }
    target->FillRect({}, 0);
    flags = (flags & ~targetLost) | targetCreated;
    return 0;
}

// The texture object stays in the stage; clearing `targetCreated` makes the next RenderTarget go
// through CreateTarget again.
void Projector::ReleaseTargetVideo() {
    Texture* const target = stage ? stage->GetTexture(0) : nullptr;
    if (flags & targetCreated && target) renderDevice->ReleaseTextureVideo(*target, true);
    flags = (flags & ~targetCreated) | targetLost;
}

// The early return keeps the scene's counter right when the call is repeated. `blended` selects
// the counter here and in Deactivate, so it must not change in between.
void Projector::Activate() {
    if (IsActive()) return;
    flags |= active;
    ++(flags & blended ? scene->activeProjectors2 : scene->activeProjectors);
}

void Projector::Deactivate() {
    if (!IsActive()) return;
    flags &= ~active;
    --(flags & blended ? scene->activeProjectors2 : scene->activeProjectors);
}

// --- placement ---------------------------------------------------------------------------------------------

void Projector::SetPosition(const Vec3& position) {
    localPosition = worldPosition = position;
    // The view takes the negated point that lies `offset` behind the position. With position (0,
    // 10, 0), direction (0, -1, 0) and offset 2 that point is (0, 12, 0), and the view gets (0,
    // -12, 0).
    view->SetPosition(direction * offset - position);
    flags |= outOfDate;
}

void Projector::SetDirection(const Vec3& newDirection, float roll) {
    // A zero vector cannot be normalized, so it stands for straight along z.
    localDirection = direction = newDirection == Vec3() ? Vec3{0, 0, 1} : newDirection.Normalized();
    const Vec3& d = direction;
    // The clamp keeps a rounding error just past 1 from turning asin into NaN. Direction (1, 0, 0)
    // gives pitch 0 and a yaw of -90 degrees.
    view->SetOrientation({std::asin(std::clamp(d.y, -1.0f, 1.0f)), std::atan2(-d.x, d.z), roll});
    // The view's upright in the world is the second row of the matrix from view to world.
    const Matrix44 toWorld = view->transform.matrix.InvertRigid();
    localUp = up = {toWorld.m[1][0], toWorld.m[1][1], toWorld.m[1][2]};
    // The offset runs along the direction, so the view's position has to follow each turn.
    SetPosition(localPosition);
}

// The angle is the one whose tangent is radius over far distance: radius 10 with the far plane at
// 10 gives 45 degrees. A changed far plane therefore needs a new call.
void Projector::SetRadius(float value) {
    angle = std::fabs(std::atan2(value, view->farClip));
    view->SetFOV(angle, angle, View::fixedFov | View::force);
    radius = view->radius = value;
    flags |= outOfDate;
}

void Projector::SetOffset(float value) {
    offset = value;
    SetPosition(localPosition);
    SetRadius(radius);
}

void Projector::SetNear(float distance) {
    view->SetClipPlanes(distance, view->farClip);
    flags |= outOfDate;
}

// Keeps the angle and lets the radius grow with the distance, the reverse of the sum in SetRadius:
// radius 10 at 20 becomes radius 20 at 40.
void Projector::SetFar(float distance) {
    view->SetClipPlanes(view->nearClip, distance);
    SetRadius(std::tan(view->hFov) * distance);
}

void Projector::AddPreDrawCallback(ViewCallback function, void* userData) {
    view->AddPreDrawCallback(function, userData);
}

// --- per frame ---------------------------------------------------------------------------------------------

void Projector::UpdateMatrices() {
    view->Activate(View::activateView | View::activateProjection);
    Matrix44 toTexture;
    // The product runs from world to view to clip to texture coordinates. It also replaces the
    // view's own `viewProjection`, so whatever reads that gets texture coordinates.
    toTexture.SetProduct(view->projection, ClipToTexture(width, height));
    worldToTexture.SetProduct(view->transform.matrix, toTexture);
    view->viewProjection = worldToTexture;
    const float h = std::tan(view->hFov / 2), v = std::tan(view->vFov / 2);
    for (int i = 0; i < 8; ++i) {
        // Corners 0 to 3 lie on the near plane and 4 to 7 on the far one, each four in the order
        // (-h, -v), (-h, v), (h, v), (h, -v). With both angles at 90 degrees and far at 50, corner
        // 6 is (50, 50, 50) before it goes to the world.
        const int corner = i & 3;
        const Vec3 side{corner >= 2 ? h : -h, corner == 1 || corner == 2 ? v : -v, 1};
        frustum.corners[i] = frustum.transformed[i] =
            TransformPoint(side * (i < 4 ? view->nearClip : view->farClip), view->worldMatrix);
    }
    frustum.ComputeMinMax();
    flags &= ~outOfDate;
}

// Tells whether the projector matters to this camera. `alwaysVisible` answers first, active or
// not; after that the distance is tested before the matrices, which spares the work for a distant
// projector.
bool Projector::Update(const View& camera) {
    if (flags & alwaysVisible) return true;
    if (!IsActive()) return false;
    // UpdateMatrices activates the projector's view, so the device's current view is noted here
    // and put back afterwards.
    View* const current = renderDevice->currentView;
    // The local placement is carried into the world at each call, as the parent may have moved,
    // and the matrices then count as out of date.
    if (parent) {
        const Matrix44& placed = parent->worldMatrix;
        direction = RotateVector(localDirection, placed);
        up = RotateVector(localUp, placed);
        worldPosition = TransformPoint(localPosition, placed);
        const Vec3 right = Cross(up, direction).Normalized();
        // The view's axes are the columns of the matrix from world to view.
        EngineTransform& transform = view->transform;
        for (int i = 0; i < 3; ++i)
            transform.matrix.m[i][0] = right[i], transform.matrix.m[i][1] = up[i],
            transform.matrix.m[i][2] = direction[i];
        transform.matrix.flags = 0;
        view->SetPosition(direction * offset - worldPosition);
        flags |= outOfDate;
    }
    cameraDistance = DistanceSquared(worldPosition, camera.eyePoint);
    // Both sides are compared squared: a `lodOut` of 100 with a factor of 2 reaches to 200, that
    // is 40000.
    const float range = camera.lodFactor * lodOut;
    if (cameraDistance > range * range) return false;
    if (flags & outOfDate) UpdateMatrices();
    renderDevice->currentView = current;
    // The projector is dropped only if all eight corners lie outside the same plane. One that is
    // outside without such a plane still passes, so the test never hides a frustum that reaches
    // into the view.
    for (const Plane& plane : camera.worldPlanes) {
        const auto isOutside = [&](const Vec3& corner) { return plane.Distance(corner) > 0; };
        if (std::all_of(std::begin(frustum.transformed), std::end(frustum.transformed), isOutside))
            return false;
    }
    return true;
}

// Each visible instance that receives the projector gets a bucket of its own with just its
// receiving meshes. Without a shader the target is still cleared and the callbacks still run.
int Projector::RenderTarget(const std::vector<Instance*>& first, const std::vector<Instance*>& second,
                            Shader* drawShader) {
    if (CreateTarget(true) != 0) return -1;
    renderDevice->BeginScene();
    view->Activate(View::activateView | View::activateProjection | View::activateViewport |
                   View::activateTarget | View::activateConstants);
    // Clearing comes before the callbacks, so that what they draw stays in the target.
    renderDevice->ClearView(view, 0);
    renderDevice->SetBlendMode(0, RenderDevice::opaqueBlend, 0);
    view->RunPreDrawCallbacks();
    constexpr uint32_t colorOnly = 7;
    uint32_t planeBits = 0;
    // The two lists differ only in the write mask: the first is drawn with `colorOnly`, the second
    // with all channels.
    for (const auto& [instances, mask] :
         {std::pair(&first, colorOnly), std::pair(&second, RenderDevice::allColors)}) {
        renderDevice->SetColorWriteMask(mask);
        for (Instance* instance : *instances) {
            if (!instance->IsVisible() || !Receives(*instance, planeBits)) continue;
            RenderBucket bucket;
            for (const auto& mesh : instance->meshes)
                if (Receives(*mesh, planeBits)) bucket.Add(*mesh, nullptr);
            if (!bucket.Empty() && drawShader)
                renderDevice->DrawInstanceList(*view, bucket, *drawShader, RenderDevice::Mirror::plain);
        }
    }
    // The mask is device state and would otherwise carry over into later drawing, also when both
    // lists are empty.
    renderDevice->SetColorWriteMask(RenderDevice::allColors);
    view->RunPostDrawCallbacks();
    return 0;
}

// --- the scene's projectors --------------------------------------------------------------------------------

namespace {

// Takes the projector over: after a failed creation it is destroyed on return, otherwise it moves
// into the list that Init counted for its index. The name is cut to 31 characters.
Projector* AddProjector(Scene& scene, std::unique_ptr<Projector> projector, std::string_view name,
                        int result) {
    if (result != 0) {
        SetEngineError(-256, "Error creating projector %s", std::string(name).c_str());
        return nullptr;
    }
    projector->name = UpperCase(name.substr(0, 31));
    auto& list = projector->flags & Projector::blended ? scene.projectors2 : scene.projectors;
    return list.emplace_back(std::move(projector)).get();
}

}  // namespace

Projector* Scene::CreateProjector(std::string_view name, const Projector::Placement& placement,
                                  std::string_view texture, int frames, uint32_t options) {
    auto projector = std::make_unique<Projector>(*this);
    const int result = projector->CreateTextured(placement, texture, frames, options);
    return AddProjector(*this, std::move(projector), name, result);
}

Projector* Scene::CreateRenderTargetProjector(std::string_view name, const Projector::Placement& placement,
                                              int width, int height, uint32_t options) {
    auto projector = std::make_unique<Projector>(*this);
    const int result = projector->CreateRenderTarget(placement, width, height, options);
    return AddProjector(*this, std::move(projector), name, result);
}

// The parent must match as well, so projectors on different instances can share a name; a null
// parent finds only free-standing ones. The first match wins.
Projector* Scene::FindProjector(std::string_view name, const Instance* parent, bool blended) const {
    for (const auto& projector : blended ? projectors2 : projectors)
        if (TextEqualNoCase(projector->name, name) && projector->parent == parent) return projector.get();
    return nullptr;
}
