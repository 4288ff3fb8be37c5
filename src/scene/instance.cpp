#include "scene/instance.h"

#include "foundation/text.h"
#include "foundation/units.h"
#include "render/renderdevice.h"
#include "scene/scene.h"

namespace {

uint32_t drawnVisGroups = 0xFFFFFFFF, loadedVisGroups = 0xFFFFFFFF;

void SetBits(uint32_t& mask, uint32_t bits, bool on) { mask = on ? mask | bits : mask & ~bits; }

}  // namespace

void SetVisGroups(uint32_t bits, bool on) { SetBits(drawnVisGroups, bits, on); }
uint32_t GetVisGroups() { return drawnVisGroups; }
void SetLoadVisGroups(uint32_t bits, bool on) { SetBits(loadedVisGroups, bits, on); }
uint32_t GetLoadVisGroups() { return loadedVisGroups; }

// --- life --------------------------------------------------------------------------------------------------

Instance::Instance(Scene* owner) : scene(owner) {}

void Instance::Init(std::string_view instanceName, uint32_t options) {
    name = UpperCase(instanceName.substr(0, 31));
    flags |= beingCreated;
    if (options & (moveable | stamp | billboard)) flags |= moveable;
    flags |= options & (stamp | billboard | notRendered | reflected | sharedBuffers);
}

int Instance::Load(std::string_view instanceName, std::string_view path, uint32_t options) {
    Init(instanceName, options);
    if (!path.empty() && LoadGMTFile(path) != 0) return -1;
    FinishLoading();
    return 0;
}

void Instance::FinishLoading() {
    ComputeGroupCentre();
    for (size_t i = 0; i < meshes.size(); ++i) {
        Mesh& mesh = *meshes[i];
        mesh.sortCentre = &mesh.worldCentre;
        if (i > 0 && std::fabs(meshes[i - 1]->lodOut - mesh.lodIn) < 0.0001f) {
            mesh.sortCentre = meshes[i - 1]->sortCentre;
            meshes[i - 1]->lodOut *= 1.0001f;  // no gap between two LODs
        }
        if (scene) {
            mesh.TransformBox();
            scene->bounds.Merge(mesh.box, true);
        }
    }
    UpdateReflectedMatrix();
    flags &= ~beingCreated;
}

void Instance::GrowRadius(const Vec3& centre, const Matrix44& toTop, bool recursive, float& squared) const {
    for (const auto& mesh : meshes)
        for (const MeshVertex& vertex : mesh->vertices)
            squared = std::max(squared, DistanceSquared(TransformPoint(vertex.position, toTop), centre));
    if (!recursive) return;
    for (const auto& child : children) {
        Matrix44 childToTop;
        childToTop.SetProduct(child->GetPlacement(), toTop);
        child->GrowRadius(centre, childToTop, true, squared);
    }
}

// Loading has made a box that holds the children as if they stood at the instance's origin. This one holds
// them where they are placed.
void Instance::IncludePlacedChildren() {
    BoundingBox grown;
    for (const Vec3& corner : box.corners) grown.Grow(corner);
    for (const auto& child : children)
        for (const Vec3& corner : child->box.corners)
            grown.Grow(TransformPoint(corner, child->GetPlacement()));
    box.SetFromMinMax(grown.min, grown.max);
    box.Transform(GetPlacement());
}

void Instance::ComputeGroupCentre() {
    if (!children.empty()) IncludePlacedChildren();
    if (!parent) {
        if (scene) scene->AddShadowInstance(*this);
        if (children.empty()) {  // its own box is enough
            localCentre = (box.corners[0] + box.corners[6]) * 0.5f;
            return;
        }
        flags |= hasChildren;
    }
    if (meshes.empty()) {
        if (parent)
            SetEngineError(-1, "Instance %s (parent: %s) has no meshes.", name.c_str(), parent->name.c_str());
        else
            SetEngineError(-1, "Instance %s has no meshes.", name.c_str());
        return;
    }
    localCentre = worldCentre = meshes.front()->localCentre;
    float squared = 0;
    GrowRadius(localCentre, Matrix44(), !parent, squared);
    radius = std::sqrt(squared);
}

