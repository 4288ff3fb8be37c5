// The camera editor's pages for the track's ambient sounds, which are saved with its cameras.
#include <algorithm>

#include "camera/editor/cameraeditor.h"
#include "camera/editor/editorcommands.h"
#include "foundation/directoryscan.h"
#include "foundation/text.h"
#include "hud/editormessages.h"
#include "racecontrol/trackside/trackobjects.h"
#include "scene/scene.h"
#include "sound/ambient/crowdsandhorns.h"
#include "sound/samplefiles.h"
#include "world/vidman.h"

using platform::BarVariable;

namespace {

using Command = CameraCommand;

// The folder is scanned anew on each call, so files added meanwhile appear when the page is next
// built. A name's index in this list is also its number in the tool bar's choice.
std::vector<std::string> ListSoundNames() {  // the first, empty one stands for no sound
    DirectoryScan scan;
    scan.Scan("*.wav", MakeAmbientPath(""));
    std::vector<std::string> names = {""};
    for (int i = 0; i < scan.Count(); ++i) names.emplace_back(scan.GetName(i));
    return names;
}

}  // namespace

void CameraEditor::AddSoundFileChoice(const BarVariable& fileName) {
    constexpr const char* list = "Sound Names";
    const std::vector<std::string> names = ListSoundNames();
    std::vector<platform::BarChoice> choices;
    for (const std::string& name : names) choices.push_back({int32_t(choices.size()), name});
    // Only the label changes. The entry in names stays empty, so choosing "-none-" hands an empty
    // file name to the setter.
    choices.front().label = "-none-";
    platform::DefineBarChoices(list, std::move(choices));

    // Both callbacks outlive this function, so they hold their own copies of the names and of the
    // variable. The bar works with indices and the emitter with names: with the list "",
    // "birds.wav", "crowd.wav", a stored "CROWD.WAV" shows as 2. A name that is not in the folder
    // shows as 0, the entry for no sound.
    const auto get = [=] {
        const auto wanted = std::get<std::string>(fileName.get());
        const auto found =
            std::ranges::find_if(names, [&](auto& name) { return TextEqualNoCase(name, wanted); });
        return found == names.end() ? 0 : int32_t(found - names.begin());
    };
    const auto set = [=](int32_t index) { fileName.set(names[size_t(index)]); };
    toolBox.AddCallbackVar("Sound File", BarVariable::With<int32_t>(get, set).From(list));
}

void CameraEditor::ShowSoundManager() {
    constexpr std::pair<int32_t, const char*> kinds[] = {
        {AmbientKind::generic, "Add Generic Sound"}, {AmbientKind::crowd, "Add Crowd Sound"},
        {AmbientKind::airHorn, "Add Air Horn"},      {AmbientKind::flare, "Add Flare Sound"},
        {AmbientKind::announcer, "Add Announcer"},   {AmbientKind::pitHorn, "Add PitHorn"}};
    // This must be cleared before the next command arrives: stepping on from no selection is how
    // the button below picks the first sound. It also drops the pointer to an emitter that was
    // just deleted.
    selectedSound = nullptr;
    BeginPage(Page::sounds, "Ambient Sound Manager");
    // The kind is carried inside the command number, and RunSoundCommand subtracts addSound again
    // to get it back.
    for (const auto& [kind, label] : kinds) toolBox.AddItem("", Command::addSound + kind, label);
    toolBox.AddItem("", Command::nextSound, "Pick 1st Sound");
    toolBox.AddItem("", Command::back, "<-- Back");
}

