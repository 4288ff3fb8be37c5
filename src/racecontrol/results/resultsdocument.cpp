#include "racecontrol/results/resultsdocument.h"

#include "foundation/boundedlist.h"
#include "foundation/text.h"
#include "game/game.h"
#include "game/pluginmanager.h"
#include "racecontrol/results/results.h"
#include "racecontrol/steward.h"

namespace {

constexpr size_t longestText = 505;
using EscapedText = BoundedList<char, longestText>;

// The length of the first character in bytes, when it has several and XML allows it; otherwise 0.
size_t MeasureUtf8(std::string_view text) {
    const size_t length = size_t(std::countl_one(uint8_t(text[0])));
    if (length < 2 || length > 4 || length > text.size()) return 0;
    uint32_t code = uint8_t(text[0]) & (0x7fu >> length);
    for (const char byte : text.substr(1, length - 1)) {
        if ((byte & 0xc0) != 0x80) return 0;
        code = code << 6 | uint32_t(byte & 0x3f);
    }
    constexpr uint32_t lowest[] = {0x80, 0x800, 0x10000};
    const bool reserved =
        (code >= 0xd800 && code <= 0xdfff) || code == 0xfffe || code == 0xffff || code > 0x10ffff;
    return code >= lowest[length - 2] && !reserved ? length : 0;
}

std::string_view FindEntity(char c) {
    switch (c) {
        case '&':
            return "&amp;";
        case '<':
            return "&lt;";
        case '>':
            return "&gt;";
        case '"':
            return "&quot;";
        case '\'':
            return "&apos;";
    }
    return {};
}

// Bytes that are no UTF-8 are taken for Latin-1, which most content files are written in.
EscapedText Escape(std::string_view text) {
    EscapedText escaped;
    while (!text.empty()) {
        const uint8_t byte = uint8_t(text[0]);
        const size_t sequence = MeasureUtf8(text);
        const char fromLatin1[] = {char(0xc0 | byte >> 6), char(0x80 | (byte & 0x3f))};
        std::string_view piece = text.substr(0, std::max<size_t>(sequence, 1));
        text.remove_prefix(piece.size());
        if (!FindEntity(char(byte)).empty())
            piece = FindEntity(char(byte));
        else if (byte < ' ' && byte != '\t')
            piece = " ";
        else if (byte >= 0x80 && sequence == 0)
            piece = {fromLatin1, 2};
        if (escaped.size() + piece.size() > longestText) break;
        for (const char c : piece) escaped.push_back(c);
    }
    return escaped;
}

}  // namespace

std::string EscapeXmlText(std::string_view text) {
    const EscapedText escaped = Escape(text);
    return {escaped.begin(), escaped.end()};
}

void AddResultsStreamEntry(std::string_view element, std::string_view attributes, std::string_view content) {
    // Each thread keeps its own line and the memory of that, so that a simulation step allocates none.
    thread_local std::string line;
    line.reserve(2 * longestText);
    const EscapedText escaped = Escape(content);
    char time[32];
    std::snprintf(time, sizeof time, " et=\"%.1f\">", game->GetSimTime());
    line.assign("<").append(element).append(attributes.empty() ? "" : " ").append(attributes).append(time);
    line.append(escaped.data(), escaped.size()).append("</").append(element).append(">\n");
    pluginManager->CollectStreamText(line);
    steward->results->AddEntry(line);
}

// --- the document ---------------------------------------------------------------------------------
void ResultsDocument::Open(std::string_view head) {
    constexpr size_t usualRace = 1 << 20;  // bytes
    const std::lock_guard held(lock);
    text.reserve(usualRace);
    text = head;
    stage = Stage::betweenSessions;
    holdsSession = false;
}

bool ResultsDocument::IsOpen() const {
    const std::lock_guard held(lock);
    return stage != Stage::closed;
}

std::optional<std::string> ResultsDocument::Close() {
    const std::lock_guard held(lock);
    const bool complete = std::exchange(stage, Stage::closed) == Stage::betweenSessions;
    std::string whole = std::exchange(text, {});
    if (!complete || !holdsSession) return std::nullopt;
    return std::move(whole.append("</RaceResults>\n</KelvaneXML>\n"));
}

void ResultsDocument::BeginSession(int32_t number, std::string_view opening) {
    const std::lock_guard held(lock);
    if (stage != Stage::betweenSessions) return;
    stage = Stage::stream;
    session = number;
    sessionStart = text.size();
    text.append("<").append(Game::GetSessionKey(session)).append(">\n").append(opening).append("<Stream>\n");
}

void ResultsDocument::AddEntry(std::string_view line) {
    const std::lock_guard held(lock);
    if (stage == Stage::stream) text += line;
}

std::optional<int32_t> ResultsDocument::EndStream() {
    const std::lock_guard held(lock);
    if (stage != Stage::stream) return std::nullopt;
    stage = Stage::drivers;
    text += "</Stream>\n";
    return session;
}

void ResultsDocument::EndSession(std::string_view drivers) {
    const std::lock_guard held(lock);
    if (stage != Stage::drivers) return;
    stage = Stage::betweenSessions;
    holdsSession = true;
    text.append(drivers).append("</").append(Game::GetSessionKey(session)).append(">\n");
}

void ResultsDocument::DropSession() {
    const std::lock_guard held(lock);
    if (stage != Stage::drivers) return;
    stage = Stage::betweenSessions;
    text.resize(sessionStart);
}

int32_t ResultsDocument::GetLastSession() const {
    const std::lock_guard held(lock);
    return session;
}

// --- its lines ------------------------------------------------------------------------------------
void XmlLines::Print(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    text += FormatTextV(format, arguments);
    va_end(arguments);
}

void XmlLines::Add(const char* element, std::string_view value) {
    Print("<%s>%s</%s>\n", element, EscapeXmlText(value).c_str(), element);
}

void XmlLines::Add(const char* element, int32_t value) { Print("<%s>%d</%s>\n", element, value, element); }

void XmlLines::Add(const char* element, float value, int decimals) {
    Print("<%s>%.*f</%s>\n", element, decimals, double(value), element);
}
