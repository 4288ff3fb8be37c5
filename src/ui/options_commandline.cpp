// What the command line asks of the menus: to skip them, another script, a session of its own.
#include "foundation/text.h"
#include "game/commandline.h"
#include "game/settings/plrfile.h"
#include "ui/flow/batchrun.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"

void Options::ParseCommandLine(std::string_view text) {
    const auto has = [&](std::string_view option) { return ContainsNoCase(text, option); };
    const auto hasExactly = [&](std::string_view option) {
        return text.find(option) != std::string_view::npos;
    };
    if (constexpr std::string_view page = "+page="; has(page))
        menuStartOptions.page =
            FindOptionValue(text, text.substr(FindTextNoCase(text, page), page.size())).value_or("");
    skipOptions = has("+skipoptions");
    delayRender = has("+delayrender");
    altScript = has("+altosc");
    uiReset = has("+uireset");
    autoEscape = has("+autoescape");
    if (has("+skipmonitor")) leaveDelay = 0;
    if (has("+testday")) quickStart = QuickStart::testDay;
    if (has("+quickrace")) quickStart = QuickStart::quickRace;
    if (has("+grandprix")) quickStart = QuickStart::grandPrix;
    if (hasExactly("+autotest")) autoTest = plainAutoTest;
    if (hasExactly("+autohdtest")) autoTest = highDetailAutoTest;
    if (hasExactly("+batch")) batch = std::make_unique<BatchRun>();
}

void Options::ApplyQuickStart() const {
    switch (quickStart) {
        case QuickStart::none:
            break;
        case QuickStart::testDay:
            return playerFile->SetupTestDay();
        case QuickStart::quickRace:
            return playerFile->SetupQuickRace();
        case QuickStart::grandPrix:
            return playerFile->SetGameMode(grandPrixMode);
    }
}
