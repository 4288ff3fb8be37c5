/*
 * Builds particle systems from a unit quad or from one mesh part and writes the active particles
 * to a dynamic vertex buffer for drawing. The Init methods fill the template shape first, because
 * the pool, the vertex counts and the buffers are sized from it. Active particles stay packed at
 * the front of `stack`, and a particle's `slot` must match its place there. Render then goes one
 * of two ways: plain systems are transformed on the processor at each draw, while editable ones
 * are copied as they stand, and only after a change.
 */
#include "scene/effects/particlesystem.h"

#include "foundation/text.h"
#include "render/renderdevice.h"
#include "render/textures/texturestage.h"
#include "scene/scene.h"

namespace {

// The code only writes to these buffers and starts again at the first vertex with each upload,
// which suits a dynamic buffer whose old contents may be discarded.
constexpr uint32_t bufferUse = writeOnlyBuffer | dynamicBuffer | discardingBuffer;
constexpr uint32_t partFlags = 0x4800;  // particle vertices, two coordinate sets

// Records the error and yields the -1 of the Init methods, so that a failed check fits into one
// return statement.
int Fail(const char* text) {
    SetEngineError(-1, "%s", text);
    return -1;
}

// Multiplies two ARGB colours channel by channel. The shift divides by 256, not 255, so 0xFF times
// 0xFF is 65025 >> 8 = 254: a full channel lowers any other nonzero value by one.
uint32_t Modulate(uint32_t a, uint32_t b) {
    uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8)
        result |= ((a >> shift & 0xFF) * (b >> shift & 0xFF) >> 8) << shift;
    return result;
}

}  // namespace

ParticleSystem::ParticleSystem(Scene& owner) : scene(owner) {}

// Also runs after an Init that stopped halfway, so each resource is tested before it is given
// back. The releases balance the references taken in the Init methods and in TakeShader.
ParticleSystem::~ParticleSystem() {
    ReleaseBuffers();
    if (part.material) GetMaterialLibrary().ReleaseMaterial(part.material, false);
    if (shader && renderDevice) renderDevice->ReleaseShader(shader);
}

// With both shape flags set, `gmt` wins over `plane`.
int ParticleSystem::Init(const ParticleSystemDesc& description) {
    return description.flags & ParticleSystemDesc::gmt ? InitFromGMT(description) : InitPlane(description);
}

// Expects the template, the counts per particle and `ownVertices` to be set already. `stack`
// points into `pool`, so the pool must not be resized while particles are active. The part's
// counts cover the whole pool: 100 one-sided quads need 400 vertices and 600 indices.
void ParticleSystem::CreatePool(int count) {
    pool.resize(size_t(count));
    stack.reserve(size_t(count));
    part.vertexCount = count * verticesPerParticle;
    part.indexCount = count * indicesPerParticle;
    if (!(flags & ownVertices)) return;
    particleVertices.clear();
    for (int i = 0; i < count; ++i)
        particleVertices.insert(particleVertices.end(), templateVertices.begin(), templateVertices.end());
}

// An empty name, or one that finds nothing, leads to the second name; if that fails too, the
// shader stays null. The destructor gives back the reference taken here.
void ParticleSystem::TakeShader(std::string_view shaderName, std::string_view otherwise) {
    shader = shaderName.empty() ? nullptr : renderDevice->FindShader(shaderName, true);
    if (!shader) shader = renderDevice->FindShader(otherwise, true);
    if (shader) ++shader->references;
    part.shader = shader;
}

