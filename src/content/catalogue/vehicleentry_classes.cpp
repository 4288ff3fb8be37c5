// What a vehicle is called among the others: its class words and labels.
#include "content/catalogue/filterexpression.h"
#include "content/catalogue/vehicleentry.h"
#include "foundation/text.h"
#include "vehicledata/upgrades/vehicleupgrades.h"

bool IsAIClassWord(std::string_view word) {
    return TextEqualNoCase(word, "NO_AI") || TextEqualNoCase(word, "AI_ONLY") ||
           TextEqualNoCase(word, "PACECAR");
}

std::string GetVehicleClasses(const VehicleEntry& entry, const UpgradeList* installed, bool dropAIWords) {
    std::string classes = entry.classes;
    if (entry.upgrades) {
        classes.clear();
        for (const std::string_view word : SplitClassWords(entry.classes))
            if (!entry.upgrades->FindClass(word) && !(dropAIWords && IsAIClassWord(word)))
                classes.append(word) += ' ';
        if (installed) classes += entry.upgrades->DetermineClass(*installed);
        if (classes.ends_with(' ')) classes.pop_back();
    }
    return CopyStringN(classes, 255);
}

std::string_view GetCategoryPath(const VehicleEntry& entry) {
    std::string_view path = entry.category;
    if (path.ends_with(entry.team)) path.remove_suffix(entry.team.size());
    return path.substr(0, path.rfind(','));
}

std::string GetCategoryLabel(const VehicleEntry& entry) {
    std::string_view label = GetCategoryPath(entry);
    label = label.substr(label.rfind(',') + 1);
    return CopyStringN(label.substr(std::min(label.find_first_not_of(' '), label.size())), 31);
}

std::string GetVehicleClassLabel(const VehicleUpgrades& upgrades, const VehicleEntry& entry,
                                 const UpgradeList& installed) {
    std::string label = upgrades.DisplayClassOverride;
    if (label.empty()) label = upgrades.DetermineClass(installed);
    return CopyStringN(label.empty() ? GetCategoryLabel(entry) : label, 63);
}
