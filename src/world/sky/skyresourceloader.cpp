#include "world/sky/skyresourceloader.h"

#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "world/sky/mountedfiles.h"

std::string NormalizePath(std::string_view path) {
    std::string normal;
    for (const char letter : path) {
        if (letter != '/' && letter != '\\')
            normal += letter;
        else if (!normal.ends_with('\\'))
            normal += '\\';
    }
    return normal;
}

std::optional<std::vector<char>> SkyResourceLoader::Load(std::string_view name, bool text) const {
    MountedFiles mounted;
    mounted.AddArchives(NormalizePath(folder + "/*.mas"));
    const auto file = MasOpenFile(NormalizePath(folder + "/" + std::string(name)), {.allowLoose = true});
    if (!file) return std::nullopt;
    std::vector<char> contents(file->contents->begin(), file->contents->end());
    if (text) contents.push_back(0);
    return contents;
}

std::vector<std::string> SkyResourceLoader::List(std::string_view subFolder) const {
    MountedFiles mounted;
    mounted.AddArchives(NormalizePath(folder + "/*.mas"));
    std::vector<std::string> names;  // archives have no folders: all files in the sky's own archives count
    for (const FoundFile& file :
         MasFindFilesWithDisk(NormalizePath(folder + "/" + std::string(subFolder) + "/*.*")))
        if (StartsWithNoCase(file.folder, NormalizePath(folder))) names.push_back(file.name);
    return names;
}
