#include "quayserve/FtpPaths.h"

#include <algorithm>

namespace quayserve {

std::vector<std::string_view> SplitComponents(std::string_view path) {
    std::vector<std::string_view> components;
    for (size_t start = 0; start < path.size();) {
        const size_t end = std::min(path.find_first_of("/\\", start), path.size());
        if (end > start) components.push_back(path.substr(start, end - start));
        start = end + 1;
    }
    return components;
}

std::string NormalizePath(std::string_view path) {
    if (path.empty()) return {};
    const auto isSlash = [](char character) { return character == '/' || character == '\\'; };
    std::vector<std::string_view> kept;
    bool endsWithSlash = false;
    for (const std::string_view component : SplitComponents(path)) {
        endsWithSlash = component == "..";
        if (component == ".." && !kept.empty()) kept.pop_back();
        if (component != ".." && component != ".") kept.push_back(component);
    }
    std::string normal = isSlash(path.front()) ? "/" : "";
    for (const std::string_view component : kept) normal.append(component) += '/';
    if (!kept.empty() && !endsWithSlash && !isSlash(path.back())) normal.pop_back();
    return normal;
}

std::string CombinePath(const std::string& currentDirectory, std::string_view argument) {
    return NormalizePath(argument.starts_with('/') ? std::string(argument)
                                                   : currentDirectory + "/" + std::string(argument));
}

void SetPermission(CFtpPermNode& root, std::string_view path, Permission permission, bool isAllowed) {
    root.Need(path).value[static_cast<size_t>(permission)] = isAllowed;
}

bool CheckPermission(const CFtpPermNode& root, std::string_view path, Permission permission) {
    const auto index = static_cast<size_t>(permission);
    bool isAllowed = root.value[index].value_or(false);
    const CFtpPermNode* node = &root;
    for (const std::string_view component : SplitComponents(path)) {
        node = node->FindChild(component);
        if (!node) break;
        isAllowed = node->value[index].value_or(isAllowed);
    }
    return isAllowed;
}

}  // namespace quayserve
