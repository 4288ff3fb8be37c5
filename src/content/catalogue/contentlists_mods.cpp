// The list of installed mods.
#include "content/catalogue/contentlists.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/keyvalue.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "game/game.h"

void ModManager::List() {
    const std::string folder = MakePath(Folder::mods);
    const FolderArchives archives(folder);
    DirectoryScan scan;
    scan.Scan("*.KVN", folder, {.recursive = true, .relativeNames = true});
    scan.Sort();
    std::vector<Entry> mods;
    for (const std::string& file : scan) {
        KeyValueTree definition;
        (void)definition.ReadFile(folder + file);  // an unreadable one has no name
        std::string name(StripExtension(GetPathFileName(file)));
        for (const char* key : {"Game Name", "Mod Name"})
            if (const auto given = definition.root.GetValue(key); given && !given->empty()) name = *given;
        mods.push_back({name, {}, file});
    }
    ListAll(std::move(mods));
}

bool ModManager::SelectMod(int i, bool load) {
    if (!Has(i)) return false;
    current = i;
    const std::string file = GetEntry(i).file;  // loading lists the mods anew
    return load && game->LoadMod(file);
}

bool ModManager::FindModFile(std::string_view fileName, bool load) {
    for (int i = 0; i < GetCount(); ++i)
        if (TextEqualNoCase(GetEntry(i).file, fileName)) return SelectMod(i, load);
    TRACE(1, "Could not find mod file \"%s\"", std::string(fileName).c_str());
    return false;
}

std::optional<std::string> ModManager::GetModNameForFile(std::string_view fileName) const {
    const auto found = std::ranges::find(entries, fileName, &Entry::file);
    return found == entries.end() ? std::nullopt : std::optional(found->name);
}

std::optional<std::string> ModManager::GetModFile(int i) const {
    return Has(i) ? std::optional(GetEntry(i).file) : std::nullopt;
}
