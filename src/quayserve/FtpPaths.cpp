#include "quayserve/FtpPaths.h"

namespace quayserve {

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
