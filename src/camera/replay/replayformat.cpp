/*
 * Turns headers, records and groups into the bytes of a replay file and back. Writing and reading
 * mirror each other field by field, so a change on one side needs its counterpart on the other.
 * `HeaderReader` keeps the first fault while the header is read, and `ReadHeader` returns it as
 * text. Groups are walked record by record, since only the code words tell the lengths:
 * `ReplayGroup::Read` does so from a file, the constructor in memory.
 */
#include "camera/replay/replayformat.h"

#include "camera/replay/interpolation.h"
#include "foundation/bytestream.h"
#include "foundation/smartfile.h"
#include "game/events/locationstate.h"
#include "platform/filename.h"

namespace {

constexpr std::array tag{'Z', 'P', 'L', 'Y'};
constexpr float marker = -10;
// A higher number here is the duration of a file without marker, as older versions wrote it.
constexpr float highestMarker = -5;
constexpr size_t longestText = 255, nameField = 32;
constexpr uint8_t privateBit = 0x80, lastSession = 13;
constexpr int objectStateSize = 24;

// Limits for damaged files, far beyond what any session needs.
constexpr uint32_t mostEntries = 1 << 16;
constexpr size_t largestGroup = 1 << 20;  // bytes
constexpr float latest = 1e7f;            // s

// Goes on reading after a fault, and remembers the first one.
class HeaderReader {
  public:
    explicit HeaderReader(SmartFile& source) : file(source) {}
    const char* fault = nullptr;

    void Require(bool condition, const char* otherwise) {
        if (!condition && !fault) fault = otherwise;
    }
    template <class T>
    T Get() {
        T value{};
        Require(file.ReadValue(value), cutShort);
        return value;
    }
    // A text field, up to its terminator. Control characters become blanks, since names go into the profile
    // and onto the screen.
    std::string GetText(size_t size, size_t longest) {
        Require(size <= longest, "a name in it is too long");
        // After a fault, such as a damaged length of some gigabytes, nothing is allocated.
        std::string text(fault ? 0 : size, '\0');
        Require(file.Read(text.data(), text.size()) == text.size(), cutShort);
        // Without a terminator `find` returns the largest `size_t`, and the text keeps its full
        // size.
        text.resize(std::min(text.find('\0'), text.size()));
        // The character is taken as unsigned, since letters above 127 could otherwise be negative
        // and turn into blanks.
        std::ranges::replace_if(
            text, [](unsigned char c) { return c < ' '; }, ' ');
        return text;
    }

  private:
    static constexpr const char* cutShort = "it ends within its header";
    SmartFile& file;
};

// The driver's name goes out with its length and without padding. It must not exceed
// `longestName`, or `ReadEntry` refuses the file.
void WriteEntry(ByteWriter& out, uint8_t slot, const ReplaySlotEntry& entry) {
    out.Put(slot, uint8_t(entry.driver.size()));
    out.PutArray(entry.driver);
    out.Put(uint8_t(0));  // a second text, which is never used
    out.PutText(entry.vehicle, nameField);
    out.PutText(entry.skin, nameField);
    out.Put(entry.upgradeCode, entry.start, entry.end);
}

ReplaySlotEntry ReadEntry(HeaderReader& in) {
    ReplaySlotEntry entry;
    entry.driver = in.GetText(in.Get<uint8_t>(), ReplaySlotEntry::longestName);
    // Read only to get past it, so that the fields behind it line up.
    in.GetText(in.Get<uint8_t>(), longestText);
    entry.vehicle = in.GetText(nameField, nameField);
    entry.skin = in.GetText(nameField, nameField);
    // A name with ".." could lead out of the car's folder.
    if (entry.skin.find("..") != std::string::npos) entry.skin.clear();
    entry.upgradeCode = in.Get<UpgradeCode>();
    entry.start = in.Get<float>();
    entry.end = in.Get<float>();
    // `ReplaySlotEntry::open` is a finite number and passes. A NaN would make the comparisons in
    // `Covers` fail.
    in.Require(std::isfinite(entry.start) && std::isfinite(entry.end), "a time in it is no number");
    return entry;
}

}  // namespace

// --- header ---------------------------------------------------------------------------------------

const ReplaySlotEntry* ReplayHeader::FindSlotEntryAt(int slot, float time) const {
    // Both ends of a stint belong to it. Where one ends at the very moment the next begins, the
    // earlier entry wins.
    for (const ReplaySlotEntry& entry : entries[size_t(slot)])
        if (entry.Covers(time)) return &entry;
    return nullptr;
}

void ReplayHeader::WriteHeader(SmartFile& file, const Body& body) const {
    ByteWriter out;
    out.Put(tag, version);
    for (const std::string* whole : {&mod, &season, &trackScene, &trackPath}) {
        // `ReadHeader` refuses longer texts, so they are cut here.
        const std::string text = whole->substr(0, longestText);
        out.Put(uint32_t(text.size()));
        out.PutArray(text);
    }
    uint32_t entryCount = 0;
    for (const auto& ofSlot : entries) entryCount += uint32_t(ofSlot.size());
    // The top bit of the session byte carries `privateQualifying`: session 5 with it is written as
    // 0x85, and reading splits that into 5 and true.
    out.Put(focusSlot, uint8_t(session | (privateQualifying ? privateBit : 0)), raceStartingTime, entryCount);
    for (size_t slot = 0; slot < entries.size(); ++slot)
        for (const ReplaySlotEntry& entry : entries[slot]) WriteEntry(out, uint8_t(slot), entry);
    out.Put(body.groupCount, body.recordTotal, marker, body.start, body.end, body.end - body.start);
    file.Puts(out.bytes);
}

