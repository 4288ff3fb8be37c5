#include "ui/script/oscreader.h"

#include <algorithm>
#include <cctype>

#include "foundation/safefile.h"
#include "foundation/smartfile.h"
#include "foundation/tracelog.h"
#include "platform/system.h"
#include "ui/optionsscreens.h"
#include "ui/script/scriptparser.h"
#include "ui/script/treewriter.h"
#include "ui/widgets/generictypes.h"

namespace {

void CarryOutCommands(const ScriptParser::Reading& reading) {
    Options_Screens& screens = reading.screens;
    screens.SetLoadingScreenPage(screens.FindPage(reading.loadingPage));
    for (const std::string& name : reading.disabledGizmos)
        if (Options_BaseGizmo* gizmo = screens.FindGizmo(name)) gizmo->SetDisabled(true);
}

// The start page may be missing because the builder has deleted it, or because the script names none.
void ReplaceMissingStartPage(ScriptParser::Reading& reading) {
    std::string& start = reading.screens.startPages.start;
    const Options_Page* const spare =
        reading.screens.FindPage(start) ? nullptr : FindSpareStartPage(reading.screens);
    if (!spare) return;
    reading.log.ReportError("DOPAGE=" + start + " names no page", ScriptLog::warning, 0);
    start = spare->GetName();
}

void ShowStartPage(Options_Screens& screens) {
    const MenuStartPages& pages = screens.startPages;
    Options_Page* page = screens.FindPage(menuStartOptions.page);
    const bool multiplayer =
        !page && menuStartOptions.multiplayer && screens.FindPage(pages.multiplayerStart);
    if (!page) page = screens.FindPage(multiplayer ? pages.multiplayerStart : pages.start);
    screens.host.SetStartMode(multiplayer);
    if (page) screens.ShowPage(page);
}

constexpr std::string_view headerOpening =
    "//\n//OSC Page Name Definitions Include File\n//\n//Generated Automatically by:\n//  File: O_Osc\n"
    "//  Fx:   Options_OSC_Reader::WritePageNameToHeader( char *, bool )\n//\n\n"
    "#ifndef OSC_REFERENCE_PAGENAMES_H_\n#define OSC_REFERENCE_PAGENAMES_H_\n\n";

void WritePageNameToHeader(std::string& header, const std::string& name) {
    std::string identifier = UpperCase("OSCREF_" + name);
    for (char& character : identifier)
        if (!std::isalnum(uint8_t(character))) character = character == ' ' || character == '_' ? '_' : 'A';
    header += FormatText("#define %-45s \"%s\"\n", identifier.c_str(), name.c_str());
}

// The core script must work without the UI script, so the attribute sets and fonts that its layers use are
// written to it.
void AssignDefinitionsToScripts(Options_Screens& screens) {
    const auto assign = [&](Options_GizmoBaseAttributes& set, ScriptFile file) {
        set.script = file;
        for (const std::string& name : set.fonts)
            if (OptionsFont* font = screens.FindFont(name)) font->script = file;
    };
    for (const auto& set : screens.attributeSets) assign(*set, ScriptFile::ui);
    for (const Options_BaseGizmo* gizmo : screens.GetAllGizmos())
        if (gizmo->attributes && gizmo->layer && gizmo->layer->script == ScriptFile::core)
            assign(*gizmo->attributes, ScriptFile::core);
}

void SortForWriting(Options_Screens& screens) {
    screens.SortAttributeSets();
    for (const auto& layer : screens.layers)
        std::ranges::stable_sort(layer->pages, LessNoCase(), &Options_Page::GetName);
}

bool ReplaceScript(const std::string& path, std::string_view text) {
    if (path.empty()) return false;
    MakeDirectoryTree(StripToFolder(path));
    if (platform::FileExists(path) && !CopyFileContents(path, path + ".bak")) return false;
    return WriteSafely(path, [&](SmartFile& file) { file.Puts(text); });
}

}  // namespace

const Options_Page* FindSpareStartPage(const Options_Screens& screens) {
    const Options_Page* spare = screens.FindPage(screens.startPages.mainMenu);
    for (const auto& layer : screens.layers)
        if (!spare && layer->GetType() != Options_Layer::modal && !layer->pages.empty())
            spare = layer->pages[0].get();
    return spare;
}