Instance::~Instance() {
    if (scene) {
        if (!parent) scene->RemoveShadowInstance(*this);
        children.clear();
        scene->ForgetInstance(*this);
    }
    children.clear();
    for (const auto& mesh : meshes) mesh->Release();
}

void UnloadInstance(Instance* instance) {
    if (!instance || !instance->scene) return;
    const std::unique_ptr<Instance> owned = instance->scene->TakeInstance(instance);
}

// --- meshes and children -----------------------------------------------------------------------------------

Mesh* Instance::AddMesh(std::unique_ptr<Mesh> mesh) { return meshes.emplace_back(std::move(mesh)).get(); }

Mesh* Instance::FindMesh(std::string_view meshName) const {
    for (const auto& mesh : meshes)
        if (TextEqualNoCase(mesh->name, meshName)) return mesh.get();
    return nullptr;
}

void Instance::AddChild(Instance* child) {
    if (!child || child == this) return;
    if (child->parent != this) {
        for (const Instance* above = parent; above; above = above->parent)
            if (above == child) return;  // an instance cannot stand below itself
        std::unique_ptr<Instance> owned = scene->TakeInstance(child);
        if (!owned) return;
        children.push_back(std::move(owned));
    }
    child->parent = this;
    if (scene->flags & Scene::shadowOptions) scene->RemoveShadowInstance(*child);
}

void Instance::RemoveChild(Instance* child, bool castShadows) {
    if (!child || child->parent != this) return;
    std::unique_ptr<Instance> owned = scene->TakeInstance(child);
    child->parent = nullptr;
    child->flags |= transformChanged;
    scene->AddInstance(std::move(owned));
    if (castShadows && scene->flags & Scene::shadowOptions) scene->AddShadowInstance(*child);
}

void Instance::AddVisLink(Instance* instance) {
    if (std::find(visLinks.begin(), visLinks.end(), instance) == visLinks.end()) visLinks.push_back(instance);
}

bool Instance::UsesMaterial(const Material* material, bool recursive) const {
    for (const auto& mesh : meshes)
        for (const MeshPart& part : mesh->parts)
            if (part.material == material) return true;
    return recursive && std::any_of(children.begin(), children.end(),
                                    [&](const auto& child) { return child->UsesMaterial(material, true); });
}

// --- transform ---------------------------------------------------------------------------------------------

void Instance::SetPosition(const Vec3& position) {
    transform.SetPosition(position);
    flags |= transformChanged;
}
void Instance::Move(const Vec3& offset) { SetPosition(transform.GetPosition() + offset); }

const Matrix44& Instance::GetPlacement() const {
    static const Matrix44 none;
    return IsMoveable() ? transform.matrix : none;
}

Vec3 Instance::GetPosition() const {
    if (IsMoveable()) return transform.GetPosition();
    return meshes.empty() ? Vec3() : meshes.front()->localCentre;
}

void Instance::SetOrientation(const Vec3& angles) {
    transform.SetAngles(angles);
    flags |= transformChanged;
}
void Instance::Rotate(const Vec3& angles) { SetOrientation(transform.GetAngles() + angles); }

void Instance::SetPositionAndOrientation(const Vec3& position, const Vec3& angles) {
    transform.SetAngles(angles);
    SetPosition(position);
}

void Instance::SetTransform(const EngineTransform& value) {
    transform = value;
    flags |= transformChanged;
}

Vec3 Instance::GetMeshWorldCenter(int n) const {
    return n >= 0 && n < int(meshes.size()) ? meshes[size_t(n)]->GetWorldCenter() : Vec3();
}

