#include "tyre/tiremanager.h"

#include "foundation/folderregistry.h"
#include "foundation/masmanager.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"

void TireManager::ScanBrands() {
    Clear();
    const std::string& root = FolderRegistry::Get().GetUserDataRoot();
    for (const std::string& folder : MasListFolders(MakePath(Folder::vehicles), -1)) {
        const std::string_view relative =
            StartsWithNoCase(folder, root) ? std::string_view(folder).substr(root.size()) : folder;
        const FolderArchives archives(relative);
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

const TireBrand* TireManager::FindBrand(std::string_view name,
                                        std::optional<std::string_view> qualifier) const {
    name = GetPathFileName(name);  // a vehicle may name its folder
    for (int i = 0; i < brands.Count(); ++i) {
        const TireBrand* brand = brands.GetAt(i);
        if (TextEqualNoCase(brand->Name, name) &&
            (!qualifier || TextEqualNoCase(brand->Qualifier, *qualifier)))
            return brand;
    }
    TRACE(1, "Non-existent tire brand \"%s\"", std::string(name).c_str());
    return nullptr;
}
