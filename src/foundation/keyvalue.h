// Trees of "name = value" lines with nested blocks in braces, as mod definitions and many content files have
// them. Order and duplicate names are kept; names are matched without regard to case.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class SmartFile;

class KeyValueNode {
  public:
    std::string name;
    std::optional<std::string> value;  // a line may be a name alone
    int source = -1;                   // index of its file in the tree's list
    int line = 0;                      // number of the line in that file
    KeyValueNode* parent = nullptr;
    std::vector<std::unique_ptr<KeyValueNode>> children;

    int CountChildren() const { return int(children.size()); }
    KeyValueNode* GetChild(int i) const {
        return i >= 0 && i < CountChildren() ? children[size_t(i)].get() : nullptr;
    }
    KeyValueNode* GetNext() const;  // the following sibling
    // The first child of that name; `depth` further levels below the direct children are searched too.
    KeyValueNode* Find(std::string_view childName, int depth = 0) const;
    // The value text of the first child of that name: "" when it has no value, none without such a child.
    std::optional<std::string_view> GetValue(std::string_view childName) const;
    // Writes the node with its children, and with `siblings` the nodes after it.
    void Write(SmartFile& file, int depth, bool siblings) const;
};

class KeyValueTree {
  public:
    KeyValueNode root;

    // Reads a file (archives included) below the parent, or below the root.
    [[nodiscard]] bool ReadFile(std::string_view fileName, KeyValueNode* parent = nullptr);
    void ReadText(std::string_view text, std::string_view sourceName, KeyValueNode* parent = nullptr);
    // Adds a node right after the sibling `after`, or as the parent's last child when `after` is null.
    KeyValueNode* AddNode(std::string_view name, std::optional<std::string_view> value,
                          std::string_view sourceName, KeyValueNode* parent = nullptr,
                          const KeyValueNode* after = nullptr);
    void RemoveNode(KeyValueNode* node);
    void Clear();
    std::string_view GetSourceName(int index) const;
    // Removes every node that comes from a file with this extension; true when there was such a file.
    bool RemoveSourcesEnding(std::string_view extension);

  private:
    int AddSource(std::string_view name);
    std::vector<std::string> sources;
};

// The loaded content settings (the mod definition), the current content node (may be none) and the current
// season's name. The game sets all three when it loads a mod.
extern KeyValueTree contentSettings;
extern KeyValueNode* currentContent;
extern std::string currentSeason;

[[nodiscard]] KeyValueNode* FindSeasonNode();
// The node of that key in the current content node, else in the season node, else in the global tree.
[[nodiscard]] KeyValueNode* FindSeasonKey(std::string_view key);
// The first node of that key in the given nodes (each may be none), then in the global tree.
[[nodiscard]] KeyValueNode* FindKeyInTrees(std::string_view key, const KeyValueNode* a,
                                           const KeyValueNode* b = nullptr, const KeyValueNode* c = nullptr);
