#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/files/File.h"

namespace nfgui {

struct FileFilter {
    std::string description;
    std::string pattern;
};

// "Archives;*.zip|All files;*.*". An entry without a pattern is left out.
std::vector<FileFilter> ParseFileFilters(std::string_view text);
// The first whose pattern is for the path's extension, or for the default one when the path has none; else 0.
int ChooseFileFilter(const std::vector<FileFilter>& filters, std::string_view defaultExtension, std::string_view path);

// A folder as the file dialog shows it: sub-folders first, then the files that match; none that begins with a dot.
class CFolderView {
public:
    static std::string GetFileName(std::string_view path);
    static std::string GetExtension(std::string_view path);  // without the dot

    void SetPattern(const std::string& pattern);  // empty: no files
    bool Open(std::string_view path);             // false, and nothing changes, when that is no folder
    void OpenNearest(std::string_view path);      // the path or the closest folder above it; without one, the documents

    // The absolute path, without "." and "..", for what a user types here.
    std::string Resolve(std::string_view path) const;

    const std::string& GetFolder() const { return folder_; }  // ends with "/"
    const std::vector<platform::FileInfo>& GetEntries() const { return entries_; }

private:
    void List();

    std::string folder_ = "/";
    std::string pattern_;
    std::vector<platform::FileInfo> entries_;
};

}  // namespace nfgui