int ParticleSystem::InitPlane(const ParticleSystemDesc& description) {
    if (description.count <= 0) return Fail("Invalid number of particles for system");
    if (!(description.flags & ParticleSystemDesc::plane))
        return Fail("Plane is the only supported type for internal particles");

    constexpr uint32_t blendedStage = TextureStage::uncompressed | TextureStage::fullSize;
    const bool isBlended = description.materialFlags & Material::blended;
    Material* const material = GetMaterialLibrary().CreateMaterial(
        description.name, description.materialFlags, description.stageFlags | (isBlended ? blendedStage : 0u),
        description.texture, {});
    // A material that is already loaded keeps its colour key and mode; they are set only ahead of
    // LoadTextures below.
    if (TextureStage* const stage = material->GetStage(0); stage && material->flags & Material::notLoaded) {
        stage->parameters[2] = description.colorKey;
        stage->mode = description.stageMode;
    }
    // The reference is taken and stored before loading, so that the destructor gives it back even
    // when the textures fail to load.
    material->AddRef();
    part.material = material;
    if (material->LoadTextures() != 0) {
        SetEngineError(-256, "Error loading material %s for particle system", material->name.c_str());
        return -1;
    }
    if (isBlended) material->SetBlend(5, 6);  // by the source's alpha

    name = UpperCase(description.name.substr(0, 31));
    const uint32_t wanted = description.flags;
    // The description's flags have the same bit values as the system's, so they can be masked
    // across without translation. `faceCamera` brings `oneSided` with it, and `editable` brings
    // `ownVertices`.
    flags |= plane | (wanted & (faceCameraYaw | oneSided | keepFlag));
    if (wanted & faceCamera) flags |= faceCamera | oneSided;
    if (wanted & editable) flags |= editable | ownVertices;

    // A colour without alpha counts as opaque: 0x00FF8000 becomes 0xFFFF8000. Any nonzero alpha is
    // kept.
    const uint32_t color = description.color < 0x1000000 ? description.color | 0xFF000000 : description.color;
    // The quad has sides of 1 and is centred on the origin, so a particle's scale is its width and
    // height. The corners run from top left down and round to top right.
    templateVertices = {{{-0.5f, 0.5f, 0}, color, {{0, 0}, {0, 0}}},
                        {{-0.5f, -0.5f, 0}, color, {{0, 1}, {0, 0}}},
                        {{0.5f, -0.5f, 0}, color, {{1, 1}, {0, 0}}},
                        {{0.5f, 0.5f, 0}, color, {{1, 0}, {0, 0}}}};
    templateIndices = {0, 1, 2, 2, 3, 0};
    // The same two triangles with opposite winding show the back as well, which makes 12 indices
    // instead of 6.
    if (!(flags & oneSided)) templateIndices.insert(templateIndices.end(), {3, 2, 0, 0, 2, 1});
    verticesPerParticle = int32_t(templateVertices.size());
    indicesPerParticle = int32_t(templateIndices.size());
    part.flags = partFlags;
    // Must follow the flags, template and counts set above, and precede CreateBuffers, which needs
    // the part's totals.
    CreatePool(description.count);
    TakeShader(
        wanted & ParticleSystemDesc::ownShader ? std::string_view(description.shader) : std::string_view(),
        "L2PARTICLET0");
    return CreateBuffers();
}

int ParticleSystem::InitFromGMT(const ParticleSystemDesc& description) {
    if (description.count <= 0) return Fail("Invalid number of particles for system");
    const BoundingBox sceneBounds = scene.bounds;  // restored below: the shape is no part of the scene
    Instance shape(&scene);
    const int result = shape.Load("PTEMP", description.gmtFile, 0);
    scene.bounds = sceneBounds;
    if (result != 0 || shape.meshes.empty()) {
        SetEngineError(-256, "Error initializing GMT particle");
        return -1;
    }
    const Mesh& mesh = *shape.meshes.front();
    if (mesh.parts.size() != 1) return Fail("GMT particle must have only 1 trilist");
    const MeshPart& source = mesh.parts.front();
    part.material = source.material;
    // The temporary instance ends with this method, so the system takes a reference of its own.
    part.material->AddRef();
    part.flags = source.flags & MeshPart::noCulling;

    name = description.name.substr(0, 31);
    // `oneSided` is not taken over here: the source part's `noCulling` flag, copied above, settles
    // the culling.
    flags |= gmt | (description.flags & (faceCamera | faceCameraYaw | keepFlag));
    if (description.flags & ParticleSystemDesc::editable) flags |= editable | ownVertices;
    // Only the vertices that the part uses: the file may hold more.
    for (const MeshVertex& vertex :
         std::span(mesh.vertices).subspan(size_t(source.firstVertex), size_t(source.vertexCount))) {
        ParticleVertex copy{vertex.position, vertex.color, {}};
        // Four floats are the u and v of both coordinate sets, which lie one after another.
        std::copy_n(&vertex.uv[0][0], 4, &copy.uv[0][0]);
        templateVertices.push_back(copy);
    }
    const auto firstIndex = mesh.indices.begin() + source.firstIndex;
    templateIndices.assign(firstIndex, firstIndex + source.indexCount);
    verticesPerParticle = source.vertexCount;
    indicesPerParticle = source.indexCount;
    CreatePool(description.count);
    TakeShader({}, "L2NOLIGHTINGT0");
    return CreateBuffers();
}

