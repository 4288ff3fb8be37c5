#include "scene/view.h"

#include "foundation/units.h"
#include "render/renderdevice.h"
#include "scene/scene.h"

namespace {

// The near and the far side of the frustum, in view space.
void SetDepthPlanes(Plane (&planes)[6], float nearClip, float farClip) {
    planes[4] = {{0, 0, -1}, nearClip};
    planes[5] = {{0, 0, 1}, -farClip};
}

// A plane of view space in the world, by the matrix from the world to the view.
Plane ToWorld(const Plane& plane, const Matrix44& view) {
    const auto& m = view.m;
    const auto row = [&](int i) { return Dot(plane.normal, {m[i][0], m[i][1], m[i][2]}); };
    return {{row(0), row(1), row(2)}, row(3) + plane.d};
}

}  // namespace

View::View() : View({}, nullptr) {}

View::View(std::string_view viewName, Scene* owner) {
    transform.mode = savedTransform.mode = EngineTransform::view;
    Init(viewName, owner);
}

View::~View() { Destroy(); }

void View::Init(std::string_view viewName, Scene* owner) {
    name = viewName.substr(0, 31);
    scene = owner;
    flags |= clearAll | particles | shadowMaps;
}

void View::Destroy() {
    children.clear();
    preViewCallbacks.clear(), preDrawCallbacks.clear(), postDrawCallbacks.clear();
    if (renderDevice && renderDevice->currentView == this) renderDevice->currentView = nullptr;
}

View& GetDefaultView() {
    static View& view = []() -> View& {
        View& made = *new View;  // never destroyed: fonts and polygons may draw to the very end
        made.SetPosition({0, 0, 150});
        made.SetFOV(piF / 2, piF / 2, View::fixedFov);
        made.SetClipPlanes(0.1f, 1);
        return made;
    }();
    return view;
}

void View::AddChild(View* child) {
    if (!child || child == this || child->parent == this) return;
    std::unique_ptr<View> owned = scene->TakeView(child);
    if (!owned) return;
    child->parent = this;
    children.push_back(std::move(owned));
}

void View::SetChildOrder(View& child, bool before) {
    child.SetFlag(beforeParent, before);
    child.SetFlag(afterParent, !before);
}

// --- placement ---------------------------------------------------------------------------------------------

void View::SetPosition(const Vec3& position) {
    transform.SetPosition(centerOffset + position);
    eyePoint = -transform.GetPosition();
}

void View::SetOrientation(const Vec3& angles) {
    if (flags & hasOrientationOffset) {
        // Built from negated angles, so that an offset of nothing gives the angles back.
        EngineTransform offset, own;
        offset.SetAngles(-orientOffset);
        own.SetAngles(-angles);
        Matrix44 product;
        product.SetProduct(own.matrix, offset.matrix);
        transform.SetAngles(-GetMatrixAngles(product));
    } else {
        transform.SetAngles(angles);
    }
    negAngles = -transform.GetAngles();
}

void View::SetPositionAndOrientation(const Vec3& position, const Vec3& angles) {
    SetOrientation(angles);
    SetPosition(position);
}

void View::SetOrientationOffset(const Vec3& angles) {
    transform.SetAngles(transform.GetAngles() - orientOffset + angles);
    negAngles = -transform.GetAngles();
    orientOffset = angles;
    SetFlag(hasOrientationOffset, angles != Vec3());
}

void View::SaveTransform(bool save) {
    if (save) {
        savedTransform = transform;
    } else if (flags & transformSaved) {
        transform = savedTransform;
        eyePoint = -transform.GetPosition();
        negAngles = -transform.GetAngles();
    }
    SetFlag(transformSaved, save);
}

// --- projection --------------------------------------------------------------------------------------------