// --- reading --------------------------------------------------------------------------------------

std::string Options_OSC_Reader::GetCoreScriptPath() const {
    return owner.host.GetOptionsFolder() + "Core\\core.osc";
}

GizmoPointer Options_OSC_Reader::CreateGizmo(std::string_view typeName) const {
    const std::string type = UpperCase(typeName);
    GizmoPointer gizmo = owner.CreateGizmo(type);
    if (!gizmo) gizmo = CreateGenericGizmo(type);
    if (!gizmo) return nullptr;
    gizmo->Attach(&owner, nullptr, nullptr);
    gizmo->typeName = type;
    return gizmo;
}

bool Options_OSC_Reader::ReadOSC(std::string_view fallbackScript) {
    TRACE(2, "Entered Options_OSC_Reader::ReadOSC()");
    designSize = defaultDesignSize;
    record = {};
    owner.startPages.mainMenu = menuStartOptions.mainMenu;
    ScriptParser::Reading reading{owner, record, ScriptLog(owner.host)};

    const std::string wanted = owner.GetScriptPath();
    auto first = ScriptParser::OpenScript(reading, wanted, ScriptFile::ui);
    scriptPath = first || fallbackScript.empty() ? wanted : fallbackScript;
    if (!first) reading.log.ReportError("Could not open " + wanted, ScriptLog::warning, 0);
    auto ui = first ? std::move(first) : ScriptParser::OpenScript(reading, fallbackScript, ScriptFile::ui);
    auto core = ScriptParser::OpenScript(reading, GetCoreScriptPath(), ScriptFile::core);
    record.hasCoreScript = core.has_value();
    owner.MountFolder(owner.host.GetUIFolder());
    owner.MountFolder(owner.host.GetOptionsFolder() + "Maps\\");  // the pictures that the builder offers

    if (ui) ui->ReadHeaders();
    if (core) core->ReadHeaders();
    // When both scripts define the same name, the first definition counts.
    if (core) core->ReadDefinitions();
    if (ui) ui->ReadDefinitions();
    if (ui) owner.host.PlayIntro();
    if (ui || core) owner.host.ShowTitlePicture();
    if (ui) ui->ReadOptionsObject();
    if (core) core->ReadOptionsObject();
    CarryOutCommands(reading);
    if (ui) ReplaceMissingStartPage(reading);  // with the core script alone, no page would lead anywhere
    ShowStartPage(owner);

    const bool usable = ui || owner.GetTopLayer();
    if (!usable)
        owner.host.ShowMessageBox("Options Error",
                                  FormatText("The menu script \"%s\" could not be opened.", wanted.c_str()));
    TRACE(2, "Exited Options_OSC_Reader::ReadOSC()");
    return usable;
}

// --- writing --------------------------------------------------------------------------------------

bool Options_OSC_Reader::CanWriteCoreScript() const {
    const auto unscaled = [](int own, int design) { return own == 0 || own == design; };
    return unscaled(record.coreSize.width, designSize.width) &&
           unscaled(record.coreSize.height, designSize.height);
}

bool Options_OSC_Reader::WriteOSC() {
    const auto inCore = [](const auto& layer) { return layer->script == ScriptFile::core; };
    const bool withCore =
        CanWriteCoreScript() && (record.hasCoreScript || std::ranges::any_of(owner.layers, inCore));
    // From now on the core script is always written, so that layers that move back to the UI script are
    // removed from it.
    record.hasCoreScript |= withCore;
    if (withCore) AssignDefinitionsToScripts(owner);
    SortForWriting(owner);

    const auto write = [&](ScriptFile file, const std::string& path) {
        const WrittenScript script = WriteTree(owner, record, file);
        if (!ReplaceScript(path, script.text)) return false;
        if (pageNameHeader.empty()) pageNameHeader = headerOpening;
        for (const std::string& name : script.pageNames) WritePageNameToHeader(pageNameHeader, name);
        pageNameHeader += "\n\n#endif\n";
        // Fails where there is no such folder, which only developers have.
        (void)WriteBinaryFile("Log\\O_OSCRef.hpp", pageNameHeader);
        return true;
    };
    return write(ScriptFile::ui, scriptPath) && (!withCore || write(ScriptFile::core, GetCoreScriptPath()));
}
