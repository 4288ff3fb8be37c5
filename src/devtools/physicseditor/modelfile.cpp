// The physics editor's model file. It holds the motion as well as the set-up, so that a loaded model goes on
// from where it was saved.
#include "devtools/physicseditor/editormodel.h"
#include "devtools/physicseditor/ptool.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "physics/systemfile.h"

using namespace pTavik;

namespace {

// The order must be that of ConstraintGroup: ReadSection turns an index here into a group, and
// Format picks the header by the group's number.
constexpr std::string_view groupHeaders[] = {"[Constraint]", "[TestingConstraint]", "[DisabledConstraint]"};

// With the group headers, this must name every section that Format writes. FormatInto would take a
// section missing here for foreign, keep the old copy and append a new one at each save.
constexpr std::string_view otherHeaders[] = {"[SystemParameters]", "[RigidBody]", "[Subsystem]",
                                             "[RigidBodyGraphicsRep]", "[ConstraintGraphicsRep]"};

bool IsModelHeader(std::string_view line) {
    const auto opens = [&](std::string_view header) { return StartsWithNoCase(line, header); };
    return std::ranges::any_of(groupHeaders, opens) || std::ranges::any_of(otherHeaders, opens);
}

// Adds the file's sections to the model one at a time. Constraints look up bodies by name,
// subsystems look up constraints, and the graphics sections look up both, so a section has to come
// after those it names. Format writes them in such an order.
class ModelReader {
  public:
    ModelReader(pmSystemReader& source, EditorModel& target, bool inVehicleFile)
        : file(source), model(target), hasOtherSections(inVehicleFile) {}

    void ReadSection() {
        // The position of the matching header is the constraint's group, so "[TestingConstraint]"
        // gives index 1.
        const auto group =
            std::ranges::find_if(groupHeaders, [&](auto header) { return file.IsSection(header); });
        if (group != std::end(groupHeaders))
            ReadConstraint(ConstraintGroup(group - groupHeaders));
        else if (file.IsSection("[SystemParameters]"))
            ReadParameters();
        else if (file.IsSection("[RigidBody]"))
            ReadBody();
        else if (file.IsSection("[Subsystem]"))
            ReadSubsystem();
        else if (file.IsSection("[RigidBodyGraphicsRep]"))
            ReadBodyRep();
        else if (file.IsSection("[ConstraintGraphicsRep]"))
            ReadConstraintRep();
        else if (!hasOtherSections)
            file.Complain("An unknown section is ignored");
    }

  private:
    void ReadParameters() {
        while (file.NextKey()) {
            file.TakeParameter(model.parameters, EditorModel::lowestSampleRate);
            file.Take("OffsetsStayLocal", model.OffsetsStayLocal);
        }
    }

    void ReadBody() { CheckName(model.bodies, model.AddRigidBody(file.ReadBody())); }

    void ReadConstraint(ConstraintGroup group) {
        const auto findBody = [this](std::string_view name) {
            EditedBody* const edited = FindNamed(model.bodies, name);
            return edited ? &edited->body : nullptr;
        };
        // The time step comes from the rate known so far, for instance 0.01 s at 100 steps per
        // second.
        EditedConstraint& edited = model.AddConstraint(
            file.ReadConstraint(findBody, model.staticWorld, 1 / model.parameters.SampleRate));
        CheckName(model.constraints, edited);
        model.SetConstraintGroup(edited, group);
    }

    void ReadSubsystem() {
        model.AddSubsystem(file.ReadSubsystem([this](std::string_view name) {
            const EditedConstraint* const edited = FindNamed(model.constraints, name);
            // An inactive constraint is treated like an unknown name and yields null.
            return edited && edited->IsActive() ? edited->constraint.get() : nullptr;
        }));
    }

    void ReadBodyRep() {
        // PickObject consumes keys until it has found the object, so the name must come first in
        // the section; properties before it are lost. If nothing is found, the section is used up
        // and the loop is not entered.
        EditedBody* const edited = PickObject("BodyName", model.bodies);
        for (std::string word; edited && file.NextKey();) {
            if (file.Take("Type", word)) edited->rep.Type = FindShape(word);
            file.Take("Instance", edited->rep.Instance);
            file.Take("Bone", edited->rep.Bone);
            TakeProperty(edited->rep, bodyRepProperties);
        }
    }

    void ReadConstraintRep() {
        EditedConstraint* const edited = PickObject("ConstraintName", model.constraints);
        while (edited && file.NextKey()) TakeProperty(edited->rep, constraintRepProperties);
    }

    int32_t FindShape(const std::string& word) {
        // The loop must go by reference, because the shape's number is worked out from the entry's
        // address within shapeNames. Format uses that number as an index into the same table.
        for (const ShapeName& shape : shapeNames)
            if (TextEqualNoCase(word, shape.key)) return int32_t(&shape - shapeNames);
        file.Complain("There is no shape \"" + word + "\"");
        return RigidBodyGraphicsRep::Invalid;
    }

    template <class Object>
    void CheckName(const std::vector<std::unique_ptr<Object>>& list, const Object& added) {
        // The object is already in the list, so finding another one under its name means that the
        // name was taken. Both stay in the model; the duplicate is only reported.
        if (FindNamed(list, NameOf(added)) != &added)
            file.Complain("The name \"" + NameOf(added) + "\" above is given twice");
    }

    template <class Object>
    Object* PickObject(std::string_view key, const std::vector<std::unique_ptr<Object>>& list) {
        for (std::string name; file.NextKey();) {
            if (!file.Take(key, name)) continue;
            if (Object* const object = FindNamed(list, name)) return object;
            // The search goes on after an unknown name, so a later key with a valid name can still
            // pick an object.
            file.Complain("Nothing is named \"" + name + "\"");
        }
        return nullptr;
    }

