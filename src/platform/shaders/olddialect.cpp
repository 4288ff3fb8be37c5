// The older high-level dialect, rewritten where today's compiler reads it otherwise or not at all. The text
// has been through the preprocessor: no comments, and directives only to tell lines. Line numbers are kept.
#include "platform/shaders/steps.h"

namespace platform {
namespace {

struct Token {
    std::string_view blanks, text;  // the blanks before the token, and the token
};
using Tokens = std::span<const Token>;

bool IsWordCharacter(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }

std::vector<Token> Tokenize(std::string_view source) {
    std::vector<Token> tokens;
    size_t i = 0;
    while (i < source.size()) {
        const size_t start = i;
        while (i < source.size() && std::isspace(static_cast<unsigned char>(source[i]))) ++i;
        const size_t first = i;
        if (i < source.size() && source[i] == '#') {
            i = std::min(source.find('\n', i), source.size());
        } else if (i < source.size() && source[i] == '"') {
            i = std::min(source.find('"', i + 1), source.size() - 1) + 1;
        } else if (i < source.size() && IsWordCharacter(source[i])) {
            while (i < source.size() && (IsWordCharacter(source[i]) || source[i] == '.')) ++i;
            // A point belongs to a number, not to a name.
            if (!std::isdigit(static_cast<unsigned char>(source[first])))
                i = std::min(i, source.find('.', first));
        } else if (i < source.size()) {
            ++i;
        }
        tokens.push_back({source.substr(start, first - start), source.substr(first, i - first)});
    }
    return tokens;
}

std::string Join(Tokens tokens) {
    std::string text;
    for (const Token& token : tokens) text.append(token.blanks).append(token.text);
    return text;
}
std::string LineBreaks(Tokens tokens) {
    const std::string text = Join(tokens);
    return std::string(size_t(std::count(text.begin(), text.end(), '\n')), '\n');
}

// ": register(c12)" or ": register(vs, c12)" at the place: the kind of register and its number.
struct Register {
    char kind = 0;  // 0 when there is no register
    int number = -1;
};
Register FindRegister(Tokens tokens) {
    for (size_t i = 0; i + 2 < tokens.size(); ++i) {
        if (tokens[i].text != "register") continue;
        size_t name = i + 2;
        if (name + 2 < tokens.size() && tokens[name + 1].text == ",") name += 2;
        const std::string digits(tokens[name].text.substr(std::min<size_t>(1, tokens[name].text.size())));
        if (digits.empty() || digits.size() > 4 ||
            digits.find_first_not_of("0123456789") != std::string::npos)
            return {};
        return {char(std::tolower(static_cast<unsigned char>(tokens[name].text[0]))), std::stoi(digits)};
    }
    return {};
}

// Integers and booleans of the registers i and b. Each kind goes into a block of its own: today's compiler
// puts everything into one, and a block of mixed types cannot be laid out as an array of registers.
struct RegisterBlock {
    std::string members;
    int next = 0;  // register for a constant without one of its own

    void Add(const std::string& declaration, int number) {
        const int place = number >= 0 ? number : next;
        next = std::max(next, place + 1);
        members += declaration + " : packoffset(c" + std::to_string(place) + "); ";
    }
    std::string Text(const char* blockName) const {
        return members.empty() ? "" : std::string("cbuffer ") + blockName + " { " + members + "}; ";
    }
};

// --- idioms that today's compiler does not know, one pass over the tokens each ---

// Changes tokens where they stand, and keeps the texts that it makes up.
class IdiomRewriter {
  public:
    explicit IdiomRewriter(std::vector<Token>& all) : tokens(all) {
        DropAnnotations();
        for (size_t i = 0; i < tokens.size(); ++i) {
            if (Is(i, {"Technique"})) tokens[i].text = "technique";
            if (Is(i, {"Texture"})) tokens[i].text = "texture";
            if (i > 0 && Is(i, {".", ""})) SpellOutMatrixPart(i);
            if (Is(i, {":", ""})) DropSemanticHints(tokens[i + 1].text);
            if (Is(i, {"=", "(", "", "[", "", "]", ")"})) SpellOutArrayCast(i + 1);
            if (Is(i, {"", "", "[", "", "]", "=", "{"})) GroupFlatList(i);
            if (Is(i, {"(", "uniform", ""}) || Is(i, {",", "uniform", ""})) MakeFloat(tokens[i + 2].text);
            if (Is(i, {"struct", "", "{"})) MakeConstantMembersFloat(i + 3);
        }
    }

