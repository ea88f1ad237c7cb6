#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// The version texts of a program file ("ProductVersion", "FileDescription" ...): of the system's own programs, which
// carry them as a note, and of Windows files such as firmware packages.
class CGetFileVersion {
public:
    virtual ~CGetFileVersion() = default;

    // False when the file has none or cannot be read; there are no texts then.
    [[nodiscard]] bool Load(const std::string& file);

    // From the first language that has it; empty when none does.
    std::string GetString(const std::string& name) const;

private:
    std::vector<std::map<std::string, std::string>> languages_;  // names in lower case
};

// Below, equal to or above 0, number by number: 3.4.0 is older than 3.30.73, and 3.4 the same as 3.4.0.
int CompareVersions(std::string_view a, std::string_view b);

// What a program or library file says of itself, for reports. All is empty or 0 for a file that says nothing.
struct CFileVersionInfo {
    using Version = std::array<uint16_t, 4>;  // major, minor, build, revision

    bool Open(const std::string& file);  // false when it has no versions
    bool Reload() { return Open(std::string(fileName)); }
    std::string QueryString(const std::string& name) const;  // of the first language

    std::string fileName;
    Version fileVersion{}, productVersion{};
    uint32_t fileFlags = 0, fileOS = 0, fileType = 0, fileSubtype = 0;  // of Windows files only
    std::string companyName, productName, fileDescription;
    std::map<std::string, std::string> texts;  // names in lower case
};

// The note itself. A program states its texts once, in a source file of its own:
//
//     CORVEX_VERSION_NOTE("ProductVersion=4.2.0\0FileDescription=Broadcast processor");
template <size_t Size>
struct VersionNote {
    uint32_t nameBytes = 8;
    uint32_t textBytes = Size;
    uint32_t type = 1;
    char name[8] = "Corvex";
    char texts[Size] = {};

    explicit constexpr VersionNote(const char (&source)[Size]) {
        for (size_t i = 0; i < Size; ++i) texts[i] = source[i];
    }
};
#define CORVEX_VERSION_NOTE(texts)                                                                          \
    extern const VersionNote<sizeof(texts)> corvexVersionNote;                                              \
    __attribute__((section(".note.corvex.version"), used, aligned(4))) constexpr VersionNote<sizeof(texts)> \
    corvexVersionNote(texts)
