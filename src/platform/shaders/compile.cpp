// From source to a compiled stage: preprocessor, adaption of the old dialect, compiler, translation.
#include "platform/shaders.h"

#define ENABLE_HLSL  // as the library was built: its classes have members for it
#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

#include "platform/shaders/compilerprocess.h"
#include "platform/shaders/steps.h"

namespace platform {
namespace {

constexpr auto compilerOptions =
    EShMessages(EShMsgReadHlsl | EShMsgHlslDX9Compatible | EShMsgSpvRules | EShMsgVulkanRules);
constexpr int languageVersion = 100;

class Includer : public glslang::TShader::Includer {
  public:
    explicit Includer(const ShaderSource& newSource) : source(newSource) {}

    IncludeResult* includeLocal(const char* name, const char*, size_t) override {
        std::optional<std::string> text;
        if (source.include) text = source.include(name);
        if (!text) return nullptr;
        auto* owned = new std::string(std::move(*text));
        return new IncludeResult(name, owned->data(), owned->size(), owned);
    }
    void releaseInclude(IncludeResult* result) override {
        if (!result) return;
        delete static_cast<std::string*>(result->userData);
        delete result;
    }

  private:
    const ShaderSource& source;
};

bool IsVertexProfile(const ShaderSource& source) { return source.profile.starts_with("vs"); }

// Renames words that are names in the old dialect but keywords for today's compiler, and adds the caller's
// defines.
std::string MakePreamble(const ShaderSource& source) {
    std::string preamble = "#define VPOS VPOS0\n";  // without a number the compiler takes it for four values
    for (const char* word : {"point", "line", "triangle", "lineadj", "triangleadj", "linear", "precise",
                             "layout", "unorm", "snorm", "Buffer"})
        preamble += std::string("#define ") + word + " " + word + "_\n";
    // A one-dimensional texture is kept as a flat one of a single row.
    preamble +=
        "#define sampler1D sampler2D\n#define tex1D(map, at) tex2D(map, float2((float)(at), 0.5))\n"
        "#define tex1Dbias tex2Dbias\n#define tex1Dlod tex2Dlod\n#define tex1Dproj tex2Dproj\n";
    for (const auto& [name, value] : source.defines) preamble += "#define " + name + " " + value + "\n";
    return preamble;
}

struct Compiler {
    std::string text, fileName, entry, preamble;
    const char* textStart;
    const char* nameStart;
    int length;
    glslang::TShader shader;

    explicit Compiler(const ShaderSource& source)
        : text(source.text),
          fileName(source.fileName),
          entry(source.entry),
          textStart(text.data()),
          nameStart(fileName.c_str()),
          length(int(text.size())),
          shader(IsVertexProfile(source) ? EShLangVertex : EShLangFragment) {
        static const bool ready = glslang::InitializeProcess();
        (void)ready;
        shader.setStringsWithLengthsAndNames(&textStart, &length, &nameStart, 1);
        shader.setEntryPoint(entry.c_str());
        shader.setEnvInput(glslang::EShSourceHlsl, shader.getStage(), glslang::EShClientVulkan,
                           languageVersion);
        shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0);
        shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);
        shader.setEnvTargetHlslFunctionality1();
    }
    Compiler(const Compiler&) = delete;
};

std::vector<uint32_t> RunCompiler(const ShaderSource& source, std::string& messages) {
    Compiler compiler(source);
    const bool parsed = compiler.shader.parse(GetDefaultResources(), languageVersion, false, compilerOptions);
    messages += compiler.shader.getInfoLog();
    if (!parsed) return {};
    glslang::TProgram program;
    program.addShader(&compiler.shader);
    const bool linked = program.link(compilerOptions) && program.mapIO();
    const std::string_view log = program.getInfoLog();
    messages += log;
    if (!linked) return {};
    if (log.find("Entry point not found") != std::string_view::npos) {  // only a warning to the library
        messages += compiler.fileName + " has no function " + compiler.entry;
        return {};
    }
    glslang::SpvOptions options;
    options.disableOptimizer = false;
    spv::SpvBuildLogger logger;
    std::vector<uint32_t> spirv;
    glslang::GlslangToSpv(*program.getIntermediate(compiler.shader.getStage()), spirv, &logger, &options);
    messages += logger.getAllMessages();
    return spirv;
}

