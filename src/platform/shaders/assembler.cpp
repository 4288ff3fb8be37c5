// Assembler source of shader models 1 and 2, without flow control, to the high-level dialect: it then goes
// the way of all other shaders. Registers keep their names, each instruction becomes an assignment.
#include <charconv>
#include <set>
#include <sstream>

#include "platform/shaders/steps.h"

namespace platform {
namespace {

// Translates assembler source line by line into the text of one high-level function. TranslateLine
// hands versions, definitions and declarations to the methods that note them, and other
// instructions to Assign, where Source forms the operands and a texture, matrix or table
// expression gives the value. Meanwhile the registers in use gather in sets and maps, from which
// Assemble finally writes the declarations, parameters and locals around the body. Mistakes become
// #error lines in that body, so they surface when the result is compiled.
struct Instruction {
    std::string_view name, expression;  // $1 to $3 are the sources, $0 the target's own old value
};
// Names stand without modifiers, which Assign has cut off. An expression may give a single number,
// as dp3 does: Assign widens it to all four components. The order of sources can differ from the
// high-level function, as in lrp, whose weight comes first while lerp takes it last.
constexpr Instruction instructions[] = {
    {"mov", "$1"},
    {"add", "$1 + $2"},
    {"sub", "$1 - $2"},
    {"mul", "$1 * $2"},
    {"mad", "$1 * $2 + $3"},
    {"lrp", "lerp($3, $2, $1)"},
    {"dp3", "dot($1.xyz, $2.xyz)"},
    {"dp4", "dot($1, $2)"},
    {"dp2add", "dot($1.xy, $2.xy) + $3.x"},
    {"min", "min($1, $2)"},
    {"max", "max($1, $2)"},
    {"abs", "abs($1)"},
    {"slt", "float4($1 < $2)"},
    {"sge", "float4($1 >= $2)"},
    {"rcp", "1 / $1.x"},
    {"rsq", "rsqrt(abs($1.x))"},
    {"frc", "frac($1)"},
    {"exp", "exp2($1.x)"},
    {"expp", "exp2($1.x)"},
    {"log", "log2(abs($1.x))"},
    {"logp", "log2(abs($1.x))"},
    {"pow", "pow(abs($1.x), $2.x)"},
    {"nrm", "$1 * rsqrt(dot($1.xyz, $1.xyz))"},
    {"crs", "float4(cross($1.xyz, $2.xyz), 0)"},
    {"sincos", "float4(cos($1.x), sin($1.x), 0, 0)"},
    {"dst", "float4(1, $1.y * $2.y, $1.z, $2.w)"},
    {"lit", "float4(1, max($1.x, 0), $1.x > 0 ? pow(max($1.y, 0), clamp($1.w, -127.9961, 127.9961)) : 0, 1)"},
    {"cmp",
     "float4($1.x >= 0 ? $2.x : $3.x, $1.y >= 0 ? $2.y : $3.y, $1.z >= 0 ? $2.z : $3.z, "
     "$1.w >= 0 ? $2.w : $3.w)"},
    {"cnd",
     "float4($1.x > 0.5 ? $2.x : $3.x, $1.y > 0.5 ? $2.y : $3.y, $1.z > 0.5 ? $2.z : $3.z, "
     "$1.w > 0.5 ? $2.w : $3.w)"},
    {"texcrd", "$1"},
    {"bem", "float4($1.xy + $2.x * bumpMatrix.xy + $2.y * bumpMatrix.zw, 0, 0)"},
};

struct SourceModifier {
    std::string_view suffix, expression;  // $1 is the register
};
constexpr SourceModifier sourceModifiers[] = {
    {"_bias", "($1 - 0.5)"}, {"_bx2", "($1 * 2 - 1)"}, {"_x2", "($1 * 2)"},    {"_dz", "($1 / $1.z)"},
    {"_db", "($1 / $1.z)"},  {"_dw", "($1 / $1.w)"},   {"_da", "($1 / $1.w)"}, {"_abs", "abs($1)"},
};

struct VertexOutput {
    const char *name, *semantic;
};
// Assemble declares the outputs in this order, leaving out those never written. It knows the
// colours by the D in second place.
constexpr VertexOutput vertexOutputs[] = {{"oPos", "POSITION"}, {"oD0", "COLOR0"},    {"oD1", "COLOR1"},
                                          {"oFog", "FOG"},      {"oPts", "PSIZE"},    {"oT0", "TEXCOORD0"},
                                          {"oT1", "TEXCOORD1"}, {"oT2", "TEXCOORD2"}, {"oT3", "TEXCOORD3"},
                                          {"oT4", "TEXCOORD4"}, {"oT5", "TEXCOORD5"}, {"oT6", "TEXCOORD6"},
                                          {"oT7", "TEXCOORD7"}};

// Replaces $n by values[n]: "$1.x" with the values "r0" and "(r1)" gives "(r1).x". A digit must
// follow each $, and values must not be empty. A number past the end takes the last value, which
// is why Assign checks the operand count beforehand.
std::string Fill(std::string_view expression, const std::vector<std::string>& values) {
    std::string result;
    for (size_t i = 0; i < expression.size(); ++i) {
        if (expression[i] != '$')
            result += expression[i];
        else
            result += values[std::min(size_t(expression[++i] - '0'), values.size() - 1)];
    }
    return result;
}

class AssemblerTranslator {
  public:
    std::string Run(const std::string& source) {
        std::istringstream lines(source);
        std::string line;
        int number = 1;
        for (; std::getline(lines, line); ++number) {
            if (line.starts_with("#line ")) {
                number = std::atoi(line.c_str() + 6) - 1;
                continue;
            }
            const std::string statement = TranslateLine(line);
            // Each statement carries its own #line, because lines that yield nothing are left out
            // and the count would drift.
            if (!statement.empty()) body += "#line " + std::to_string(number) + "\n" + statement + "\n";
        }
        return Assemble();
    }

