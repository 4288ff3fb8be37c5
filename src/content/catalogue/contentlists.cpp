// What all lists of content share.
#include "content/catalogue/contentlists.h"

#include "foundation/text.h"

const GenericManager::Entry& GenericManager::GetEntry(int i) const {
    static const Entry none;
    return Has(i) ? entries[size_t(i)] : none;
}

const std::string& GenericManager::GetListedName(int position) const {
    return GetName(position >= 0 && position < GetListedCount() ? listed[size_t(position)] : -1);
}

bool GenericManager::Select(int i) {
    if (Has(i)) current = i;
    return true;
}

void GenericManager::SelectByName(std::string_view name) {
    const auto found =
        std::ranges::find_if(entries, [&](auto& entry) { return TextEqualNoCase(entry.name, name); });
    current = found == entries.end() ? 0 : int(found - entries.begin());
}

void GenericManager::ListAll(std::vector<Entry> found) {
    entries = std::move(found);
    listed.resize(entries.size());
    std::iota(listed.begin(), listed.end(), 0);
}
