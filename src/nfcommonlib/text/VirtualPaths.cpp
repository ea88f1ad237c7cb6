#include "nfcommonlib/text/VirtualPaths.h"

#include <algorithm>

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
