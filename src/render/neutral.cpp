// What the scene calls of the render room and is not built yet. Whoever builds it deletes it here.
#include "render/bufferpools.h"
#include "platform/window.h"
#include "render/devicequery.h"
#include "render/polygon.h"
#include "render/renderdevice.h"
#include "render/shadersystem.h"
#include "render/texturestage.h"
#include "scene/material.h"
#include "scene/mesh.h"
#include "scene/scene.h"

// The device comes in by value and is not stored, so it is destroyed once the call is over. A raw
// pointer that the caller kept to it must not be used after that.
RenderDevice::RenderDevice(std::unique_ptr<platform::GraphicsDevice>) {}
RenderDevice::~RenderDevice() = default;
int RenderDevice::CreateDirect3D() { return 0; }
int RenderDevice::ReleaseDirect3D() { return 0; }
// Gives a copy of the member, which no function here fills, so the caller sees the values that the
// class itself starts with.
ShaderCaps RenderDevice::GetShaderCaps() const { return shaderCaps; }
// The answer is the same for each combination of arguments, so callers can't use it to tell
// targets apart.
int RenderDevice::GetRenderTargetFormat(int, bool) const { return rgb8888; }

void RenderDevice::BeginScene(bool) {}
void RenderDevice::EndScene(bool) {}
int RenderDevice::Present() { return 0; }
bool RenderDevice::IsDeviceLost() { return false; }
// Null whatever the index, so a caller has to test the result before it draws or changes an
// overlay.
Polygon* RenderDevice::GetOverlayPolygon(int) const { return nullptr; }
void RenderDevice::DestroyOverlayPolygons() {}

// Agrees with GetRenderTarget below, which is null too: code that compares the two finds them
// equal and sees no change of target.
Texture* RenderDevice::GetActiveColorTarget() const { return nullptr; }
void RenderDevice::UseOffscreenTarget(bool) {}
bool RenderDevice::IsZTargetActive() const { return false; }
void RenderDevice::SetRenderTarget(Texture*, View*) {}
Texture* RenderDevice::GetRenderTarget() const { return nullptr; }
void RenderDevice::SetViewport(float, float, float, float, float, float) {}
void RenderDevice::SetViewportFromView(const View&) {}
void RenderDevice::ClearView(View*, uint32_t) {}
void RenderDevice::ApplyPostProcess(bool, bool, View*) {}

// True, where the int functions around it give 0: this one and CreateMeshBuffers answer with a
// bool, and 0 would read as false.
bool RenderDevice::LoadTextureToVideo(Texture*) { return true; }
void RenderDevice::ReleaseTextureVideo(Texture&, bool) {}
void RenderDevice::EvictTextures(bool, int64_t) {}
void RenderDevice::SetTextureDetailShift(int) {}
bool RenderDevice::CreateMeshBuffers(Mesh&) { return true; }
void RenderDevice::ReleaseMeshBuffers(Mesh&) {}

void RenderDevice::SetRenderState(platform::RenderState, float) {}
void RenderDevice::SetColorWriteMask(uint32_t) {}
void RenderDevice::SetBlendMode(uint32_t, uint32_t, uint32_t) {}
void RenderDevice::ResetSamplerStates() {}

// The pointer passed by reference is left as it was, although the result is 0. Callers must
// therefore start it at null and test the pointer, not just the result. CreateIndexBuffer below
// works the same way.
int RenderDevice::CreateVertexBuffer(VertexBuffer*&, int, uint32_t, uint32_t) { return 0; }
void RenderDevice::ReleaseVertexBuffer(VertexBuffer*, uint32_t) {}
// Changes nothing in the buffer, so a caller that writes after locking uses whatever data pointer
// the buffer already held.
void RenderDevice::LockVertexBuffer(VertexBuffer&, int, int, uint32_t) {}
void RenderDevice::UnlockVertexBuffer(VertexBuffer&, uint32_t) {}
int RenderDevice::CreateIndexBuffer(IndexBuffer*&, int, uint32_t) { return 0; }
void RenderDevice::ReleaseIndexBuffer(IndexBuffer*) {}
void RenderDevice::LockIndexBuffer(IndexBuffer&, int, int) {}
void RenderDevice::UnlockIndexBuffer(IndexBuffer&) {}

namespace {

// One object with static storage serves all shader lookups of this file, so its address stays
// valid until the program ends.
Shader neutralShader;

}  // namespace

