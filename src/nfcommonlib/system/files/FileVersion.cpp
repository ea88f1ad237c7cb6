#include "nfcommonlib/system/files/FileVersion.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace {

using Texts = std::map<std::string, std::string>;  // names in lower case

// Part of a file. Whatever its numbers say, reading never leaves it: what lies outside is zero or empty.
class CView {
public:
    explicit CView(std::string_view bytes) : bytes_(bytes) {}

    uint64_t Number(uint64_t at, int size) const {
        uint64_t out = 0;
        for (int i = size - 1; i >= 0; --i) out = out << 8 | Byte(at + static_cast<uint64_t>(i));
        return out;
    }
    uint16_t Get16(uint64_t at) const { return static_cast<uint16_t>(Number(at, 2)); }
    uint32_t Get32(uint64_t at) const { return static_cast<uint32_t>(Number(at, 4)); }
    uint64_t Get64(uint64_t at) const { return Number(at, 8); }

    CView Part(uint64_t at, uint64_t size) const {
        return CView(at < bytes_.size() ? bytes_.substr(at, size) : std::string_view());
    }
    CView From(uint64_t at) const { return Part(at, bytes_.size()); }

    // Up to its zero.
    std::string_view Text() const { return bytes_.substr(0, bytes_.find('\0')); }
    std::u16string WideText() const {
        std::u16string out;
        for (uint64_t at = 0; Get16(at) != 0; at += 2) out += static_cast<char16_t>(Get16(at));
        return out;
    }
    uint64_t Size() const { return bytes_.size(); }

private:
    uint8_t Byte(uint64_t at) const { return at < bytes_.size() ? static_cast<uint8_t>(bytes_[at]) : 0; }

    std::string_view bytes_;
};

std::string ReadPart(platform::CFile& file, uint64_t at, uint64_t size) {
    constexpr uint64_t kMostBytes = 1 << 20;
    std::string out(std::min(size, kMostBytes), '\0');
    const int64_t got = file.Seek(at) ? file.Read({reinterpret_cast<uint8_t*>(out.data()), out.size()}) : 0;
    out.resize(static_cast<size_t>(std::max<int64_t>(got, 0)));
    return out;
}

// The note of the system's own programs: "name=text", each with a zero. Empty for files of Windows. Every program reads
// its own at each start, so the rest of the file stays on the disk.
std::optional<std::vector<Texts>> ReadNote(const std::string& path) {
    constexpr uint64_t kHeaderBytes = 64, kSectionTable = 0x28, kEntrySize = 0x3A, kCount = 0x3C, kNameSection = 0x3E;
    platform::CFile file;
    if (!file.Open(path, platform::CFile::Mode::Read)) return std::vector<Texts>();
    const std::string start = ReadPart(file, 0, kHeaderBytes);
    if (!start.starts_with("\177ELF")) return {};

    const CView header(start);
    const uint64_t entrySize = header.Get16(kEntrySize), count = header.Get16(kCount);
    const std::string table = ReadPart(file, header.Get64(kSectionTable), count * entrySize);
    const auto section = [&](uint64_t i) { return CView(table).From(i * entrySize); };
    const auto read = [&](const CView& entry) { return ReadPart(file, entry.Get64(0x18), entry.Get64(0x20)); };
    const std::string names = read(section(header.Get16(kNameSection)));
    for (uint64_t i = 0; i < count; ++i) {
        if (CView(names).From(section(i).Get32(0)).Text() != ".note.corvex.version") continue;
        const std::string content = read(section(i));
        const CView note(content);
        constexpr uint64_t kNoteHeaderBytes = 12;
        const CView texts = note.Part(kNoteHeaderBytes + note.Get32(0), note.Get32(4));
        Texts out;
        for (uint64_t at = 0; at < texts.Size();) {
            const std::string_view text = texts.From(at).Text();
            const size_t nameEnd = text.find('=');
            if (nameEnd != text.npos) out.emplace(ToLowerString(text.substr(0, nameEnd)), text.substr(nameEnd + 1));
            at += text.size() + 1;
        }
        return std::vector<Texts>{out};
    }
    return std::vector<Texts>();
}

// The place in the file of an address in the loaded program.
CView AtAddress(const CView& file, uint64_t sections, int count, uint32_t address) {
    for (int i = 0; i < count; ++i) {
        const CView section = file.From(sections + static_cast<uint64_t>(i) * 40);
        const uint32_t start = section.Get32(12), size = section.Get32(16);
        if (address >= start && address - start < size) {
            return file.Part(uint64_t{section.Get32(20)} + address - start, size - (address - start));
        }
    }
    return CView("");
}

// Content of the first resource of this type, in whatever language stands first.
CView FindResource(const CView& file, uint32_t type) {
    const uint64_t header = file.Get32(0x3C), optional = header + 24;
    if (file.Get32(header) != 0x4550) return CView("");
    const uint64_t sections = optional + file.Get16(header + 20);
    const int count = file.Get16(header + 6);
    const uint64_t directories = optional + (file.Get16(optional) == 0x20B ? 112 : 96);
    const auto at = [&](uint32_t address) { return AtAddress(file, sections, count, address); };
    const CView resources = at(file.Get32(directories + 16));

    constexpr int kLevels = 3;  // type, name, language
    constexpr uint32_t kIsFolder = 0x80000000;
    uint32_t folder = 0;
    for (int level = 0; level < kLevels; ++level) {
        const CView entries = resources.From(folder);
        const int entryCount = entries.Get16(12) + entries.Get16(14);
        std::optional<uint32_t> found;
        for (int i = 0; i < entryCount && !found; ++i) {
            const uint64_t entry = 16 + static_cast<uint64_t>(i) * 8;
            if (level > 0 || entries.Get32(entry) == type) found = entries.Get32(entry + 4);
        }
        if (!found || ((*found & kIsFolder) != 0) != (level < kLevels - 1)) return CView("");
        folder = *found & ~kIsFolder;
    }
    const CView entry = resources.From(folder);
    return at(entry.Get32(0)).Part(0, entry.Get32(4));
}

