// The engine with a drawing device of 320 x 180 pixels, without a window. Its working folder is new, and the
// engine looks for files there.
#pragma once

#include <stdexcept>

#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "platform/system.h"
#include "render/engine.h"
#include "render/renderdevice.h"
#include "scene/scene.h"
#include "support/paths.h"
#include "support/tempfolder.h"

struct DrawingDevice {
    // Uses the example's shaders, and is ready to draw.
    explicit DrawingDevice(uint32_t modeFlags = 0)
        : DrawingDevice(ToFolder(SourceFolder() + "/example/content/Installed/Shared")) {
        renderDevice->cacheShaders = true;
        renderDevice->AddShaderCacheFolder(GetSharedCache());
        request.flags |= modeFlags | VideoModeRequest::srgb;  // as the game does
        if (Create() != 0) throw std::runtime_error(GetEngineError().text);
    }
    // Uses the shaders of that folder. Nothing can be drawn before `Create`.
    explicit DrawingDevice(const std::string& shaderFolder) {
        MasAddSearchPath(folder.Path());
        EngineStartupSettings settings;
        settings.flags = EngineStartupSettings::withoutSystemInfo | EngineStartupSettings::withoutArchives;
        settings.shaderFolders = {shaderFolder};
        if (StartEngine(settings) != 0) throw std::runtime_error(GetEngineError().text);
        request.width = 320, request.height = 180, request.pixelFormat = rgb8888;
        request.flags = VideoModeRequest::windowed;
    }
    ~DrawingDevice() {
        ShutdownEngine();
        GetMaterialLibrary().Clear();
        ResetMasManager();
    }
    DrawingDevice(const DrawingDevice&) = delete;

    [[nodiscard]] int Create() { return videoDrivers.SetVideoMode(0, request); }
    platform::GraphicsDevice& Hardware() { return *renderDevice->GetD3DDevice(); }

    // Returns a frame with what `draw` has drawn on a background of that colour.
    template <class Function>
    platform::ImageRef DrawFrame(uint32_t color, Function draw) {
        renderDevice->BeginScene();
        renderDevice->SetRenderTarget(nullptr);
        renderDevice->Clear(color, nullptr, true);
        draw();
        renderDevice->EndScene();
        renderDevice->Present();
        return Hardware().GetFrontBuffer();
    }

    TempFolder folder;
    VideoModeRequest request;

  private:
    static std::string ToFolder(const std::string& path) { return platform::ProgramPath(path) + "\\"; }
    // The tests share the shaders that one of them has compiled, until their sources or the compiler change.
    static std::string GetSharedCache() {
        size_t state = 0;
        for (const char* sources : {"/example/content/Installed/Shared", "/src/platform"}) {
            const std::string from = ToFolder(SourceFolder() + sources);
            for (const platform::FolderEntry& entry : platform::ListFolder(from))
                state = state * 31 + std::hash<std::string>()(ReadWholeFile(from + entry.name).value_or(""));
        }
        return ToFolder(BuildFolder() + "/shaders/" + std::to_string(state));
    }
};
