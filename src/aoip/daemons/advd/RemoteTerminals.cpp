#include "aoip/daemons/advd/RemoteTerminals.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

namespace {

constexpr int kLongestCheckMs = 20000;

template <class Unsigned>
Unsigned NumberOrZero(const CTaggedMessage& message, Tag tag) {
    return static_cast<Unsigned>(message.GetNumber(tag).value_or(0));
}

}  // namespace

void CRemoteTerminals::AdvdHearTerminal(const CTaggedMessage& message) {
    const auto type = NumberOrZero<uint64_t>(message, "ADVT");
    const std::optional<CTaggedMessage> description = message.GetMessage("TERM");
    if (message.code != "NEST" || (type != kFull && type != kShort) || !description) return;
    const Identity identity{NumberOrZero<uint32_t>(*description, "INIP"), NumberOrZero<uint16_t>(*description, "HWID")};
    const auto version = NumberOrZero<uint32_t>(*description, "ADVV");

    auto entry = terminals_.find(identity);
    if (entry != terminals_.end() && entry->second.version != version) {
        callback_.AdvDeleteTerminal({&identity.address, 1}, false);
        terminals_.erase(std::exchange(entry, terminals_.end()));
        ++changes_;
    }
    if (entry != terminals_.end()) {
        Trace("Heard", *entry, type == kFull ? " (full)" : "");
    } else if (terminals_.size() >= kMaxTerminals) {
        return;
    } else if (type == kShort) {
        return RequestFull(identity, message, *description);
    } else {
        const size_t count = std::min<size_t>(NumberOrZero<uint16_t>(*description, "NUMS"), kMaxTerminalSources);
        entry =
            terminals_.emplace(identity, Terminal{version, description->GetText("ATRN", kHostNameBytes), count}).first;
        Trace("Register term", *entry);
        ++changes_;
    }
    entry->second.heardTick = platform::TickCount();
    if (type != kFull) return;
    for (const CTaggedMessage::Item& item : message.items) {
        if (const auto source = SourceNumberOf(item.tag) ? item.GetMessage() : std::nullopt)
            HearSource(*entry, item.tag, *source);
    }
}

// Terminals of the first protocol version take requests where they take advertisements.
void CRemoteTerminals::RequestFull(Identity identity, const CTaggedMessage& message,
                                   const CTaggedMessage& description) {
    if (!requests_.Take()) return;
    const bool hasRequestPort = NumberOrZero<uint16_t>(message, "PVER") != 0;
    const uint64_t port =
        hasRequestPort ? description.GetNumber("UDPC").value_or(kRequestPort) : kAdvertisementGroup.port;
    context_.send(CTaggedWriter("READ").AddNumber("ADVD", ItemType::U8, 1),
                  {identity.address, static_cast<uint16_t>(port)});
    if (context_.options.debugsListening)
        context_.console.Print("%s %s Request full info from %d\n", TimeText().c_str(), kAdvdName, identity.hardwareId);
}

void CRemoteTerminals::HearSource(Entry& entry, Tag tag, const CTaggedMessage& description) {
    auto& [identity, terminal] = entry;
    if (std::ranges::count(terminal.knownSources, tag) != 0) return;
    if (terminal.knownSources.size() >= terminal.sourceCount) {
        return context_.console.Print("%s invalid source tag %s %s (%u) NUMS=%zu\n", kAdvdName, tag.GetText().c_str(),
                                      FormatIpAddress(identity.address).c_str(), identity.hardwareId,
                                      terminal.sourceCount);
    }
    CSxRemoteSource source{.terminalAddress = identity.address,
                           .terminalName = terminal.name,
                           .tag = tag,
                           .id = NumberOrZero<uint32_t>(description, "PSID"),
                           .address = NumberOrZero<uint32_t>(description, "FSID"),
                           .streamType = NumberOrZero<uint8_t>(description, "FAST")};
    const std::string name = description.GetText("PSNM", kSourceNameBytes);
    source.text = FormatString("%08X\t", source.address) + (name.empty() ? "" : name + "@") + terminal.name;
    if (!callback_.AdvAddSource(source)) return;
    terminal.knownSources.push_back(tag);
    ++changes_;
    if (context_.options.debugsListening) {
        context_.console.Print("%s %s Add src %s %u (%u) \"%s\"\n", TimeText().c_str(), kAdvdName,
                               tag.GetText().c_str(), source.id, identity.hardwareId, source.text.c_str());
    }
}

void CRemoteTerminals::Trace(const char* what, const Entry& entry, const char* kind) {
    if (!context_.options.debugsListening) return;
    context_.console.Print("%s %s %s %s (%u)%s ADVV=%u\n", TimeText().c_str(), kAdvdName, what,
                           FormatIpAddress(entry.first.address).c_str(), entry.first.hardwareId, kind,
                           entry.second.version);
}

// While the network is in upheaval the check is put off, longer and longer.
void CRemoteTerminals::Run() {
    constexpr int kUpheavalChanges = 2;
    if (!check_.HasPassed()) return;
    if (changes_ >= kUpheavalChanges && checkPeriodMs_ < kLongestCheckMs) {
        checkPeriodMs_ = std::min(2 * checkPeriodMs_, kLongestCheckMs);
    } else {
        if (drops_.Take()) DropSilent();
        checkPeriodMs_ = kShortestCheckMs;
        changes_ = 0;
    }
    check_.Set(checkPeriodMs_);
}

void CRemoteTerminals::DropSilent() {
    constexpr TickMs kSilenceLimitMs = 180000;
    std::vector<uint32_t> dropped;
    std::erase_if(terminals_, [&](const Entry& entry) {
        const auto& [identity, terminal] = entry;
        if (platform::TickCount() - terminal.heardTick <= kSilenceLimitMs) return false;
        context_.console.Print("%s Delete term %d %s\n", kAdvdName, identity.hardwareId, terminal.name.c_str());
        dropped.push_back(identity.address);
        return true;
    });
    if (!dropped.empty()) callback_.AdvDeleteTerminal(dropped, true);
}

}  // namespace aoip