// The question holds the file's name, the function and the profile, a zero after each, and the text. The
// answer is SPIR-V, or else what is wrong.
std::string AnswerCompiler(std::string_view question) {
    ShaderSource source;
    for (std::string_view* part : {&source.fileName, &source.entry, &source.profile}) {
        *part = question.substr(0, question.find('\0'));
        question.remove_prefix(part->size() + 1);
    }
    source.text = question;
    std::string problems;
    const std::vector<uint32_t> spirv = RunCompiler(source, problems);
    const auto* bytes = reinterpret_cast<const char*>(spirv.data());
    return spirv.empty() ? problems : std::string(bytes, spirv.size() * sizeof(uint32_t));
}

// Compiles in a process apart, because the library does not survive every faulty source: a function that
// lacks its last brace is enough.
std::vector<uint32_t> CompileToSpirv(const ShaderSource& source, const std::string& text,
                                     std::string& messages) {
    constexpr std::string_view spirvStart = "\x03\x02\x23\x07";
    static ApartProcess compiler(AnswerCompiler);
    std::string question;
    for (const std::string_view part : {source.fileName, source.entry, source.profile})
        question.append(part.substr(0, part.find('\0'))) += '\0';
    const std::optional<std::string> answer = compiler.Ask(question + text);
    if (!answer)
        messages +=
            std::string(source.fileName) + ": the compiler fails on it; a brace or a name may be missing";
    if (!answer || !answer->starts_with(spirvStart)) {
        messages += answer.value_or("");
        return {};
    }
    std::vector<uint32_t> spirv(answer->size() / sizeof(uint32_t));
    std::memcpy(spirv.data(), answer->data(), answer->size());
    return spirv;
}

// Assembler comments begin with a semicolon. The preprocessor would take an apostrophe in them for an open
// quote.
std::string RemoveAssemblerComments(std::string_view text) {
    std::string result;
    bool comment = false;
    for (const char c : text) {
        comment = c != '\n' && (comment || c == ';');
        if (!comment) result += c;
    }
    return result;
}

}  // namespace

std::optional<std::string> PreprocessShader(const ShaderSource& source, std::string& messages) {
    Compiler compiler(source);
    compiler.preamble = MakePreamble(source);
    compiler.shader.setPreamble(compiler.preamble.c_str());
    Includer includer(source);
    std::string text;
    const bool done = compiler.shader.preprocess(GetDefaultResources(), languageVersion, ENoProfile, false,
                                                 false, compilerOptions, &text, includer);
    messages += compiler.shader.getInfoLog();
    if (!done) return std::nullopt;
    return text;
}

std::optional<ShaderCode> CompileShader(const ShaderSource& given, std::string& messages) {
    ShaderSource source = given;
    std::string withoutComments;
    if (source.assembler) {
        withoutComments = RemoveAssemblerComments(source.text);
        source.text = withoutComments;
        source.entry = assemblerEntry;
    }
    std::optional<std::string> text = PreprocessShader(source, messages);
    if (!text) return std::nullopt;
    if (source.assembler) text = TranslateAssembler(*text);
    const ModernSource modern = ModernizeSource(*text);
    const std::vector<uint32_t> spirv = CompileToSpirv(source, modern.text, messages);
    if (spirv.empty()) return std::nullopt;
    const bool vertex = IsVertexProfile(source);
    std::optional<ShaderCode> code = TranslateSpirv(spirv, vertex, modern.fixedRegisters, messages);
    if (code) code->clampedColors = !source.profile.substr(2).starts_with("_3");
    return code;
}

}  // namespace platform
