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
        emptyNames = 0x10,       // the current folder and no archive belong to the shader places too
        withoutArchives = 0x20,  // compiled shaders are neither kept nor looked for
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

// Of the textures that are loaded from then on.
void SetVideoTextureDecoding(bool on);
void SetMipMapping(bool on);
void SetTextureCompression(bool on);
void SetTextureReduction(int levels);  // MIP levels that large pictures do without, 0 to 3
void SetTextureDepth(int depth);       // 1: 16-bit, 2: 32-bit pixels, 0: the file's own

// Where pictures of the screen go: the current folder for an empty one.
void SetScreenshotFolder(std::string_view path);
const std::string& GetScreenshotFolder();

int PresentFrame(bool wait = true);  // `RenderDevice::Present`
void CloseDeviceWindow();            // with the device
void WriteVidmemReport(const RenderDevice& device);

// Lines in pixels, cut at the edges of the texture, which must be a render target. The colour may be
// `ownLineColors`.
void DrawScreenRects(Texture& target, std::span<const ScreenLine> lines, uint32_t color);
// Lines in the world that anybody adds to during a frame, drawn through a view and forgotten.
inline std::vector<ScreenLine> colorBatch;
void FlushColorBatch(View& view, Texture* target = nullptr);