  private:
    // An empty text stands for any token.
    bool Is(size_t at, std::initializer_list<std::string_view> texts) const {
        for (const std::string_view text : texts)
            if (at >= tokens.size() || (tokens[at++].text != text && !text.empty())) return false;
        return true;
    }
    size_t Find(size_t at, std::string_view text) const {
        while (at < tokens.size() && tokens[at].text != text) ++at;
        return at;
    }
    void Append(size_t at, const std::string& text) {
        tokens[at].text = made.emplace_back(std::string(tokens[at].text) + text);
    }
    void Blank(size_t first, size_t last) {
        for (size_t i = first; i <= last && i < tokens.size(); ++i) tokens[i].text = {};
    }
    static int Digit(std::string_view text) {
        return !text.empty() && text.back() >= '1' && text.back() <= '4' ? text.back() - '0' : 0;
    }

    // Drops annotations, which are notes for tools: `< string Name = "Sky"; >`. A "<" that compares is never
    // followed by a type, a name and "=".
    void DropAnnotations() {
        std::vector<Token> kept;
        for (size_t i = 0; i < tokens.size(); ++i) {
            if (!Is(i, {"<", "", "", "="}) || !IsWordCharacter(tokens[i + 1].text[0]) ||
                !IsWordCharacter(tokens[i + 2].text[0])) {
                kept.push_back(tokens[i]);
                continue;
            }
            const size_t end = std::min(Find(i, ">") + 1, tokens.size() - 1);
            tokens[end].blanks = made.emplace_back(LineBreaks(Tokens(tokens).subspan(i, end + 1 - i)) + " ");
            i = end - 1;
        }
        tokens = std::move(kept);
    }

    static void DropSemanticHints(std::string_view& semantic) {
        for (const std::string_view hint : {"_centroid", "_CENTROID", "_pp"})
            if (semantic.ends_with(hint) && semantic.starts_with(semantic[0] == 'T' ? "TEXCOORD" : "COLOR"))
                semantic.remove_suffix(hint.size());
    }

    // `(float[4])vector;` becomes the list of its components.
    void SpellOutArrayCast(size_t cast) {
        const size_t value = cast + 6, end = Find(value, ";");
        const int count = tokens[cast + 3].text.size() == 1 ? Digit(tokens[cast + 3].text) : 0;
        if (count == 0 || end == tokens.size()) return;
        std::string vector = Join(Tokens(tokens).subspan(value, end - value)), list;
        std::erase(vector, '\n');
        for (int i = 0; i < count; ++i)
            list +=
                (i ? ", (" : "{(") + std::string(tokens[cast + 1].text) + ")(" + vector + ")." + "xyzw"[i];
        Blank(cast, end - 1);
        Append(cast, list + "}");
    }