void CameraEditor::ShowSoundValues() {
    // The page needs a selected sound. SelectSound refuses a null pointer, and BindSound runs only
    // while this page is open. The callbacks below keep this reference, so the page must be
    // replaced once the emitter is removed.
    AmbientSoundEmitterBase& sound = *selectedSound;
    BeginPage(Page::oneSound,
              FormatText("Sound %d of %d", IndexOfAmbientEmitter(&sound) + 1, CountAmbientEmitters()));
    // A refused name leaves the emitter untouched, and as the choice reads its value back from the
    // emitter, the old name stands. An accepted name is kept and marked as unsaved even when
    // loading fails.
    const auto setFile = [this, &sound](const std::string& name) {
        // In a camera file a name ends at a blank or comma: the next session would look for another sound
        // file.
        if (name.find_first_of(" ,") != std::string::npos)
            return ShowEditorMessage("The file of a track's sound needs a name without blanks and commas");
        SampleFolders folders;
        AddAmbientFolders(folders);
        sound.file = name;
        sound.UnloadFiles();
        if (sound.LoadFiles() != 0) ShowEditorMessage("With this file the sound is silent");
        unsaved = true;
    };
    AddSoundFileChoice(BarVariable::With<std::string>([&sound] { return sound.file; }, setFile));
    const Instance* const bound = sound.GetInstance();
    AddText(bound ? FormatText("(%s) Instance Bound", bound->name.c_str()) : "NO Instance Bound");
    // The numbers in the definition text are stored in the emitter as they are, so they must agree
    // with the values of AmbientKind.
    toolBox.AddCallbackVar(
        "Sound Type",
        BarVariable::With<int32_t>([&sound] { return sound.kind; },
                                   [this, &sound](int32_t kind) { sound.kind = kind, unsaved = true; }),
        " val='1 (CROWD),2 (AIR_HORNS), 3 (FLARE), 4 (ANNOUNCER), 5 (PIT_HORN), 6 (GENERIC)'");

    // One helper serves all three entries through a pointer to the member. Each edit passes on its
    // own value and leaves the other two at -1.
    const auto addParameter = [&](const char* label, float Attenuation::*field, const char* definition) {
        const auto set = [this, &sound, field](float value) {
            Attenuation wanted{-1, -1, -1};
            wanted.*field = value;
            sound.SetAttenuation(wanted.range, wanted.shape, wanted.ambient);
            unsaved = true;
        };
        toolBox.AddCallbackVar(
            label, BarVariable::With<float>([&sound, field] { return sound.attenuation.*field; }, set),
            definition);
    };
    addParameter("Sound Range", &Attenuation::range, "");
    addParameter("Sound Shape", &Attenuation::shape, " min=0.01 max=10.0 step=0.01");
    addParameter("Sound Ambient", &Attenuation::ambient, "");
    toolBox.AddItem("", Command::deleteSound, "Delete Sound");
    toolBox.AddItem("", Command::nextSound, "Select Next Sound");
    toolBox.AddItem("", Command::previousSound, "Select Previous Sound");
    toolBox.AddItem("", Command::soundManager, "Unselect Sound");
}

void CameraEditor::RunSoundCommand(int32_t command) {
    switch (command) {
        case Command::back:
            return ShowMainMenu();
        case Command::deleteSound:
            // The removal comes before the fall through to the manager page, which clears the
            // pointer that is stale by then.
            RemoveAmbientEmitter(selectedSound);
            unsaved = true;
            [[fallthrough]];
        case Command::soundManager:
            return ShowSoundManager();
        case Command::nextSound:
            return SelectSound(GetAdjacentAmbientEmitter(selectedSound, 1));
        case Command::previousSound:
            return SelectSound(GetAdjacentAmbientEmitter(selectedSound, -1));
    }
    // Any command that is no sound button ends up here too, so the range check has to drop
    // whatever does not give a kind between invalid and count.
    const int32_t kind = command - Command::addSound;
    if (kind <= AmbientKind::invalid || kind >= AmbientKind::count) return;
    SampleFolders folders;
    AddAmbientFolders(folders);
    // View positions are stored negated and emitters' positions are not, hence the sign: a new
    // sound starts where the editor's view is.
    AmbientSoundEmitterBase* const made = CreateAmbientEmitterAt(kind, -GetEditorView()->GetPosition());
    if (!made) return ShowEditorMessage("There are no samples for this kind of sound");
    unsaved = true;
    SelectSound(made);
}

void CameraEditor::SelectSound(AmbientSoundEmitterBase* emitter) {
    if (!emitter) return;
    selectedSound = emitter;
    ShowSoundValues();
}

void CameraEditor::BindSound(const MouseRectangle::Area& area) {
    const Scene& scene = *vidMan->trackScene;
    Instance* found = nullptr;
    // The first visible instance with meshes whose place lies in the area wins, in the scene's
    // order. If none does, found stays null and the sound loses its binding.
    for (int i = 0; i < scene.GetInstanceCount() && !found; ++i)
        if (Instance& instance = *scene.GetInstance(i);
            instance.IsVisible() && !instance.meshes.empty() &&
            area.Covers(*GetEditorView(), GetPlaceOfObject(instance)))
            found = &instance;
    // Picking the same instance again is no change to the binding, while an earlier unsaved change
    // stays noted.
    unsaved = unsaved || found != selectedSound->instance;
    selectedSound->instance = found;
    // The sound moves to the object it is bound to. When it is unbound it stays at its last
    // position.
    if (found) selectedSound->position = GetPlaceOfObject(*found);
    ShowSoundValues();
}
