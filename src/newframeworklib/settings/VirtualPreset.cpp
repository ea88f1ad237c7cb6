#include "newframeworklib/settings/VirtualPreset.h"

#include <algorithm>
#include <atomic>
#include <charconv>
#include <cstring>
#include <optional>

#include "newframeworklib/NfLog.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kMaxBadFiles = 9;
constexpr int kMaxNesting = 256;  // what walks through sections inside each other calls itself for each of them
constexpr const char* kHexDigits = "0123456789ABCDEF";

std::string Text(const char* text) {
    return text ? text : "";
}

int ReadInt(const std::string& text, int defaultValue) {
    const std::string trimmed = TrimmedCopy(text);
    int value = defaultValue;
    std::from_chars(trimmed.data() + (trimmed.starts_with('+') ? 1 : 0), trimmed.data() + trimmed.size(), value);
    return value;
}

// --- Names: characters that would be read as something else are written as "%" and two digits ------------------------

void AppendCoded(std::string& out, char c) {
    const auto byte = static_cast<unsigned char>(c);
    out += {'%', kHexDigits[byte >> 4], kHexDigits[byte & 15]};
}

std::string EncodeName(const std::string& name, std::string_view special) {
    std::string out;
    for (const char c : name) {
        if (special.find(c) != std::string_view::npos) {
            AppendCoded(out, c);
        } else {
            out += c;
        }
    }
    return out;
}

std::string EncodeSectionName(const std::string& name) {
    return EncodeName(name, "[]%\r\n");
}

std::string EncodeKey(const std::string& key) {
    std::string out = EncodeName(key, "=%\r\n");
    if (out.starts_with('[') || out.starts_with(';')) {
        std::string first;
        AppendCoded(first, out[0]);
        out.replace(0, 1, first);
    }
    if (out.ends_with('*')) {
        out.pop_back();
        AppendCoded(out, '*');
    }
    return out;
}

std::string DecodeName(std::string_view name) {
    std::string out;
    for (size_t i = 0; i < name.size(); ++i) {
        const bool isCoded =
            name[i] == '%' && i + 2 < name.size() && HexDigit(name[i + 1]) >= 0 && HexDigit(name[i + 2]) >= 0;
        out += isCoded ? static_cast<char>(HexDigit(name[i + 1]) * 16 + HexDigit(name[i + 2])) : name[i];
        if (isCoded) i += 2;
    }
    return out;
}

// --- Values: only those of several lines are escaped, so that paths stay readable ------------------------------------

void AppendItem(std::string& out, const std::string& key, const std::string& value) {
    out += EncodeKey(key);
    if (value.find_first_of("\r\n") == std::string::npos) {
        out += "=" + value;
        return;
    }
    out += "*=";
    for (const char c : value) {
        if (c == '\\') {
            out += "\\\\";
        } else if (c == '\n') {
            out += "\\n";
        } else if (c == '\r') {
            out += "\\r";
        } else {
            out += c;
        }
    }
}

// Of a line "key=value" or "key*=value"; empty for any other.
std::string ReadKey(std::string_view line, bool& isEscaped) {
    const size_t equals = line.starts_with(';') ? std::string_view::npos : line.find('=');
    if (equals == std::string_view::npos) return {};
    std::string_view name = line.substr(0, equals);
    isEscaped = name.ends_with('*');
    if (isEscaped) name.remove_suffix(1);
    return DecodeName(TrimmedCopy(name));
}

std::string DecodeValue(std::string_view value) {
    std::string out;
    for (size_t i = 0; i < value.size(); ++i) {
        if (value[i] != '\\' || i + 1 == value.size()) {
            out += value[i];
            continue;
        }
        const char code = value[++i];
        out += code == 'n' ? '\n' : code == 'r' ? '\r' : code;
    }
    return out;
}

// As it is, unless it would be taken for UTF-8 when it is read.
std::string LineOfFile(const std::string& text) {
    return platform::TextFromOutside(text) == text ? text : platform::TextForOutside(text);
}

}  // namespace

// --- Items -----------------------------------------------------------------------------------------------------------

std::string CVirtualPreset_item::GetValueText(const CVirtualPreset_item* item) {
    if (!item) return {};
    const CVirtualPreset_file::Guard guard(item->file_.lock_);
    const_cast<CVirtualPreset_item*>(item)->FetchBoundInt();
    return item->text_;
}

int CVirtualPreset_item::GetInt(const CVirtualPreset_item* item, int defaultValue) {
    return ReadInt(GetValueText(item), defaultValue);
}