// Version data is a tree of blocks: length, length of the value, its kind, a name, the value and further blocks, each
// beginning at a multiple of four bytes.
struct Block {
    std::string name;
    CView value{""};
    CView children{""};
    uint64_t bytes = 0;  // to the next one
};

constexpr uint64_t RoundUp(uint64_t at) {
    return (at + 3) & ~uint64_t{3};
}

std::vector<Block> ReadBlocks(const CView& data) {
    constexpr uint64_t kHeaderBytes = 6;
    std::vector<Block> out;
    for (uint64_t at = 0; data.Get16(at) > kHeaderBytes;) {
        const CView whole = data.Part(at, data.Get16(at));
        const std::u16string name = whole.From(kHeaderBytes).WideText();
        const uint64_t value = RoundUp(kHeaderBytes + (name.size() + 1) * 2);
        const bool isText = whole.Get16(4) != 0;
        const uint64_t valueBytes = uint64_t{whole.Get16(2)} * (isText ? 2 : 1);
        out.push_back({platform::TextFromUtf16(name), whole.Part(value, valueBytes),
                       whole.From(RoundUp(value + valueBytes)), RoundUp(data.Get16(at))});
        at += out.back().bytes;
    }
    return out;
}

constexpr uint32_t kVersionType = 16;

std::vector<Texts> ReadVersionResource(const CView& file) {
    std::map<std::string, Texts> tables;  // by language and code page
    std::vector<std::string> order;
    for (const Block& root : ReadBlocks(FindResource(file, kVersionType))) {
        for (const Block& info : ReadBlocks(root.children)) {
            for (const Block& entry : ReadBlocks(info.children)) {
                if (info.name == "StringFileInfo") {
                    Texts& table = tables[ToLowerString(entry.name)];
                    for (const Block& text : ReadBlocks(entry.children)) {
                        table.emplace(ToLowerString(text.name), platform::TextFromUtf16(text.value.WideText()));
                    }
                }
                for (uint64_t at = 0; entry.name == "Translation" && at + 4 <= entry.value.Size(); at += 4) {
                    order.push_back(FormatString("%04x%04x", entry.value.Get16(at), entry.value.Get16(at + 2)));
                }
            }
        }
        break;
    }
    std::vector<Texts> out;
    for (const std::string& language : order) out.push_back(tables[language]);
    return out;
}

// Takes the number before the first dot off the text.
long TakeVersionPart(std::string_view& text) {
    const std::string part(text.substr(0, text.find('.')));
    text.remove_prefix(std::min(part.size() + 1, text.size()));
    return std::strtol(part.c_str(), nullptr, 10);
}

CFileVersionInfo::Version VersionOfText(std::string_view text) {
    CFileVersionInfo::Version version;
    for (uint16_t& part : version) part = static_cast<uint16_t>(TakeVersionPart(text));
    return version;
}

// Two words, each with the higher number in its upper half.
CFileVersionInfo::Version VersionAt(const CView& data, uint64_t at) {
    return {data.Get16(at + 2), data.Get16(at), data.Get16(at + 6), data.Get16(at + 4)};
}

}  // namespace

bool CGetFileVersion::Load(const std::string& file) {
    const std::optional<std::vector<Texts>> own = ReadNote(file);
    languages_ = own ? *own : ReadVersionResource(CView(platform::ReadWholeFile(file).value_or("")));
    return !languages_.empty();
}

std::string CGetFileVersion::GetString(const std::string& name) const {
    for (const auto& texts : languages_) {
        const auto found = texts.find(ToLowerString(name));
        if (found != texts.end()) return found->second;
    }
    return "";
}

int CompareVersions(std::string_view a, std::string_view b) {
    while (!a.empty() || !b.empty()) {
        const long first = TakeVersionPart(a), second = TakeVersionPart(b);
        if (first != second) return first < second ? -1 : 1;
    }
    return 0;
}

bool CFileVersionInfo::Open(const std::string& file) {
    *this = {.fileName = file};
    const std::optional<std::vector<Texts>> own = ReadNote(fileName);
    const std::string content = own ? "" : platform::ReadWholeFile(fileName).value_or("");
    const std::vector<Texts> languages = own ? *own : ReadVersionResource(CView(content));
    if (!languages.empty()) texts = languages.front();
    companyName = QueryString("CompanyName");
    productName = QueryString("ProductName");
    fileDescription = QueryString("FileDescription");

    constexpr uint32_t kFixedInfoMark = 0xFEEF04BD;
    const std::vector<Block> roots = ReadBlocks(FindResource(CView(content), kVersionType));
    if (roots.empty() || roots.front().value.Get32(0) != kFixedInfoMark) {
        fileVersion = VersionOfText(QueryString("FileVersion"));
        productVersion = VersionOfText(QueryString("ProductVersion"));
        return !texts.empty();
    }
    const CView& fixed = roots.front().value;
    fileVersion = VersionAt(fixed, 8);
    productVersion = VersionAt(fixed, 16);
    fileFlags = fixed.Get32(28);
    fileOS = fixed.Get32(32);
    fileType = fixed.Get32(36);
    fileSubtype = fixed.Get32(40);
    return true;
}

std::string CFileVersionInfo::QueryString(const std::string& name) const {
    const auto found = texts.find(ToLowerString(name));
    return found != texts.end() ? found->second : "";
}
