// Reads physics model files: sections of key lines that describe bodies and what ties them together.
//
//   [BODY]                                   [JOINT&HINGE]
//   name=fl_wheel mass=20.0                  posbody=fl_wheel negbody=fl_spindle
//   inertia=(0.8,0.5,0.5) pos=(0.8,0.3,-1)   pos=fl_wheel axis=(1,0,0)
//
// An empty line ends a section. The whole file is good, or the model stays empty.
#include "foundation/configline.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "physics/model.h"
#include "platform/system.h"

namespace {

// Reads a model into a ModelReader of its own and moves it into the target only when everything
// has succeeded. Read takes one line at a time until it meets a section tag; ReadBody or
// ReadRecord then consumes the lines up to the next empty one or the end of the file. Bodies enter
// the model at once, while joints, hinges and bars wait as records until AddRecords can point them
// at a list that no longer grows. A section can therefore name only bodies that stand before it.
constexpr char errorFile[] = "pmodel_error.txt";

// Holds the state of one reading. Its model is usable only after Read has returned true; a failure
// can leave it half filled.
class ModelReader {
  public:
    ModelReader(SmartFile& source, std::string_view sourceName) : file(source), path(sourceName) {}

    // False with the reason in `message`.
    bool Read();
    std::string message;

    pmModel model;

  private:
    // A joint, hinge or bar as it is read. It knows its bodies by number, since the list of bodies still
    // grows.
    struct Record {
        bool joint = false, hinge = false, bar = false;
        std::string name;
        int positiveBody = -1, negativeBody = -1;
        Vec3d position, negativeEnd, axis;

        // The name does not count, and the second end and the axis count only for the kinds that
        // use them. A joint also carries a negativeEnd, perhaps left from an earlier bar, which
        // must not make two equal joints differ.
        bool TiesTheSame(const Record& other) const {
            return joint == other.joint && hinge == other.hinge && bar == other.bar &&
                   positiveBody == other.positiveBody && negativeBody == other.negativeBody &&
                   position == other.position && (!bar || negativeEnd == other.negativeEnd) &&
                   (!hinge || axis == other.axis);
        }
    };

    bool NextLine();
    bool NextSectionLine() { return NextLine() && kind != ConfigLine::empty; }
    // When the file gives fewer than three numbers, the other components of the vector keep their values.
    bool ReadVector(std::string_view key, Vec3d& v) const { return line.ReadDoubles(key, v.x, v.y, v.z); }
    void ReportIgnoredWords(int wordsRead) const;
    bool HasTag(std::string_view tag) const { return line.Text().find(tag) != std::string::npos; }
    int FindBody(std::string_view name) const;
    bool ReadBody();
    bool ReadRecord(Record record);
    void AddRecords();
    // The format is argument 2 for the compiler's check, because the hidden `this` is argument 1.
    [[gnu::format(printf, 2, 3)]] bool Fail(const char* format, ...);

    SmartFile& file;
    const std::string path;
    ConfigLine line;
    ConfigLine::Kind kind = ConfigLine::empty;
    int lineNumber = 0;
    // Where the section began, for messages that come only after its last line has been read.
    int sectionLine = 0;
    std::vector<Record> records;
    Vec3d lastNegativeEnd;  // a bar without "neg" takes the one of the section before
};

bool ModelReader::Fail(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    message = FormatTextV(format, arguments) + FormatText(" (section at line %d)\n", sectionLine);
    va_end(arguments);
    return false;
}

// Comments and closing lines are skipped wherever they stand.
bool ModelReader::NextLine() {
    std::string text;
    do {
        if (!file.Gets(text)) return false;
        // Skipped lines count too, so that messages give the line's number as it stands in the
        // file.
        ++lineNumber;
        kind = line.Normalize(text);
    } while (kind == ConfigLine::comment || kind == ConfigLine::closing);
    return true;
}

// Reports a line with words that were not read. After a misspelt key, a blank beside a "=" or a value that is
// no number, a default would otherwise stay in place unnoticed.
void ModelReader::ReportIgnoredWords(int wordsRead) const {
    const std::string& text = line.Text();
    int words = 0;
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] != ' ' && text[i] != '\t' && (i == 0 || text[i - 1] == ' ' || text[i - 1] == '\t'))
            ++words;
    // A line `name=a mas=5` has two words of which one is read, so it is reported; the name is
    // still used.
    if (wordsRead < words)
        TRACE(1, "Physics model %s, line %d is not understood whole: %s", path.c_str(), lineNumber,
              text.c_str());
}