void CVirtualPreset_item::SetValue(CVirtualPreset_item* item, const std::string& text) {
    if (!item) return;
    const CVirtualPreset_file::Guard guard(item->file_.lock_);
    item->FetchBoundInt();
    const std::string value = text.c_str();  // a zero byte would make the whole file unreadable
    if (item->text_ == value) return;
    item->text_ = value;
    if (item->boundInt_) {
        std::atomic_ref<int32_t>(*item->boundInt_).store(ReadInt(value, 0));
    }
    item->file_.MarkDirty();
}

void CVirtualPreset_item::SetInt(CVirtualPreset_item* item, int value) {
    SetValue(item, std::to_string(value));
}

void CVirtualPreset_item::SetBinary(CVirtualPreset_item* item, const void* bytes, int n) {
    std::string text;
    text.reserve(static_cast<size_t>(std::max(n, 0)) * 2);
    for (int i = 0; i < n; ++i) {
        const uint8_t byte = static_cast<const uint8_t*>(bytes)[i];
        text += {kHexDigits[byte >> 4], kHexDigits[byte & 15]};
    }
    SetValue(item, text);
}

bool CVirtualPreset_item::GetBinary(const CVirtualPreset_item* item, void* bytes, int n) {
    const std::string text = GetValueText(item);
    if (!item || n < 0 || text.size() != static_cast<size_t>(n) * 2) return false;
    if (std::any_of(text.begin(), text.end(), [](char c) { return HexDigit(c) < 0; })) return false;
    for (size_t i = 0; i < static_cast<size_t>(n); ++i) {
        static_cast<uint8_t*>(bytes)[i] = static_cast<uint8_t>(HexDigit(text[2 * i]) * 16 + HexDigit(text[2 * i + 1]));
    }
    return true;
}

std::string CVirtualPreset_item::GetValueOr(CVirtualPreset_SectionContainer* container, const char* key,
                                            const char* defaultText) {
    return container ? GetValueText(container->FindOrAddItemWith(key, defaultText)) : Text(defaultText);
}

int32_t* CVirtualPreset_item::BindInt() {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    if (!boundInt_) {
        boundInt_ = std::make_unique<int32_t>(GetInt(this));
        file_.boundItems_.push_back(this);
    }
    return boundInt_.get();
}

void CVirtualPreset_item::FetchBoundInt() {
    if (!boundInt_) return;
    const int32_t value = std::atomic_ref<int32_t>(*boundInt_).load();
    if (value == ReadInt(text_, 0)) return;
    text_ = std::to_string(value);
    file_.MarkDirty();
}

// --- Sections --------------------------------------------------------------------------------------------------------

CVirtualPreset_SectionContainer::~CVirtualPreset_SectionContainer() = default;

CVirtualPreset_section* CVirtualPreset_SectionContainer::FindSection(const char* name) {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    const auto found = allSections_.find(ToLowerString(Text(name)));
    if (found == allSections_.end()) return nullptr;
    CVirtualPreset_section* const section = found->second.get();
    return std::find(sections_.begin(), sections_.end(), section) != sections_.end() ? section : nullptr;
}

CVirtualPreset_section* CVirtualPreset_SectionContainer::FindOrAddSection(const char* name) {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    if (CVirtualPreset_section* const section = FindSection(name)) return section;
    auto& known = allSections_[ToLowerString(Text(name))];
    if (!known) known = std::make_unique<CVirtualPreset_section>(file_, Text(name));
    sections_.push_back(known.get());
    file_.MarkDirty();
    return known.get();
}

int CVirtualPreset_SectionContainer::GetSectionCount() {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    return static_cast<int>(sections_.size());
}

CVirtualPreset_section* CVirtualPreset_SectionContainer::GetSection(int i) {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    return i >= 0 && i < static_cast<int>(sections_.size()) ? sections_[static_cast<size_t>(i)] : nullptr;
}

CVirtualPreset_item* CVirtualPreset_SectionContainer::FindItem(const char* key) {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    const auto found = allItems_.find(ToLowerString(TrimmedCopy(Text(key))));
    return found != allItems_.end() && found->second->isPresent_ ? found->second.get() : nullptr;
}

CVirtualPreset_item* CVirtualPreset_SectionContainer::FindOrAddItem(const char* key) {
    return FindOrAddItemWith(key, "");
}

CVirtualPreset_item* CVirtualPreset_SectionContainer::FindOrAddItemWith(const char* key, const char* defaultText) {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    if (CVirtualPreset_item* const item = FindItem(key)) return item;
    // Below the last line with something in it, so that blank lines go on separating sections.
    size_t line = lines_.size();
    while (line > 0 && !lines_[line - 1].item && TrimmedCopy(lines_[line - 1].verbatim).empty()) --line;
    CVirtualPreset_item& item = AddItem(TrimmedCopy(Text(key)), line);
    CVirtualPreset_item::SetValue(&item, Text(defaultText));
    file_.MarkDirty();
    return &item;
}

