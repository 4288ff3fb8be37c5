// The lists of a driver's helmets and nationalities.
#include "content/catalogue/contentlists.h"
#include "content/catalogue/nationality.h"
#include "foundation/directoryscan.h"
#include "foundation/folderregistry.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"

void HelmetManager::List() {
    std::vector<Entry> helmets;
    for (const char* pattern : {"*.dds", "*.tga"}) {
        DirectoryScan scan;
        scan.Scan(pattern, MakePath(Folder::helmets));
        scan.Sort();
        for (const std::string& path : scan)
            helmets.push_back({std::string(StripExtension(GetPathFileName(path))), {}, path});
    }
    ListAll(std::move(helmets));
}

bool HelmetManager::Select(int i) {
    if (Has(i)) playerFile->helmet.Set(GetName(current = i));
    return Has(i);
}

std::string HelmetManager::FindHelmetFile(std::string_view name) const {
    const auto found = std::ranges::find(entries, name, &Entry::name);
    return found == entries.end() ? "" : found->file;
}

void NationalityManager::List() {
    std::vector<Entry> all;
    for (const std::string_view name : GetNationalities()) all.push_back({std::string(name), {}, {}});
    ListAll(std::move(all));
}

bool NationalityManager::Select(int i) {
    if (Has(i)) playerFile->nationality.Set(GetName(current = i));
    return Has(i);
}
