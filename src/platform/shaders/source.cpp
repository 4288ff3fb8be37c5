// The older high-level dialect, rewritten where today's compiler reads it otherwise or not at all. The text
// has been through the preprocessor: no comments, and directives only to tell lines. Line numbers are kept.
#include "platform/shaders/steps.h"

namespace platform {
namespace {

struct Token {
    std::string_view blanks, text;  // what stands before it, and the token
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
    char kind = 0;  // none without one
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

class Rewriter {
  public:
    ModernSource Run(std::string_view source) {
        std::vector<Token> tokens = Tokenize(source);
        TypeSamplers(tokens);
        SplitStatements(tokens);
        result.text = integers.Text(intBlockName) + booleans.Text(boolBlockName) + "\n#line 1\n" + text;
        return std::move(result);
    }

  private:
    // A plain "sampler" takes its kind from the functions that it is used with.
    static void TypeSamplers(std::vector<Token>& tokens) {
        std::map<std::string_view, std::string_view> types;
        for (size_t i = 2; i < tokens.size(); ++i) {
            const std::string_view function = tokens[i - 2].text;
            if (tokens[i - 1].text != "(") continue;
            if (function.starts_with("texCUBE")) types[tokens[i].text] = "samplerCUBE";
            if (function.starts_with("tex3D")) types[tokens[i].text] = "sampler3D";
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
             called = false;  // "=", and parentheses that are not a register's, before a brace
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
        size_t first = 0;  // the type, behind words of storage
        bool isConstant = false;
        while (first < statement.size() && IsStorage(statement[first].text))
            isConstant |= statement[first++].text == "const";
        if (first + 1 >= statement.size()) return Join(statement);
        for (size_t i = first; i < statement.size(); ++i)
            if (statement[i].text == "sampler_state")
                return Join(statement.first(i - 1)) + LineBreaks(statement.subspan(i - 1)) + ";";
        // A constant with a value is known to the compiler; without "static" it would be a register.
        if (isConstant && has("=") && !has("static") && !has("register"))
            return std::string(statement[0].blanks) + "static " + Join(statement);
        if (has("static")) return Join(statement);
        const std::string_view type = statement[first].text;
        for (const std::string_view number : {"bool", "int", "uint"})
            if (type.starts_with(number) && type.size() <= number.size() + 1)
                return MoveNumbers(std::string(type), number, statement.subspan(first + 1)) +
                       LineBreaks(statement);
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

    void NoteFloatRegisters(Tokens list) {
        ForEachName(list, [&](std::string_view name, const std::string&, Register place) {
            if (place.kind == 'c') result.fixedRegisters.emplace(name);
        });
    }

    // Those in a float register were converted by the old compiler.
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
};

}  // namespace

ModernSource ModernizeSource(const std::string& preprocessed) { return Rewriter().Run(preprocessed); }

}  // namespace platform
