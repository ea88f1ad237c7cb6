#pragma once

#include <array>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

#include "aoip/SxRPNf_GPO_Params.h"
#include "aoip/sxrp/SxRPQuery.h"
#include "aoip/wire/SxLog.h"
#include "nfcommonlib/timers/UtilityTimer.h"

class CNfBuilder;
class CNfSxSrcList;

namespace aoip {

class CSxAdvListMgrNf;
class CSxGPIO;
class CSxRecvNf;
class CSxRP;
class CSxSendNf;

// What the routing protocol needs of the process. Called by the server's and the web answer's threads.
class CSxRPNf_callback {
public:
    virtual bool MaySaveSettings() { return true; }
    virtual void SaveSettings() = 0;
    virtual int GetWebPort() = 0;  // 0 without web pages

protected:
    ~CSxRPNf_callback() = default;
};

// The adapter of the audio network, and the controls of its settings.
struct SxNetworkConfig {
    uint32_t address = 0;  // host order; 0: none
    std::function<bool()> hasLink;
    CNfParameter* dhcp = nullptr;  // null where there is no such choice
    CNfParameter *addressEdit = nullptr, *netmaskEdit = nullptr, *gatewayEdit = nullptr, *apply = nullptr;
};

// The engine's side of the routing protocol: owns the server and the lists of advertised sources, and answers the
// server's queries from the tree. In this order:
//
//     Init, CreateStatus, AddGpoParams...; the tree is finalised; Start, SetNetworkConfig...; PrimeKill, Quit
class CSxRPNf final : public CSxRP_callback, private CUtilityTimerCallback {
public:
    struct Settings {
        int protocolPort = 93, fallbackBasePort = 9300;  // 0: none
        int webAnswerPort = 80;
        int daemonDelayMs = 10000;
        CSxSendNf* sendManager = nullptr;  // either may be missing
        CSxRecvNf* receiveManager = nullptr;
        CNfBuilder* tree = nullptr;
        CSxRPNf_callback* host = nullptr;
        CSxGPIO* gpio = nullptr;
    };

    CSxRPNf();
    ~CSxRPNf();

    void Init(const Settings& settings);
    void CreateStatus();                 // on the present page
    CSxRPNf_GPO_Params& AddGpoParams();  // of the next GPO port, created; they last as long as this object
    void Start();                        // without it there is neither a thread nor a socket
    void PrimeKill();
    void Quit();

    // Again whenever the address has changed. The streams follow when it has stayed for a moment.
    void SetNetworkConfig(const SxNetworkConfig& config);

    void WakeServer();    // to report changed contacts at once; any thread, at any time
    int GetPort() const;  // 0 while the server does not listen

    bool Query(CSxRP_session* context, SxQuery kind, CSxRPQueryRequest& request) override;
    CSxChBase* GetChannel(bool receive, int index) override;

private:
    void OnTimer(CUtilityTimer* timer) override;
    bool UsesStreamKind(int kind);
    void ApplySettledAddress();
    std::optional<SxNetworkConfig> GetNetwork();

    // Each is false for the kinds of the others.
    bool AnswerProcess(SxQuery kind, CSxRPQueryRequest& request) const;
    bool AnswerSources(SxQuery kind, CSxRPQueryRequest& request);
    bool AnswerNetwork(SxQuery kind, CSxRPQueryRequest& request);
    bool AnswerGpo(SxQuery kind, CSxRPQueryRequest& request) const;

    Settings settings_;
    CSxLog log_{"Startup"};
    std::array<CNfSxSrcList*, 3> lists_{};  // by stream kind
    CNfParameter *portLabel_ = nullptr, *webLabel_ = nullptr;
    std::deque<CSxRPNf_GPO_Params> gpoParams_;
    std::mutex networkMutex_;  // of the next two
    std::optional<SxNetworkConfig> network_;
    int countdown_ = 0;  // ticks of the timer until the streams get its address
    uint32_t appliedAddress_ = 0;
    const std::unique_ptr<CSxAdvListMgrNf> sourceLists_;
    const std::unique_ptr<CSxRP> server_;
    CUtilityTimer timer_;
};

}  // namespace aoip
