#pragma once

#include <atomic>
#include <mutex>

#include "aoip/daemons/advd/RemoteTerminals.h"
#include "aoip/routing/SondexWebSrv.h"
#include "nfcommonlib/net/TcpConsole.h"

namespace aoip {

class CSxGPIO;

// The routing-protocol server with all that runs beside it: the advertisement daemon and the GPIO router, which are its
// clients, and the answer to device-management tools. Any thread but its own may call it.
class CSxRP final : private CSimpleThreadHandler, private CAdvdCallback {
public:
    struct Config {
        CSxGPIO* gpio = nullptr;
        int primaryPort = 0;
        int firstFallbackPort = 0;  // of a hundred
        int webAnswerPort = 0;      // 0: none, like the other two
        int daemonDelayMs = 0;
    };

    explicit CSxRP(CSxRP_callback& callback) : callback_(callback) {}
    ~CSxRP() override { Quit(); }

    void Configure(const Config& config);  // and starts
    void SetIpAddress(uint32_t address);   // of the audio network's adapter; 0: none
    void PrimeKill();
    void Quit();

    void Wake() { mainThread_.Wake(); }
    int GetPort() const { return port_; }  // 0 while it does not listen
    int GetWebAnswerPort() const { return webAnswer_.GetPort(); }
    int GetWantedWebAnswerPort() const { return config_.webAnswerPort; }  // after Configure; the registry may forbid it

private:
    void Init(uint32_t address);
    void CloseAll();
    bool OpenPort();
    bool Listen(int port);
    void StartServer();
    void StartWebAnswer();
    void StartThread(CSimpleThread& thread, const char* name);

    void ThreadProc(CSimpleThread& thread) override;
    void AdvdThreadBody();
    void GpiorThreadBody();
    bool AwaitDaemonStart(CSimpleThread& thread) const;
    bool AdvAddSource(const CSxRemoteSource& source) override;
    void AdvDeleteTerminal(std::span<const uint32_t> terminalAddresses, bool isQuick) override;

    CSxRP_callback& callback_;
    const CSxRPQuery query_{callback_};
    CSxLog log_{"Startup"};

    std::mutex lifeMutex_;  // of what follows; the threads read it, and are stopped before it changes
    Config config_;
    bool isInitialised_ = false;
    bool bindsToInterface_ = false;  // so that several engines on one machine can each have port 93
    uint32_t interfaceAddress_ = 0, openAddress_ = 0;
    platform::CSocket listener_;

    std::atomic<int> port_{0};
    CTcpConsole advdConsole_, gpiorConsole_;
    CSimpleThread mainThread_{"", this}, advdThread_{"", this}, gpiorThread_{"", this};
    CSondexWebSrv webAnswer_{callback_};
};

}  // namespace aoip
