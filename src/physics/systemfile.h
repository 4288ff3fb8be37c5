// The text form of bodies, constraints and their groups, as the physics editor's models and the files of
// prototype cars have it. A section runs from its [Header] to the next; names refer to what stands above.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/keywordfile.h"
#include "physics/constraintsystem.h"
#include "physics/subsystem.h"

namespace pTavik {

// Reads a file section by section. A line that cannot be used changes nothing, and is reported with its file
// and number.
class pmSystemReader {
  public:
    using BodyFinder = std::function<pmRigidBody*(std::string_view)>;
    using ConstraintFinder = std::function<pmBaseConstraint*(std::string_view)>;

    [[nodiscard]] bool Open(std::string_view fileName) { return file.Open(fileName); }
    // Sets the name that reports give, for when a copy of the named file is read.
    void SetName(std::string_view shown) { file.SetName(shown); }
    bool NextSection();  // false at the end of the file
    bool IsSection(std::string_view header) const { return file.Line().LineEquals(header); }

    // --- whole sections ---------------------------------------------------------------------------
    std::unique_ptr<pmRigidBody> ReadBody();
    // Null without a "Type"; for an unknown type a `pmBaseConstraint`, which does nothing. An end whose body
    // is not found is tied to the world.
    std::unique_ptr<pmBaseConstraint> ReadConstraint(const BodyFinder& findBody, pmRigidBody& world,
                                                     double step);
    std::unique_ptr<pmSubsystem> ReadSubsystem(const ConstraintFinder& findConstraint);

    // --- line by line: each is true when the line has the key and a value of that form --------------
    bool NextKey();  // false at the end of the section
    bool Take(std::string_view key, std::string& text);
    bool Take(std::string_view key, double& number);  // finite numbers only
    bool Take(std::string_view key, Vec3d& vector);
    bool Take(std::string_view key, int32_t& number);
    bool Take(std::string_view key, bool& flag);
    void TakeParameter(pmSystemParameters& parameters, double lowestSampleRate);

    void Complain(const std::string& problem);  // about the present line
    const std::string& GetFirstProblem() const { return firstProblem; }

  private:
    bool HasKey(std::string_view key);
    bool IsWellFormed(bool wellFormed, const char* form);
    bool TakeOrientation(std::string_view key, Matrix33d& orientation);
    void TakeBodyKey(pmRigidBody& body);
    void TakeConstraintKey(pmBaseConstraint& constraint);

    KeywordFile file;
    bool atHeader = false;  // the present line is a header, which has ended the section before
    bool keyKnown = true;
    std::string firstProblem;
};

class pmSystemWriter {
  public:
    void BeginSection(std::string_view header);
    void PutWord(std::string_view key, std::string_view word);
    void Put(std::string_view key, const std::string& quoted);
    void Put(std::string_view key, double number);
    void Put(std::string_view key, const Vec3d& vector);
    void Put(std::string_view key, int32_t number) { PutWord(key, std::to_string(number)); }

    // Writes the keys of a section, without its header.
    void PutParameters(const pmSystemParameters& parameters);
    void PutBody(const pmRigidBody& body);
    void PutConstraint(pmBaseConstraint& constraint);  // only the parameters that can be set
    void PutSubsystem(const pmSubsystem& subsystem);

    std::string GetText() const { return text + "\n"; }

  private:
    std::string text;
};

}  // namespace pTavik
