#include "nfprocbase/access/NfPbAccess.h"

#include <algorithm>
#include <functional>
#include <optional>

#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/life/Commands.h"
#include "nftcpweb/NfHttp.h"
#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr size_t kLongestLine = 254;
constexpr size_t kMostLevels = 32;  // bits of a parameter's mask
constexpr uint32_t kClosedClasses = 3, kHiddenFromWeb = 4;
constexpr const char* kLocalhostEntry = "127.0.0.1/255.255.255.255";

void Warn(const CNfPbProcess& process, const std::string& text) {
    if (process.log) process.log->Log(kLogWarning, "%s", text.c_str());
}

std::vector<std::string> ReadLines(const std::string& path) {
    constexpr uint64_t kLargestFile = 4 << 20;
    std::vector<std::string> lines;
    const std::string text = platform::DropByteOrderMark(platform::ReadWholeFile(path, kLargestFile).value_or(""));
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        lines.push_back(CutAtChar(text.substr(start, std::min(end - start, kLongestLine)), '\r'));
        start = end + 1;
    }
    return lines;
}

std::vector<std::string> SplitTitles(const std::string& line) {
    std::vector<std::string> fields = SplitCommaList(TrimmedCopy(line));
    std::erase(fields, "");
    return fields;
}

// What a file may switch off for each parameter, and how it stands.
struct AccessFile {
    std::string path;
    std::function<bool(const CNfParameter&)> isListed;
    std::function<bool(const CNfParameter&)> isAllowed;
    std::function<void(CNfParameter&, bool)> allow;
};

// In a new template only what is closed from the start has a 0, such as the passwords of other levels.
void WriteFullList(const AccessFile& file, const CNfBuilder& tree, const std::vector<bool>& isListed) {
    std::string text;
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        const CNfParameter* const parameter = tree.GetParameter(i);
        if (!parameter || !isListed[static_cast<size_t>(i)]) continue;
        text += file.isAllowed(*parameter) ? "1 " : "0 ";
        text += parameter->GetLookupName() + "\n";
    }
    (void)platform::WriteWholeFile(file.path, text);  // what cannot be written stays as it was
}

void ApplyFile(const AccessFile& file, CNfBuilder& tree) {
    const std::vector<std::string> lines = ReadLines(file.path);
    if (lines.empty()) return;
    std::vector<bool> isListed;
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        const CNfParameter* const parameter = tree.GetParameter(i);
        isListed.push_back(parameter && file.isListed(*parameter));
    }
    const bool isTemplate = EqualNoCase(TrimmedCopy(lines.front()), "write_template");
    for (const std::string& line : lines) {
        if (isTemplate || line.size() < 3 || line[1] != ' ' || (line[0] != '0' && line[0] != '1')) continue;
        const std::string name = TrimmedCopy(platform::TextFromOutside(line.substr(2)));
        if (CNfParameter* const parameter = tree.FindParameterByLookupName(name.c_str())) {
            file.allow(*parameter, line[0] == '1');
        }
    }
    if (isTemplate || EqualNoCase(TrimmedCopy(lines.front()), "update_template")) {
        WriteFullList(file, tree, isListed);
    }
}

}  // namespace

// --- Levels and passwords --------------------------------------------------------------------------------------------

void CNfPbAccess::ReadCustomAccessLevels(CNfProductInfo& info) {
    levels_.clear();
    info.userNames.clear();
    for (const std::string& line : ReadLines(process_.GetFilePath("custom_access_levels.txt"))) {
        const std::vector<std::string> fields = SplitTitles(platform::TextFromOutside(line));
        if (fields.empty()) continue;
        if (levels_.size() == kMostLevels) {
            Warn(process_, FormatString("There can be %i custom access levels, the others are ignored",
                                        static_cast<int>(kMostLevels)));
            break;
        }
        Level level;
        level.key = MakeSafeFileNameLower(fields.front());
        // Its password and its file are known by the key.
        const auto isSame = [&level](const Level& other) { return other.key == level.key; };
        if (level.key == "http" || std::any_of(levels_.begin(), levels_.end(), isSame)) {
            Warn(process_, "Custom access level " + fields.front() + ": the name is taken");
            continue;
        }
        for (const std::string& field : fields) {
            level.title.Add(field);
            level.passwordTitle.Add(field + " Password");
            level.passwordTitle.Add(field + "\nPassword");
        }
        level.passwordTitle.Add(fields.back() + " Pass");
        if (fields.size() > 1) level.passwordTitle.Add(fields.back() + "\nPass");
        level.passwordTitle.Identifier = level.key;
        if (process_.log) process_.log->Log(kLogInfo, "Custom access level: %s", fields.front().c_str());
        info.userNames.push_back(level.title);
        levels_.push_back(std::move(level));
    }
}

