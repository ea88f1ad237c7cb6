#pragma once

#include <cstdint>
#include <list>
#include <string>
#include <string_view>
#include <vector>

#include "platform/files/File.h"

struct DirectoryEntry {
    std::string path;
    platform::FileInfo findData;
    std::string sortKey;  // for the caller
    int32_t tag = 0;      // for the caller
};

// Lists the files of a folder by name, and then those of its sub-folders, level by level.
class CReadDirectory {
public:
    virtual ~CReadDirectory() = default;

    // Fills whichever outputs are set and returns how many files matched.
    int Read();

    bool recurse = true;
    std::vector<std::string>* paths = nullptr;  // the matching files are added
    std::string folder;
    std::vector<std::string> patterns;  // "*" and "?"; none means every file
    std::list<DirectoryEntry>* entryList = nullptr;
    std::vector<DirectoryEntry>* entryVector = nullptr;

    // --- Idle: no program switches these on ---
    // All files for "", "*" and "*.*"; otherwise the text is one pattern.
    void ReadFiles(std::vector<std::string>* out, const std::string& from, std::string_view pattern);

private:
    void AddFile(const std::string& path, const platform::FileInfo& info);
};

// The order of two entries as strcmp gives it.
using FileEntryComparison = int (*)(const DirectoryEntry& a, const DirectoryEntry& b);
int CompareFileNameAscending(const DirectoryEntry& a, const DirectoryEntry& b);
int CompareFileNameDescending(const DirectoryEntry& a, const DirectoryEntry& b);
int CompareSortKeyAscending(const DirectoryEntry& a, const DirectoryEntry& b);

void SortFileEntries(const std::vector<DirectoryEntry>& source, std::vector<DirectoryEntry>& destination,
                     FileEntryComparison compare);
