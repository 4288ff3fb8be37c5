// SPIR-V to the program text of a stage, with its constants as arrays of registers.
#include <spirv_cross_c.h>

#include <sstream>

#include "platform/shaders/steps.h"

namespace platform {
namespace {

constexpr int registerSize = 16;  // bytes

class Translator {
  public:
    Translator(bool isVertex, const std::set<std::string>& registers) : fixedRegisters(registers) {
        code.vertex = isVertex;
        spvc_context_create(&context);
    }
    ~Translator() { spvc_context_destroy(context); }
    Translator(const Translator&) = delete;

    std::optional<ShaderCode> Run(const std::vector<uint32_t>& spirv, std::string& messages) {
        const char* text = nullptr;
        if (!Open(spirv) || !PlaceConstants() || !NameSamplers(messages) || !NameVariables(messages) ||
            spvc_compiler_compile(compiler, &text) != SPVC_SUCCESS) {
            if (const char* error = spvc_context_get_last_error_string(context)) messages += error;
            return std::nullopt;
        }
        TakeText(text);
        return code;
    }

  private:
    struct Resources {
        const spvc_reflected_resource* list = nullptr;
        size_t count = 0;
        auto begin() const { return list; }
        auto end() const { return list + count; }
    };
    Resources GetResources(spvc_resource_type type) const {
        Resources result;
        spvc_resources_get_resource_list_for_type(resources, type, &result.list, &result.count);
        return result;
    }

    bool Open(const std::vector<uint32_t>& spirv) {
        spvc_parsed_ir parsed = nullptr;
        spvc_compiler_options options = nullptr;
        return spvc_context_parse_spirv(context, spirv.data(), spirv.size(), &parsed) == SPVC_SUCCESS &&
               spvc_context_create_compiler(context, SPVC_BACKEND_GLSL, parsed,
                                            SPVC_CAPTURE_MODE_TAKE_OWNERSHIP, &compiler) == SPVC_SUCCESS &&
               spvc_compiler_create_compiler_options(compiler, &options) == SPVC_SUCCESS &&
               spvc_compiler_options_set_uint(options, SPVC_COMPILER_OPTION_GLSL_VERSION, 450) ==
                   SPVC_SUCCESS &&
               spvc_compiler_options_set_bool(options, SPVC_COMPILER_OPTION_GLSL_ES, SPVC_FALSE) ==
                   SPVC_SUCCESS &&
               spvc_compiler_install_compiler_options(compiler, options) == SPVC_SUCCESS &&
               spvc_compiler_create_shader_resources(compiler, &resources) == SPVC_SUCCESS;
    }

    // Lays out a constant as the old compiler did: every member of a structure begins a register. Gives the
    // number of registers.
    int LayOut(SpvId id, bool rowMajor) {
        const spvc_type type = spvc_compiler_get_type_handle(compiler, id);
        int registers = 1;
        if (spvc_type_get_basetype(type) == SPVC_BASETYPE_STRUCT) {
            const SpvId structure = spvc_type_get_base_type_id(type);
            registers = 0;
            for (unsigned i = 0; i < spvc_type_get_num_member_types(type); ++i) {
                spvc_compiler_set_member_decoration(compiler, structure, i, SpvDecorationOffset,
                                                    unsigned(registers * registerSize));
                registers += LayOut(
                    spvc_type_get_member_type(type, i),
                    spvc_compiler_has_member_decoration(compiler, structure, i, SpvDecorationRowMajor));
            }
        } else if (spvc_type_get_columns(type) > 1) {
            registers = int(rowMajor ? spvc_type_get_vector_size(type) : spvc_type_get_columns(type));
        }
        const unsigned dimensions = spvc_type_get_num_array_dimensions(type);
        if (dimensions == 1)
            spvc_compiler_set_decoration(compiler, id, SpvDecorationArrayStride,
                                         unsigned(registers * registerSize));
        for (unsigned i = 0; i < dimensions; ++i) registers *= int(spvc_type_get_array_dimension(type, i));
        return registers;
    }

    // Turns each block into an array in which register n is element n. Constants without a register of their
    // own follow behind those with one.
    bool PlaceConstants() {
        for (const spvc_reflected_resource& block : GetResources(SPVC_RESOURCE_TYPE_UNIFORM_BUFFER)) {
            const std::string blockName = spvc_compiler_get_name(compiler, block.base_type_id);
            const bool floats = blockName != intBlockName && blockName != boolBlockName;
            int& registers = floats                      ? code.floatRegisters
                             : blockName == intBlockName ? code.intRegisters
                                                         : code.boolRegisters;
            const char suffix = floats ? 'f' : blockName == intBlockName ? 'i' : 'b';
            const spvc_type type = spvc_compiler_get_type_handle(compiler, block.base_type_id);
            const spvc_buffer_range* ranges = nullptr;
            size_t rangeCount = 0;
            spvc_compiler_get_active_buffer_ranges(compiler, block.id, &ranges, &rangeCount);
            std::set<unsigned> members;
            for (size_t i = 0; i < rangeCount; ++i) members.insert(ranges[i].index);
            for (const bool withRegister : {true, false}) {
                for (const unsigned member : members) {
                    const char* name = spvc_compiler_get_member_name(compiler, block.base_type_id, member);
                    if ((!floats || fixedRegisters.count(name) > 0) != withRegister) continue;
                    const int size = LayOut(spvc_type_get_member_type(type, member),
                                            spvc_compiler_has_member_decoration(
                                                compiler, block.base_type_id, member, SpvDecorationRowMajor));
                    unsigned offset = unsigned(registers * registerSize);
                    if (withRegister)
                        spvc_compiler_type_struct_member_offset(compiler, type, member, &offset);
                    else
                        spvc_compiler_set_member_decoration(compiler, block.base_type_id, member,
                                                            SpvDecorationOffset, offset);
                    registers = std::max(registers, int(offset) / registerSize + size);
                }
            }
            spvc_compiler_set_name(compiler, block.base_type_id, (Prefix() + suffix).c_str());
            if (spvc_compiler_flatten_buffer_block(compiler, block.id) != SPVC_SUCCESS) return false;
        }
        return true;
    }