  private:
    // Translates a line: an operation, and operands between commas. Blanks mean nothing in the operands.
    std::string TranslateLine(std::string_view line) {
        constexpr std::string_view blanks = " \t\r+";  // a plus pairs an instruction with the one before it
        line.remove_prefix(std::min(line.find_first_not_of(blanks), line.size()));
        if (line.empty()) return "";
        if (line.starts_with("vs") || line.starts_with("ps")) return SetVersion(line);
        const size_t end = std::min(line.find_first_of(" \t"), line.size());
        std::string operation(line.substr(0, end));
        std::vector<std::string> operands;
        // "mul r0.xyz, r1, c2" gives "r0.xyz", "r1" and "c2". A comma at the end leaves an empty
        // operand, which is refused below.
        for (const char c : line.substr(end)) {
            if (std::isspace(static_cast<unsigned char>(c))) continue;
            if (operands.empty() || c == ',') operands.emplace_back();
            if (c != ',') operands.back() += c;
        }
        if (operation == "phase" || operation == "nop") return "";
        // The methods below read the first character of an operand and cut it at its point, so a
        // register name must stand before the point.
        for (const std::string& operand : operands)
            if (operand.empty() || operand[0] == '.') return Unknown(operation);
        if (operands.empty()) return Unknown(operation);
        if (operation == "def") return Define(operands);
        if (operation.starts_with("dcl")) return Declare(operation, operands[0]);
        // "mul_x2_sat" splits into "mul" and "_x2_sat". Declarations have left by now, as their
        // underscore begins a semantic or a sampler type.
        const size_t underscore = std::min(operation.find('_'), operation.size());
        const std::string modifiers = operation.substr(underscore);
        operation.resize(underscore);
        // clip drops the pixel when one of the three components is below 0.
        if (operation == "texkill") return "clip(" + Register(operands[0]) + ".xyz);";
        return Assign(operation, modifiers, operands);
    }

    std::string SetVersion(std::string_view line) {  // "ps_1_3", or "ps.1.3" of older sources
        // In "ps_1_3" the first digit is at index 3 and gives model 1. Without a digit the last
        // character is taken instead, whose difference from '0' is neither 1 nor 2, so the line
        // ends in the #error.
        const size_t digit = std::min(line.find_first_of("0123456789"), line.size() - 1);
        vertex = line[0] == 'v';
        model = line[digit] - '0';
        return model == 1 || model == 2 ? "" : "#error assembler source of this shader model is not known";
    }

    static std::string Unknown(const std::string& operation) {
        return "#error unknown instruction " + operation;
    }

    std::string Define(const std::vector<std::string>& operands) {
        // The register and four numbers: "def c0, 1, 0, 0, 1" becomes a constant float4(1, 0, 0,
        // 1).
        if (operands.size() != 5) return Unknown("def");
        // Keeps Register from declaring the name as a uniform constant too. The definition must
        // therefore come before the first use.
        defined.insert(operands[0]);
        declarations += "static const float4 " + operands[0] + " = float4(" + operands[1] + ", " +
                        operands[2] + ", " + operands[3] + ", " + operands[4] + ");\n";
        return "";
    }