CVirtualPreset_item* CVirtualPreset_SectionContainer::FindOrAddItemWith(const char* key, int defaultValue) {
    return FindOrAddItemWith(key, std::to_string(defaultValue).c_str());
}

CVirtualPreset_item& CVirtualPreset_SectionContainer::AddItem(const std::string& key, size_t line) {
    auto& known = allItems_[ToLowerString(key)];
    if (!known) known = std::make_unique<CVirtualPreset_item>(file_, key);
    known->isPresent_ = true;
    lines_.insert(lines_.begin() + static_cast<std::ptrdiff_t>(line), Line{known.get(), {}});
    return *known;
}

int CVirtualPreset_SectionContainer::GetItemCount() {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    return static_cast<int>(std::count_if(lines_.begin(), lines_.end(), [](const Line& line) { return line.item; }));
}

CVirtualPreset_item* CVirtualPreset_SectionContainer::GetItem(int i) {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    for (const Line& line : lines_) {
        if (line.item && i-- == 0) return line.item;
    }
    return nullptr;
}

void CVirtualPreset_SectionContainer::RemoveItem(const char* key) {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    CVirtualPreset_item* const item = FindItem(key);
    if (!item) return;
    item->isPresent_ = false;
    // A second line of this key would count from the next reading on.
    std::erase_if(lines_, [item](const Line& line) {
        bool isEscaped = false;
        return line.item ? line.item == item : EqualNoCase(ReadKey(line.verbatim, isEscaped), item->key_);
    });
    file_.MarkDirty();
}

void CVirtualPreset_SectionContainer::RemoveAll() {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    if (lines_.empty() && sections_.empty()) return;
    Forget();
    file_.MarkDirty();
}

void CVirtualPreset_SectionContainer::RemoveAllSections() {
    const CVirtualPreset_file::Guard guard(file_.lock_);
    if (sections_.empty()) return;
    for (CVirtualPreset_section* const section : sections_) section->Forget();
    sections_.clear();
    file_.MarkDirty();
}

void CVirtualPreset_SectionContainer::Forget() {
    for (const Line& line : lines_) {
        if (line.item) line.item->isPresent_ = false;
    }
    lines_.clear();
    for (CVirtualPreset_section* const section : sections_) section->Forget();
    sections_.clear();
}

// --- Files: reading --------------------------------------------------------------------------------------------------

void CVirtualPreset_file::ConstructEmpty() {
    ConstructFromPath("");
}

void CVirtualPreset_file::ConstructFromPath(const char* path) {
    const Guard guard(lock_);
    Forget();
    path_ = Text(path);
    isUnreadable_ = false;
    changeTime_ = 0;
}

bool CVirtualPreset_file::Load() {
    const Guard guard(lock_);
    Forget();
    changeTime_ = 0;
    isUnreadable_ = false;
    if (path_.empty() || !platform::FileExists(path_)) return false;
    const std::optional<std::string> text = platform::ReadWholeFile(path_, kMaxBytes);
    if (text && Parse(*text)) return true;
    Forget();
    changeTime_ = 0;
    isUnreadable_ = true;
    NfLog(kLogError, "Settings file \"%s\" cannot be read; it will be kept as \"%s.bad\"", path_.c_str(),
          path_.c_str());
    return false;
}

bool CVirtualPreset_file::LoadFromMemory(const char* text, int length) {
    const Guard guard(lock_);
    Forget();
    MarkDirty();
    if (text && length >= 0 && length <= kMaxBytes && Parse({text, static_cast<size_t>(length)})) return true;
    Forget();
    return false;
}

bool CVirtualPreset_file::Parse(std::string_view bytes) {
    const std::string content = platform::DropByteOrderMark(bytes);
    std::string_view text = content;
    if (text.find('\0') != std::string_view::npos) return false;
    const uint32_t changeTime = changeTime_;
    CVirtualPreset_SectionContainer* section = this;
    while (!text.empty()) {
        const size_t end = text.find('\n');
        std::string line = platform::TextFromOutside(text.substr(0, end));
        text = end == std::string_view::npos ? std::string_view() : text.substr(end + 1);
        if (line.ends_with('\r')) line.pop_back();
        if (line.starts_with('[')) {
            if (std::count(line.begin(), line.end(), ']') > kMaxNesting) return false;
            section = OpenSection(line);
            if (!section) return false;
        } else {
            ParseLine(*section, line);
        }
    }
    changeTime_ = changeTime;
    return true;
}

