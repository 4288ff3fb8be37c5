// Compiled stages as the compiled-shader cache keeps them: a heading with the form's version, then lines of
// words, then the text. A file of another version or a damaged one is not taken; the shader is compiled
// again.
#include <charconv>

#include "platform/shaders.h"

namespace platform {
namespace {

constexpr std::string_view heading = "Kelvane shader 2\n";
constexpr int maxRegisters[] = {256, 16, 16};
constexpr int maxVariables = 32;

class Reader {
  public:
    explicit Reader(std::string_view newText) : text(newText) {}

    std::string_view Word() {  // up to the next blank or line end, which is skipped
        const size_t end = text.find_first_of(" \n");
        if (end == 0 || end == std::string_view::npos) valid = false;
        const std::string_view word = text.substr(0, valid ? end : 0);
        if (valid) text.remove_prefix(end + 1);
        return word;
    }
    int Number(int max) {
        const std::string_view word = Word();
        int value = -1;
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
        if (error != std::errc() || end != word.data() + word.size() || value < 0 || value > max)
            valid = false;
        return valid ? value : 0;
    }

    std::string_view text;
    bool valid = true;
};

}  // namespace

std::string ShaderCode::Save() const {
    std::string saved(heading);
    const auto number = [&](int n) { saved += std::to_string(n) + " "; };
    for (const int n : {int(vertex), int(clampedColors), floatRegisters, intRegisters, boolRegisters})
        number(n);
    number(int(samplers.size()));
    for (const Sampler& sampler : samplers) number(sampler.unit), number(sampler.kind);
    for (const auto* variables : {&inputs, &outputs}) {
        number(int(variables->size()));
        for (const Variable& variable : *variables)
            saved += variable.type + " " + variable.name + " " + variable.semantic + " ";
    }
    number(int(text.size()));
    return saved + text;
}

std::optional<ShaderCode> ShaderCode::Load(std::string_view saved) {
    if (!saved.starts_with(heading)) return std::nullopt;
    Reader reader(saved.substr(heading.size()));
    ShaderCode code;
    code.vertex = reader.Number(1) != 0;
    code.clampedColors = reader.Number(1) != 0;
    code.floatRegisters = reader.Number(maxRegisters[0]);
    code.intRegisters = reader.Number(maxRegisters[1]);
    code.boolRegisters = reader.Number(maxRegisters[2]);
    for (int i = reader.Number(16); i > 0; --i) {
        const int unit = reader.Number(15);
        code.samplers.push_back({unit, Sampler::Kind(reader.Number(Sampler::volume))});
    }
    for (auto* variables : {&code.inputs, &code.outputs}) {
        for (int i = reader.Number(maxVariables); i > 0; --i) {
            Variable& variable = variables->emplace_back();
            for (std::string* word : {&variable.type, &variable.name, &variable.semantic})
                *word = reader.Word();
        }
    }
    const int length = reader.Number(1 << 24);
    if (!reader.valid || size_t(length) != reader.text.size()) return std::nullopt;
    code.text = reader.text;
    return code;
}

}  // namespace platform
