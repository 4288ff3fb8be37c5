/*
 * Takes the program from one line of options to an exit code. JoinArguments builds such a line
 * from an argument array; RunProgram stores the line it is given, applies the options for the
 * process, prepares the user-data folder and lets the subsystems read their own options from the
 * same stored text before game->RunStates takes over. The order matters: a folder given with
 * +path= must be in force before the folder registry is prepared, and the log and dictionary paths
 * are made only after that. If either of these two steps fails, a message is shown and the result
 * is 1.
 */
#include "game/startup.h"

#include <cstdlib>
#if defined(__x86_64__)
#include <xmmintrin.h>
#endif

#include "foundation/expect.h"
#include "foundation/folderregistry.h"
#include "foundation/random.h"
#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/commandline.h"
#include "game/components.h"
#include "game/game.h"
#include "game/gamedictionary.h"
#include "game/osman.h"
#include "game/physicsthread.h"
#include "game/settings/config.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"
#include "platform/filename.h"
#include "sound/soundman.h"
#include "ui/options.h"
#include "ui/optionsscreens.h"

namespace {

// Returns nothing both when the option is absent and when its text is not wholly a number; only
// the second case is traced. Base 0 also takes a leading 0 as octal, so "010" gives 8.
std::optional<int64_t> FindNumber(std::string_view option) {
    const std::optional<std::string> text = FindOptionValue(GetCommandLineText(), option);
    if (!text) return std::nullopt;
    char* end = nullptr;
    const int64_t number = std::strtoll(text->c_str(), &end, 0);  // also hexadecimal, for masks
    // The whole text must have been used up, so "12x" is refused. Empty text needs its own test,
    // since there the end pointer already stands on the final zero.
    if (!text->empty() && *end == 0) return number;
    TRACE(1, "%s needs a number, not \"%s\"", std::string(option).c_str(), text->c_str());
    return std::nullopt;
}

// The option's numbers run from -2 to 2, and 15 stands for the highest priority of all.
platform::Priority ThreadPriorityFor(int64_t number) {
    constexpr int64_t timeCritical = 15;
    // Tested first, because 15 would also pass as a plain positive number: 2 and 14 give high, 15
    // and above give realtime.
    if (number >= timeCritical) return platform::Priority::realtime;
    return number > 0   ? platform::Priority::high
           : number < 0 ? platform::Priority::low
                        : platform::Priority::normal;
}

// Only a folder that cannot be entered stops the start. A mask or process priority that is refused
// is traced, and the program goes on with what it has.
bool ApplyProcessOptions() {
    if (const auto folder = FindOptionValue(GetCommandLineText(), "+path="))
        if (!platform::SetWorkingFolder(*folder)) {
            ShowMessage("Cannot change to the folder \"" + *folder + "\".", "Startup Error");
            return false;
        }
    if (const auto mask = FindNumber("+procmask="))
        if (!platform::SetProcessorMask(uint64_t(*mask))) TRACE(1, "Cannot set the processor mask");
    if (HasOption("+highprio") && !platform::SetProcessPriority(platform::Priority::high))
        TRACE(1, "Cannot raise the priority of the process");
    if (const auto priority = FindNumber("+SimThreadPrio="))
        physicsThread->priority = ThreadPriorityFor(*priority);
    return true;
}

// Reads the SSE control and status register, which holds the rounding mode and the exception masks
// of the calling thread. On processors other than x86-64 the body is empty.
void TraceFloatingPointState() {
#if defined(__x86_64__)
    TRACE(1, "FPU=0x%08x", _mm_getcsr());
#endif
}

}  // namespace

// Starts at 1, since the first argument is by convention the program's own name. An argument that
// already contains a quote is passed on unchanged, even if it has blanks.
std::string JoinArguments(int count, const char* const* arguments) {
    std::string line;
    for (int i = 1; i < count; ++i) {
        // In the program's encoding: otherwise the profile "Jörg" would not be found.
        std::string argument = platform::ProgramName(arguments[i]);
        const size_t blank = argument.find(' ');
        if (blank != std::string::npos && argument.find('"') == std::string::npos) {
            const size_t equals = argument.find('=');
            // With an equals sign before the first blank, only the value is quoted: +path=My Games
            // has it at 5, so the quote goes in at 6 and gives +path="My Games". Otherwise the
            // whole argument is quoted; a missing equals sign gives npos, which is not below the
            // blank's position.
            argument.insert(equals < blank ? equals + 1 : 0, 1, '"');
            argument += '"';
        }
        if (!line.empty()) line += ' ';
        line += argument;
    }
    return line;
}

int RunProgram(std::string_view commandLine) {
    constexpr int startUpFailed = 1;
    Expect(!game);
    // Lives until RunProgram returns, on the early returns too. The global game must be null
    // before this line and is used after it.
    const Components components;
    // Stored first, because the option lookups in ApplyProcessOptions read the stored text and not
    // the parameter.
    SetCommandLineText(ReadCommandLine(commandLine));
    if (!ApplyProcessOptions()) return startUpFailed;
    TraceFloatingPointState();
    SeedRandomTables();
    game->instanceNumber = RandomInt();

    if (!FolderRegistry::Get().Prepare()) {
        ShowMessage("No user-data folder: \"Core\\data.path\" in \"" +
                        platform::DiskPath(platform::GetWorkingFolder()) +
                        "\" must name a folder that can be written.",
                    "Startup Error");
        return startUpFailed;
    }
    const std::string& text = GetCommandLineText();
    config->ParseCommandLine(text);
    Options_Screens::ParseCommandLine(text);
    const std::string logFolder = MakePath(Folder::log);
    MakeDirectoryTree(logFolder);
    TraceLog::Open(logFolder, text);
    options->ParseCommandLine(text);
    playerFile->ParseCommandLine(text);
    netComm->ParseCommandLine(text);
    soundMan->ParseCommandLine(text);
    // Without a dictionary here, `Game::Enter` looks in the menus' folder.
    (void)gameDictionary->Load(MakePath(Folder::options, config->LanguagesFile));

    // Returns when the game is over. The log is closed only after the exit code has been traced.
    const int result = game->RunStates();
    TRACE(1, "The program ends with code %d", result);
    TraceLog::Close();
    return result;
}