    void TakeProperty(auto& rep, const auto& properties) {
        // Each table entry holds a pointer to a member of one of several types, and std::visit
        // selects the Take that fits. PutProperties walks the same tables, so a property added to
        // a table is both read and written.
        for (const auto& property : properties)
            std::visit([&](auto member) { file.Take(property.key, rep.*member); }, property.member);
    }

    pmSystemReader& file;
    EditorModel& model;
    const bool hasOtherSections;
};

void PutProperties(pmSystemWriter& file, const auto& rep, const auto& properties) {
    for (const auto& property : properties)
        std::visit([&](auto member) { file.Put(property.key, rep.*member); }, property.member);
}

}  // namespace

// Adds to whatever the model holds, so the caller empties it first. Problems inside the file do
// not stop the reading; an empty result means there were none.
std::string EditorModel::Read(const std::string& path) {
    pmSystemReader file;
    if (!file.Open(path)) return FormatText("Could not open file %s", path.c_str());
    for (ModelReader reader(file, *this, EndsWithNoCase(path, ".hdv")); file.NextSection();)
        reader.ReadSection();
    SetSampleRate(parameters.SampleRate);  // set again, since a file may name the rate after the constraints
    return file.GetFirstProblem();
}

std::string EditorModel::Format() const {
    pmSystemWriter file;
    file.BeginSection("[SystemParameters]");
    file.PutParameters(parameters);
    file.Put("OffsetsStayLocal", OffsetsStayLocal);
    for (const auto& edited : bodies) {
        file.BeginSection("[RigidBody]");
        file.PutBody(edited->body);
    }
    for (const auto& edited : constraints) {
        file.BeginSection(groupHeaders[int(edited->group)]);
        file.PutConstraint(*edited->constraint);
    }
    for (const auto& subsystem : subsystems) {
        file.BeginSection("[Subsystem]");
        file.PutSubsystem(*subsystem);
    }
    for (const auto& edited : bodies) {
        // The invalid shape has no entry in shapeNames, so it must be caught before the number is
        // used as an index.
        const int32_t shape = edited->rep.Type;
        file.BeginSection("[RigidBodyGraphicsRep]");
        // The name goes first because PickObject skips everything before it.
        file.Put("BodyName", NameOf(*edited));
        file.PutWord("Type", shape == RigidBodyGraphicsRep::Invalid ? "Invalid" : shapeNames[shape].key);
        PutProperties(file, edited->rep, bodyRepProperties);
        if (!edited->rep.Instance.empty()) file.Put("Instance", edited->rep.Instance);
        if (!edited->rep.Bone.empty()) file.Put("Bone", edited->rep.Bone);
    }
    for (const auto& edited : constraints) {
        file.BeginSection("[ConstraintGraphicsRep]");
        file.Put("ConstraintName", NameOf(*edited));
        PutProperties(file, edited->rep, constraintRepProperties);
    }
    return file.GetText();
}

// Keeps the foreign lines of the old text and puts the model's sections after them. From a
// comment, "[RigidBody]" with its keys and then "[Other]" with its keys, the comment and "[Other]"
// remain, followed by the new model.
std::string EditorModel::FormatInto(std::string_view oldText) const {
    std::string kept;
    // Starts as false, so that lines before the first header are kept.
    for (bool ofModel = false; !oldText.empty();) {
        const std::string_view line = oldText.substr(0, oldText.find('\n'));
        // Drops the line and its newline. The last line may have none: for a rest of 3 characters,
        // 4 is cut to 3, as remove_prefix must not go past the end.
        oldText.remove_prefix(std::min(line.size() + 1, oldText.size()));
        const std::string_view text = TrimBlanks(line);  // blanks and a UTF-8 mark may precede a header
        if (text.starts_with('[')) ofModel = IsModelHeader(text);
        // The untrimmed line is copied, so indentation and a carriage return survive.
        if (!ofModel) kept.append(line).append("\n");
    }
    // A section of a vehicle file ends with a blank line.
    if (!kept.empty() && !kept.ends_with("\n\n") && !kept.ends_with("\n\r\n")) kept += '\n';
    return kept + Format();
}

// --- the editor's files ---------------------------------------------------------------------------

void pTool::LoadModel() {
    const std::string path = GetToolFile(systemName);
    if (SmartFile file; !file.OpenRead(path))  // a misspelt name must not clear the model
        return ShowErrorBar("Could not open file " + path);
    TearDown();
    if (!model.IsEmpty()) return BuildMainBar();  // the model's backup has failed, so the model stays
    const std::string problem = model.Read(path);
    // Takes the model's own text instead of the file's, which may contain comments and foreign
    // sections.
    lastSaved = model.Format();
    BuildMainBar();
    if (!problem.empty()) ShowErrorBar(problem);
}

// A skipped backup counts as success. False means that the user's own save was refused or that
// writing failed, and an error bar has then been shown.
bool pTool::SaveModel(bool backup) {
    // An empty model, or one that has flown apart, does not replace the last good backup.
    if (backup && (model.IsEmpty() || model.HasFlownApart())) return true;
    if (model.HasFlownApart()) return ShowErrorBar("The system has flown apart and is not saved"), false;
    CreateToolFolders();
    const std::string path = backup ? backups.NextPath(systemName) : GetToolFile(systemName);
    // A vehicle's file also holds its engine, its wings and so on, and any file may begin with a comment.
    const std::string text = backup ? model.Format() : model.FormatInto(ReadWholeFile(path).value_or(""));
    if (!WriteWholeFile(path, text)) return ShowErrorBar("Could not write file " + path), false;
    // Reached only after a successful write. `text` will not do here, since it may include a
    // vehicle's other sections.
    lastSaved = model.Format();
    return true;
}