// --- particles ---------------------------------------------------------------------------------------------

ParticleVertex* ParticleSystem::BlockOf(const Particle& particle) {
    // Valid only for an active particle in a system with `ownVertices`, since an inactive one has
    // slot -1. Slot 3 of a quad system begins at vertex 12.
    return &particleVertices[size_t(particle.slot * verticesPerParticle)];
}

// Ignores a particle that is already active, which would otherwise stand in the stack twice.
// Transform and colour outlive deactivation, so a particle comes back with its last ones.
void ParticleSystem::ActivateParticle(int n) {
    if (n < 0 || n >= PoolSize() || pool[size_t(n)].flags & Particle::active) return;
    Particle& particle = pool[size_t(n)];
    particle.flags |= Particle::active;
    particle.slot = ActiveCount();
    stack.push_back(&particle);
}

// Fills the gap with the last active particle, which keeps the stack packed without shifting the
// rest: taking B from A B C D leaves A D C.
void ParticleSystem::DeactivateParticle(int n) {
    if (n < 0 || n >= PoolSize() || !(pool[size_t(n)].flags & Particle::active)) return;
    Particle &particle = pool[size_t(n)], &last = *stack.back();
    if (&last != &particle) {
        // The block has to be copied while `last` still has its old slot, because BlockOf finds it
        // by that.
        if (flags & ownVertices) std::copy_n(BlockOf(last), verticesPerParticle, BlockOf(particle));
        stack[size_t(particle.slot)] = &last;
        last.slot = particle.slot;
        flags |= verticesChanged;
    }
    stack.pop_back();
    particle.slot = -1;
    particle.flags &= ~Particle::active;
}

// Empties the stack from its end, where no block has to move, then activates the first n particles
// of the pool. If the count is already right, the active ones stay, whichever they are.
void ParticleSystem::SetActiveCount(int n) {
    n = std::clamp(n, 0, PoolSize());
    if (n == ActiveCount()) return;
    while (!stack.empty()) DeactivateParticle(int(stack.back() - pool.data()));
    for (int i = 0; i < n; ++i) ActivateParticle(i);
}

// Gives null for an inactive particle or an index out of range, so the setters that rely on it
// ignore such calls. It clears `settled` too, so call it only where a particle is about to change.
Particle* ParticleSystem::ActiveParticle(int n) {
    if (n < 0 || n >= PoolSize() || !(pool[size_t(n)].flags & Particle::active)) return nullptr;
    flags &= ~settled;
    return &pool[size_t(n)];
}

void ParticleSystem::SetParticlePosition(int n, const Vec3& position) {
    if (Particle* const particle = ActiveParticle(n)) {
        particle->transform.SetPosition(position);
        particle->flags |= Particle::positionChanged;
    }
}
void ParticleSystem::SetParticleAngles(int n, const Vec3& angles) {
    if (Particle* const particle = ActiveParticle(n)) {
        particle->transform.SetAngles(angles);
        particle->transform.SetScale(particle->transform.scale);
        particle->flags |= Particle::anglesChanged;
    }
}
void ParticleSystem::SetParticleScale(int n, const Vec3& scale) {
    if (Particle* const particle = ActiveParticle(n)) {
        particle->transform.SetScale(scale);
        particle->flags |= Particle::scaleChanged;
    }
}
// Unlike position, angles and scale, the colour is also stored for an inactive particle.
void ParticleSystem::SetParticleColor(int n, uint32_t argb) {
    if (n >= 0 && n < PoolSize()) pool[size_t(n)].color = argb;
}

// Sets `verticesChanged` before the caller writes, so that the next DrawEditable uploads the edit.
// The pointer should not be kept: a deactivation can move another particle's block into its place.
ParticleVertex* ParticleSystem::EditableVertex(int n, int vertex) {
    if (!(flags & editable) || !(flags & ownVertices) || vertex < 0 || vertex >= verticesPerParticle)
        return nullptr;
    Particle* const particle = ActiveParticle(n);
    if (!particle) return nullptr;
    flags |= verticesChanged;
    return BlockOf(*particle) + vertex;
}