void Instance::SetReflectPlane(float a, float b, float c, float d) {
    reflectPlane = {Vec3{a, b, c}.Normalized(), d};
    flags = reflectPlane.IsSet() ? flags | hasReflectPlane : flags & ~hasReflectPlane;
}

void Instance::SetReflected(bool on, bool recursive) {
    if (recursive)
        for (const auto& child : children) child->SetReflected(on, true);
    flags = on ? flags | reflected : flags & ~reflected;
    for (const auto& mesh : meshes) mesh->SetReflected(on);
    UpdateReflectedMatrix();
}

void Instance::UpdateReflectedMatrix() {
    if (!(flags & reflected) || !scene || !(scene->flags & (Scene::mirrorPlane | Scene::planarMapper)))
        return;
    const Plane& plane = flags & hasReflectPlane ? reflectPlane : scene->reflectPlane;
    mirroredMatrix = ReflectMatrix(&worldMatrix, plane.normal.x, plane.normal.y, plane.normal.z, plane.d);
}

bool Instance::UpdateTransform(const View* view) {
    if (flags & hidden) return true;
    flags &= ~transformChanged;
    if (flags & (stamp | billboard)) {
        if (!view) return false;
        const Vec3 angles = view->GetOrientation();
        transform.SetAngles(flags & stamp ? Vec3{angles.x, piF - angles.y, angles.z}
                                          : Vec3{0, piF - angles.y, 0});
    }
    transform.ApplyScale();
    flags |= matrixChanged | transformUpdated;
    worldMatrix = GetPlacement();
    if (parent) worldMatrix.SetProduct(GetPlacement(), parent->worldMatrix);
    if (IsMoveable()) worldMatrix.flags &= ~Matrix44::identityBit;
    worldCentre = TransformPoint(localCentre, worldMatrix);
    if (!box.IsEmpty()) {
        box.Transform(worldMatrix);
        box.ComputeMinMax();
    }
    for (const auto& mesh : meshes) mesh->flags &= ~(Mesh::centreValid | Mesh::boxValid);
    UpdateReflectedMatrix();
    for (const auto& child : children) child->UpdateTransform(view);
    return true;
}

// --- visibility --------------------------------------------------------------------------------------------

void Instance::SetVisibility(int visible, int rendered, bool recursive) {
    if (recursive)
        for (const auto& child : children) child->SetVisibility(visible, rendered, true);
    if (visible == 1) flags &= ~hidden;
    if (visible == 0) flags |= hidden | notRendered;
    if (rendered == 1) flags &= ~notRendered;
    if (rendered == 0) flags |= notRendered;
}

bool Instance::IsInVisGroups(const View* view) const {
    const uint32_t shown = view ? drawnVisGroups & view->mask : drawnVisGroups;
    return (visGroups & ~shown) == 0;
}

void Instance::MarkMeshes(bool on, bool recursive) {
    constexpr uint32_t casters =
        Mesh::ambientObject | Mesh::shadowObject | Mesh::ambientCaster | Mesh::shadowCaster;
    if (recursive)
        for (const auto& child : children) child->MarkMeshes(on, true);
    for (const auto& mesh : meshes)
        if (mesh->flags & casters)
            mesh->flags = on ? mesh->flags | Mesh::registeredCaster : mesh->flags & ~Mesh::registeredCaster;
}

void Instance::SetMeshHighlight(uint32_t bits, bool on, int value) {
    constexpr uint32_t byKind = 0x80, secondValue = 0x10;
    static constexpr uint32_t kindColors[] = {0xFF000000, 0xFF800000, 0xFFFF8000, 0xFFFFFF00, 0xFFFFFFC0};
    for (const auto& child : children) child->SetMeshHighlight(bits, on, value);
    for (const auto& mesh : meshes) {
        if (mesh->flags & Mesh::vertexKinds && bits & byKind && on != bool(mesh->highlight & byKind)) {
            for (MeshVertex& vertex : mesh->vertices) {
                const uint32_t kind = vertex.boneWeights >> 24;
                vertex.color = !on ? 0xFFFFFFFF : kind < std::size(kindColors) ? kindColors[kind] : 0;
            }
            mesh->flags &= ~Mesh::verticesReady;
        }
        mesh->highlight = on ? mesh->highlight | bits : mesh->highlight & ~bits;
    }
    if (value > 0 && scene) (bits & secondValue ? scene->highlightValue2 : scene->highlightValue1) = value;
}

