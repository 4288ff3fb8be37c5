// From the sources that a description file names to compiled shader objects, with their cache on disk.
#include "foundation/directoryscan.h"
#include "foundation/masmanager.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "platform/shaders.h"
#include "platform/system.h"
#include "render/renderdevice.h"
#include "render/shaders/shadersystem.h"

namespace {

std::optional<std::string> ReadText(std::string_view name, MasOpenOptions how = {}) {
    const std::unique_ptr<MasFile> file = MasOpenFile(name, how);
    if (!file) return std::nullopt;
    std::string_view text(reinterpret_cast<const char*>(file->Data()), size_t(file->Size()));
    text = WithoutUtf8Mark(text);
    if (text.starts_with("//[[gT")) text.remove_prefix(std::min(text.find('\n'), text.size() - 1) + 1);
    return std::string(text);
}

std::optional<std::string> ReadInclude(std::string_view name) {
    std::optional<std::string> text = ReadText(name);
    if (!text) SetEngineError(-1, "Error opening include file %s", std::string(name).c_str());
    return text;
}

void Dump(const char* vertexFile, const char* pixelFile, std::string_view profile, std::string_view text) {
    const char* const file = profile.starts_with("vs") ? vertexFile : pixelFile;
    if (!WriteWholeFile(file, text)) SetEngineError(-2, "Error writing %s", file);
}

std::shared_ptr<const platform::ShaderCode> Compile(const ShaderObjectSource& object, std::string_view text,
                                                    uint32_t options) {
    platform::ShaderSource source;
    source.text = text;
    source.fileName = object.file;
    source.entry = object.name;
    source.profile = object.profile;
    source.defines = object.defines.defines;
    source.include = ReadInclude;
    source.assembler = object.language == ShaderObjectSource::assembler;
    std::string messages;
    if (options & dumpSource) {
        if (const auto preprocessed = platform::PreprocessShader(source, messages))
            Dump("vs_source", "ps_source", object.profile, *preprocessed);
        messages.clear();
    }
    std::optional<platform::ShaderCode> code = platform::CompileShader(source, messages);
    if (!code) {
        SetEngineError(-1, "%s %s", object.name.c_str(), messages.c_str());
        return nullptr;
    }
    if (options & dumpAssembly) Dump("vs_asm", "ps_asm", object.profile, code->text);
    return std::make_shared<const platform::ShaderCode>(std::move(*code));
}

// The first line of a cache file: the defines that the code was compiled with. Some of them follow from the
// scene's shadows.
std::string DescribeDefines(const ShaderDefineList& defines) {
    std::string text = "//";
    for (const auto& [name, value] : defines.defines) text += " " + name + "=" + value;
    return text + "\n";
}

// The code of a cache file. None when another version of the program has written it, or when it was compiled
// with other defines: then the shader is compiled again.
std::optional<platform::ShaderCode> ReadCompiled(const ShaderObjectSource& source, std::string_view file) {
    if (file.starts_with("//")) {
        const std::string defines = DescribeDefines(source.defines);
        if (!file.starts_with(defines)) return std::nullopt;
        file.remove_prefix(defines.size());
    }
    std::optional<platform::ShaderCode> code = platform::ShaderCode::Load(file);
    return code && code->vertex == source.profile.starts_with("vs") ? std::move(code) : std::nullopt;
}

}  // namespace

bool LoadShaderCode(const ShaderObjectSource& source, uint32_t options,
                    std::shared_ptr<const platform::ShaderCode>& code) {
    code.reset();
    if (source.file.empty() || source.profile.empty() || renderDevice->flags & nullDevice) return true;
    const bool compiled = source.language == ShaderObjectSource::compiled;
    const std::string cacheName =
        SanitizeFileName(compiled ? source.name : source.name + "@" + source.file) + ".obj";
    if (renderDevice->cacheShaders || compiled) {
        std::optional<std::string> saved = ReadText(cacheName, {.allowLoose = true});
        if (!saved && compiled) saved = ReadText(source.file);
        if (saved)
            if (std::optional<platform::ShaderCode> read = ReadCompiled(source, *saved)) {
                code = std::make_shared<const platform::ShaderCode>(std::move(*read));
                return true;
            }
    }
    const char* const kind = source.profile.starts_with("vs") ? "vertex" : "pixel";
    const std::optional<std::string> text = compiled ? std::nullopt : ReadText(source.file);
    if (!text) {
        SetEngineError(-1, "Error opening %s shader file %s", kind, source.file.c_str());
        return false;
    }
    code = Compile(source, *text, options);
    if (!code) return false;
    if (renderDevice->shaders->compileCallback) renderDevice->shaders->compileCallback(source.name);
    if (options & (writeCache | checkOnly) && !renderDevice->shaderCacheFolders.empty()) {
        const std::string folder = renderDevice->shaderCacheFolders[0];
        MakeDirectoryTree(folder);
        if (!WriteWholeFile(folder + cacheName, DescribeDefines(source.defines) + code->Save()))
            SetEngineError(-2, "Error writing shader file %s", (folder + cacheName).c_str());
    }
    return true;
}

void PurgeShaderObjectCache() {
    for (const std::string& folder : renderDevice->shaderCacheFolders)
        for (const platform::FolderEntry& entry : platform::ListFolder(folder))
            if (!entry.folder && MatchesPattern(entry.name, "*.obj"))
                platform::RemoveFile(folder + entry.name);
}