    // `world._41_42_43` becomes `float3(world._41, world._42, world._43)`, but not where it is assigned to.
    void SpellOutMatrixPart(size_t point) {
        const std::string_view part = tokens[point + 1].text;
        const size_t one = part.starts_with("_m") ? 4 : 3, count = part.size() / one;
        if (!part.starts_with('_') || part.size() % one != 0 || count < 2 || count > 4 ||
            part.find_first_not_of("_m01234") != part.npos)
            return;
        const std::string_view sign = point + 2 < tokens.size() ? tokens[point + 2].text : "";
        const size_t next =
            point + 2 + (sign.size() == 1 && std::string_view("+-*/").find(sign) != sign.npos);
        if (Is(next, {"="}) && !Is(next, {"=", "="})) return;
        const size_t first = FindOperand(point);
        std::string matrix = Join(Tokens(tokens).subspan(first, point - first));
        matrix.erase(0, tokens[first].blanks.size());
        std::erase(matrix, '\n');
        std::string list;
        for (size_t i = 0; i < count; ++i)
            list += (i ? ", " : "(") + matrix + "." + std::string(part.substr(i * one, one));
        Blank(first, point + 1);
        Append(first, "float" + std::to_string(count) + list + ")");
    }
    // Finds the beginning of the operand that ends before `end`: a name with members, indices and arguments.
    size_t FindOperand(size_t end) const {
        const auto closes = [&](size_t i) { return tokens[i].text == ")" || tokens[i].text == "]"; };
        size_t first = end - 1;
        for (;;) {
            for (int depth = 0; first > 0; --first) {
                depth += closes(first) - (tokens[first].text == "(" || tokens[first].text == "[");
                if (depth <= 0) break;
            }
            if (first == 0) return first;
            const std::string_view before = tokens[first - 1].text;
            const bool isWord = !before.empty() && IsWordCharacter(before[0]) && before != "return";
            const bool called = tokens[first].text == "(" || tokens[first].text == "[";
            if (before == "." && first > 1)
                first -= 2;
            else if (called && (isWord || closes(first - 1)))
                --first;
            else
                return first;
        }
    }

    // `float2 a[2] = {1, 2, 3, 4}` gets braces round each vector.
    void GroupFlatList(size_t type) {
        const std::string_view name = tokens[type].text;
        const size_t size = name.size() > 2 && name[name.size() - 2] != 'x' ? size_t(Digit(name)) : 0;
        const size_t open = type + 6, close = Find(open, "}");
        if (size < 2 || close == tokens.size() || Find(open + 1, "{") < close) return;
        std::vector<size_t> commas;
        int depth = 0;
        for (size_t i = open; i + 1 < close; ++i) {
            depth += (tokens[i].text == "(") - (tokens[i].text == ")");
            if (depth == 0 && tokens[i].text == ",") commas.push_back(i);
        }
        if (commas.size() + 1 != size * size_t(std::atoi(std::string(tokens[type + 3].text).c_str()))) return;
        for (size_t i = size - 1; i < commas.size(); i += size) tokens[commas[i]].text = "},{";
        tokens[open].text = "{{", tokens[close].text = "}}";
    }

    // Turns "bool" and "int" into "float". The old compiler kept such constants in float registers when they
    // were members of structures or parameters of functions.
    void MakeFloat(std::string_view& type) {
        for (const std::string_view number : {"bool", "int"})
            if (type == number ||
                (type.starts_with(number) && type.size() == number.size() + 1 && Digit(type)))
                type = made.emplace_back("float" + std::string(type.substr(number.size())));
    }
    void MakeConstantMembersFloat(size_t first) {
        const size_t end = Find(first, "}");
        if (Find(first, ":") < end) return;  // with semantics it is a stage's input or output
        for (size_t i = first; i < end; ++i) MakeFloat(tokens[i].text);
    }

    std::vector<Token>& tokens;
    std::deque<std::string> made;
};

class Rewriter {
  public:
    ModernSource Run(std::string_view source) {
        std::vector<Token> tokens = Tokenize(source);
        const IdiomRewriter idioms(tokens);
        TypeSamplers(tokens);
        SplitStatements(tokens);
        result.text = integers.Text(intBlockName) + booleans.Text(boolBlockName) + "\n#line 1\n" + text;
        return std::move(result);
    }

