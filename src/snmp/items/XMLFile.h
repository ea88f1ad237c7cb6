#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace snmp {

struct CXMLElement {
    enum class Type { Element = 1, Attribute = 2, Text = 3 };

    Type type = Type::Element;
    std::string name;                   // of a text node: the text
    std::string value;                  // of an attribute
    std::vector<CXMLElement> children;  // attributes first
};

// Reads item files, which look like XML but have several elements at the top, so that no XML library takes them.
// An element holds either elements or a text, which is taken as written: not trimmed, no entities. Tags that close
// themselves and elements inside one of the same name are not understood.
class CXMLFile {
public:
    // Both replace the tree; it is empty after a failure.
    [[nodiscard]] bool Load(const std::string& path);
    [[nodiscard]] bool LoadFromMemory(std::string_view text);

    // Each tag and each text on a line of its own. False also when there is nothing to write.
    [[nodiscard]] bool Save(const std::string& path) const;

    const CXMLElement& GetRoot() const { return root_; }

private:
    CXMLElement root_{.name = "XML:ROOT"};
};

}  // namespace snmp
