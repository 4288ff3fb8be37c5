#include "content/catalogue/filteredvehiclelist.h"

#include "content/career/career.h"
#include "content/catalogue/filterexpression.h"
#include "content/catalogue/vehiclecatalogue.h"
#include "foundation/text.h"
#include "game/settings/plrfile.h"
#include "multiplayer/netcomm.h"

namespace {

// The classes of the vehicles, sorted by category. In each category, a class that has the category's name
// comes first.
std::vector<std::string> ListClasses(std::span<const VehicleEntry* const> vehicles) {
    struct Class {
        std::string word, category;
        auto SortKey() const {
            return std::tuple(LowerCase(category), !TextEqualNoCase(word, category), LowerCase(word));
        }
    };
    std::vector<Class> classes;
    for (const VehicleEntry* vehicle : vehicles) {
        if (ParseFilterExpression(vehicle->GetClassText(), "PaceCar")) continue;
        for (const std::string_view word : SplitClassWords(vehicle->GetClassText()))
            if (std::ranges::find(classes, word, &Class::word) == classes.end())
                classes.push_back({std::string(word), GetCategoryLabel(*vehicle)});
    }
    std::ranges::stable_sort(classes, {}, &Class::SortKey);
    std::vector<std::string> words;
    for (Class& found : classes) words.push_back(std::move(found.word));
    return words;
}

}  // namespace

void SelectVehiclesByFilter(FilteredVehicleList& list, std::span<const VehicleEntry* const> candidates) {
    FilteredVehicleList fresh;
    fresh.candidates.assign(candidates.begin(), candidates.end());
    fresh.classNames = ListClasses(candidates);
    fresh.classFlags.resize(fresh.classNames.size());
    for (const std::string& name : fresh.classNames)
        if (!IsAIClassWord(name)) fresh.allClassesExpression += '|' + name;
    list = std::move(fresh);
}

void SelectVehiclesByFilter(FilteredVehicleList& list) {
    std::vector<const VehicleEntry*> all;
    for (const auto& entry : GetVehicleEntries()) all.push_back(entry.get());
    SelectVehiclesByFilter(list, all);
}

bool IsTakenByAnother(std::string_view vehicleFile) {
    return netComm->IsVehicleTaken(StripExtension(GetPathFileName(vehicleFile)));
}

void RefreshVehicleFilter() {
    filteredVehicles.classFlags = MarkFilterWords(filteredVehicles.filterText, filteredVehicles.classNames);
}

int FilteredVehicleList::Build(std::string_view filter, uint32_t flags,
                               std::optional<std::string_view> team) {
    std::string expression(filter);
    filterText = expression;
    if (flags & excludeNoAI) expression += "!NO_AI";
    if (flags & excludeAIOnly) expression += "!AI_ONLY";
    if (flags & excludePaceCar) expression += "!PaceCar";
    const bool asksCareer = !(flags & (excludeNoAI | skipUnlockTest));

    listed.clear();
    // Goes backwards, so that of vehicles with the same description the later candidate is listed first.
    for (int i = int(candidates.size()) - 1; i >= 0; --i) {
        const VehicleEntry& vehicle = *candidates[size_t(i)];
        if (!ParseFilterExpression(vehicle.GetClassText(), expression)) continue;
        if (team && !TextEqualNoCase(vehicle.team, *team)) continue;
        if (asksCareer && !career.CanDriveVehicle(&vehicle)) continue;
        if (IsTakenByAnother(vehicle.file)) continue;
        listed.push_back(i);
    }
    std::ranges::stable_sort(listed, LessNoCase(),
                             [&](int i) -> std::string_view { return candidates[size_t(i)]->description; });
    return GetCount();
}

const VehicleEntry* FilteredVehicleList::GetEntry(int i) const {
    return i >= 0 && i < GetCount() ? candidates[size_t(GetIndexAt(i))] : nullptr;
}

int FilteredVehicleList::SetPosition(int i) {
    if (GetEntry(i)) position = i;
    return i;
}

int FilteredVehicleList::GetCatalogueIndex(int i) {
    const VehicleEntry* entry = GetEntry(SetPosition(i));
    return entry ? std::max(entry->catalogueIndex, 0) : 0;
}

bool FilteredVehicleList::SelectByFile(std::string_view path) {
    for (position = 0; position < GetCount(); ++position)
        if (TextEqualNoCase(GetEntry(position)->file, path)) return true;
    position = 0;
    if (const VehicleEntry* first = GetEntry(0)) {
        SetCurrentVehicleIndex(first->catalogueIndex);
        playerFile->SetVehicle(first->file);
        ValidateSelectedSkin();
    }
    return false;
}
