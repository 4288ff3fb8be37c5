#include "render/renderdevice.h"

#include "foundation/text.h"
#include "platform/window.h"
#include "render/device/bufferpools.h"
#include "render/device/devicequery.h"
#include "render/font.h"
#include "render/polygon.h"
#include "render/shaders/shadersystem.h"
#include "render/textures/textureresources.h"
#include "scene/view.h"

namespace {

void AddOnce(std::vector<std::string>& list, std::string_view name) {
    const auto same = [&](const std::string& known) { return TextEqualNoCase(known, name); };
    if (std::none_of(list.begin(), list.end(), same)) list.emplace_back(name);
}

}  // namespace

RenderDevice::RenderDevice(std::unique_ptr<platform::GraphicsDevice> newGraphics)
    : flags(newGraphics ? 0u : uint32_t(nullDevice)),
      shaders(std::make_unique<ShaderSystem>()),
      pools(std::make_unique<BufferPools>()),
      graphics(std::move(newGraphics)),
      backBufferRecord(std::make_unique<Texture>()),
      zBufferRecord(std::make_unique<Texture>()) {
    backBuffer = backBufferRecord.get();
    backBuffer->name = "BACKBUFFER";
    zBuffer = zBufferRecord.get();
    zBuffer->name = "ZBUFFER";
    if (graphics) {
        constexpr int largestAtStart = 4 << 20;
        largestTextureSize = largestAtStart;
        shaderCaps = {8, 1024, 1032};
    }
    AddShaderArchive("CORESHADERS.MAS");
    AddShaderFolder(".\\");
    renderStates.fill(0xFFFFFFFF);
}

RenderDevice::~RenderDevice() {
    drawing = nullptr;  // so that the members that go now are not unbound from it
}

void RenderDevice::AddShaderArchive(std::string_view name) { AddOnce(shaderArchives, name); }
void RenderDevice::AddShaderFolder(std::string_view name) { AddOnce(shaderFolders, name); }
void RenderDevice::AddShaderCacheFolder(std::string_view name) { AddOnce(shaderCacheFolders, name); }

void RenderDevice::SetLargestTextureSize(int bytes) {
    if (drawing) largestTextureSize = bytes;
}

// --- the overlays of every frame ------------------------------------------------------------------

Polygon* RenderDevice::GetOverlayPolygon(int n) const {
    return n >= 0 && n < int(overlayPolygons.size()) ? overlayPolygons[size_t(n)] : nullptr;
}

void RenderDevice::DestroyOverlayPolygons() {
    for (Polygon* polygon : overlayPolygons) DestroyPolygon(polygon);
    overlayPolygons.clear();
}
