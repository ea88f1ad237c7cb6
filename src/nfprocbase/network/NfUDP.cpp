#include "nfprocbase/network/NfUDP.h"

#include <algorithm>
#include <sstream>
#include <vector>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/net/ProtocolCheck.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/text/TextCodec.h"

namespace {

constexpr uint32_t kLoopback = 0x7F000001;
constexpr size_t kLargestDatagram = 32768;
constexpr uint32_t kIdleMs = 500;

// Datagrams from outside that claim to come from here never get this far: the system drops them.
NfCaller CallerAt(uint32_t address) {
    return address == kLoopback ? NfCaller::Proven : NfCaller::Forgeable;
}

// Quotes count only around the whole line, and around the whole value.
std::string WithoutQuotes(const std::string& text) {
    const bool isQuoted = text.size() >= 2 && text.front() == '"' && text.back() == '"';
    return isQuoted ? text.substr(1, text.size() - 2) : text;
}

struct Command {
    std::string path, value;
    char operation = '=';
};

Command Parse(const std::string& text) {
    const std::string line = WithoutQuotes(text);
    const size_t equals = line.find('=');
    if (equals == line.npos) return {line, line};
    const bool isStep = equals >= 2 && std::string_view("+-<>").find(line[equals - 1]) != std::string_view::npos;
    return {line.substr(0, equals - isStep), WithoutQuotes(line.substr(equals + 1)), isStep ? line[equals - 1] : '='};
}

bool DoesWhitelistNameOthers() {
    return std::ranges::any_of(GetIpWhitelist().GetEntries(), [](const IpAddressAndMask& entry) {
        return entry != IpWhitelistEntryFromText("") && entry != IpAddressAndMask{kLoopback, ~0U};
    });
}

}  // namespace

bool CNfUDP::Init(CNfBuilder& tree, int port) {
    tree_ = &tree;
    port_ = static_cast<uint16_t>(port);
    if (!Bind(false)) return false;
    port_ = socket_.GetLocalAddress().port;
    tree.AddParameter(NfMakeParameter(NfLabel("udp_info", FormatString("UDP port: %i", port_).c_str())));
    return true;
}

void CNfUDP::Start() {
    if (socket_.IsOpen()) thread_.Start();
}

bool CNfUDP::Bind(bool isOpenToOthers) {
    if (socket_.IsOpen()) thread_.GetStopEvent().Detach(socket_);
    socket_.Close();
    if (!socket_.Open(platform::CSocket::Kind::Udp) || !socket_.Bind({isOpenToOthers ? 0 : kLoopback, port_})) {
        socket_.Close();
        return false;
    }
    isOpenToOthers_ = isOpenToOthers;
    socket_.SetBlocking(false);
    return true;
}

void CNfUDP::ThreadProc(CSimpleThread& thread) {
    CLogMgrClient log;
    log.SetLogMgr(GetLogMgr(), "Event");
    std::vector<uint8_t> buffer(kLargestDatagram);
    const auto wait = [&] {
        // Fails while the process has no descriptor left for it.
        if (socket_.IsOpen()) thread.GetStopEvent().Attach(socket_, platform::kReadable);
        return thread.WaitForStop(kIdleMs);
    };
    while (wait()) {
        platform::NetAddress sender;
        const int bytes = socket_.IsOpen() ? socket_.ReceiveFrom(buffer, &sender) : -1;
        if (bytes > 0 && gate_.Admit(sender.ip)) {
            const auto datagram =
                AdmitDatagram(kScriptCommands, sender.ip, std::span(buffer).first(static_cast<size_t>(bytes)));
            std::istringstream lines(std::string(datagram.begin(), datagram.end()));
            for (std::string line; std::getline(lines, line);) {
                if (line.ends_with('\r')) line.pop_back();
                ApplyLine(TrimmedCopy(line), CallerAt(sender.ip));
            }
        }
        const bool isWanted = DoesWhitelistNameOthers();
        const bool wasOpen = socket_.IsOpen();
        if (bytes >= 0 || (wasOpen && isWanted == isOpenToOthers_)) continue;
        if (!Bind(isWanted) && wasOpen) {
            log.Log(kLogError, "UDP port %i is taken on another address: no commands until it is free", port_);
        }
    }
}

void CNfUDP::ApplyLine(const std::string& line, NfCaller caller) {
    const Command command = Parse(platform::TextFromOutside(line));
    CNfParameter* const parameter = NfFindForScript(*tree_, command.path, caller);
    if (!parameter) {
        if (const CNfParameter* const closed = NfFindForScript(*tree_, command.path, NfCaller::Proven)) {
            refusals_.Warn("UDP command port: %s can be set from this machine only", closed->GetLookupName().c_str());
        }
        return;
    }
    DebugPrintf("received packet... '%s'\n", parameter->GetPath().c_str());  // the value may be a password
    const NfOrderResult result = command.operation == '='
                                     ? NfSetOrLoadByScript(*tree_, *parameter, command.value)
                                     : NfStepByScript(*parameter, command.operation, command.value, NfLimit::Steps);
    if (result != NfOrderResult::Done) DebugPrintf("not a setting, or none of its values\n");
}
