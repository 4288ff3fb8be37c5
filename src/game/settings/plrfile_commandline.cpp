// Options of the command line that replace values of the profile, such as the vehicle and the track.
#include "game/commandline.h"
#include "game/settings/plrfile.h"

void PlayerFile::ApplyCommandLine() {
    const auto take = [&](std::string_view option, PFString& entry) {
        if (const auto value = FindOptionValue(commandLine, option)) entry.Set(*value);
    };
    take("+kvn=", gameDescription);
    take("+vehicle", vehicleFile);
    take("+scene", sceneFile);
    const auto has = [&](std::string_view option) { return commandLine.find(option) != std::string::npos; };
    if (has("+spectate")) mpFile->spectatorMode.SetClamped(true);
    if (has("-spectate")) mpFile->spectatorMode.SetClamped(false);
    constexpr std::string_view views[] = {"+tvcockpit", "+cockpit", "+nosecam", "+swingman", "+trackside"};
    for (size_t i = 0; i < std::size(views); ++i)
        if (has(views[i])) startingView.SetClamped(int(i));
    if (const auto camera = FindOptionValue(commandLine, "+onboard"))
        startingView.SetClamped(5 + std::atoi(camera->c_str()));
}