void ParticleSystem::SetVertexColor(int n, int vertex, uint32_t argb) {
    if (ParticleVertex* const edited = EditableVertex(n, vertex)) edited->color = argb;
}
void ParticleSystem::SetVertex(int n, int vertex, const Vec3& position, uint32_t argb) {
    if (ParticleVertex* const edited = EditableVertex(n, vertex))
        edited->position = position, edited->color = argb;
}
void ParticleSystem::SetVertexUV(int n, int vertex, float u, float v, int set) {
    if (set != 0 && set != 1) return;
    if (ParticleVertex* const edited = EditableVertex(n, vertex))
        edited->uv[set][0] = u, edited->uv[set][1] = v;
}

// Level 0 takes the flag away, and a level outside the range leaves the old bias in force.
void ParticleSystem::SetZBias(int level) {
    if (level < 0 || level > 15) return;
    part.depthBias = float(level);
    part.flags = level > 0 ? part.flags | MeshPart::hasDepthBias : part.flags & ~MeshPart::hasDepthBias;
}

// --- buffers and drawing -----------------------------------------------------------------------------------

int ParticleSystem::CreateBuffers() {
    // Render comes through here at each draw, so existing buffers end the call at once; after
    // ReleaseBuffers they are built anew.
    if (flags & buffersCreated) return 0;
    if (renderDevice->CreateVertexBuffer(part.vertexBuffer, part.vertexCount, ::particleVertices,
                                         bufferUse) != 0 ||
        renderDevice->CreateIndexBuffer(part.indexBuffer, part.indexCount, bufferUse) != 0)
        return -1;
    if (part.vertexBuffer) ++part.vertexBuffer->references;
    if (part.indexBuffer) ++part.indexBuffer->references;
    // A new vertex buffer holds nothing yet, so `verticesChanged` makes DrawEditable fill it.
    flags |= buffersCreated | verticesChanged;
    if (!part.indexBuffer) return 0;
    // The indices are written once for the whole pool and suit any active count, as the active
    // particles are packed from the front. Each copy is shifted by its vertices: the third quad, i
    // = 2, gets 8, 9, 10, 10, 11, 8.
    renderDevice->LockIndexBuffer(*part.indexBuffer, 0, part.indexCount);
    if (uint16_t* out = part.indexBuffer->data)
        for (int i = 0; i < PoolSize(); ++i)
            for (const uint16_t index : templateIndices) *out++ = uint16_t(index + i * verticesPerParticle);
    renderDevice->UnlockIndexBuffer(*part.indexBuffer);
    return 0;
}

void ParticleSystem::ReleaseBuffers() {
    // This empties the stack as well, so particles must be activated again after a device loss.
    // Until then Render returns before it would recreate the buffers.
    SetActiveCount(0);
    if (renderDevice && part.vertexBuffer && --part.vertexBuffer->references <= 0)
        renderDevice->ReleaseVertexBuffer(part.vertexBuffer);
    if (renderDevice && part.indexBuffer && --part.indexBuffer->references <= 0)
        renderDevice->ReleaseIndexBuffer(part.indexBuffer);
    part.vertexBuffer = nullptr, part.indexBuffer = nullptr;
    flags &= ~buffersCreated;
}

// Locks room for all particles, however few are active: only then do the vertices begin at the buffer's
// start, from where they are drawn.
bool ParticleSystem::LockVertices() {
    // After true the caller must unlock; after false nothing is left locked, since a lock without
    // data is undone here.
    if (!part.vertexBuffer || renderDevice->IsDeviceLost()) return false;
    renderDevice->LockVertexBuffer(*part.vertexBuffer, 0, part.vertexCount, ::particleVertices);
    if (part.vertexBuffer->data) return true;
    renderDevice->UnlockVertexBuffer(*part.vertexBuffer);
    return false;
}

void ParticleSystem::Render(View& view) {
    if (!(flags & visible) || stack.empty() || CreateBuffers() != 0) return;
    if (flags & editable)
        DrawEditable(view);
    else
        DrawTransformed(view);
}