void CNfPbAccess::DeclarePasswords(CNfBuilder& tree) {
    passwords_.clear();
    keys_.clear();
    if (process_.setup->remotePort == 0) return;
    const CStringAbbr admin = levels_.empty()
                                  ? MakeTitle("Password|Pass-\nword|Pass|PW")
                                  : MakeTitle("Admin Password|Admin\nPassword|Admin Pass|Admin\nPass|Adm Pass|Adm");
    for (size_t i = 0; i <= levels_.size(); ++i) {
        const CStringAbbr& title = i == 0 ? admin : levels_[i - 1].passwordTitle;
        auto parameter = NfMakeParameter(
            {.control = nfedit, .type = nfstring, .id = NfPbCommand::Password, .editStyle = kNfEditPassword}, this);
        parameter->key = i == 0 ? "security_password" : "security_password_" + levels_[i - 1].key;
        parameter->title = title;
        parameter->callbackIndex = static_cast<int32_t>(i);
        parameter->userMask = i == 0 ? 0 : 1U << (i - 1);  // a level changes no password but its own
        tree.SetGroupTitle(title, FormatString("nfpb_pwd_%i", static_cast<int>(i)).c_str());
        passwords_.push_back(tree.AddParameter(std::move(parameter)));
        keys_.push_back(passwords_.back());
    }
    tree.groupTitle.first.Identifier.clear();
}

std::vector<std::string> CNfPbAccess::GetPasswords() const {
    std::vector<std::string> out;
    for (const CNfParameter* const parameter : passwords_) out.push_back(parameter->GetValueText());
    return out;
}

std::string CNfPbAccess::GetAdminPassword() const {
    return passwords_.empty() ? "" : passwords_.front()->GetValueText();
}

void CNfPbAccess::DemandPassword() {
    isPasswordDemanded_ = true;
    GuardKeys();
}

void CNfPbAccess::GuardKeys() {
    const bool isGuarded = isPasswordDemanded_ && !GetAdminPassword().empty();
    for (CNfParameter* const key : keys_) NfDemandLogin(*key, isGuarded);
}

// --- Web pages -------------------------------------------------------------------------------------------------------

void CNfPbAccess::DeclareHttpAccess(CNfBuilder& tree, CNfHttp* http, const CNfPbGroupPlacement& placement) {
    const int size = process_.setup->httpWhitelistSize;
    if (process_.setup->httpPort == 0 || size <= 0) return;
    {
        const CGrabSimpleMutex guard(&whitelistLock_, "DeclareHttpAccess");
        http_ = http;
        whitelist_.assign(static_cast<size_t>(size), IpWhitelistEntryFromText(""));
        whitelist_.front() = IpWhitelistEntryFromText(kLocalhostEntry);
    }
    PlaceGroup(tree, placement, MakeTitle("HTTP Access|HTTP\nAccess|HT\nAcc|HTTP|HT"), "nfpb_http_access");
    const auto addLabel = [&](const NfRow& row) { return tree.AddParameter(NfMakeParameter(row, this)); };
    addLabel(NfLabel("ip_whitelist_label", "HTTP Access IP whitelist|HTTP IP whitelist"));
    NfRow port = NfLabel("http_port_label", "HTTP port: %.0f", NfFlag::ReadOnly);
    port.type = nfint;
    port.min = 0;
    portLabel_ = addLabel(port);
    addLabel(NfLabel("ip_mask_label",
                     "Format: IP/mask or wildcard|Fmt: IP/mask or wildcard|IP/mask or wildcard|IP/mask or wild"));
    addLabel(NfLabel("ip_mask_label2", "Ex: 192.168.*.*"));
    auto names = NfMakeParameter(
        {.key = "http_names", .title = "Further Names|Names", .control = nfedit, .type = nfstring}, this);
    names->userMask = 0;  // a stranger's name would let his pages read and change everything
    names_ = tree.AddParameter(std::move(names));
    keys_.push_back(names_);
    for (int i = 0; i < size; ++i) {
        auto entry = NfMakeParameter({.key = "http_whitelist_{i}",
                                      .title = "IP {n}",
                                      .control = nfedit,
                                      .type = nfstring,
                                      .text = i == 0 ? kLocalhostEntry : "",
                                      .id = NfPbCommand::HttpWhitelist,
                                      .editStyle = kNfEditNumber},
                                     this, i);
        entry->callbackIndex = i;
        entry->userMask = 0;  // the web pages ask for no password, so whoever may enter an address may do everything
        entry->Set(NfFlag::BreakBefore, i % 4 == 0);
        keys_.push_back(tree.AddParameter(std::move(entry)));
    }
}

