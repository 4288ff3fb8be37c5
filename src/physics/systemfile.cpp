#include "physics/systemfile.h"

#include <utility>

#include "foundation/numbertext.h"
#include "foundation/text.h"

namespace pTavik {

namespace {

using Constraint = pmBaseConstraint;

// The key of each scalar parameter, indexed by its number; "" for those that are not stored.
// clang-format off
constexpr std::string_view scalarKeys[] = {
    "", "", "SpringStability",
    "SpringRate0", "SpringRate1", "SpringRate2",
    "DamperRate0", "DamperRate1", "DamperRate2",
    "Ratio", "Weight",
    "Motor0", "Motor1", "Motor2",
    "MinForceOrTorque0", "MinForceOrTorque1", "MinForceOrTorque2",
    "MaxForceOrTorque0", "MaxForceOrTorque1", "MaxForceOrTorque2",
    "AccumImpulse0", "AccumImpulse1", "AccumImpulse2",
    "MinError0", "MinError1", "MinError2",
    "MaxError0", "MaxError1", "MaxError2",
    "", "", "",
    "AutoError0", "AutoError1", "AutoError2",
    "Contacting",
    "Breakability0", "Breakability1", "Breakability2",
    "IsoBreakLimit", "LocationSolving",
    "AngleA", "AngleB", "AngleC",
    "Counter"};
// clang-format on
constexpr std::string_view vectorKeys[] = {"LocalAxisA0",  "LocalAxisA1",  "LocalAxisA2", "LocalAxisB",
                                           "LocalOffsetA", "LocalOffsetB", "LocalOffsetC"};
static_assert(std::size(scalarKeys) == Constraint::scalarCount);
static_assert(std::size(vectorKeys) == Constraint::vectorCount);

constexpr std::string_view endKeys[] = {"BodyA", "BodyB", "BodyC", "BodyD"};
constexpr std::pair<std::string_view, bool> axisKeys[] = {{"InputAxis", true}, {"OutputAxis", false}};
constexpr std::pair<std::string_view, uint32_t pmSystemParameters::*> iterationKeys[] = {
    {"SubsystemIters", &pmSystemParameters::SubsystemIters},
    {"MotionIters", &pmSystemParameters::MotionIters},
    {"LocationIters", &pmSystemParameters::LocationIters}};

// Reads an axis, written as "(-1,2)", or as "-z" in older files.
bool ReadAxis(const ConfigLine& line, std::string_view key, Constraint::Axis& axis) {
    if (line.ReadInts(key, axis.sign, axis.index)) return true;
    std::string word;
    if (!line.ReadQuoted(key, word) || word.size() != 2) return false;
    const size_t sign = std::string_view("-+").find(word[0]),
                 index = std::string_view("XYZ").find(UpperCase(word)[1]);
    if (sign == std::string_view::npos || index == std::string_view::npos) return false;
    axis = {sign == 0 ? -1 : 1, int(index)};
    return true;
}

}  // namespace

// --- lines ----------------------------------------------------------------------------------------

bool pmSystemReader::NextSection() {
    while (!atHeader && file.NextLine()) atHeader = file.Text().starts_with('[');
    return std::exchange(atHeader, false);
}

bool pmSystemReader::NextKey() {
    if (!std::exchange(keyKnown, true)) Complain("\"" + file.Text() + "\" is ignored");
    if (atHeader || !file.NextLine()) return false;
    keyKnown = atHeader = file.Text().starts_with('[');
    return !atHeader;
}

void pmSystemReader::Complain(const std::string& problem) {
    file.Report("%s", problem.c_str());
    if (firstProblem.empty())
        firstProblem =
            FormatText("%s (%s, line %d)", problem.c_str(), file.Name().c_str(), file.LineNumber());
}

bool pmSystemReader::HasKey(std::string_view key) {
    const bool has = !key.empty() && TextEqualNoCase(file.Key(), key);
    keyKnown |= has;
    return has;
}

bool pmSystemReader::IsWellFormed(bool wellFormed, const char* form) {
    if (!wellFormed) Complain(std::string(file.Key()) + " needs " + form);
    return wellFormed;
}

bool pmSystemReader::Take(std::string_view key, std::string& text) {
    if (!HasKey(key)) return false;
    if (!file.Line().ReadQuoted(key, text)) text.clear();
    return true;
}

bool pmSystemReader::Take(std::string_view key, double& number) {
    double read = 0;
    if (!HasKey(key) || !IsWellFormed(file.Line().ReadDoubles(key, read) && std::isfinite(read), "a number"))
        return false;
    number = read;
    return true;
}

bool pmSystemReader::Take(std::string_view key, Vec3d& vector) {
    Vec3d read;
    if (!HasKey(key) || !IsWellFormed(file.Line().ReadDoubles(key, read.x, read.y, read.z) && read.IsFinite(),
                                      "three numbers"))
        return false;
    vector = read;
    return true;
}

bool pmSystemReader::Take(std::string_view key, int32_t& number) {
    return HasKey(key) && IsWellFormed(file.Line().ReadInts(key, number), "a whole number");
}

bool pmSystemReader::Take(std::string_view key, bool& flag) {
    return HasKey(key) && IsWellFormed(file.Line().ReadBools(key, flag), "0 or 1");
}

bool pmSystemReader::TakeOrientation(std::string_view key, Matrix33d& orientation) {
    Vec3d angles;
    if (!Take(key, angles)) return false;
    orientation.SetEuler(angles);
    return true;
}

// --- sections -------------------------------------------------------------------------------------

void pmSystemReader::TakeParameter(pmSystemParameters& parameters, double lowestSampleRate) {
    if (double rate = 0;
        Take("SampleRate", rate) &&
        IsWellFormed(rate >= lowestSampleRate && rate <= pmSystemParameters::highestSampleRate,
                     "a rate that can be computed"))
        parameters.SampleRate = rate;
    Take("GravityAccel", parameters.GravityAccel);
    for (const auto& [key, member] : iterationKeys)
        if (int32_t count = 0;
            Take(key, count) &&
            IsWellFormed(count >= 0 && count <= pmSystemParameters::mostIterations, "0 to 10000"))
            parameters.*member = uint32_t(count);
}

std::unique_ptr<pmRigidBody> pmSystemReader::ReadBody() {
    auto body = std::make_unique<pmRigidBody>();
    while (NextKey()) TakeBodyKey(*body);
    return body;
}

void pmSystemReader::TakeBodyKey(pmRigidBody& body) {
    Take("Name", body.name);
    if (double mass = 0; Take("Mass", mass) && IsWellFormed(mass > 0, "a number above 0")) body.SetMass(mass);
    if (Vec3d moments; Take("Inertia", moments) &&
                       IsWellFormed(std::min({moments.x, moments.y, moments.z}) > 0, "numbers above 0"))
        body.SetInertia(moments);
    Take("Position", body.position);
    if (Matrix33d orientation; TakeOrientation("Orientation", orientation)) body.SetOrientation(orientation);
    if (int32_t counter = 0; Take("Reortho", counter)) body.reortho = uint32_t(counter);
    Take("Velocity", body.velocity);
    if (Take("Rotation", body.angularVelocity)) body.UpdateAngularMomentum();
}

std::unique_ptr<Constraint> pmSystemReader::ReadConstraint(const BodyFinder& findBody, pmRigidBody& world,
                                                           double step) {
    std::string name;
    do {
        if (!NextKey()) return nullptr;
    } while (!Take("Type", name));
    std::unique_ptr<Constraint> constraint = Constraint::Create(Constraint::FindType(name));
    if (!constraint) {
        if (!TextEqualNoCase(name, Constraint::GetTypeName(-1)))
            Complain("There is no type \"" + name + "\"");
        constraint = std::make_unique<Constraint>();
    }

    pmEnds ends;
    ends.fill(&world);
    BindEnds(*constraint, ends, step);
    while (NextKey()) {
        for (size_t end = 0; end < ends.size(); ++end) {
            if (!Take(endKeys[end], name)) continue;
            pmRigidBody* const body = findBody(name);
            if (!body && !TextEqualNoCase(name, world.name)) Complain("There is no body \"" + name + "\"");
            ends[end] = body ? body : &world;
            BindEnds(*constraint, ends, step);
        }
        TakeConstraintKey(*constraint);
    }
    return constraint;
}

void pmSystemReader::TakeConstraintKey(Constraint& constraint) {
    const auto offer = [this](bool taken) {
        if (!taken) Complain("The constraint does not take \"" + file.Text() + "\"");
    };
    const ConfigLine& line = file.Line();
    Take("Name", constraint.name);
    if (Matrix33d offset; TakeOrientation("OriOffset", offset)) offer(constraint.SetOriOffset(offset));
    for (const auto& [key, isInput] : axisKeys)
        if (Constraint::Axis axis;
            HasKey(key) && IsWellFormed(ReadAxis(line, key, axis), "a sign and an axis, as (-1,2)"))
            offer(constraint.SetAxis(isInput, axis));
    for (int number = 0; const std::string_view key : scalarKeys) {
        if (double value = 0; HasKey(key) && IsWellFormed(line.ReadDoubles(key, value), "a number"))
            offer(constraint.SetScalarParam(number, value));
        ++number;
    }
    for (int number = 0; const std::string_view key : vectorKeys) {
        if (Vec3d value; Take(key, value)) offer(constraint.SetVectorParam(number, value));
        ++number;
    }
}

std::unique_ptr<pmSubsystem> pmSystemReader::ReadSubsystem(const ConstraintFinder& findConstraint) {
    auto subsystem = std::make_unique<pmSubsystem>();
    for (std::string name; NextKey();) {
        Take("Name", subsystem->name);
        if (!Take("Constraint", name)) continue;
        if (Constraint* const constraint = findConstraint(name))
            subsystem->AddConstraint(*constraint);
        else
            Complain("There is no normal constraint \"" + name + "\"");
    }
    return subsystem;
}

// --- writing --------------------------------------------------------------------------------------

void pmSystemWriter::BeginSection(std::string_view header) {
    text.append(text.empty() ? "" : "\n").append(header) += '\n';
}

void pmSystemWriter::PutWord(std::string_view key, std::string_view word) {
    text.append(key).append("=").append(word) += '\n';
}

void pmSystemWriter::Put(std::string_view key, const std::string& quoted) {
    PutWord(key, '"' + quoted + '"');
}

void pmSystemWriter::Put(std::string_view key, double number) { PutWord(key, FormatRoundTripNumber(number)); }

void pmSystemWriter::Put(std::string_view key, const Vec3d& vector) {
    PutWord(key, "(" + FormatRoundTripNumber(vector.x) + "," + FormatRoundTripNumber(vector.y) + "," +
                     FormatRoundTripNumber(vector.z) + ")");
}

void pmSystemWriter::PutParameters(const pmSystemParameters& parameters) {
    Put("SampleRate", parameters.SampleRate);
    Put("GravityAccel", parameters.GravityAccel);
    for (const auto& [key, member] : iterationKeys) Put(key, int32_t(parameters.*member));
}

void pmSystemWriter::PutBody(const pmRigidBody& body) {
    Put("Name", body.name);
    Put("Mass", body.mass);
    Put("Inertia", body.inertia);
    Put("Position", body.position);
    Put("Orientation", body.GetEulerAngles());
    Put("Reortho", int32_t(uint16_t(body.reortho)));
    Put("Velocity", body.velocity);
    Put("Rotation", body.angularVelocity);
}

void pmSystemWriter::PutConstraint(Constraint& constraint) {
    PutWord("Type", Constraint::GetTypeName(constraint.GetType()));
    Put("Name", constraint.name);
    const pmEnds ends = GetEnds(constraint);
    for (size_t end = 0; end < ends.size(); ++end)
        if (ends[end]) Put(endKeys[end], ends[end]->name);
    if (const auto offset = constraint.GetOriOffset(); offset && constraint.SetOriOffset(*offset))
        Put("OriOffset", offset->GetEuler());
    for (const auto& [key, isInput] : axisKeys)
        if (const auto axis = constraint.GetAxis(isInput); axis && HasFreeAxes(constraint))
            PutWord(key, FormatText("(%d,%d)", axis->sign, axis->index));
    for (int number = 0; number < Constraint::scalarCount; ++number)
        if (const auto value = constraint.GetScalarParam(number); value && !scalarKeys[number].empty())
            Put(scalarKeys[number], *value);
    for (int number = 0; number < Constraint::vectorCount; ++number)
        if (const auto value = constraint.GetVectorParam(number)) Put(vectorKeys[number], *value);
}

void pmSystemWriter::PutSubsystem(const pmSubsystem& subsystem) {
    Put("Name", subsystem.name);
    for (const Constraint* constraint : subsystem.GetConstraints()) Put("Constraint", constraint->name);
}

}  // namespace pTavik
