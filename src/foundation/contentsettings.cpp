// Settings of the season and of the content in use, found by their key.
#include "foundation/keyvalue.h"
#include "foundation/text.h"

KeyValueNode* FindSeasonNode() {
    for (const auto& node : contentSettings.root.children)
        if (TextEqualNoCase(node->name, "Season") && node->value &&
            TextEqualNoCase(*node->value, currentSeason))
            return node.get();
    return nullptr;
}

KeyValueNode* FindSeasonKey(std::string_view key) {
    return FindKeyInTrees(key, currentContent, FindSeasonNode());
}

KeyValueNode* FindKeyInTrees(std::string_view key, const KeyValueNode* a, const KeyValueNode* b,
                             const KeyValueNode* c) {
    for (const KeyValueNode* node : {a, b, c})
        if (KeyValueNode* found = node ? node->Find(key) : nullptr) return found;
    return contentSettings.root.Find(key);
}
