/*
 * Makes new inputs out of old ones, with changes that suit the reader. The constructor decides
 * from the seeds whether the input is text, and gathers words from the reader's source files.
 * Change then either declines, overwrites four bytes of a binary input, or splits a text into
 * lines, changes some of them and joins them again. Its random choices come from one generator
 * that it seeds first, so the same input and seed lead to the same result as long as the words are
 * the same.
 */
#include "mutator.h"

#include <cfloat>
#include <filesystem>
#include <sstream>

#include "foundation/text.h"
#include "support/paths.h"

namespace {

constexpr size_t none = std::string::npos;
// The separators bound the words in ChangeWord and the numbers in ChangeNumber, which lets a
// number follow a colon too.
constexpr std::string_view digits = "0123456789", separators = " \t\r=,(){}[]\"";

// A separator at the end adds no empty piece: "a\n" gives one piece, "a\n\nb" gives three, and an
// empty text none.
std::vector<std::string> Split(const std::string& text, char separator) {
    std::vector<std::string> pieces;
    std::istringstream stream(text);
    for (std::string piece; std::getline(stream, piece, separator);) pieces.push_back(piece);
    return pieces;
}

// The short quoted texts of a source file, without its messages and the names of its headers.
void CollectWords(const std::string& source, std::set<std::string>& words) {
    constexpr size_t longestWord = 48;
    for (const std::string& line : Split(source, '\n')) {
        // Cutting at the quotes leaves the quoted texts at the odd places: f("lap", 2) gives f(
        // then lap then the rest, and only lap is looked at.
        const std::vector<std::string> pieces = Split(line, '"');
        for (size_t i = 1; i < pieces.size() && !line.starts_with("#include"); i += 2)
            if (!pieces[i].empty() && pieces[i].size() <= longestWord && pieces[i].find('%') == none)
                words.insert(pieces[i]);
    }
}

}  // namespace

Mutator::Mutator(const Reader& reader)
    : isText(std::ranges::all_of(reader.seeds,
                                 [](const std::string& seed) { return seed.find('\0') == none; })) {
    const std::string root = SourceFolder() + "/src/";
    // A set keeps each word once and in sorted order, whatever order the folders are walked in, so
    // a seed picks the same word on each run.
    std::set<std::string> known;
    for (const auto& file : std::filesystem::recursive_directory_iterator(root))
        for (const std::string& start : reader.sources)
            if (file.is_regular_file() && file.path().string().starts_with(root + start))
                CollectWords(ReadBytes(file.path()), known);
    // Adds to the "1" that is there from the start, so there is a word to draw even for a reader
    // without sources.
    words.insert(words.end(), known.begin(), known.end());
}

std::string Mutator::Shorten(const std::string& seed) const {
    if (!isText) return seed;
    std::string text;
    // Turns "laps=3 // few" into "laps=3". Each line that is kept ends in a line break, even if
    // the seed's last one had none.
    for (const std::string& line : Split(seed, '\n'))
        if (!TrimBlanks(line).starts_with("//")) text += line.substr(0, line.find(" //")) + '\n';
    return text;
}

bool Mutator::Change(std::string& input, unsigned seed) {
    random.seed(seed);
    // Declines inputs under eight bytes, and otherwise one text in five and one binary input in
    // two. The length also leaves room for the four bytes of ChangeBinaryNumber and gives Split at
    // least one line.
    if (input.size() < sizeof(double) || Below(isText ? 5 : 2) == 0) return false;
    if (!isText) return ChangeBinaryNumber(input), true;

    // Most readers of text are slow to run, so a long file gets several changes at once.
    Lines lines = Split(input, '\n');
    // Seven lines get one change, 80 lines get 1 to 11, and from 152 lines on it is 1 to 20.
    for (size_t left = 1 + Below(std::min<size_t>(1 + lines.size() / 8, 20)); left > 0; --left)
        ChangeText(lines);
    input.clear();
    for (const std::string& line : lines) input += line + '\n';
    return true;
}

// --- text -----------------------------------------------------------------------------------------

