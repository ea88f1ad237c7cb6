#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/VirtualPaths.h"

// Virtual paths, which begin with "/" and ignore case, and the trees that hang things on them.
namespace quayserve {

std::string CombinePath(const std::string& currentDirectory, std::string_view argument);

template <class Value>
struct PathNode {
    const PathNode* FindChild(std::string_view childName) const {
        for (const PathNode& child : children) {
            if (EqualNoCase(child.name, childName)) return &child;
        }
        return nullptr;
    }

    // With the nodes on the way to it.
    PathNode& Need(std::string_view path) {
        PathNode* node = this;
        for (const std::string_view component : SplitComponents(path)) {
            const PathNode* const child = node->FindChild(component);
            node = child ? &node->children[static_cast<size_t>(child - node->children.data())]
                         : &node->children.emplace_back(PathNode{.name = std::string(component)});
        }
        return *node;
    }

    std::string name;
    Value value{};
    std::vector<PathNode> children;
};

enum class Permission { Read, Write, List, Admin };
using CFtpPermNode = PathNode<std::array<std::optional<bool>, 4>>;

void SetPermission(CFtpPermNode& root, std::string_view path, Permission permission, bool isAllowed);
// What the deepest node on the way says; refused where none says anything.
bool CheckPermission(const CFtpPermNode& root, std::string_view path, Permission permission);

}  // namespace quayserve