void CNfPbAccess::ShowHttpPort(int port) {
    if (portLabel_) portLabel_->SetValue(this, port);
}

void CNfPbAccess::ForgetHttp() {
    const CGrabSimpleMutex guard(&whitelistLock_, "ForgetHttp");
    http_ = nullptr;
}

// The list is kept here, so that two operators who change different entries at once both get what they typed.
void CNfPbAccess::OnWhitelistEntryChanged(const CNfParameter& parameter) {
    CIpWhitelist changed;
    std::string text;
    bool isUseless = false;
    {
        const CGrabSimpleMutex guard(&whitelistLock_, "OnWhitelistEntryChanged");
        const auto i = static_cast<size_t>(parameter.callbackIndex);
        if (i >= whitelist_.size()) return;
        text = TrimmedCopy(parameter.GetValueText());
        whitelist_[i] = IpWhitelistEntryFromText(text);
        isUseless = !text.empty() && whitelist_[i] == IpWhitelistEntryFromText("");
        changed.SetEntries(whitelist_);
        if (http_) http_->Assign(changed);
        GetIpWhitelist().Assign(changed);
    }
    if (isUseless) {
        Warn(process_,
             FormatString("HTTP access, IP %i: \"%s\" lets nobody in; write 10.1.2.* or 10.1.2.0/255.255.255.0",
                          parameter.callbackIndex + 1, text.c_str()));
    }
    callback_.OnWhitelistChanged(changed);
}

void CNfPbAccess::OnNamesChanged() {
    const CGrabSimpleMutex guard(&whitelistLock_, "OnNamesChanged");
    if (http_) http_->SetFurtherNames(names_->GetValueText());
}

void CNfPbAccess::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void*) {
    if (!parameter || (kind != NfKind::Changed && kind != NfKind::ClientChanged && kind != NfKind::Loaded)) return;
    if (parameter->callbackId == NfPbCommand::Password) {
        GuardKeys();
        callback_.OnPasswordChanged(parameter->callbackIndex, parameter->GetValueText(), source);
    } else if (parameter->callbackId == NfPbCommand::HttpWhitelist) {
        OnWhitelistEntryChanged(*parameter);
    } else if (parameter == names_) {
        OnNamesChanged();
    }
}

// --- Access files ----------------------------------------------------------------------------------------------------

void CNfPbAccess::ApplyLevelAccessFiles(CNfBuilder& tree) {
    for (size_t i = 0; i < levels_.size(); ++i) {
        const uint32_t bit = 1U << i;
        ApplyFile({process_.GetFilePath("custom_" + levels_[i].key + "_access.txt"),
                   [](const CNfParameter& p) { return (p.accessBits & kClosedClasses) == 0; },
                   [bit](const CNfParameter& p) { return (p.userMask & bit) != 0; },
                   [bit](CNfParameter& p, bool on) { p.userMask = on ? p.userMask | bit : p.userMask & ~bit; }},
                  tree);
    }
}

void CNfPbAccess::ApplyHttpAccessFile(CNfBuilder& tree) {
    ApplyFile({process_.GetFilePath("custom_http_access.txt"), [](const CNfParameter& p) { return p.accessBits == 0; },
               [](const CNfParameter& p) { return p.accessBits == 0; },
               [](CNfParameter& p, bool on) {
                   if (!on && p.accessBits == 0) p.accessBits = kHiddenFromWeb;
               }},
              tree);
}
