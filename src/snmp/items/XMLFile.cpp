#include "snmp/items/XMLFile.h"

#include <optional>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace snmp {
namespace {

using Type = CXMLElement::Type;

constexpr size_t kNone = std::string_view::npos;
constexpr std::string_view kBlanks = " \t\r\n";
constexpr int kMaxDepth = 64;  // item files need three levels; the limit protects the stack

struct Tag {
    std::string_view name;  // with the slash of an end tag; empty for comments and declarations
    std::string_view attributes;
    size_t start, end;  // of "<", and behind ">"
};

std::optional<Tag> FindTag(std::string_view text, size_t from) {
    const size_t start = text.find('<', from);
    if (start == kNone) return std::nullopt;
    const bool isComment = text.substr(start).starts_with("<!--");
    const std::string_view closer = isComment ? "-->" : ">";
    const size_t close = text.find(closer, start);
    if (close == kNone) return std::nullopt;

    Tag tag{.start = start, .end = close + closer.size()};
    if (isComment) return tag;
    const std::string_view inside = text.substr(start + 1, close - start - 1);
    if (!inside.starts_with('?') && !inside.starts_with('!'))
        tag.name = inside.substr(0, inside.find_first_of(kBlanks));
    tag.attributes = inside.substr(tag.name.size());
    return tag;
}

void AddAttributes(std::string_view text, CXMLElement& element) {
    for (;;) {
        const size_t equals = text.find('=');
        const size_t open = text.find_first_of("\"'", equals);
        const size_t close = open == kNone ? kNone : text.find_first_of("\"'", open + 1);
        if (close == kNone) return;
        const size_t blank = text.find_last_of(kBlanks, equals);
        const size_t nameStart = blank == kNone ? 0 : blank + 1;
        element.children.push_back({Type::Attribute, std::string(text.substr(nameStart, equals - nameStart)),
                                    std::string(text.substr(open + 1, close - open - 1))});
        text.remove_prefix(close + 1);
    }
}

bool Closes(const Tag& tag, const Tag& open) {
    return tag.name.starts_with('/') && tag.name.substr(1) == open.name;
}

// Content with tags must close at least one element. A last tag that stays open is passed over, unless others follow
// it.
bool ParseContent(std::string_view text, CXMLElement& parent, int depth) {
    if (text.find('<') == kNone) {
        parent.children.push_back({Type::Text, std::string(text)});
        return true;
    }
    if (depth > kMaxDepth) return false;

    bool isComplete = false;
    std::optional<Tag> open;
    for (auto tag = FindTag(text, 0); tag; tag = FindTag(text, tag->end)) {
        if (!open) {
            if (tag->name.empty()) {
                AddAttributes(tag->attributes, parent);
            } else {
                open = tag;
            }
            continue;
        }
        isComplete = Closes(*tag, *open);
        if (!isComplete) continue;
        CXMLElement element{.name = std::string(open->name)};
        AddAttributes(open->attributes, element);
        if (!ParseContent(text.substr(open->end, tag->start - open->end), element, depth + 1)) return false;
        parent.children.push_back(std::move(element));
        open.reset();
    }
    return isComplete;
}

void WriteContent(const CXMLElement& parent, std::string& text) {
    for (const CXMLElement& node : parent.children) {
        if (node.type == Type::Text) text += node.name + "\n";
        if (node.type != Type::Element) continue;
        text += "<" + node.name;
        for (const CXMLElement& child : node.children) {
            if (child.type != Type::Attribute) break;
            text += " " + child.name + "=\"" + child.value + "\" ";
        }
        text += ">\n";
        WriteContent(node, text);
        text += "</" + node.name + ">\n";
    }
}

}  // namespace

bool CXMLFile::Load(const std::string& path) {
    std::string text = platform::ReadWholeFile(path).value_or("");
    SearchReplace(text, "\r\n", "\n");
    return LoadFromMemory(text);
}

bool CXMLFile::LoadFromMemory(std::string_view text) {
    root_.children.clear();
    if (!text.empty() && ParseContent(text, root_, 0)) return true;
    root_.children.clear();
    return false;
}

bool CXMLFile::Save(const std::string& path) const {
    std::string content;
    WriteContent(root_, content);
    return !content.empty() && platform::WriteWholeFile(path, "<?xml version=\"1.0\"?>\n" + content);
}

}  // namespace snmp
