#include "platform/filechooser.h"

#include <FL/Fl.H>
#include <FL/Fl_Native_File_Chooser.H>

#include "platform/dialogs.h"
#include "platform/system.h"
#include "platform/window.h"

namespace platform {

namespace {

std::string AskForPath(const FileChoice& choice) {
    using Chooser = Fl_Native_File_Chooser;
    if (!OpenDialogDisplay()) return "";
    Fl::option(Fl::OPTION_FNFC_USES_GTK, false);  // that toolkit would change the process's locale
    const std::string description(choice.description), start = DiskPath(choice.start);
    const size_t name = start.rfind('/') + 1;
    Chooser chooser(choice.toSave ? Chooser::BROWSE_SAVE_FILE : Chooser::BROWSE_FILE);
    chooser.title(description.c_str());
    chooser.filter((description + "\t*." + std::string(choice.extension)).c_str());
    chooser.options(Chooser::SAVEAS_CONFIRM);
    if (name > 0) chooser.directory(start.substr(0, name).c_str());
    if (name < start.size()) chooser.preset_file(start.c_str() + name);
    const bool chosen = chooser.show() == 0;
    Fl::check();  // nothing else would take its window off the screen
    return chosen ? ProgramPath(chooser.filename()) : "";
}

}  // namespace

std::optional<std::string> ChooseFile(const FileChoice& choice) {
    const std::string path = IsUnattended() ? std::string(choice.start) : AskForPath(choice);
    if (path.empty()) return std::nullopt;
    const bool hasExtension = path.find('.', path.rfind('\\') + 1) != std::string::npos;
    return hasExtension ? path : path + "." + std::string(choice.extension);
}

}  // namespace platform
