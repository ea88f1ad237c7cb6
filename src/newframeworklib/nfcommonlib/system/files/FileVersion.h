#pragma once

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