bool ReplayHeader::ReadTagAndVersion(SmartFile& file) {
    HeaderReader in(file);
    // An exact comparison of floats works here because `WriteHeader` writes the very same
    // constant.
    return in.Get<std::array<char, 4>>() == tag && in.Get<float>() == version;
}

std::string ReplayHeader::ReadHeader(SmartFile& file, Body& body) {
    // Tested before the header is cleared, so that a file of another kind leaves the old contents
    // in place.
    if (!ReadTagAndVersion(file)) return "it is no replay of this version";
    *this = {};
    HeaderReader in(file);
    for (std::string* text : {&mod, &season, &trackScene, &trackPath})
        *text = in.GetText(in.Get<uint32_t>(), longestText);
    platform::BringToProgramLetters(season);  // older versions kept the letters of the mod's file
    focusSlot = in.Get<uint8_t>();
    const auto sessionByte = in.Get<uint8_t>();
    session = sessionByte & ~privateBit, privateQualifying = sessionByte & privateBit;
    in.Require(session <= lastSession, "its session is unknown");
    raceStartingTime = in.Get<int16_t>();

    const auto entryCount = in.Get<uint32_t>();
    in.Require(entryCount <= mostEntries, "it has too many entrants");
    for (uint32_t i = 0; i < entryCount && !in.fault; ++i) {
        const auto slot = in.Get<uint8_t>();
        in.Require(slot < entries.size(), "an entrant's slot is unknown");
        // The test keeps an unknown slot from indexing `entries`. Stints are appended in the order
        // of the file, which `WriteHeader` takes from each slot's list.
        if (!in.fault) entries[slot].push_back(ReadEntry(in));
    }

    body.groupCount = in.Get<uint32_t>();
    body.recordTotal = in.Get<uint32_t>();
    // The first number is either the marker or a duration. With -10, the start, end and duration
    // follow; with 5400, the recording runs from 0 to 5400 s and nothing more is read.
    body.start = 0, body.end = body.duration = in.Get<float>();
    if (body.duration < highestMarker)
        for (float* time : {&body.start, &body.end, &body.duration}) *time = in.Get<float>();
    return in.fault ? in.fault : "";
}

// --- records --------------------------------------------------------------------------------------

bool ReplayRecord::IsVehicleState() const {
    return GetCategory() == EventCategory::location && IsVehicleStateType(GetType()) &&
           GetLength() == LocationState::size && GetSlot() < VehicleSlot::count;
}

bool ReplayRecord::IsObjectState() const {
    return GetCategory() == EventCategory::location && GetType() <= LocationEvent::Part &&
           GetLength() == objectStateSize;
}

// The offset is an unsigned byte, so the record must not be earlier than the group. 0.0125 s
// becomes 50, and all from 63.75 ms on is stored as 255.
void ReplayRecord::WriteEvent(ByteWriter& group, float groupTime) const {
    group.Put(code, uint8_t(std::min(RoundFloatToInt((time - groupTime) * 3999.9998f), 255)));
    group.Write(payload, size_t(GetLength()));
}

// Copies the payload, so the event outlives the group's bytes. If `DecodeHeader` rejects the code
// word, the event comes back without it.
GameEvent ReplayRecord::ReadEvent() const {
    GameEvent event;
    event.time = time, event.code = code;
    if (event.DecodeHeader()) std::copy_n(payload, event.payloadLength, event.payload.begin());
    return event;
}

// --- groups ---------------------------------------------------------------------------------------

ReplayGroup::ReplayGroup(std::span<const uint8_t> from) {
    // `from` may go on beyond the group, as in `ReadBlock`. Payloads of 24 and 4 bytes make a
    // group of 6 + 29 + 9 = 44 bytes, and `bytes` covers just these. It points into `from`, which
    // must stay in place.
    ByteReader in(from);
    in.Get(time, count);
    for (int i = 0; i < count; ++i) in.Skip(1 + size_t(ReplayRecord{.code = in.Get<uint32_t>()}.GetLength()));
    if (in.Failed())
        count = 0;
    else
        bytes = from.first(in.Position());
}

ReplayGroup ReplayGroup::Read(SmartFile& file, std::vector<uint8_t>& buffer) {
    // Reads `size` more bytes and returns them, or none when the file ends before.
    const auto readMore = [&](size_t size) {
        const size_t at = buffer.size();
        buffer.resize(at + size);
        // Growing the buffer may move it, so each returned span has to be used up before the next
        // call.
        return std::span(buffer).subspan(at, file.Read(buffer.data() + at, size) == size ? size : 0);
    };
    buffer.clear();
    ByteReader head(readMore(headSize));
    const auto time = head.Get<float>();
    const auto count = head.Get<uint16_t>();
    // Also true for NaN, which fails every comparison.
    if (!(std::fabs(time) < latest)) return {};
    for (int i = 0; i < count; ++i) {
        ByteReader record(readMore(sizeof(uint32_t)));
        const auto length = size_t(ReplayRecord{.code = record.Get<uint32_t>()}.GetLength());
        // The size is tested for each record, so a damaged count cannot make the buffer grow far
        // beyond `largestGroup`.
        if (record.Failed() || length > GameEvent::longestPayload || buffer.size() > largestGroup) return {};
        // At least the offset byte is asked for, so an empty span means that the file has ended,
        // even for a record without payload.
        if (readMore(1 + length).empty()) return {};
    }
    return ReplayGroup(buffer);
}
