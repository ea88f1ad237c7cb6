#include "nfcommonlib/system/files/ReadDirectory.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"

int CReadDirectory::Read() {
    int count = 0;
    std::vector<std::string> folders = {folder};
    if (!folder.empty() && !folder.ends_with('/') && !folder.ends_with('\\')) folders[0] += '/';
    for (size_t i = 0; i < folders.size(); ++i) {
        const std::string current = folders[i];
        for (const platform::FileInfo& info : platform::ListFolder(current)) {
            const auto matches = [&](const std::string& pattern) { return WildcardMatchNoCase(pattern, info.name); };
            if (info.isFolder) {
                if (recurse) folders.push_back(current + info.name + '/');
            } else if (patterns.empty() || std::any_of(patterns.begin(), patterns.end(), matches)) {
                AddFile(current + info.name, info);
                ++count;
            }
        }
    }
    return count;
}

void CReadDirectory::AddFile(const std::string& path, const platform::FileInfo& info) {
    if (paths) paths->push_back(path);
    if (entryList) entryList->push_back({path, info, "", 0});
    if (entryVector) entryVector->push_back({path, info, "", 0});
}

void CReadDirectory::ReadFiles(std::vector<std::string>* out, const std::string& from, std::string_view pattern) {
    paths = out;
    folder = from;
    patterns.clear();
    if (!pattern.empty() && pattern != "*" && pattern != "*.*") patterns.emplace_back(pattern);
    Read();
}

int CompareFileNameAscending(const DirectoryEntry& a, const DirectoryEntry& b) {
    return a.findData.name.compare(b.findData.name);
}

int CompareFileNameDescending(const DirectoryEntry& a, const DirectoryEntry& b) {
    return CompareFileNameAscending(b, a);
}

int CompareSortKeyAscending(const DirectoryEntry& a, const DirectoryEntry& b) {
    return a.sortKey.compare(b.sortKey);
}

void SortFileEntries(const std::vector<DirectoryEntry>& source, std::vector<DirectoryEntry>& destination,
                     FileEntryComparison compare) {
    std::vector<DirectoryEntry> sorted = source;
    std::sort(sorted.begin(), sorted.end(),
              [compare](const DirectoryEntry& a, const DirectoryEntry& b) { return compare(a, b) < 0; });
    destination = std::move(sorted);
}