void Mutator::ChangeText(Lines& lines) {
    const auto place = lines.begin() + ptrdiff_t(Below(lines.size()));
    // Half of the stretches are one line long, the others 1 to 12, cut off at the end of the text.
    const auto stretchEnd = place + std::min(lines.end() - place, ptrdiff_t(1 + Below(Below(2) ? 1 : 12)));
    // A copy, because inserting into `lines` from its own elements is not allowed.
    const Lines stretch(place, stretchEnd);
    switch (Below(10)) {
        case 0:
            // Keeps at least one line, since the next change draws from `lines` again.
            if (stretch.size() < lines.size()) lines.erase(place, stretchEnd);
            break;
        case 1:
            lines.insert(lines.begin() + ptrdiff_t(Below(lines.size())), stretch.begin(), stretch.end());
            break;
        case 2:
            ChangeWord(*place);
            break;
        case 3:
        case 4:
        case 5:
            lines.insert(place + 1, MakeLine(lines));
            break;
        default:
            ChangeNumber(lines);
    }
}

void Mutator::ChangeNumber(Lines& lines) {
    constexpr int tries = 20;
    for (int i = 0; i < tries; ++i) {
        std::string& line = OneOf(lines);
        std::vector<size_t> starts;
        // In "a=(12,v3)" only the 1 starts a number: the 2 follows a digit and the 3 a letter.
        for (size_t at = 0; (at = line.find_first_of("-0123456789", at)) != none; ++at)
            if (at == 0 || separators.find(line[at - 1]) != none || line[at - 1] == ':') starts.push_back(at);
        if (starts.empty()) continue;
        const size_t start = OneOf(starts);
        // A number that ends the line gives `none` here. The count is then far too large, and
        // replace stops at the end of the line.
        line.replace(start, line.find_first_not_of("+-.e0123456789", start) - start, MakeNumber());
        return;
    }
}

void Mutator::ChangeWord(std::string& line) {
    // Without a separator at or before the drawn place, `none` + 1 wraps to 0, the start of the
    // line. In "lap=3", place 1 picks "lap" and place 4 picks "3".
    const size_t start = line.find_last_of(separators, Below(line.size() + 1)) + 1;
    line.replace(start, line.find_first_of(separators, start) - start, OneOf(words));
}

// A key with a value of any form, the head of a section, or a word alone.
std::string Mutator::MakeLine(const Lines& lines) {
    const std::string &key = OneOf(words), &model = OneOf(lines);
    std::string list = MakeNumber();
    switch (Below(8)) {
        case 0:
            return Below(2) ? key : "[" + key + "]";
        case 1:
            return key + (Below(2) ? "=" + OneOf(words) : "=\"" + OneOf(words) + '"');
        case 2:
            // Borrows the value of another line: "a=5" gives the key "=5". A line without "=" adds
            // nothing, and the key stands alone.
            return key + model.substr(std::min(model.find('='), model.size()));
        case 3:
        case 4:
            // Adds up to three numbers in three cases out of four, else up to eight, so a list has
            // one to nine.
            for (size_t more = Below(Below(4) ? 4 : 9); more > 0; --more) list += ',' + MakeNumber();
            return key + "=(" + list + ')';
        default:
            return key + '=' + list;
    }
}

std::string Mutator::MakeNumber() {
    // Kept as text, so that forms such as "1e999", which no double can hold, reach the reader as
    // they are.
    constexpr const char* extremes[] = {
        "0",     "0",      "-1",     "104",   "255",  "256",   "1000",       "-1000",       "65536",
        "1e-30", "1e9",    "-1e9",   "1e30",  "3e38", "-3e38", "2147483647", "-2147483648", "4294967295",
        "1e300", "-1e300", "1e-300", "1e999", "nan",  "0.5",   "0.001",      "100000000"};
    return Below(4) == 0 ? std::string(1, OneOf(digits)) : OneOf(extremes);
}

// --- binary ---------------------------------------------------------------------------------------

void Mutator::ChangeBinaryNumber(std::string& bytes) {
    constexpr float reals[] = {NAN, INFINITY, -INFINITY, FLT_MAX, -FLT_MAX, 1e10f, -1e10f, 1e5f, 1e-30f, -1};
    constexpr uint32_t whole[] = {0, 1, 2, 255, 256, 0xFFFF, 0x10000, INT32_MAX, 0x80000000, UINT32_MAX};
    const uint32_t number = Below(2) ? std::bit_cast<uint32_t>(OneOf(reals)) : OneOf(whole);
    // The last place drawn is the one where the number still just fits: eight bytes allow 0 to 4.
    // The length of the input does not change.
    size_t at = Below(bytes.size() - sizeof number + 1);
    // Half of the places are rounded down to a multiple of four, 7 to 4 for instance, where a
    // field is more likely to begin.
    if (Below(2)) at -= at % sizeof number;
    std::memcpy(bytes.data() + at, &number, sizeof number);
}