  private:
    // Calls the function for each argument of a call and each parameter of a definition: with the name of
    // what is called, the number of the argument, and its tokens.
    template <class Function>
    static void ForEachArgument(Tokens tokens, Function function) {
        for (size_t open = 1; open < tokens.size(); ++open) {
            const std::string_view name = tokens[open - 1].text;
            if (tokens[open].text != "(" || name.empty() || !IsWordCharacter(name[0])) continue;
            int depth = 0, place = 0;
            for (size_t i = open, start = open + 1; i < tokens.size(); ++i) {
                const std::string_view token = tokens[i].text;
                depth += (token == "(") - (token == ")");
                if (depth > 1 || (token != "," && token != ")")) continue;
                if (i > start) function(std::pair(name, place), tokens.subspan(start, i - start));
                if (depth == 0) break;
                start = i + 1, ++place;
            }
        }
    }

    // Gives each plain "sampler" the kind that the functions need to which it is passed, directly or through
    // other functions.
    void TypeSamplers(std::vector<Token>& tokens) {
        auto& types = samplerTypes;
        for (size_t i = 2; i < tokens.size(); ++i) {
            const std::string_view function = tokens[i - 2].text;
            if (tokens[i - 1].text != "(") continue;
            if (function.starts_with("texCUBE")) types[tokens[i].text] = "samplerCUBE";
            if (function.starts_with("tex2D")) types[tokens[i].text] = "sampler2D";
            if (function.starts_with("tex3D")) types[tokens[i].text] = "sampler3D";
        }
        std::map<std::pair<std::string_view, int>, std::string_view> parameters;
        for (size_t known = 0; known != types.size();) {
            known = types.size();
            ForEachArgument(tokens, [&](const auto& place, Tokens parameter) {
                if (parameter.size() < 2 || parameter[parameter.size() - 2].text != "sampler") return;
                const auto type = types.find(parameter.back().text);
                if (type != types.end()) parameters[place] = type->second;
            });
            ForEachArgument(tokens, [&](const auto& place, Tokens argument) {
                const auto type = parameters.find(place);
                if (argument.size() == 1 && type != parameters.end())
                    types.try_emplace(argument[0].text, type->second);
            });
        }
        for (size_t i = 0; i + 1 < tokens.size(); ++i) {
            if (tokens[i].text != "sampler") continue;
            const auto found = types.find(tokens[i + 1].text);
            tokens[i].text = found != types.end() ? found->second : "sampler2D";
        }
    }

    // Global declarations end at a semicolon, functions and techniques at their brace.
    void SplitStatements(Tokens tokens) {
        size_t start = 0;
        int depth = 0;
        bool assigned = false,
             called = false;  // whether it has "=", and "(" other than a register's, outside braces
        for (size_t i = 0; i < tokens.size(); ++i) {
            const std::string_view token = tokens[i].text;
            if (token.starts_with('#') && depth == 0) {
                text += Join(tokens.subspan(start, i + 1 - start));
                start = i + 1;
                continue;
            }
            if (depth == 0) {
                assigned |= token == "=";
                called |= token == "(" && i > start && tokens[i - 1].text != "register";
            }
            depth += token == "{" || token == "(" || token == "[";
            depth -= token == "}" || token == ")" || token == "]";
            const bool technique = tokens[start].text == "technique";
            if (depth > 0 || (token != ";" && !(token == "}" && (technique || (called && !assigned)))))
                continue;
            text += RewriteGlobal(tokens.subspan(start, i + 1 - start), called && !assigned);
            start = i + 1;
            assigned = called = false;
        }
        text += Join(tokens.subspan(start));
    }