    std::string Declare(const std::string& operation, const std::string& name) {
        const std::string base = name.substr(0, name.find('.'));
        if (base[0] == 's') {
            samplers[base] = operation == "dcl_cube"     ? "samplerCUBE"
                             : operation == "dcl_volume" ? "sampler3D"
                                                         : "sampler2D";
            return "";
        }
        // For vertex shaders the semantic is what follows "dcl_", so "dcl_texcoord1 v0" gives
        // "texcoord1". Pixel shaders take it from the register: t2 is TEXCOORD2 and v1 is COLOR1.
        std::string semantic = vertex           ? operation.substr(std::min<size_t>(4, operation.size()))
                               : base[0] == 't' ? "TEXCOORD" + base.substr(1)
                                                : "COLOR" + base.substr(1);
        if (semantic.empty()) return Unknown(operation);
        inputs[base] = semantic;
        return "";
    }

    // A register as the sources of instructions have it, without modifiers.
    std::string Register(const std::string& name) {
        // Using a register is what gets it declared, so every name that reaches the output has to
        // pass through here. A sampler without a declaration counts as 2D, and pixel shaders of
        // model 1 get their t and v inputs here, as they do not declare them.
        if (name[0] == 'c' && !defined.contains(name)) constants.insert(name);
        if (name[0] == 's' && !samplers.contains(name)) samplers[name] = "sampler2D";
        if (!vertex && model == 1) {
            if (name[0] == 't') inputs[name] = "TEXCOORD" + name.substr(1);
            if (name[0] == 'v') inputs[name] = "COLOR" + name.substr(1);
        }
        return name;
    }

    // Translates a source operand, such as "-c[a0.x+3].xyz", "1-r0_bx2" or "v0".
    std::string Source(std::string_view text) {
        std::string sign;
        // "1-r0_bx2" ends as "(1-(r0 * 2 - 1))": the sign is taken off first and put back around
        // the modified register.
        if (text.starts_with("1-")) sign = "1-", text.remove_prefix(2);
        if (text.starts_with("-")) sign = "-", text.remove_prefix(1);
        const size_t open = text.find('['), close = text.find(']');
        std::string value;
        size_t end = text.size();
        if (open != std::string_view::npos && close != std::string_view::npos && open < close) {
            // The swizzle is sought behind the bracket here, because a0.x has a point of its own:
            // "c5[a0.x].w" becomes "(allConstants[a0.x+5].wwww)". The flag makes Assemble declare
            // the array.
            indexed = true;
            value = "allConstants[" + std::string(text.substr(open + 1, close - open - 1));
            if (open > 1) value += "+" + std::string(text.substr(1, open - 1));  // c5[a0.x]
            value += "]";
            end = close + 1;
        } else {
            end = std::min(text.find('.'), text.size());
            const size_t suffix = std::min(text.find('_'), end);
            value = Register(std::string(text.substr(0, suffix)));
            for (const SourceModifier& modifier : sourceModifiers)
                if (text.substr(suffix, end - suffix) == modifier.suffix)
                    value = Fill(modifier.expression, {value, value});
        }
        // Sources need four components for the table's expressions: ".x" grows to ".xxxx" and
        // ".xyz" to ".xyzz". Without a swizzle the part stays empty and the whole register is
        // used.
        std::string part(text.substr(end));
        while (part.size() > 1 && part.size() < 5) part += part.back();  // the last part is repeated
        return "(" + sign + value + part + ")";
    }