void View::SetFOV(float h, float v, uint32_t options) {
    if (!(options & force) && h == hFov && v == vFov) return;
    flags |= options & fixedFov;
    vFov = v, vFovDeg = v * degreesPerRadianF;
    if (!(flags & fixedFov) && width > 0 && height > 0)
        h = 2 * std::atan(float(width) / float(height) * std::tan(v / 2));
    hFov = h, hFovDeg = h * degreesPerRadianF;

    const float ch = std::cos(h / 2), sh = std::sin(h / 2), cv = std::cos(v / 2), sv = std::sin(v / 2);
    viewPlanes[0] = {{-ch, 0, -sh}, 0};
    viewPlanes[1] = {{ch, 0, -sh}, 0};
    viewPlanes[2] = {{0, cv, -sv}, 0};
    viewPlanes[3] = {{0, -cv, -sv}, 0};
    SetDepthPlanes(viewPlanes, nearClip, farClip);

    const float th = std::tan(h / 2), tv = std::tan(v / 2), length = farClip - nearClip;
    const Vec3 extent{length * std::tan(th / 2), length * std::tan(tv / 2), nearClip - length / 2};
    radius = extent.Length();
    cornerDistance = farClip * std::sqrt(1 + th * th + tv * tv);
}

void View::SetClipPlanes(float nearDistance, float farDistance, uint32_t options) {
    nearClip = nearDistance, farClip = farDistance;
    SetFlag(nearLayer, options & nearLayer);
    SetFOV(hFov, vFov, force);
}

std::pair<float, float> View::GetViewportScale(uint32_t units) {
    if (!(units & (fractionOfBackBuffer | fractionOfTarget))) return {1, 1};
    const Texture* target = units & fractionOfBackBuffer ? nullptr : renderDevice->GetRenderTarget();
    return {target ? target->width : renderDevice->backBufferWidth,
            target ? target->height : renderDevice->backBufferHeight};
}

ViewRect View::GetViewport(uint32_t units) const {
    const auto [scaleX, scaleY] = GetViewportScale(units);
    const auto scaled = [](int32_t value, double scale) { return int32_t(std::min(value * scale, 1e9)); };
    return {scaled(left, scaleX), scaled(top, scaleY), scaled(width, scaleX), scaled(height, scaleY)};
}

void View::SetViewport(float x, float y, float w, float h, uint32_t units) {
    const auto [scaleX, scaleY] = GetViewportScale(units);
    const auto pixels = [](float value) { return int32_t(std::clamp(value, 0.0f, 65536.0f)); };
    left = pixels(x * scaleX), top = pixels(y * scaleY);
    width = pixels(w * scaleX), height = pixels(h * scaleY);
    if (units & (fractionOfBackBuffer | fractionOfTarget)) {
        width = std::max(std::min(width, int32_t(scaleX) - left), 0);
        height = std::max(std::min(height, int32_t(scaleY) - top), 0);
    }
    centerX = left + width / 2, centerY = top + height / 2;
    aspect = height > 0 ? float(width) / float(height) : 1;
    SetFOV(hFov, vFov, force);
}

void View::SetRenderTarget(Texture* texture) {
    if (texture == renderTarget && hasTarget) return;
    hasTarget = true;
    renderTarget = texture;
    const Texture* sized = texture ? texture : renderDevice->GetActiveColorTarget();
    if (sized) SetViewport(0, 0, float(sized->width), float(sized->height));
}

Matrix44 View::BuildProjection() const {
    const float ratio = flags & fixedFov          ? std::tan(hFov / 2) / std::tan(vFov / 2)
                        : width > 0 && height > 0 ? float(width) / float(height)
                                                  : 1;
    const float scaleY = 1 / std::tan(vFov / 2), depth = farClip / (farClip - nearClip);
    Matrix44 result;
    result.flags = 0;
    auto& m = result.m;
    m[0][0] = scaleY / ratio, m[1][1] = scaleY;
    m[2][2] = depth, m[2][3] = 1;
    m[3][2] = -depth * nearClip, m[3][3] = 0;
    if (flags & mirrored) m[0][0] = -m[0][0];
    if (flags & nearLayer) {
        constexpr float layerDepth = 0.999f;
        m[2][2] = layerDepth, m[3][2] = -layerDepth * nearClip;
    }
    return result;
}