int ModelReader::FindBody(std::string_view name) const {
    for (size_t i = 0; i < model.bodies.size(); ++i)
        if (TextEqualNoCase(model.bodies[i].name, name)) return int(i);
    return -1;
}

bool ModelReader::ReadBody() {
    std::string name;
    double mass = 1;
    Vec3d inertia(1, 1, 1), position, angles, velocity, spin;
    while (NextSectionLine())
        ReportIgnoredWords(line.ReadTextPair("name", name) + line.ReadDoubles("mass", mass) +
                           ReadVector("inertia", inertia) + ReadVector("pos", position) +
                           ReadVector("ori", angles) + ReadVector("vel", velocity) + ReadVector("rot", spin));
    // The number counts from 0: if the third body has no name, it is reported as body 2.
    if (name.empty()) return Fail("Body %d must be named", int(model.bodies.size()));
    if (FindBody(name) >= 0) return Fail("Two bodies named \"%s\"", name.c_str());
    // Written as a negated test so that NaN, for which each comparison is false, is refused too.
    // Infinity passes here and is caught by the next check.
    if (!(mass > 0 && inertia.x > 0 && inertia.y > 0 && inertia.z > 0))
        return Fail("Body \"%s\" must have a positive mass and inertia", name.c_str());
    if (!std::isfinite(mass) || !inertia.IsFinite() || !position.IsFinite() || !angles.IsFinite() ||
        !velocity.IsFinite() || !spin.IsFinite())
        return Fail("Body \"%s\" has a value that is not finite", name.c_str());
    pmModelBody& body = model.bodies.emplace_back();
    body.Init(name, mass, inertia);
    body.position = position;
    // The orientation goes before the spin, because SetOrientationEuler keeps the momentum and
    // SetAngularVelocity computes it from the orientation. In the other order the body could start
    // with another spin than the file gives.
    body.SetOrientationEuler(angles);
    body.velocity = velocity;
    body.SetAngularVelocity(spin);
    return true;
}

bool ModelReader::ReadRecord(Record record) {
    std::string positiveName, negativeName, copyName;
    // `pos` is tried as numbers first and then as the name of a body whose position is copied.
    // Either way it counts as one word.
    while (NextSectionLine())
        ReportIgnoredWords(line.ReadTextPair("name", record.name) +
                           line.ReadTextPair("posbody", positiveName) +
                           line.ReadTextPair("negbody", negativeName) +
                           (ReadVector("pos", record.position) || line.ReadTextPair("pos", copyName)) +
                           ReadVector("neg", lastNegativeEnd) + ReadVector("axis", record.axis));
    // This runs after the loop, so a body name wins over numbers given on another line.
    if (!copyName.empty()) {
        const int copied = FindBody(copyName);
        if (copied < 0) return Fail("Invalid copy body name \"%s\" in hinge or joint", copyName.c_str());
        record.position = model.bodies[size_t(copied)].position;
    }
    record.negativeEnd = lastNegativeEnd;
    record.positiveBody = FindBody(positiveName);
    record.negativeBody = FindBody(negativeName);
    for (const auto& [body, name] :
         {std::pair(record.positiveBody, &positiveName), std::pair(record.negativeBody, &negativeName)})
        if (body < 0) return Fail("Invalid body name \"%s\" in hinge or joint", name->c_str());
    // Forces between two points of one rigid body cannot change the distance between them, so the
    // solver could not meet such rows.
    if (record.positiveBody == record.negativeBody)
        return Fail("Body \"%s\" cannot be tied to itself", positiveName.c_str());
    if (!record.position.IsFinite() || !record.negativeEnd.IsFinite() || !record.axis.IsFinite())
        return Fail("A point or axis is not finite");
    if (record.hinge && record.axis.LengthSquared() == 0) return Fail("A hinge needs an axis");
    // A bar without length has no direction, and CentrifugalRate divides by the length.
    if (record.bar && record.position == record.negativeEnd)
        return Fail("The two ends of a bar are the same");
    // Two bodies that are tied twice in the same way would leave the solver without an answer.
    if (std::ranges::any_of(records, [&](const Record& other) { return other.TiesTheSame(record); }))
        TRACE(1, "Physics model %s, line %d: the section repeats another and is ignored", path.c_str(),
              sectionLine);
    else
        records.push_back(std::move(record));
    return true;
}