    std::string Assign(const std::string& operation, const std::string& modifiers,
                       const std::vector<std::string>& operands) {
        const size_t point = std::min(operands[0].find('.'), operands[0].size());
        const std::string target = operands[0].substr(0, point);
        std::string mask = operands[0].substr(point);
        if (mask.empty()) mask = ".xyzw";
        // Fog and point size are single numbers, so x is written whatever mask the source has.
        if (target == "oFog" || target == "oPts") mask = ".x";
        // The target takes index 0, so that $1 in an expression means the first source,
        // operands[1].
        std::vector<std::string> values = {target};
        for (size_t i = 1; i < operands.size(); ++i) values.push_back(Source(operands[i]));

        // The first of the three ways that gives a text wins: texture, matrix, then the table. An
        // empty text means that the operation is not theirs.
        std::string value = TextureExpression(operation, target, operands, values);
        if (value.empty()) value = MatrixExpression(operation, operands, values);
        for (const Instruction& instruction : instructions) {
            if (instruction.name != operation || !value.empty()) continue;
            // For mad with two sources, values has 3 entries and last is '2', so the $3 of its
            // expression is an error. Fill would silently repeat the second source.
            const char last = char('0' + int(values.size()) - 1);
            for (char n = '1'; n <= '3'; ++n)
                if (n > last && instruction.expression.find(std::string("$") + n) != std::string_view::npos)
                    return "#error too few operands for " + operation;
            value = Fill(instruction.expression, values);
        }
        if (value.empty()) return Unknown(operation);
        // a0 is an int in the result. The floor matters below zero: -0.5 becomes -1, where the
        // cast alone would give 0.
        if (target == "a0") return "a0 = (int)floor((" + value + ").x);";
        for (const auto& [name, factor] : {std::pair("_x2", "2"),
                                           {"_x4", "4"},
                                           {"_x8", "8"},
                                           {"_d2", "0.5"},
                                           {"_d4", "0.25"},
                                           {"_d8", "0.125"}})
            if (modifiers.find(name) != std::string::npos) value = "(" + value + ") * " + factor;
        // Comes after the scaling: 0.4 under _x4_sat becomes 1.6 and is then cut to 1.
        if (modifiers.find("_sat") != std::string::npos) value = "saturate(" + value + ")";
        // Assemble goes by this set to declare outputs and to choose the pixel shader's result.
        written.insert(target);
        // "add r0.xy, r1, c2" becomes "{ float4 value = (r1) + (c2); r0.xy = value.xy; }". The
        // float4 in between gives even a single number the components that the mask picks, and the
        // braces let every statement reuse the name.
        return "{ float4 value = " + value + "; " + target + mask + " = value" + mask + "; }";
    }

    static int GetNumber(const std::string& name) {
        // Reading starts behind the register's letter and stops at the first character that is no
        // digit, so "c12" gives 12. A number beyond 16 bits leaves 0, and adding a row number to
        // the result cannot overflow an int.
        uint16_t number = 0;  // 0 as well when the name has no valid number
        if (!name.empty()) std::from_chars(name.data() + 1, name.data() + name.size(), number);
        return number;
    }

    std::string MatrixExpression(const std::string& operation, const std::vector<std::string>& operands,
                                 const std::vector<std::string>& values) {
        // The digit after m tells how much of each row counts, the one after x how many rows there
        // are. "m4x3 r0, r1, c4" takes the dot products of r1 with c4, c5 and c6, and 0 for the
        // fourth component.
        if (operation.size() != 4 || operation[0] != 'm' || operation[2] != 'x' || operands.size() < 3)
            return "";
        const std::string part = operation[1] == '3' ? ".xyz" : "";
        std::string result;
        for (int i = 0; i < 4; ++i) {
            // The source names only the first row; the following ones must go through Register to
            // be declared as well.
            const std::string row = operands[2].substr(0, 1) + std::to_string(GetNumber(operands[2]) + i);
            result += i ? ", " : "float4(";
            result +=
                i < operation[3] - '0' ? "dot(" + values[1] + part + ", " + Register(row) + part + ")" : "0";
        }
        return result + ")";
    }

    std::string Sample(const std::string& stage, const std::string& place, bool cube = false) {
        const std::string sampler = "s" + stage;
        if (cube) samplers[sampler] = "samplerCUBE";
        // Must come before the look-up, which would otherwise add an undeclared sampler with an
        // empty type.
        Register(sampler);
        const std::string& type = samplers[sampler];
        return type == "samplerCUBE" ? "texCUBE(" + sampler + ", (" + place + ").xyz)"
               : type == "sampler3D" ? "tex3D(" + sampler + ", (" + place + ").xyz)"
                                     : "tex2D(" + sampler + ", (" + place + ").xy)";
    }