void Instance::SetSpecial(int32_t value, uint32_t which) {
    if (which & hasSpecial1) special1 = value;
    if (which & hasSpecial2) special2 = value;
    flags |= which & (hasSpecial1 | hasSpecial2);
}

// --- per frame ---------------------------------------------------------------------------------------------

void Instance::CollectForView(View& view) {
    if (flags & hidden || !IsInVisGroups(&view)) return;
    if (flags & transformChanged && IsMoveable()) UpdateTransform(&view);  // a child that moved by itself
    if (!Cull(view)) return;
    AddMeshesToBuckets(view);
    for (const auto& child : children) child->CollectForView(view);
}

void Instance::AddMeshesToBuckets(View& view) {
    if (!(flags & notRendered)) {
        flags &= ~matrixChanged;
        bool added = false;
        for (const auto& mesh : meshes) {
            if (!Cull(view, *mesh) || mesh->flags & (Mesh::shadowObject | Mesh::ambientObject)) continue;
            scene->buckets[size_t(mesh->bucket)].Add(*mesh, &view.eyePoint);
            added = true;
        }
        if (!added) return;
    }
    // Moveable children share the lamps of their moveable parent.
    if (IsMoveable() && !(parent && parent->IsMoveable()) && scene->omniLightCount > 0)
        scene->SelectInstanceLights(view, *this, Light::omni);
    if (parent) return;
    if (flags & spotLit && scene->spotLightCount > 0) scene->SelectInstanceLights(view, *this, Light::spot);
}

void Instance::Draw(View& view, uint32_t drawFlags) {
    constexpr uint32_t mirrorDraw = 2, childDraw = 3;
    if (flags & transformChanged) UpdateTransform(nullptr);
    if (flags & hidden || !IsInVisGroups(&view) || !Cull(view) || flags & notRendered) return;
    for (const auto& mesh : meshes) {
        if (mesh->flags & Mesh::hidden) continue;
        const uint32_t wasReflected = mesh->flags & Mesh::reflected;
        if (drawFlags & mirrorDraw) mesh->flags |= Mesh::reflected;
        if (Cull(view, *mesh) && !(mesh->flags & Mesh::shadowObject)) {
            if (scene->omniLightCount > 0 && mesh->flags & Mesh::lit)
                scene->SelectInstanceLights(view, *this, Light::omni);
            if (renderDevice->CreateMeshBuffers(*mesh)) {
                for (MeshPart& part : mesh->parts) {
                    part.StepTextureAnimations();
                    renderDevice->DrawMeshPart(*scene, view, part, drawFlags);
                }
            }
        }
        mesh->flags = (mesh->flags & ~Mesh::reflected) | wasReflected;
    }
    for (const auto& child : children) child->Draw(view, childDraw);
}

void Instance::ReleaseBuffers() {
    for (const auto& child : children) child->ReleaseBuffers();
    for (const auto& mesh : meshes) renderDevice->ReleaseMeshBuffers(*mesh);
}

void Instance::ForgetLight(const Light* light) {
    for (const auto& child : children) child->ForgetLight(light);
    for (const auto& mesh : meshes) std::erase(mesh->lamps, light);
    std::erase(omniLights, light);
    std::erase(spotLights, light);
}

void Instance::ForgetActors() {
    for (const auto& child : children) child->ForgetActors();
    actor = nullptr;
    responses.clear();
}
