// What the render device keeps of shaders: the registry by name, the objects that shaders share, the defines
// of the compiler.
#pragma once

#include <functional>
#include <map>
#include <set>

#include "render/shaders/shader.h"

struct ShaderSystem {
    std::map<std::string, std::unique_ptr<Shader>, std::less<>> registry;  // by their names in upper case
    // Names in upper case. Every part of every car asks for its shader: a faulty one is compiled and reported
    // once, and tried again when a track is loaded.
    std::set<std::string> faulty;
    std::set<std::string> unknown;  // asked for by materials, but not described; each is logged once
    // An object that comes from a source file is named "function@FILE", since two files may have functions of
    // the same name.
    std::vector<std::unique_ptr<VertexShader>> vertexShaders;
    std::vector<std::unique_ptr<PixelShader>> pixelShaders;
    ShaderDefineList defines;                               // every compile starts from them
    std::function<void(std::string_view)> compileCallback;  // is told the name of each compiled object

    // Find an object in any letter case. A name without "@FILE" finds the first object with that function.
    VertexShader* FindVertexShader(std::string_view name) const;
    PixelShader* FindPixelShader(std::string_view name) const;
};

// Options of the operations that read description files, and of the device's shader flags.
enum ShaderOption : uint32_t {
    checkOnly = 0x4,      // compile and write cache files, but make no shaders
    dumpSource = 0x8,     // writes the preprocessed source to "vs_source" or "ps_source"
    dumpAssembly = 0x10,  // writes the assembly to "vs_asm" or "ps_asm"
    writeCache = 0x20,    // writes each compiled object to the first cache folder
    withoutScan = 0x80,   // makes InitShaderSystem read only what the default shaders need
    publicOnly = 0x200,   // passes of shaders that are not public get no code
    pixelProfile2a = 0x1000,
    pixelProfile2b = 0x2000,
    profile3 = 0x4000,
};

// Deletes the compiled objects of every cache folder.
void PurgeShaderObjectCache();

// The sources of a shader object: what its block of a description file says.
struct ShaderObjectSource {
    std::string name;  // the function at which the object starts
    std::string file;
    enum Language { assembler, highLevel, compiled } language = highLevel;
    std::string_view profile;
    ShaderDefineList defines;
};
// Gets the code of an object from the cache, or compiles it. False with the engine error set. An object
// without a file has no code.
[[nodiscard]] bool LoadShaderCode(const ShaderObjectSource& source, uint32_t options,
                                  std::shared_ptr<const platform::ShaderCode>& code);
