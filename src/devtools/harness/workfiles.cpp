#include "devtools/harness/workfiles.h"

#include "devtools/harness/barbuilder.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/system.h"
#include "world/vidman.h"

std::string GetToolFile(std::string_view name) { return "pTool\\" + std::string(name); }

void CreateToolFolders() {
    platform::CreateFolder("pTool");
    platform::CreateFolder("pTool\\backups");
}

std::string BackupSlots::NextPath(std::string_view name) {
    constexpr int count = 10;
    last = ((last ? *last : RunTimeRandom()) + 1) % count;
    // The name has a folder when a backup or another file was loaded, with slashes of either kind.
    name = name.substr(name.find_last_of("\\/") + 1);
    return FormatText("pTool\\backups\\%s.bak%d", std::string(name).c_str(), *last);
}

void ShowErrorBar(std::string_view message) {
    TRACE(1, "%s", std::string(message).c_str());
    static BarCascade cascade;
    const int shift = cascade.Next();
    platform::ToolBar& bar = NewNumberedBar("erbar");
    bar.Define("", FormatText("refresh=0.033 alpha=170 label='%s' position='%d %d' size='500 100' "
                              "valueswidth='20'",
                              "Error", vidMan->screenWidth / 2 + shift - 280,
                              vidMan->screenHeight / 2 + shift - 80));
    bar.AddButton("Message", {});
    bar.SetParameter("Message", "label", message);
    bar.AddSeparator();
    BarBuilder(bar).CloseButton("Close");
}
