#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "farview/launcher/ConnectionItem.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nftcp/client/NfTcpClientCallback.h"

namespace farview {

// Makes the launcher's connections, one at a time, and collects what the link says meanwhile. Its thread watches the
// attempt and closes the links that nobody wants any more, which can take a while. All else is for the window's thread.
class CFarviewConnect : private CSimpleThreadHandler, private CNfTcpClient_callback {
public:
    // `onConnected` is called on the connector's thread when there is a client to take.
    CFarviewConnect(int forcedBandwidth, std::function<void()> onConnected);
    ~CFarviewConnect() override;

    bool Connect(const CConnectionItem& item);  // false for an unusable address; the status text says why
    void Cancel();
    std::unique_ptr<CNfTcpClient> TakeClient();  // null unless one has connected, and was not cancelled since

    std::string GetStatusText(int mostLines) const;  // the last ones

private:
    void ThreadProc(CSimpleThread& thread) override;
    bool WatchAttempt();
    void DeleteGarbage();
    int OnStatusReport(CNfTcpClient& client, const CNfTcpStatusReport& report) override;
    void ShowLinesOf(const CNfTcpClient* client);

    const int forcedBandwidth_;
    const std::function<void()> onConnected_;

    mutable CSimpleCritSec displayLock_{"CFarviewConnect::mutexDisplayString"};
    std::vector<std::string> lines_;
    const CNfTcpClient* shownClient_ = nullptr;  // only compared

    CSimpleCritSec clientLock_{"CFarviewConnect::mutexClient"};
    std::unique_ptr<CNfTcpClient> pending_;
    bool hasConnected_ = false;
    std::vector<std::unique_ptr<CNfTcpClient>> garbage_;

    CSimpleThread thread_{"CFarviewConnect::thread", this};
};

}  // namespace farview