CVirtualPreset_SectionContainer* CVirtualPreset_file::OpenSection(std::string_view header) {
    CVirtualPreset_SectionContainer* section = this;
    while (header.starts_with('[')) {
        const size_t end = header.find(']');
        if (end == std::string_view::npos) return nullptr;
        section = section->FindOrAddSection(DecodeName(header.substr(1, end - 1)).c_str());
        header.remove_prefix(end + 1);
    }
    return section;
}

void CVirtualPreset_file::ParseLine(CVirtualPreset_SectionContainer& section, std::string_view line) {
    bool isEscaped = false;
    const std::string key = ReadKey(line, isEscaped);
    // Of equal keys the first counts.
    if (key.empty() || section.FindItem(key.c_str())) {
        section.lines_.push_back({nullptr, std::string(line)});
        return;
    }
    const std::string_view value = line.substr(line.find('=') + 1);
    CVirtualPreset_item& item = section.AddItem(key, section.lines_.size());
    CVirtualPreset_item::SetValue(&item, isEscaped ? DecodeValue(value) : std::string(value));
}

// --- Files: writing --------------------------------------------------------------------------------------------------

std::string CVirtualPreset_file::GetText() {
    const Guard guard(lock_);
    FetchBoundInts();
    std::string out;
    const auto append = [&out](auto& self, const CVirtualPreset_SectionContainer& container,
                               const std::string& header) -> void {
        if (!header.empty() && (!container.lines_.empty() || container.sections_.empty())) {
            out += LineOfFile(header) + "\r\n";
        }
        for (const Line& line : container.lines_) {
            std::string text = line.verbatim;
            if (line.item) AppendItem(text, line.item->key_, line.item->text_);
            out += LineOfFile(text) + "\r\n";
        }
        for (const CVirtualPreset_section* const section : container.sections_) {
            self(self, *section, header + "[" + EncodeSectionName(section->GetName()) + "]");
        }
    };
    append(append, *this, "");
    return out;
}

int CVirtualPreset_file::WriteToMemory(char* buffer, int size) {
    const std::string text = GetText();
    if (static_cast<int64_t>(text.size()) > size) return 0;
    std::memcpy(buffer, text.data(), text.size());
    return static_cast<int>(text.size());
}

void CVirtualPreset_file::MarkDirty() {
    if (changeTime_ != 0) return;
    changeTime_ = platform::TickCount();
    if (changeTime_ == 0) changeTime_ = 1;
}

void CVirtualPreset_file::FetchBoundInts() {
    for (CVirtualPreset_item* const item : boundItems_) {
        if (item->isPresent_) item->FetchBoundInt();
    }
}

bool CVirtualPreset_file::IsDirty() {
    return GetChangeTime() != 0;
}

uint32_t CVirtualPreset_file::GetChangeTime() {
    const Guard guard(lock_);
    FetchBoundInts();
    return changeTime_;
}

// An earlier one that was kept is kept on.
bool CVirtualPreset_file::PutAside() {
    for (int i = 1; i <= kMaxBadFiles; ++i) {
        const std::string name = path_ + ".bad" + (i > 1 ? std::to_string(i) : "");
        if (platform::RenameFile(path_, name, i == kMaxBadFiles)) return true;
    }
    return false;
}

bool CVirtualPreset_file::Save() {
    const Guard guard(lock_);
    if (!IsDirty()) return true;
    if (path_.empty()) return false;
    if (isUnreadable_ && platform::FileExists(path_) && !PutAside()) return false;
    isUnreadable_ = false;
    if (!SaveCopy(path_.c_str())) return false;
    changeTime_ = 0;
    return true;
}

bool CVirtualPreset_file::SaveCopy(const char* path) {
    const std::string text = GetText();
    const bool isNew = !platform::FileExists(path);
    if (isNew && !platform::MakePrivateFile(path)) return false;
    if (platform::WriteWholeFile(path, text)) return true;
    if (isNew && !platform::DeleteFile(path)) NfLog(kLogError, "Settings file \"%s\" is left empty", path);
    return false;
}

std::string CVirtualPreset_file::GetPath() const {
    const Guard guard(lock_);
    return path_;
}

std::string CVirtualPreset_file::GetFileName() const {
    return GetFileNamePart(GetPath());
}

CVirtualPreset_item* CVirtualPreset_file::FindItem(const char* section, const char* key) {
    const Guard guard(lock_);
    CVirtualPreset_section* const found = FindSection(section);
    return found ? found->FindItem(key) : nullptr;
}

CVirtualPreset_item* CVirtualPreset_file::FindOrAddItem(const char* section, const char* key) {
    const Guard guard(lock_);
    return FindOrAddSection(section)->FindOrAddItem(key);
}