namespace {

Matrix44 BuildOrthographic(float size, float nearClip, float farClip) {
    Matrix44 result;
    result.flags = 0;
    auto& m = result.m;
    m[0][0] = m[1][1] = 1 / size;
    m[2][2] = 1 / (farClip - nearClip);
    m[3][2] = -nearClip / (farClip - nearClip);
    return result;
}

}  // namespace

// --- activation --------------------------------------------------------------------------------------------

void View::UpdateView(bool orthographicBox) {
    worldMatrix.SetRigidInverse(transform.matrix);
    Plane planes[6];
    std::copy(std::begin(viewPlanes), std::end(viewPlanes), planes);
    if (orthographicBox) {
        planes[0] = {{-1, 0, 0}, -radius}, planes[1] = {{1, 0, 0}, -radius};
        planes[2] = {{0, 1, 0}, -radius}, planes[3] = {{0, -1, 0}, -radius};
        cornerDistance = std::sqrt(2 * radius * radius + farClip * farClip);
    }
    for (int i = 0; i < 6; ++i) worldPlanes[i] = ToWorld(planes[i], transform.matrix);
    negAngles = -transform.GetAngles();
    eyePoint = -transform.GetPosition();
    eyeWorld = TransformPoint(eyeOffset, worldMatrix);
}

int View::Activate(uint32_t bits) {
    if (bits & activateView) UpdateView(bits & activateOrthographic);
    if (bits & activateProjection) {
        SetFlag(orthographic, bits & activateOrthographic);
        projection = flags & orthographic ? BuildOrthographic(radius, nearClip, farClip) : BuildProjection();
    }
    if (bits & activateTarget) renderDevice->SetRenderTarget(renderTarget, this);
    if (bits & activateViewport) renderDevice->SetViewportFromView(*this);
    if (bits & (activateView | activateProjection)) viewProjection.SetProduct(transform.matrix, projection);
    if (renderDevice) renderDevice->currentView = this;
    if (bits & activateConstants && scene) {
        SetSceneVertexConstants(scene, this);
        SetScenePixelConstants(scene, this);
    }
    return int(bits);
}

// --- callbacks ---------------------------------------------------------------------------------------------

void View::AddCallback(Callbacks& list, ViewCallback function, void* userData) {
    const auto isSame = [&](const Callback& callback) { return callback.function == function; };
    if (function && std::none_of(list.begin(), list.end(), isSame)) list.push_back({function, userData});
}

void View::RunCallbacks(const Callbacks& list) {
    for (size_t i = 0; i < list.size(); ++i) list[i].function(*this, list[i].userData);
}

void View::AddPreViewCallback(ViewCallback f, void* userData) { AddCallback(preViewCallbacks, f, userData); }
void View::AddPreDrawCallback(ViewCallback f, void* userData) { AddCallback(preDrawCallbacks, f, userData); }
void View::AddPostDrawCallback(ViewCallback f, void* userData) {
    AddCallback(postDrawCallbacks, f, userData);
}
void View::RunPreViewCallbacks() { RunCallbacks(preViewCallbacks); }
void View::RunPreDrawCallbacks() { RunCallbacks(preDrawCallbacks); }
void View::RunPostDrawCallbacks() { RunCallbacks(postDrawCallbacks); }

// --- rendering ---------------------------------------------------------------------------------------------

void View::Render() {
    for (const auto& child : children)
        if (child->flags & beforeParent) child->Render();
    if (flags & enabled) DrawFrame();
    if (children.empty()) return;
    for (const auto& child : children)
        if (child->flags & afterParent) child->Render();
    // After its children were drawn this view is the device's current one again: callers rely on it.
    Activate(activateView | activateProjection | activateViewport | activateTarget | activateConstants);
}

