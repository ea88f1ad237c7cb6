#include "nfcommonlib/idle/system/settings/IniExchange.h"

#include <cstdlib>

#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

template <class Value>
void ReadInto(Value& value, const std::string& file, const char* section, const char* key) {
    if constexpr (std::integral<Value>) {
        ExchangeIniInt(IniMode::Read, section, key, value, file);
    } else if (const auto text = ReadProfileText(file, section, key)) {
        if constexpr (std::floating_point<Value>) {
            value = static_cast<Value>(std::atof(text->c_str()));
        } else {
            value = *text;
        }
    }
}

std::string TextOf(const std::string& text) {
    return text;
}
std::string TextOf(std::integral auto value) {
    return std::to_string(int{value});
}
std::string TextOf(std::floating_point auto value) {
    return FormatString("%f", double{value});
}

}  // namespace

bool ExchangeIniString(IniMode mode, const char* section, const char* key, std::string& value,
                       const std::string& file) {
    if (mode == IniMode::Write) return WriteProfileString(file, section, key, value.c_str());
    ReadInto(value, file, section, key);
    return true;
}

int ReadIniFileIntAndWrite(const char* section, const char* key, int& value, const std::string& file) {
    ExchangeIniInt(IniMode::Read, section, key, value, file);
    ExchangeIniInt(IniMode::Write, section, key, value, file);
    return value;
}

bool ExchangeWindowRect(platform::Rect& rect, const char* section, IniMode mode, bool derive) {
    return ExchangeWindowRectInFile(GetIniFile(), rect, section, mode, derive);
}

CBufferedINI::CBufferedINI(IniMode mode, std::string file, std::string section)
    : mode_(mode), file_(std::move(file)), section_(std::move(section)) {}

void CBufferedINI::Add(std::string key, Variable variable) {
    items_.push_back({std::move(key), variable});
}

bool CBufferedINI::Flush() {
    if (mode_ == IniMode::Read) ReadAll();
    const bool isDone = mode_ == IniMode::Read || WriteAll();
    items_.clear();
    return isDone;
}

void CBufferedINI::ReadAll() {
    for (const Item& item : items_) {
        std::visit([&](auto* value) { ReadInto(*value, file_, section_.c_str(), item.key.c_str()); }, item.variable);
    }
}

bool CBufferedINI::WriteAll() {
    ProfileEntries entries;
    for (const Item& item : items_) {
        entries.emplace_back(item.key, std::visit([](const auto* value) { return TextOf(*value); }, item.variable));
    }
    return WriteProfileSection(file_, section_, entries);
}
