// The steps from shader source to a compiled stage, each in its own file.
#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "platform/shaders.h"

namespace platform {

inline std::string Number(int n) { return std::to_string(n); }

constexpr char assemblerEntry[] = "main";
// Translates preprocessed assembler source to the high-level dialect, as the function `assemblerEntry`. What
// cannot be translated becomes "#error" in the same line.
std::string TranslateAssembler(const std::string& source);

// Samplers without a register are numbered from here in their order; those in use then get the free units.
inline constexpr int firstUnplacedSampler = 10000;

// Rewrites the old dialect, already preprocessed, to what today's compiler reads.
struct ModernSource {
    std::string text;
    std::set<std::string> fixedRegisters;  // names of the constants with a float register of their own
};
ModernSource ModernizeSource(const std::string& preprocessed);

// Names of the blocks into which integers and booleans are gathered.
constexpr char intBlockName[] = "IntConstants", boolBlockName[] = "BoolConstants";

// Translates SPIR-V to the text and description of a stage; none, with a message, when it fails.
std::optional<ShaderCode> TranslateSpirv(const std::vector<uint32_t>& spirv, bool vertex,
                                         const std::set<std::string>& fixedRegisters, std::string& messages);

}  // namespace platform