void View::CollectMeshes() {
    for (RenderBucket& bucket : scene->buckets) bucket.Clear();
    if (scene->omniLightCount > 0)
        for (const auto& light : scene->omniLights) light->IsVisible(*this);
    if (scene->spotLightCount > 0)
        for (const auto& light : scene->spotLights) light->IsVisible(*this);

    if (scene->visTree && scene->flags & Scene::useVisTree)
        scene->visTree->CollectForView(*this, ++scene->visFrame);
    else
        for (const auto& instance : scene->statics) instance->CollectForView(*this);
    for (const auto& group : scene->groups)
        for (const auto& instance : group->instances) instance->CollectForView(*this);
    for (const auto& instance : scene->moveables) instance->CollectForView(*this);

    scene->CollectProjectors(*this);
    scene->prePassPlain.clear(), scene->prePassOther.clear();
    for (RenderBucket& bucket : scene->buckets) scene->FlushBucket(bucket);
}

void View::DrawFrame() {
    RunPreViewCallbacks();
    Activate(activateView | activateProjection);
    CollectMeshes();
    if (renderDevice->IsZTargetActive()) {
        Shader* const depthShaders[] = {renderDevice->FindShader("L2DepthDistanceSolid", false),
                                        renderDevice->FindShader("L2DepthDistance", false)};
        if (depthShaders[0] && depthShaders[1])
            renderDevice->DepthPrePass(*scene, *this, depthShaders, *renderDevice->zTarget);
    }
    if (scene->shadowMaps && flags & shadowMaps) scene->shadowMaps->RenderShadowMaps(*this);

    if (flags & offscreenTarget) renderDevice->UseOffscreenTarget(true);
    Activate(activateViewport | activateTarget | activateConstants);
    renderDevice->ClearView(this, 0);
    RunPreDrawCallbacks();
    scene->CommitSun();
    renderDevice->RenderScene(*scene, *this, scene->flags & Scene::drawFront, true);
    scene->DrawProjectors(*this);
    renderDevice->ResetSamplerStates();
    RunPostDrawCallbacks();
    if (flags & (offscreenTarget | postProcess)) {
        renderDevice->ApplyPostProcess(flags & offscreenTarget, flags & postProcess, this);
        if (flags & offscreenTarget) renderDevice->UseOffscreenTarget(false);
    }
}

// --- screen ------------------------------------------------------------------------------------------------

View::Pixel View::ProjectToScreen(const Vec3& point) const {
    Vec3 seen = TransformPoint(point, transform.matrix);
    if (std::fabs(seen.z) < 1e-6f) seen.z = seen.z < 0 ? -1e-6f : 1e-6f;
    const float x = float(centerX) + seen.x / seen.z * float(width) * 0.5f / std::tan(hFov / 2);
    const float y = float(centerY) - seen.y / seen.z * float(height) * 0.5f / std::tan(vFov / 2);
    return {int(std::clamp(x, float(left), float(left + width))),
            int(std::clamp(y, float(top), float(top + height)))};
}

bool ProjectToScreen(const Vec3& point, const View& view, float maximumDistance, float row,
                     ScreenPoint& out) {
    const Vec3 seen = TransformPoint(point, view.transform.matrix);
    const float distance = seen.Length();
    if (seen.z <= 0 || distance > maximumDistance) return false;
    const float pixelX = 2 * std::tan(view.hFov / 2) / float(std::max(view.width, 1));  // at distance 1
    const float pixelY = 2 * std::tan(view.vFov / 2) / float(std::max(view.height, 1));
    out.x = float(view.centerX) + seen.x / (seen.z * pixelX);
    out.y = float(view.centerY) - seen.y / (seen.z * pixelY);
    out.distance = distance;
    constexpr float pixelsLeft = 1.75f, pixelsRight = 2.25f;
    const float height = (float(view.centerY) - row) * pixelY * seen.z;
    const auto atPixel = [&](float offset) {
        return TransformPoint({seen.x + offset * pixelX * seen.z, height, seen.z},
                              view.transform.matrix.InvertRigid());
    };
    out.left = atPixel(-pixelsLeft), out.right = atPixel(pixelsRight);
    return true;
}