    std::string RewriteGlobal(Tokens statement, bool isFunction) {
        if (statement[0].text == "technique" || IsTexture(statement)) return LineBreaks(statement);
        const auto has = [&](std::string_view word) {
            return std::any_of(statement.begin(), statement.end(),
                               [&](const Token& token) { return token.text == word; });
        };
        if (isFunction || (has("{") && !has("="))) return Join(statement);
        size_t first = 0;  // index of the type, which follows words such as "static"
        bool isConstant = false;
        while (first < statement.size() && IsStorage(statement[first].text))
            isConstant |= statement[first++].text == "const";
        if (first + 1 >= statement.size()) return Join(statement);
        if (statement[first].text.starts_with("sampler"))
            return LineBreaks(statement) + PlaceSamplers(statement[first].text, statement.subspan(first + 1));
        // A constant with a value is known to the compiler; without "static" it would be a register.
        if (isConstant && has("=") && !has("static") && !has("register"))
            return std::string(statement[0].blanks) + "static " + Join(statement);
        if (has("static")) return Join(statement);
        const std::string_view type = statement[first].text;
        for (const std::string_view number : {"bool", "int", "uint"})
            if (type.starts_with(number) && type.size() <= number.size() + 1)
                return LineBreaks(statement) +
                       MoveNumbers(std::string(type), number, statement.subspan(first + 1));
        NoteFloatRegisters(statement.subspan(first + 1));
        return Join(statement);
    }

    static bool IsTexture(Tokens statement) {
        return statement[0].text.starts_with("texture") && statement.size() > 2 && statement[2].text != "(";
    }
    static bool IsStorage(std::string_view word) {
        for (const std::string_view storage :
             {"uniform", "extern", "shared", "volatile", "const", "static", "row_major", "column_major"})
            if (word == storage) return true;
        return false;
    }

    // Calls the function with each name of a declaration, its array, and what follows up to the next one.
    template <class Function>
    static void ForEachName(Tokens list, Function function) {
        int depth = 0;
        for (size_t i = 0, start = 0; i < list.size(); ++i) {
            const std::string_view token = list[i].text;
            depth += token == "{" || token == "(" || token == "[";
            depth -= token == "}" || token == ")" || token == "]";
            if (depth > 0 || (token != "," && token != ";")) continue;
            const Tokens one = list.subspan(start, i - start);
            size_t arrayEnd = std::min<size_t>(1, one.size());
            while (arrayEnd < one.size() && one[arrayEnd].text != ":" && one[arrayEnd].text != "=")
                ++arrayEnd;
            if (!one.empty()) function(one[0].text, Join(one.subspan(1, arrayEnd - 1)), FindRegister(one));
            start = i + 1;
        }
    }

    // Gives each sampler of a declaration a register. The states in the declaration are dropped, as the
    // engine sets them itself.
    std::string PlaceSamplers(std::string_view type, Tokens list) {
        std::string samplers;
        ForEachName(list, [&](std::string_view name, const std::string& array, Register place) {
            const auto used = samplerTypes.find(name);
            const int number = place.kind == 's' ? place.number : nextUnplacedSampler++;
            samplers += " " + std::string(used != samplerTypes.end() ? used->second : type) + " " +
                        std::string(name) + array + " : register(s" + std::to_string(number) + ");";
        });
        return samplers;
    }

    void NoteFloatRegisters(Tokens list) {
        ForEachName(list, [&](std::string_view name, const std::string&, Register place) {
            if (place.kind == 'c') result.fixedRegisters.emplace(name);
        });
    }

    // Moves integers and booleans into the blocks of their kinds. Those with a float register become floats,
    // as the old compiler made them.
    std::string MoveNumbers(const std::string& type, std::string_view number, Tokens list) {
        std::string floats;
        ForEachName(list, [&](std::string_view name, const std::string& array, Register place) {
            const std::string declaration = " " + std::string(name) + array;
            if (place.kind == 'c') {
                floats += " float" + type.substr(number.size()) + declaration + " : register(c" +
                          std::to_string(place.number) + ");";
                result.fixedRegisters.emplace(name);
            } else {
                (number == "bool" ? booleans : integers).Add(type + declaration, place.number);
            }
        });
        return floats;
    }

    ModernSource result;
    std::string text;
    RegisterBlock integers, booleans;
    std::map<std::string_view, std::string_view> samplerTypes;  // by name
    int nextUnplacedSampler = firstUnplacedSampler;
};

}  // namespace

ModernSource ModernizeSource(const std::string& preprocessed) { return Rewriter().Run(preprocessed); }

}  // namespace platform
