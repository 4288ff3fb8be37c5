#include "tyre/tiremanager.h"

#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"
#include "platform/system.h"

namespace {
std::string_view StripRoot(std::string_view path) {
    const std::string& root = FolderRegistry::Get().GetUserDataRoot();
    return StartsWithNoCase(path, root) ? path.substr(root.size()) : path;
}
}  // namespace

void TireManager::ScanBrands() {
    Clear();
    for (const std::string& folder : MasListFolders(MakePath(Folder::vehicles), -1)) {
        const FolderArchives archives(StripRoot(folder));
        MasAddSearchPath(folder, true);
        for (const FoundFile& found : MasFindFiles(folder + "*.tbc"))
            LoadBrandFile(found.folder + found.name);
    }
}

bool TireManager::LoadBrandFile(std::string_view path) {
    auto brand = std::make_unique<TireBrand>();
    brand->ReadFile(path);
    return brands.Append(brand.release(), true);
}

const TireBrand* TireManager::FindBrand(std::string_view givenName,
                                        std::optional<std::string_view> qualifier) const {
    const std::string path = platform::ProgramPath(givenName);
    const std::string_view folder = StripRoot(StripToFolder(path)), name = GetPathFileName(path);
    const TireBrand *first = nullptr, *nearest = nullptr;
    size_t nearestDepth = 0;
    for (int i = 0; i < brands.Count(); ++i) {
        const TireBrand* brand = brands.GetAt(i);
        if (!TextEqualNoCase(brand->Name, name) ||
            (qualifier && !TextEqualNoCase(brand->Qualifier, *qualifier)))
            continue;
        if (!first) first = brand;
        const std::string_view place = StripRoot(StripToFolder(brand->Path));
        if (place.size() <= nearestDepth || !StartsWithNoCase(folder, place)) continue;
        nearest = brand;
        nearestDepth = place.size();
    }
    if (!first) TRACE(1, "Non-existent tire brand \"%s\"", std::string(name).c_str());
    return nearest ? nearest : first;
}
