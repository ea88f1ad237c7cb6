#include "platform/system/Registry.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <map>
#include <mutex>
#include <utility>

#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/text/Format.h"

// Each root has two files, one that lasts and one on a tmpfs. Both hold lines of "[key]" and "name=kind:value" and are
// always written whole, under one lock; readers need none. Only keys that were created stand there: their upper levels
// exist because something lies below them, so a volatile key does not make its parents volatile.
namespace platform {
namespace {

std::string Lower(std::string_view text) {
    std::string out(text);
    for (char& c : out) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
    return out;
}

// Names in any case find the same entry; the name given first is kept.
struct NamedValue {
    std::string name;
    RegistryValue value;
};
struct StoredKey {
    std::string path;
    std::map<std::string, NamedValue> values;
};
using Store = std::map<std::string, StoredKey>;

std::string Escape(std::string_view text, std::string_view special) {
    std::string out;
    for (const char c : text) {
        const bool isSpecial = static_cast<unsigned char>(c) < 0x20 || c == '%' || special.find(c) != special.npos;
        out += isSpecial ? FormatText("%%%02X", static_cast<unsigned char>(c)) : std::string(1, c);
    }
    return out;
}

std::string FromHex(std::string_view digits) {
    std::string out;
    for (size_t i = 0; i + 2 <= digits.size(); i += 2) {
        unsigned byte = 0;
        std::from_chars(digits.data() + i, digits.data() + i + 2, byte, 16);
        out += static_cast<char>(byte);
    }
    return out;
}

std::string Unescape(std::string_view text) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        const bool isEscaped = text[i] == '%' && i + 2 < text.size();
        out += isEscaped ? FromHex(text.substr(i + 1, 2)) : std::string(1, text[i]);
        if (isEscaped) i += 2;
    }
    return out;
}

struct ValueWriter {
    std::string operator()(uint32_t number) const { return "dword:" + std::to_string(number); }
    std::string operator()(uint64_t number) const { return "qword:" + std::to_string(number); }
    std::string operator()(const std::string& text) const { return "text:" + Escape(text, ""); }
    std::string operator()(const std::vector<std::string>& list) const {
        std::string out = "list:";
        for (const std::string& text : list) out += Escape(text, "|") + '|';
        return out;
    }
    std::string operator()(const std::vector<uint8_t>& bytes) const {
        std::string out = "bytes:";
        for (const uint8_t byte : bytes) out += FormatText("%02x", byte);
        return out;
    }
};

