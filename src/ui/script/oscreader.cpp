#include "ui/script/oscreader.h"

#include "foundation/tracelog.h"
#include "ui/script/scriptparser.h"
#include "ui/widgets/generictypes.h"

namespace {

void CarryOutCommands(const ScriptParser::Reading& reading) {
    Options_Screens& screens = reading.screens;
    screens.SetLoadingScreenPage(screens.FindPage(reading.loadingPage));
    for (const std::string& name : reading.disabledGizmos)
        if (Options_BaseGizmo* gizmo = screens.FindGizmo(name)) gizmo->SetDisabled(true);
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

}  // namespace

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
    owner.MountFolder(owner.host.GetOptionsFolder() + "Maps\\");  // the artwork that the builder offers

    if (ui) ui->ReadHeaders();
    if (core) core->ReadHeaders();
    // The first definition of a name counts.
    if (core) core->ReadDefinitions();
    if (ui) ui->ReadDefinitions();
    if (ui) owner.host.PlayIntro();
    if (ui || core) owner.host.ShowTitlePicture();
    if (ui) ui->ReadOptionsObject();
    if (core) core->ReadOptionsObject();
    CarryOutCommands(reading);
    ShowStartPage(owner);

    const bool usable = ui || owner.GetTopLayer();
    if (!usable)
        owner.host.ShowMessageBox("Options Error",
                                  FormatText("The menu script \"%s\" could not be opened.", wanted.c_str()));
    TRACE(2, "Exited Options_OSC_Reader::ReadOSC()");
    return usable;
}