void ModelReader::AddRecords() {
    for (Record& record : records) {
        // Appends an entry with what the three kinds share and returns it, so that the caller can
        // fill in the rest. A [JOINT&HINGE] record gives one joint and one hinge with the same
        // name.
        const auto add = [&](auto& list) -> auto& {
            auto& added = list.emplace_back();
            added.name = record.name;
            added.positiveBody = &model.bodies[size_t(record.positiveBody)];
            added.negativeBody = &model.bodies[size_t(record.negativeBody)];
            return added;
        };
        if (record.joint) add(model.joints).point = record.position;
        if (record.hinge) add(model.hinges).axis = record.axis;
        if (record.bar) {
            pmModelBar& bar = add(model.bars);
            bar.positiveEnd = record.position;
            bar.negativeEnd = record.negativeEnd;
        }
    }
}

bool ModelReader::Read() {
    while (NextLine()) {
        sectionLine = lineNumber;
        if (kind == ConfigLine::content && !HasTag("["))
            TRACE(1, "Physics model %s, line %d is ignored, since an empty line has ended its section: %s",
                  path.c_str(), lineNumber, line.Text().c_str());
        Record record;
        // The tags include the closing bracket, so [JOINT] is not found in [JOINT&HINGE] and both
        // need a test.
        record.joint = HasTag("[JOINT]") || HasTag("[JOINT&HINGE]");
        record.hinge = HasTag("[HINGE]") || HasTag("[JOINT&HINGE]");
        record.bar = HasTag("[BAR]");
        if (HasTag("[BODY]")) {
            if (!ReadBody()) return false;
        } else if (record.joint || record.hinge || record.bar) {
            if (!ReadRecord(std::move(record))) return false;
        }
    }
    AddRecords();
    // Ten joints with hinges and four bars, for example, need 30 + 20 + 4 = 54 rows.
    const size_t rows = model.joints.size() * 3 + model.hinges.size() * 2 + model.bars.size();
    if (rows > size_t(pmModel::maxRows))
        return Fail("The joints, hinges and bars need %d rows; %d are possible", int(rows), pmModel::maxRows);
    model.Build();
    return true;
}

}  // namespace

// Returns 0 on success and -1 on failure, after which the model is empty. The reason then goes to
// the trace and the error file, which is removed first so that one from an earlier load is not
// taken for this one's.
int pmModel::Load(std::string_view path) {
    Clear();
    platform::RemoveFile(errorFile);
    SmartFile file;
    std::string message;
    if (!file.OpenRead(path)) {
        // The length is passed along, since a string_view need not end in a zero.
        message = FormatText("Could not open %.*s\n", int(path.size()), path.data());
    } else {
        ModelReader reader(file, path);
        if (reader.Read()) {
            *this = std::move(reader.model);
            return 0;
        }
        message = reader.message;
    }
    TRACE(1, "Physics model %.*s: %s", int(path.size()), path.data(), message.c_str());
    if (!WriteWholeFile(errorFile, message)) TRACE(1, "%s cannot be written", errorFile);
    return -1;
}