    bool NameSamplers(std::string& messages) {
        std::multimap<unsigned, spvc_reflected_resource> byRegister;
        for (const spvc_reflected_resource& sampler : GetResources(SPVC_RESOURCE_TYPE_SAMPLED_IMAGE))
            byRegister.emplace(spvc_compiler_get_decoration(compiler, sampler.id, SpvDecorationBinding),
                               sampler);
        unsigned free = 0;
        for (const auto& [place, sampler] : byRegister) {
            while (byRegister.contains(free)) ++free;
            const unsigned unit = place >= firstUnplacedSampler ? free++ : place;
            if (unit >= 16) {
                messages += std::string("sampler ") + sampler.name + " is beyond the last register, s15";
                return false;
            }
            const SpvDim dimension =
                spvc_type_get_image_dimension(spvc_compiler_get_type_handle(compiler, sampler.type_id));
            code.samplers.push_back({int(unit), dimension == SpvDimCube ? ShaderCode::Sampler::cube
                                                : dimension == SpvDim3D ? ShaderCode::Sampler::volume
                                                                        : ShaderCode::Sampler::flat});
            spvc_compiler_set_decoration(compiler, sampler.id, SpvDecorationBinding,
                                         unit + (code.vertex ? 16 : 0));
            spvc_compiler_set_name(compiler, sampler.id, (Prefix() + "t" + std::to_string(unit)).c_str());
        }
        return true;
    }

    bool NameVariables(std::string& messages) {
        for (const bool output : {false, true}) {
            unsigned location = 0;
            for (const spvc_reflected_resource& variable :
                 GetResources(output ? SPVC_RESOURCE_TYPE_STAGE_OUTPUT : SPVC_RESOURCE_TYPE_STAGE_INPUT)) {
                const char* text = spvc_compiler_get_decoration_string(compiler, variable.id,
                                                                       SpvDecorationHlslSemanticGOOGLE);
                std::string semantic = text ? text : "";
                if (semantic.empty()) {
                    messages += std::string("no semantic for ") + variable.name;
                    return false;
                }
                if (!std::isdigit(static_cast<unsigned char>(semantic.back()))) semantic += '0';
                for (char& c : semantic) c = char(std::toupper(static_cast<unsigned char>(c)));
                // An array in a structure comes as single variables, "o.taps[2]", all with the semantic of
                // the first one.
                const std::string_view full = variable.name;
                if (full.ends_with(']')) semantic.back() += char(std::atoi(&full[full.rfind('[') + 1]));
                const std::string name = Prefix() + (output ? "out_" : "in_") + semantic;
                spvc_compiler_set_name(compiler, variable.id, name.c_str());
                spvc_compiler_set_decoration(compiler, variable.id, SpvDecorationLocation, location++);
                (output ? code.outputs : code.inputs).push_back({"", name, semantic});
            }
        }
        return true;
    }

    // The declarations of constants, inputs and outputs are taken out: they are written anew for a pair of
    // stages.
    void TakeText(const char* text) {
        std::istringstream lines(text);
        for (std::string line; std::getline(lines, line);) {
            if (line.starts_with("#version") || IsConstants(line) || TakeDeclaration(line)) continue;
            if (line == "void main()") line = "void " + Prefix() + "main()";
            code.text += line + "\n";
        }
        // Inputs and outputs that the shader does not use have no declaration.
        for (auto* variables : {&code.inputs, &code.outputs})
            std::erase_if(*variables,
                          [](const ShaderCode::Variable& variable) { return variable.type.empty(); });
    }
    bool IsConstants(const std::string& line) const {  // "uniform vec4 vs_f[12];"
        const size_t name = line.find(" " + Prefix());
        return line.starts_with("uniform ") && name != std::string::npos &&
               line.compare(name + 5, 1, "[") == 0;
    }
    bool TakeDeclaration(const std::string& line) {  // "layout(location = 0) in vec2 ps_in_TEXCOORD0[2];"
        if (!line.starts_with("layout(location = ")) return false;
        for (auto* variables : {&code.inputs, &code.outputs}) {
            for (ShaderCode::Variable& variable : *variables) {
                const size_t name = line.find(" " + variable.name);
                const size_t end = name + 1 + variable.name.size();
                if (name == std::string::npos || (line[end] != ';' && line[end] != '[')) continue;
                const size_t type = line.rfind(' ', name - 1) + 1;
                variable.type = line.substr(type, name - type) + line.substr(end, line.size() - 1 - end);
                return true;
            }
        }
        return false;
    }

    std::string Prefix() const { return code.vertex ? "vs_" : "ps_"; }

    const std::set<std::string>& fixedRegisters;
    ShaderCode code;
    spvc_context context = nullptr;
    spvc_compiler compiler = nullptr;
    spvc_resources resources = nullptr;
};

}  // namespace

std::optional<ShaderCode> TranslateSpirv(const std::vector<uint32_t>& spirv, bool vertex,
                                         const std::set<std::string>& fixedRegisters, std::string& messages) {
    return Translator(vertex, fixedRegisters).Run(spirv, messages);
}

}  // namespace platform