// Never null, so callers can read the result without a test. Two different names give the same
// pointer, which makes a comparison of shaders by address meaningless here.
Shader* RenderDevice::FindShader(std::string_view, bool) { return &neutralShader; }
// Must not delete its argument: the pointer from FindShader leads to an object that was not made
// with new.
void RenderDevice::ReleaseShader(Shader*) {}
// Sets the shader although nothing is bound, so that code which reads part.shader after a result
// of 0 does not meet a null pointer.
int RenderDevice::BindMaterialShader(MeshPart& part, uint32_t) {
    part.shader = &neutralShader;
    return 0;
}
int RenderDevice::SetShaderDefine(std::string_view, const char*, bool) { return 0; }

// Nothing is drawn, but a caller that passes `consume` gives up the scene's pass lists and expects
// them empty afterwards. With `consume` false the loop ends at its first test, and the lists stay
// for another render.
void RenderDevice::RenderScene(Scene& scene, View&, uint32_t, bool consume) {
    for (int pass = 0; consume && pass < passCount; ++pass) scene.ClearPassList(pass);
}
void RenderDevice::DrawMeshPart(Scene&, View&, MeshPart&, uint32_t) {}
void RenderDevice::RenderSceneItems(Scene&, View&, std::span<RenderBucket>, Shader*, Shader*, Mirror) {}
void RenderDevice::DrawInstanceList(View&, RenderBucket&, Shader&, Mirror) {}
void RenderDevice::DrawParticleSystem(View&, ParticleSystem&) {}
void RenderDevice::DepthPrePass(Scene&, View&, std::span<Shader* const>, Texture&) {}
void RenderDevice::DrawDepthCasters(View&, std::vector<Mesh*>&, std::vector<Mesh*>&, std::span<Shader* const>,
                                    bool) {}
void RenderDevice::DrawWorldLine(View*, Texture*, const Vec3&, const Vec3&, uint32_t) {}

void SetPixelShaderConstants(int, const float*, int) {}
void SetSceneVertexConstants(Scene*, View*) {}
void SetScenePixelConstants(Scene*, View*) {}

// --- textures and texture stages
// -------------------------------------------------------------------------------
Texture::~Texture() = default;
int Texture::FillRect(Rect, uint32_t) { return 0; }
Texture* CreateTexture(std::string_view, int, int, int, uint32_t, int) { return nullptr; }
int ReleaseTexture(Texture*) { return 0; }
// The list lives in a local static, so the reference that is handed out stays valid after the
// call. It starts empty, and a loop over it does nothing until a caller adds an entry.
std::vector<std::unique_ptr<Texture[]>>& GetTextures() {
    static std::vector<std::unique_ptr<Texture[]>> none;
    return none;
}

// The name is replaced, but the flags are only added to: 1 and then 4 leaves 5. No call of this
// function can clear a flag. Nothing is loaded either; the name is just kept.
void TextureStage::SetName(std::string_view name, uint32_t newFlags) {
    textureName = name, flags |= newFlags;
}
int TextureStage::SetupStageState() { return 0; }
int TextureStage::Load(Material*, std::string_view, float, bool) { return 0; }
void TextureStage::Unload(bool) {}
Texture* TextureStage::GetTexture(int) { return nullptr; }
void TextureStage::SetPartMode(const MeshPart*, uint8_t) {}
void TextureStage::SetPartLoopStart(const MeshPart*, uint8_t) {}
void TextureStage::SetPartLoopEnd(const MeshPart*, uint8_t) {}
int MeshPart::StepTextureAnimations() { return 0; }
void Scene::AdvanceTextureAnimations(double) {}

// --- polygons
// --------------------------------------------------------------------------------------------------
Polygon::~Polygon() = default;
int Polygon::AllocateVertices(Type, int) { return 0; }
// Accepts any index and stores nothing, so the result of 0 says nothing about whether the vertex
// exists.
int Polygon::SetScreenVertexUVW(int, float, float, float, float, float, float, uint32_t) { return 0; }
// Null for each index, like CreatePolygon below for each request; callers have to test both before
// they go on.
PolygonLayer* Polygon::GetLayer(int) { return nullptr; }
void Polygon::SetLayerShader(Shader*, int) {}
Polygon* CreatePolygon(Polygon::Type, Texture*, uint32_t, uint32_t, std::string_view) { return nullptr; }
void RenderDevice::DrawWorldLines(View*, Texture*, std::span<const ScreenLine>, uint32_t) {}
void RenderDevice::DrawScreenLines(Texture*, std::span<const ScreenLine>, uint32_t) {}
int RenderDevice::FillRect(Texture&, int, int, int, int, uint32_t) { return 0; }
