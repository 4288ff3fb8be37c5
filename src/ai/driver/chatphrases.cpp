#include "ai/driver/chatphrases.h"

#include <algorithm>

#include "foundation/folderregistry.h"
#include "foundation/keywordfile.h"
#include "foundation/random.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"

namespace {

// Cuts the line at every quotation mark. So the text between two quoted pieces, such as a space, is a piece
// as well; only what follows the last mark is left out.
std::vector<std::string> CutIntoPieces(std::string_view line) {
    std::vector<std::string> pieces;
    for (size_t end; (end = line.find('"')) != std::string_view::npos; line.remove_prefix(end + 1))
        pieces.emplace_back(line.substr(0, end));
    return pieces;
}

}  // namespace

void Dialog::Load() {
    KeywordFile file;
    if (!file.Open(MakePath(Folder::talent, "Dialog.ini"))) return;
    DialogEntry* current = nullptr;
    while (file.NextLine()) {
        std::string type;
        if (!file.Quoted("DialogType", type)) {
            if (current) current->pieceLists.push_back(CutIntoPieces(file.Text()));
            continue;
        }
        const auto known = std::ranges::find_if(
            entries, [&](const DialogEntry& entry) { return TextEqualNoCase(entry.type, type); });
        if (known != entries.end())
            TRACE(1,
                  "Just FYI, upgrade type \"%s\" at line %d in file \"%s\" already existed, so we will "
                  "attempt to edit it",
                  type.c_str(), file.LineNumber(), file.Name().c_str());
        current = known != entries.end() ? &*known : &entries.emplace_back(DialogEntry{type, {}});
    }
}

std::string Dialog::Compose(std::string_view type) const {
    const auto entry = std::ranges::find(entries, type, &DialogEntry::type);
    std::string line;
    if (entry == entries.end()) return line;
    for (const std::vector<std::string>& pieces : entry->pieceLists)
        if (!pieces.empty()) line += pieces[size_t(RunTimeRandom()) % pieces.size()];
    return line;
}
