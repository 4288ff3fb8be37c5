// The start and the end of the graphics engine, and what belongs to no single part of it.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "render/renderdevice.h"

class Material;

struct EngineStartupSettings {
    enum Flags : uint32_t {
        withoutDevice = 0x1,       // nothing is drawn
        withoutTextureData = 0x2,  // textures have names and sizes only
        withoutSystemInfo = 0x8,
        emptyNames = 0x10,       // adds "" to the shader folders and archives: current folder, loose files
        withoutArchives = 0x20,  // no cache of compiled shaders; archives of their sources are still read
        twoScreens = 0x100,
        threeScreens = 0x200,
    };
    uint32_t flags = 0;
    int minWidth = -1, minHeight = -1, maxWidth = -1,
        maxHeight = -1;  // of display modes; -1: the device's own
    std::vector<std::string> shaderArchives, shaderFolders, shaderCacheFolders;
};
// Makes `renderDevice` and its list of drivers. 0, or -1 after an engine error.
[[nodiscard]] int StartEngine(const EngineStartupSettings& settings);
void ShutdownEngine();

// Settings for the textures that are loaded from then on.
void SetVideoTextureDecoding(bool on);
void SetMipMapping(bool on);
void SetTextureCompression(bool on);
void SetTextureReduction(int levels);  // MIP levels that large pictures do without, 0 to 3
void SetTextureDepth(int depth);       // 1: 16-bit, 2: 32-bit pixels, 0: the file's own

// The folder for pictures of the screen. An empty path means the current folder.
void SetScreenshotFolder(std::string_view path);
const std::string& GetScreenshotFolder();

int PresentFrame(bool wait = true);  // `RenderDevice::Present`
void CloseDeviceWindow();            // releases the device, too
void WriteVidmemReport(const RenderDevice& device);

// Draws lines in pixels, cut at the edges of the texture, which must be a render target. The colour may be
// `ownLineColors`.
void DrawScreenRects(Texture& target, std::span<const ScreenLine> lines, uint32_t color);
// Lines in the world that anybody adds to during a frame. They are drawn through a view, and then forgotten.
inline std::vector<ScreenLine> colorBatch;
void FlushColorBatch(View& view, Texture* target = nullptr);