template <class Number>
Number ParseNumber(std::string_view text) {
    Number number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

std::optional<RegistryValue> ParseValue(std::string_view kind, std::string_view text) {
    if (kind == "dword") return ParseNumber<uint32_t>(text);
    if (kind == "qword") return ParseNumber<uint64_t>(text);
    if (kind == "text") return Unescape(text);
    if (kind == "list") {
        std::vector<std::string> list;
        for (size_t end; (end = text.find('|')) != text.npos; text.remove_prefix(end + 1)) {
            list.push_back(Unescape(text.substr(0, end)));
        }
        return list;
    }
    if (kind == "bytes") {
        const std::string bytes = FromHex(text);
        return std::vector<uint8_t>(bytes.begin(), bytes.end());
    }
    return {};
}

void ParseLine(std::string_view line, Store& store, StoredKey*& key) {
    if (line.starts_with('[') && line.ends_with(']')) {
        const std::string path = Unescape(line.substr(1, line.size() - 2));
        key = &store[Lower(path)];
        key->path = path;
        return;
    }
    const size_t nameEnd = line.find('=');
    const size_t kindEnd = line.find(':', std::min(nameEnd, line.size()));
    if (!key || kindEnd == line.npos) return;
    auto value = ParseValue(line.substr(nameEnd + 1, kindEnd - nameEnd - 1), line.substr(kindEnd + 1));
    const std::string name = Unescape(line.substr(0, nameEnd));
    if (value) key->values[Lower(name)] = {name, std::move(*value)};
}

// None when the file is there but cannot be read: then it must not be written either.
std::optional<Store> Load(const std::string& file) {
    const auto content = ReadWholeFile(file);
    if (!content) return LastError() == kErrorFileNotFound ? std::optional<Store>(Store()) : std::nullopt;
    Store store;
    StoredKey* key = nullptr;
    std::string_view rest = *content;
    for (size_t end; (end = rest.find('\n')) != rest.npos; rest.remove_prefix(end + 1)) {
        ParseLine(rest.substr(0, end), store, key);
    }
    return store;
}

bool Save(const std::string& file, const Store& store) {
    std::string out;
    for (const auto& [id, key] : store) {
        out += '[' + Escape(key.path, "") + "]\n";
        for (const auto& [valueId, value] : key.values) {
            out += Escape(value.name, "=[") + '=' + std::visit(ValueWriter(), value.value) + '\n';
        }
    }
    return WriteWholeFile(file, out);
}

struct Folders {
    std::string lasting, passing;
};

std::mutex foldersMutex;
Folders chosenFolders;

Folders GetFolders() {
    const std::scoped_lock lock(foldersMutex);
    if (chosenFolders.lasting.empty()) {
        const std::string lasting = UsesStationFolders() ? "/var/lib/corvex" : UserDataFolder() + "/corvex";
        chosenFolders.lasting = lasting + "/registry";
    }
    return {chosenFolders.lasting,
            chosenFolders.passing.empty() ? RuntimeFolder() + "/registry" : chosenFolders.passing};
}

// All keys of a root.
class CRoot {
public:
    enum Lifetime { Lasting, Passing };

    explicit CRoot(RegistryRoot root) {
        const Folders folders = GetFolders();
        const std::string name = root == RegistryRoot::LocalMachine ? "/machine" : "/user";
        parts_[Lasting].file = folders.lasting + name;
        parts_[Passing].file = folders.passing + name;
    }

    const std::string& GetLockName() const { return parts_[Passing].file; }

    bool MakeStoreFolders() const {
        return std::all_of(parts_.begin(), parts_.end(),
                           [](const Part& part) { return MakeFolders(part.file.substr(0, part.file.rfind('/'))); });
    }

    bool LoadAll() {
        for (Part& part : parts_) {
            auto store = Load(part.file);
            if (!store) return false;
            part.store = std::move(*store);
        }
        return true;
    }

    bool SaveChanged() const {
        return std::all_of(parts_.begin(), parts_.end(),
                           [](const Part& part) { return !part.isChanged || Save(part.file, part.store); });
    }

    StoredKey* Find(const std::string& id) {
        for (Part& part : parts_) {
            const auto found = part.store.find(id);
            if (found != part.store.end()) return &found->second;
        }
        return nullptr;
    }

    // Also true when only keys below it were created.
    bool Exists(const std::string& id) const {
        return std::any_of(parts_.begin(), parts_.end(), [&](const Part& part) {
            const auto below = part.store.lower_bound(id + '\\');
            return part.store.contains(id) || (below != part.store.end() && below->first.starts_with(id + '\\'));
        });
    }

    StoredKey& Create(const std::string& id, const std::string& path, bool isVolatile) {
        if (StoredKey* key = Find(id)) return *key;
        const bool isPassing = IsBelowPassing(id) || (isVolatile && !Exists(id));
        Part& part = parts_[isPassing ? Passing : Lasting];
        part.isChanged = true;
        StoredKey& key = part.store[id];
        key.path = path;
        return key;
    }

    void MarkChanged(const std::string& id) {
        for (Part& part : parts_) part.isChanged = part.isChanged || part.store.contains(id);
    }

    void RemoveTree(const std::string& id) {
        for (Part& part : parts_) {
            const size_t removed = std::erase_if(
                part.store, [&](const auto& entry) { return entry.first == id || entry.first.starts_with(id + '\\'); });
            part.isChanged = part.isChanged || removed > 0;
        }
    }

    // Names of the next level below a key, without doubles.
    std::vector<std::string> ListBelow(const std::string& id) const {
        const std::string start = id.empty() ? id : id + '\\';
        std::map<std::string, std::string> names;
        for (const Part& part : parts_) {
            for (auto at = part.store.lower_bound(start); at != part.store.end(); ++at) {
                if (!at->first.starts_with(start)) break;
                const std::string name = at->second.path.substr(start.size());
                const std::string level = name.substr(0, name.find('\\'));
                if (!level.empty()) names.try_emplace(Lower(level), level);
            }
        }
        std::vector<std::string> out;
        for (const auto& entry : names) out.push_back(entry.second);
        return out;
    }

private:
    struct Part {
        std::string file;
        Store store;
        bool isChanged = false;
    };

    bool IsBelowPassing(std::string id) const {
        for (size_t end; (end = id.rfind('\\')) != id.npos;) {
            id.resize(end);
            if (parts_[Passing].store.contains(id)) return true;
        }
        return false;
    }

    std::array<Part, 2> parts_;
};

std::string CleanPath(const RegistryKey& key) {
    std::string path = key.path;
    while (path.ends_with('\\')) path.pop_back();
    return path;
}

template <class Reader>
auto ReadRoot(const RegistryKey& key, Reader reader) {
    CRoot root(key.root);
    root.LoadAll();
    return reader(root, Lower(CleanPath(key)));
}

// One change at a time in the whole system.
template <class Change>
bool ChangeRoot(const RegistryKey& key, Change change) {
    CRoot root(key.root);
    if (!root.MakeStoreFolders()) return false;
    const CFileLock lock(root.GetLockName());
    return root.LoadAll() && change(root, Lower(CleanPath(key))) && root.SaveChanged();
}

bool Missing() {
    SetLastError(kErrorFileNotFound);
    return false;
}

}  // namespace