    // Before model 1.4 the target's number is also that of the coordinates and of the sampler, and a texture
    // register holds coordinates until it is read into.
    std::string TextureExpression(const std::string& operation, const std::string& target,
                                  const std::vector<std::string>& operands,
                                  const std::vector<std::string>& values) {
        // texcrd only copies its source, so the table deals with it.
        if (!operation.starts_with("tex") || operation == "texcrd") return "";
        const std::string stage = target.substr(1);
        const std::string& own = Register(target);
        // With a single operand, as in "tex t0", the target's own coordinates are the source.
        const std::string source = values.size() > 1 ? values[1] : own;
        // The rows of a matrix lie in consecutive registers that end with the target. For
        // "texm3x3tex t3, t0", row(2) uses t1, row(1) t2 and row(0) t3, each multiplied with t0.
        const auto row = [&](int back) {
            return "dot(" + Register("t" + std::to_string(GetNumber(target) - back)) + ".xyz, " + source +
                   ".xyz)";
        };
        if (operation == "tex") return Sample(stage, own);
        if (operation == "texcoord") return "saturate(" + own + ")";
        if (operation == "texld" || operation == "texldp" || operation == "texldb") {
            // "texld r0, t1, s2" names its sampler, while "texld r1, r0" goes by the target and
            // reads s1.
            const std::string sampler = operands.size() > 2 ? operands[2].substr(1) : stage;
            if (operation == "texldp") return Sample(sampler, source + " / " + source + ".w");
            return Sample(sampler, source);
        }
        if (operation == "texbem" || operation == "texbeml")
            return Sample(stage,
                          Fill("$1.xy + $2.x * bumpMatrix.xy + $2.y * bumpMatrix.zw, 0, 0", {"", own, source})
                                  .insert(0, "float4(") +
                              ")");
        // A 2D look-up uses x and y of the place, so alpha becomes the first coordinate and red
        // the second. The repeated letters only fill up four components.
        if (operation == "texreg2ar") return Sample(stage, source + ".wxxx");
        if (operation == "texreg2gb") return Sample(stage, source + ".yzzz");
        if (operation == "texreg2rgb") return Sample(stage, source);
        if (operation == "texdp3") return row(0);
        if (operation == "texdp3tex") return Sample(stage, "float4(" + row(0) + ", 0, 0, 0)");
        if (operation == "texm3x2pad" || operation == "texm3x3pad") return own;  // the last row reads this
        if (operation == "texm3x2tex") return Sample(stage, "float4(" + row(1) + ", " + row(0) + ", 0, 0)");
        // The oldest row comes first, so that x, y and z follow the order of the instructions.
        const std::string turned = "float4(" + row(2) + ", " + row(1) + ", " + row(0) + ", 1)";
        if (operation == "texm3x3") return turned;
        if (operation == "texm3x3tex") return Sample(stage, turned, true);
        if (operation == "texm3x3spec" && values.size() > 2)
            return Sample(stage, "float4(reflect(-" + values[2] + ".xyz, normalize(" + turned + ".xyz)), 0)",
                          true);
        return "";
    }

    std::string Assemble() const {
        std::string text = declarations;
        for (const auto& [name, type] : samplers) text += type + " " + name + " : register(" + name + ");\n";
        for (const std::string& name : constants) text += "float4 " + name + " : register(" + name + ");\n";
        // Bound from c0 on, so element 5 is the same register as a c5 that is named directly.
        if (indexed) text += "float4 allConstants[96] : register(c0);\n";
        std::string parameters, before, after;
        const auto parameter = [&](const std::string& one) {
            parameters += (parameters.empty() ? "" : ", ") + one;
        };
        for (const auto& [name, semantic] : inputs) parameter("float4 " + name + " : " + semantic);
        // All twelve are declared, used or not, and start at 0, so that a component read before it
        // is written has a value.
        for (int i = 0; i < 12; ++i) before += "float4 r" + std::to_string(i) + " = 0; ";
        if (vertex) {
            before += "int a0 = 0; ";
            for (const VertexOutput& output : vertexOutputs) {
                if (!written.contains(output.name)) continue;
                parameter("out float4 " + std::string(output.name) + " : " + output.semantic);
                // What a masked write leaves out keeps these values: "mov oT0.xy, v1" leaves z at
                // 0 and w at 1.
                before += std::string(output.name) + " = float4(0, 0, 0, 1); ";
                if (output.name[1] == 'D')
                    after += std::string(output.name) + " = saturate(" + output.name + "); ";
            }
        } else {
            before += "const float4 bumpMatrix = float4(1, 0, 0, 1); float4 oC0 = 0; ";
            // A pixel shader that never writes oC0 has its result in r0.
            after = written.contains("oC0") ? "return oC0; " : "return r0; ";
        }
        return text + (vertex ? "void " : "float4 ") + assemblerEntry + "(" + parameters + ")" +
               (vertex ? "" : " : COLOR0") + " {\n" + before + "\n" + body + after + "}\n";
    }

    // The version line sets vertex and model. It has to precede the instructions, since Declare
    // and Register decide by them.
    bool vertex = true, indexed = false;
    int model = 1;
    std::string declarations, body;
    // Sets, so that a register used in many lines is declared once.
    std::set<std::string> defined, constants, written;
    std::map<std::string, std::string> samplers, inputs;  // by register: samplers' types, inputs' semantics
};

}  // namespace

// Each source gets a new translator, because its body and its sets only ever grow.
std::string TranslateAssembler(const std::string& source) { return AssemblerTranslator().Run(source); }

}  // namespace platform
