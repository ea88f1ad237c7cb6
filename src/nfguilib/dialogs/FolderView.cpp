#include "nfguilib/dialogs/FolderView.h"

#include <algorithm>
#include <filesystem>
#include <functional>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/KnownFolders.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

bool IsAbsolute(std::string_view path) {
    return path.starts_with('/') || path.starts_with('\\') || (path.size() > 1 && path[1] == ':');
}

}  // namespace

std::vector<FileFilter> ParseFileFilters(std::string_view text) {
    std::vector<FileFilter> filters;
    for (const std::string& entry : SplitString(text, '|')) {
        const size_t split = entry.find(';');
        if (split != std::string::npos) filters.push_back({entry.substr(0, split), entry.substr(split + 1)});
    }
    return filters;
}

int ChooseFileFilter(const std::vector<FileFilter>& filters, std::string_view defaultExtension, std::string_view path) {
    if (defaultExtension.empty()) return 0;
    const std::string extension = CFolderView::GetExtension(path);
    const std::string wanted = "*." + (extension.empty() ? std::string(defaultExtension) : extension);
    const auto found = std::ranges::find_if(filters, [&](const FileFilter& filter) {
        return EqualNoCase(filter.pattern.substr(0, wanted.size()), wanted);
    });
    return found == filters.end() ? 0 : static_cast<int>(found - filters.begin());
}

std::string CFolderView::GetFileName(std::string_view path) {
    return std::string(path.substr(path.find_last_of("/\\") + 1));
}

std::string CFolderView::GetExtension(std::string_view path) {
    const std::string name = GetFileName(path);
    const size_t dot = name.rfind('.');
    return dot == std::string::npos ? "" : name.substr(dot + 1);
}

void CFolderView::SetPattern(const std::string& pattern) {
    pattern_ = pattern == "*.*" ? "*" : pattern;
    List();
}

bool CFolderView::Open(std::string_view path) {
    const std::string folder = Resolve(path);
    if (!platform::FolderExists(folder)) return false;
    folder_ = folder.ends_with('/') ? folder : folder + "/";
    List();
    return true;
}

void CFolderView::OpenNearest(std::string_view path) {
    std::string folder = Resolve(IsAbsolute(path) ? std::string(path) : platform::GetKnownFolders().documents);
    while (!folder.empty() && !Open(folder)) folder.erase(folder.rfind('/'));
    if (folder.empty()) Open("/");
}

std::string CFolderView::Resolve(std::string_view path) const {
    const std::string native = platform::NativePath(IsAbsolute(path) ? std::string(path) : folder_ + std::string(path));
    return platform::TextFromName(std::filesystem::absolute(native).lexically_normal().string());
}

void CFolderView::List() {
    entries_ = platform::ListFolder(folder_);
    std::erase_if(entries_, [this](const platform::FileInfo& entry) {
        return entry.name.starts_with('.') || !(entry.isFolder || WildcardMatchNoCase(pattern_, entry.name));
    });
    std::stable_partition(entries_.begin(), entries_.end(), std::mem_fn(&platform::FileInfo::isFolder));
}

}  // namespace nfgui