bool CreateRegistryKey(const RegistryKey& key, bool isVolatile) {
    return ChangeRoot(key, [&](CRoot& root, const std::string& id) {
        root.Create(id, CleanPath(key), isVolatile);
        return true;
    });
}

bool RegistryKeyExists(const RegistryKey& key) {
    return ReadRoot(key, [](CRoot& root, const std::string& id) { return root.Exists(id); });
}

bool DeleteRegistryKey(const RegistryKey& key) {
    return ChangeRoot(key, [](CRoot& root, const std::string& id) {
        if (id.empty() || !root.Exists(id)) return Missing();
        root.RemoveTree(id);
        return true;
    });
}

std::optional<RegistryValue> ReadRegistryValue(const RegistryKey& key, std::string_view name) {
    return ReadRoot(key, [&](CRoot& root, const std::string& id) -> std::optional<RegistryValue> {
        const StoredKey* stored = root.Find(id);
        if (!stored) return {};
        const auto value = stored->values.find(Lower(name));
        return value == stored->values.end() ? std::nullopt : std::optional(value->second.value);
    });
}

bool WriteRegistryValue(const RegistryKey& key, std::string_view name, const RegistryValue& value) {
    return ChangeRoot(key, [&](CRoot& root, const std::string& id) {
        if (!root.Exists(id)) return Missing();
        auto& values = root.Create(id, CleanPath(key), false).values;
        auto [entry, isNew] = values.try_emplace(Lower(name), NamedValue{std::string(name), value});
        if (!isNew && entry->second.value == value) return true;  // spares the medium
        entry->second.value = value;
        root.MarkChanged(id);
        return true;
    });
}

bool DeleteRegistryValue(const RegistryKey& key, std::string_view name) {
    return ChangeRoot(key, [&](CRoot& root, const std::string& id) {
        StoredKey* stored = root.Find(id);
        if (!stored || stored->values.erase(Lower(name)) == 0) return Missing();
        root.MarkChanged(id);
        return true;
    });
}

std::vector<std::string> ListRegistryKeys(const RegistryKey& key) {
    return ReadRoot(key, [](CRoot& root, const std::string& id) { return root.ListBelow(id); });
}

std::vector<std::string> ListRegistryValues(const RegistryKey& key) {
    return ReadRoot(key, [](CRoot& root, const std::string& id) {
        std::vector<std::string> names;
        if (const StoredKey* stored = root.Find(id)) {
            for (const auto& entry : stored->values) names.push_back(entry.second.name);
        }
        return names;
    });
}

void SetRegistryFolders(const std::string& lasting, const std::string& volatileFolder) {
    const std::scoped_lock lock(foldersMutex);
    chosenFolders = {lasting, volatileFolder};
}

}  // namespace platform
