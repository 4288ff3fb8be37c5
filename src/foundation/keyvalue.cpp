#include "foundation/keyvalue.h"

#include "foundation/smartfile.h"
#include "foundation/text.h"
#include "foundation/tracelog.h"

KeyValueTree contentSettings;
KeyValueNode* currentContent = nullptr;
std::string currentSeason;

namespace {

constexpr size_t deepestBlock = 256;  // lines in deeper blocks are added to the deepest one
constexpr size_t usualBlock = 4;      // lines for which a new block reserves room

void RemoveSource(KeyValueNode& node, int source) {
    std::erase_if(node.children, [&](const auto& child) { return child->source == source; });
    for (const auto& child : node.children) RemoveSource(*child, source);
}

}  // namespace

// --- nodes ----------------------------------------------------------------------------------------

KeyValueNode* KeyValueNode::GetNext() const {
    if (!parent) return nullptr;
    const auto& siblings = parent->children;
    const auto self = std::find_if(siblings.begin(), siblings.end(),
                                   [&](const auto& sibling) { return sibling.get() == this; });
    return self == siblings.end() || self + 1 == siblings.end() ? nullptr : self[1].get();
}

KeyValueNode* KeyValueNode::Find(std::string_view childName, int depth) const {
    if (childName.empty()) return nullptr;
    for (const auto& child : children)
        if (TextEqualNoCase(child->name, childName)) return child.get();
    if (depth > 0)
        for (const auto& child : children)
            if (KeyValueNode* found = child->Find(childName, depth - 1)) return found;
    return nullptr;
}

std::optional<std::string_view> KeyValueNode::GetValue(std::string_view childName) const {
    const KeyValueNode* child = Find(childName);
    if (!child) return std::nullopt;
    return child->value ? std::string_view(*child->value) : std::string_view("");
}

void KeyValueNode::Write(SmartFile& file, int depth, bool siblings) const {
    const std::string indent(size_t(depth) * 2, ' ');
    file.Puts(indent + name + (value && !value->empty() ? " = " + *value : "") + "\n");
    if (!children.empty()) {
        file.Puts(indent + "{\n");
        for (const auto& child : children) child->Write(file, depth + 1, false);
        file.Puts(indent + "}\n");
    }
    if (siblings)
        for (const KeyValueNode* next = GetNext(); next; next = next->GetNext())
            next->Write(file, depth, false);
}

// --- trees ----------------------------------------------------------------------------------------

bool KeyValueTree::ReadFile(std::string_view fileName, KeyValueNode* parent) {
    const std::optional<std::string> text = ReadTextFile(fileName);
    if (text) ReadText(*text, fileName, parent);
    return text.has_value();
}

void KeyValueTree::ReadText(std::string_view text, std::string_view sourceName, KeyValueNode* parent) {
    const int source = AddSource(sourceName);
    std::vector<KeyValueNode*> blocks{parent ? parent : &root};
    std::vector<int> openedAt;  // line numbers
    int lineNumber = 0;
    size_t tooDeep = 0;  // open blocks beyond the deepest
    for (size_t start = 0; start < text.size();) {
        ++lineNumber;
        const size_t end = std::min(text.find('\n', start), text.size());
        std::string_view line = text.substr(start, end - start);
        start = end + 1;
        line = TrimBlanks(line.substr(0, line.find("//")));
        if (line.empty()) continue;
        if (line == "{") {
            KeyValueNode* const block = blocks.back();
            if (blocks.size() >= deepestBlock) {
                if (tooDeep++ == 0)
                    TRACE(1, "%s: blocks are nested too deeply", std::string(sourceName).c_str());
            } else {
                blocks.push_back(block->children.empty() ? block : block->children.back().get());
                openedAt.push_back(lineNumber);
            }
        } else if (line == "}") {
            if (tooDeep > 0)
                --tooDeep;
            else if (blocks.size() > 1)
                blocks.pop_back(), openedAt.pop_back();
        } else {
            auto node = std::make_unique<KeyValueNode>();
            const size_t equals = line.find('=');
            node->name = TrimBlanks(line.substr(0, equals));
            if (equals != std::string_view::npos) node->value = TrimBlanks(line.substr(equals + 1));
            node->source = source;
            node->line = lineNumber;
            node->parent = blocks.back();
            auto& siblings = blocks.back()->children;
            if (siblings.empty()) siblings.reserve(usualBlock);
            siblings.push_back(std::move(node));
        }
    }
    if (!openedAt.empty())
        TRACE(1, "The block of \"%s\" has no \"}\" and takes in all that follows (%s, line %d)",
              blocks.back()->name.c_str(), std::string(sourceName).c_str(), openedAt.back());
}

KeyValueNode* KeyValueTree::AddNode(std::string_view name, std::optional<std::string_view> value,
                                    std::string_view sourceName, KeyValueNode* parent,
                                    const KeyValueNode* after) {
    auto node = std::make_unique<KeyValueNode>();
    node->name = name;
    if (value) node->value = std::string(*value);
    node->source = AddSource(sourceName);
    node->parent = parent ? parent : &root;
    auto& siblings = node->parent->children;
    auto place = std::find_if(siblings.begin(), siblings.end(),
                              [&](const auto& sibling) { return sibling.get() == after; });
    if (place != siblings.end()) ++place;
    return siblings.insert(place, std::move(node))->get();
}

void KeyValueTree::RemoveNode(KeyValueNode* node) {
    if (node && node->parent)
        std::erase_if(node->parent->children, [&](const auto& child) { return child.get() == node; });
}

void KeyValueTree::Clear() {
    root.children.clear();
    sources.clear();
}

std::string_view KeyValueTree::GetSourceName(int index) const {
    return index >= 0 && size_t(index) < sources.size() ? std::string_view(sources[size_t(index)])
                                                        : std::string_view();
}

bool KeyValueTree::RemoveSourcesEnding(std::string_view extension) {
    bool matched = false;
    for (size_t i = 0; i < sources.size(); ++i) {
        if (sources[i].empty() || !EndsWithNoCase(sources[i], extension)) continue;
        matched = true;
        RemoveSource(root, int(i));
        sources[i].clear();  // the source keeps its place in the list: nodes know sources by index
    }
    return matched;
}

int KeyValueTree::AddSource(std::string_view name) {
    const auto found = std::find_if(sources.begin(), sources.end(),
                                    [&](const std::string& source) { return TextEqualNoCase(source, name); });
    if (found == sources.end()) {
        sources.emplace_back(name);
        return int(sources.size()) - 1;
    }
    return int(found - sources.begin());
}
