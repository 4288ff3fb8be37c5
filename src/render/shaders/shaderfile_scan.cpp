// The search for shader description files, in folders and archives.
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "platform/system.h"
#include "render/renderdevice.h"
#include "render/shaders/shadersystem.h"

namespace {

class PackageModeOff {
  public:
    PackageModeOff() : before(MasIsPackageMode()) { MasSelectPackageMode(false); }
    ~PackageModeOff() { MasSelectPackageMode(before); }
    PackageModeOff(const PackageModeOff&) = delete;

  private:
    const bool before;
};

// An archive that is not there is no fault: the descriptions may lie loose.
bool IsThere(const std::string& archive) {
    const std::vector<std::string> folders = MasGetSearchPaths();
    return platform::FileExists(archive) ||
           std::any_of(folders.begin(), folders.end(),
                       [&](const std::string& folder) { return platform::FileExists(folder + archive); });
}

class OpenArchive {
  public:
    explicit OpenArchive(const std::string& name) {
        if (!IsThere(name) || MasOpenArchive(archive, name) != 0) archive = nullptr;
    }
    ~OpenArchive() {
        if (archive) MasReleaseArchive(archive);
    }
    OpenArchive(const OpenArchive&) = delete;
    const MasArchive* Get() const { return archive; }

  private:
    MasArchive* archive = nullptr;
};

constexpr std::string_view descriptionPattern = "*.GFX";

// The description files of the search folders, then those of the archive; of each name only the first.
class DescriptionScan {
  public:
    DescriptionScan(RenderDevice& newDevice, std::string_view newWanted,
                    const ShaderDefineList* newExtraDefines, uint32_t newOptions, Shader** newOut)
        : device(newDevice),
          wanted(newWanted),
          extraDefines(newExtraDefines),
          options(newOptions),
          out(newOut) {}

    bool Run(const MasArchive* archive) {  // false after an error
        for (const std::string& folder : MasGetSearchPaths()) {
            for (const platform::FolderEntry& entry : platform::ListFolder(folder)) {
                if (entry.folder || !MatchesPattern(entry.name, descriptionPattern)) continue;
                if (!Load(entry.name)) return false;
                if (foundHere) break;
            }
            foundHere = false;
        }
        for (int i = 0; archive && !found && !MasGetArchiveEntry(*archive, i).empty(); ++i) {
            const std::string name(MasGetArchiveEntry(*archive, i));
            if (name.find(".GFX") != std::string::npos && !Load(name)) return false;
        }
        return true;
    }
    bool IsFound() const { return found; }

  private:
    bool Load(const std::string& name) {
        if (std::find(parsed.begin(), parsed.end(), UpperCase(name)) != parsed.end()) return true;
        Shader* shader = nullptr;
        const int result = device.LoadShaderFile(name, extraDefines, wanted, options, &shader);
        if (result == -1) return false;
        if (shader && out && !*out) *out = shader;
        foundHere = !wanted.empty() && result != -3;
        found |= foundHere;
        if (!foundHere) parsed.push_back(UpperCase(name));
        return true;
    }

    RenderDevice& device;
    const std::string_view wanted;
    const ShaderDefineList* extraDefines;
    const uint32_t options;
    Shader** out;
    std::vector<std::string> parsed;
    bool found = false, foundHere = false;
};

}  // namespace

int RenderDevice::LoadCoreShaders(std::string_view file, std::string_view wanted,
                                  const ShaderDefineList* extraDefines, uint32_t options, Shader** out) {
    if (out) *out = nullptr;
    const PackageModeOff packageModeOff;
    for (const std::string& folder : shaderFolders) MasAddSearchPath(folder);
    if (cacheShaders && !shaderCacheFolders.empty()) {
        options |= writeCache;
        for (const std::string& folder : shaderCacheFolders) MasAddSearchPath(folder);
    }
    const bool oneFile = ContainsNoCase(file, ".gfx");
    for (const std::string& archiveName : shaderArchives) {
        const OpenArchive archive(archiveName);
        if (!archive.Get() && !(options & checkOnly))
            SetEngineError(-2, "Error opening core shaders MAS file %s", archiveName.c_str());
        if (oneFile) {
            const int result = LoadShaderFile(file, extraDefines, wanted, options, out);
            if (result == -1) {
                NotifyEngineError();
                return -1;
            }
            if (result != -3) break;
        } else {
            DescriptionScan scan(*this, wanted, extraDefines, options, out);
            if (!scan.Run(archive.Get())) {
                NotifyEngineError();
                return -1;
            }
            if (scan.IsFound()) break;
        }
    }
    return 0;
}
