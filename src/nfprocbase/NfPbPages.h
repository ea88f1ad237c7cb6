#pragma once

#include <functional>
#include <memory>

#include "nfprocbase/access/NfPbAccess.h"
#include "nfprocbase/status/NfPbHttpStatus.h"
#include "nfprocbase/status/NfPbStartupLog.h"
#include "nfprocbase/status/NfPbSystemInfo.h"
#include "nfprocbase/status/NfProcBaseStatus.h"

class CNfPbLogs;
class CNfPbRemoteControl;

// What the engine's tree and the web pages show of the host, and the web server itself. Made before that tree is
// declared, and gone after it.
class CNfPbPages final : private CNfPbAccessCallback, private CNfProcBaseStatus_Interface {
public:
    struct Callbacks {  // any thread
        std::function<bool()> isAudioExpected, isAudioRunning, isSavingRefused;
    };

    // The owner carries out the commands on the system's pages.
    CNfPbPages(const CNfPbProcess& process, CNfPbLogs& logs, CNfPbRemoteControl& remote, CNfParameterCallback& owner,
               Callbacks callbacks);
    ~CNfPbPages() override;

    static CNfProductInfo MakeProductInfo(const CNfPbProcess& process);

    // --- In this order, on the thread that starts and stops the process ----------------------------------------------
    void SetUpProductInfo(CNfBuilder& tree);
    void StartStatus();
    void CreateHttp(int port);                // 0: no web pages
    void ApplyAccessFiles(CNfBuilder& tree);  // after Finalize
    void InitHttp(CNfBuilder& tree);          // opens the port
    void RequestStop();                       // waits for nothing; any thread
    void Stop();                              // before the tree goes

    CNfHttp* GetHttp() const { return http_.get(); }  // null without web pages
    void LogUptime(int milestone);                    // with load and free memory

    CNfProcBaseStatus status;
    CNfPbAccess access;
    CNfPbSystemInfo systemInfo;

private:
    void OnPasswordChanged(int level, const std::string& password, const CNfParameterCallback* sender) override;
    void OnWhitelistChanged(const CIpWhitelist& list) override;
    int GetLoadWarningPercent() override;
    int GetLoadAlarmPercent() override;
    int GetLeastFreeMemoryMB() override;
    int GetRemotePort() override;
    int GetConfigPort() override;
    int GetRemoteCount() override;
    bool IsAudioExpected() override { return callbacks_.isAudioExpected(); }
    bool IsAudioRunning() override { return callbacks_.isAudioRunning(); }
    bool IsSavingRefused() override { return callbacks_.isSavingRefused(); }
    std::string DescribeAudio() override;

    const CNfPbProcess& process_;
    CNfPbLogs& logs_;
    CNfPbRemoteControl& remote_;
    const Callbacks callbacks_;
    int httpPort_ = 0;
    std::unique_ptr<CNfHttp> http_;
    CNfPbHttpStatus statusPage_;
    CNfPbStartupLog startupLog_;
    CNfHttpRegistration startupPage_;
};
