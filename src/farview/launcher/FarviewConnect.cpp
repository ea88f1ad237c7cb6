#include "farview/launcher/FarviewConnect.h"

#include <algorithm>
#include <utility>

#include "farview/launcher/ConnectionAddress.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nftcp/client/NfTcpClient.h"

namespace farview {

CFarviewConnect::CFarviewConnect(int forcedBandwidth, std::function<void()> onConnected)
    : forcedBandwidth_(forcedBandwidth), onConnected_(std::move(onConnected)) {
    thread_.Start();
}

CFarviewConnect::~CFarviewConnect() {
    Cancel();
    thread_.Stop();
    DeleteGarbage();
}

bool CFarviewConnect::Connect(const CConnectionItem& item) {
    Cancel();
    ConnectionPlan plan = PlanConnection(item);
    {
        CGrabSimpleCritSec grab(&displayLock_);
        lines_ = plan.lines;
    }
    if (!plan.info) return false;
    plan.info->forcedBandwidth = forcedBandwidth_;

    auto client = std::make_unique<CNfTcpClient>();
    client->SetCallback(this);
    ShowLinesOf(client.get());
    const bool isStarted = client->Connect(*plan.info);
    CGrabSimpleCritSec grab(&clientLock_);
    pending_ = std::move(client);
    thread_.Wake();
    return isStarted;
}

void CFarviewConnect::Cancel() {
    ShowLinesOf(nullptr);
    CGrabSimpleCritSec grab(&clientLock_);
    if (pending_) garbage_.push_back(std::move(pending_));
    hasConnected_ = false;
    thread_.Wake();
}

std::unique_ptr<CNfTcpClient> CFarviewConnect::TakeClient() {
    CGrabSimpleCritSec grab(&clientLock_);
    if (!std::exchange(hasConnected_, false)) return nullptr;
    ShowLinesOf(nullptr);
    pending_->SetCallback(nullptr);
    return std::move(pending_);
}

// --- The thread ------------------------------------------------------------------------------------------------------

void CFarviewConnect::ThreadProc(CSimpleThread& thread) {
    constexpr uint32_t kPollMs = 10, kIdleMs = 1000;
    for (bool isWatching = false; thread.WaitForStop(isWatching ? kPollMs : kIdleMs);) {
        isWatching = WatchAttempt();
        DeleteGarbage();
    }
}

// True while it is under way.
bool CFarviewConnect::WatchAttempt() {
    CGrabSimpleCritSec grab(&clientLock_);
    if (!pending_ || hasConnected_) return false;
    const NfTcpLinkState state = pending_->CheckHandshakeTimeout();
    if (state == NfTcpLinkState::Connected) {
        hasConnected_ = true;
        onConnected_();
    } else if (!IsUnderWay(state)) {
        DebugPrintf("deleting failed %p\n", static_cast<void*>(pending_.get()));
        garbage_.push_back(std::move(pending_));
    }
    return IsUnderWay(state);
}

// Outside the lock, since a client waits for its threads as it goes.
void CFarviewConnect::DeleteGarbage() {
    std::vector<std::unique_ptr<CNfTcpClient>> garbage;
    CGrabSimpleCritSec grab(&clientLock_);
    garbage.swap(garbage_);
    for (const auto& client : garbage) DebugPrintf("deleting garbage %p\n", static_cast<void*>(client.get()));
}

// --- The status text -------------------------------------------------------------------------------------------------

void CFarviewConnect::ShowLinesOf(const CNfTcpClient* client) {
    CGrabSimpleCritSec grab(&displayLock_);
    shownClient_ = client;
}

int CFarviewConnect::OnStatusReport(CNfTcpClient& client, const CNfTcpStatusReport& report) {
    CGrabSimpleCritSec grab(&displayLock_);
    if (&client != shownClient_) return -1;
    const int count = static_cast<int>(lines_.size());
    if (report.kind == CNfTcpStatusReport::Append) {
        lines_.push_back(report.text);
    } else if (report.line >= 0 && report.line < count) {
        lines_[report.line] = report.text;
    }
    return count;
}

std::string CFarviewConnect::GetStatusText(int mostLines) const {
    CGrabSimpleCritSec grab(&displayLock_);
    const int count = static_cast<int>(lines_.size()), first = std::max(count - mostLines, 0);
    std::string text;
    for (int i = first; i < count; ++i) text += (i > first ? "\n" : "") + lines_[i];
    return text;
}

}  // namespace farview