void ParticleSystem::DrawTransformed(View& view) {
    const Light* const sun = scene.GetSun();
    // The sun's diffuse intensity becomes the alpha of the shape, 0.5 giving 127; without a sun it
    // is full.
    const float intensity = sun ? std::clamp(sun->GetIntensity(ColorKind::diffuse), 0.0f, 1.0f) : 1;
    const uint32_t alpha = uint32_t(intensity * 255) << 24;
    if (flags & depthSort) {
        for (Particle* particle : stack)
            particle->sortDistance = DistanceSquared(particle->transform.GetPosition(), view.eyePoint);
        std::sort(stack.begin(), stack.end(),
                  [](const Particle* a, const Particle* b) { return a->sortDistance < b->sortDistance; });
        // DeactivateParticle finds a stack entry through `slot`, so the sorted order has to be
        // numbered again.
        for (int i = 0; i < ActiveCount(); ++i) stack[size_t(i)]->slot = i;
    }
    if (!LockVertices()) return;
    const bool faces = flags & (faceCamera | faceCameraYaw);
    EngineTransform facing;  // all particles turn the same way to the camera
    // The negated view orientation turns the shapes to the camera; with `faceCameraYaw` only the y
    // angle counts, so they stay upright.
    facing.SetAngles(flags & faceCameraYaw ? Vec3{0, -view.GetOrientation().y, 0} : -view.GetOrientation());
    auto* out = reinterpret_cast<ParticleVertex*>(part.vertexBuffer->data);
    for (Particle* particle : stack) {
        EngineTransform& transform = particle->transform;
        if (!faces) transform.ApplyScale();
        // Gives one axis of the shape in the world. The shared `facing` rotation has no scale, so
        // the particle's is multiplied in here; otherwise ApplyScale has dealt with it, and a
        // second factor would count it twice.
        const auto axis = [&](int i) {
            const auto& row = (faces ? facing : transform).matrix.m[i];
            return Vec3{row[0], row[1], row[2]} * (faces ? transform.scale[i] : 1);
        };
        const Vec3 x = axis(0), y = axis(1), z = axis(2), origin = transform.GetPosition();
        const ParticleVertex* const shape =
            flags & ownVertices ? BlockOf(*particle) : templateVertices.data();
        for (int i = 0; i < verticesPerParticle; ++i, ++out) {
            const Vec3& corner = shape[i].position;
            *out = shape[i];
            out->position = origin + x * corner.x + y * corner.y + z * corner.z;
            // The shape's own alpha is replaced before the particle's colour is multiplied in:
            // particle alpha 255 with sun alpha 127 gives 126.
            out->color = Modulate(particle->color, (shape[i].color & 0xFFFFFF) | alpha);
        }
    }
    renderDevice->UnlockVertexBuffer(*part.vertexBuffer);
    renderDevice->DrawParticleSystem(view, *this);
}

void ParticleSystem::DrawEditable(View& view) {
    // The particles' transforms and colours play no part in this copy. If the lock fails the flag
    // stays set, and the next draw tries again.
    if (flags & verticesChanged) {
        if (!LockVertices()) return;
        std::memcpy(part.vertexBuffer->data, particleVertices.data(),
                    particleVertices.size() * sizeof(ParticleVertex));
        renderDevice->UnlockVertexBuffer(*part.vertexBuffer);
        flags &= ~verticesChanged;
    }
    const float viewNear = view.nearClip, viewFar = view.farClip;
    const bool ownPlanes = flags & (ownNear | ownFar);
    constexpr uint32_t refresh = View::activateView | View::activateProjection | View::activateConstants;
    // The view serves other drawing too, so its own planes are put back after the draw, with an
    // Activate each time for the change to take effect.
    if (ownPlanes) {
        view.SetClipPlanes(flags & ownNear ? nearClip : viewNear, flags & ownFar ? farClip : viewFar);
        view.Activate(refresh);
    }
    renderDevice->DrawParticleSystem(view, *this);
    if (ownPlanes) {
        view.SetClipPlanes(viewNear, viewFar);
        view.Activate(refresh);
    }
}

// --- the scene's systems -----------------------------------------------------------------------------------

ParticleSystem* Scene::CreateParticleSystem(const ParticleSystemDesc& description) {
    auto system = std::make_unique<ParticleSystem>(*this);
    if (system->Init(description) != 0) return nullptr;
    // The material decides the list rather than the description, since a mesh file brings its own.
    // The scene owns the system; the returned pointer holds until DestroyParticleSystem.
    auto& list = system->part.material->flags & Material::blended ? blendedParticles : particles;
    return list.emplace_back(std::move(system)).get();
}

// A pointer found in neither list changes nothing.
void Scene::DestroyParticleSystem(ParticleSystem* system) {
    for (auto* list : {&particles, &blendedParticles})
        std::erase_if(*list, [&](const auto& entry) { return entry.get() == system; });
}
