#include "nfgpio/tasks/TaskStore.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace nfgpio {
namespace {

constexpr char kExtension[] = ".task";
constexpr size_t kLongestName = 64;

}  // namespace

CTaskStore::CTaskStore(const std::string& folder, int maxBytes) : maxBytes_(maxBytes), files_(folder.c_str()) {
    (void)platform::MakeFolders(folder);  // without it the list is empty, and storing a script says that it failed
    Refresh();
}

bool CTaskStore::IsValidName(std::string_view name) {
    const auto isAllowed = [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || IsDigit(c) || c == ' ' || c == '_' || c == '-';
    };
    return !name.empty() && name.size() <= kLongestName && std::ranges::all_of(name, isAllowed);
}

bool CTaskStore::Refresh() {
    std::vector<std::string> names;
    for (const platform::FileInfo& file : platform::ListFolder(files_.GetFolder())) {
        if (!file.isFolder && WildcardMatchNoCase("?*.task", file.name)) names.push_back(StripExtension(file.name));
    }
    SortStringList(names);
    if (names == GetNames()) return false;
    for (const std::string& name : names) files_.OpenFile((name + kExtension).c_str());
    const std::scoped_lock lock(mutex_);
    names_ = std::move(names);
    return true;
}

std::vector<std::string> CTaskStore::GetNames() const {
    const std::scoped_lock lock(mutex_);
    return names_;
}

std::optional<std::string> CTaskStore::Find(const std::string& name) const {
    const std::scoped_lock lock(mutex_);
    const auto found = std::ranges::find_if(names_, [&](const std::string& known) { return EqualNoCase(known, name); });
    return found != names_.end() ? std::optional(*found) : std::nullopt;
}

std::string CTaskStore::PathOf(const std::string& name) const {
    return files_.GetFolder() + name + kExtension;
}

std::optional<std::string> CTaskStore::Read(const std::string& name) const {
    const std::optional<std::string> known = Find(name);
    auto script = known ? platform::ReadWholeFile(PathOf(*known), maxBytes_) : std::nullopt;
    if (script) script = platform::TextFromOutside(platform::DropByteOrderMark(*script));
    return script;
}

bool CTaskStore::Write(const std::string& name, const std::string& utf8) {
    return IsValidName(name) && std::ssize(utf8) <= maxBytes_ &&
           platform::WriteWholeFile(PathOf(Find(name).value_or(name)), utf8);
}

bool CTaskStore::Delete(const std::string& name) {
    const std::optional<std::string> known = Find(name);
    return known && platform::DeleteFile(PathOf(*known));
}

}  // namespace nfgpio
