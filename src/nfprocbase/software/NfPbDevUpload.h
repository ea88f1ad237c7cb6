#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>

#include "nfprocbase/life/NfPbUpkeepCalls.h"
#include "nftcpweb/NfHttpRequest.h"
#include "platform/files/File.h"
#include "update/ProgramFile.h"
#include "update/Signature.h"

struct CNfPbProcess;

// "/dev_upload": a signed build takes the place of the engine's program, which then restarts.
//
//     curl -u :PASSWORD -F file=@Corvex.signed http://studio:7380/dev_upload
//
// It asks for the administrator's password; while there is none, only this machine may upload.
class CNfPbDevUpload final : public CNfHttpCustomHandler {
public:
    struct Setup {
        std::function<void()> restartSoon;  // when the answer has left
        std::string keyPath = update::GetInstalledKeyPath();
        std::string programPath = platform::ProgramPath();
    };

    CNfPbDevUpload(const CNfPbProcess& process, Setup setup) : process_(process), setup_(std::move(setup)) {}

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;

private:
    using Refusal = std::optional<update::Refusal>;

    Refusal CheckSender(const CNfHttpRequest& request) const;
    Refusal HandleUpload(CNfHttpRequest& request, const std::string& path);
    Refusal CheckIdentity(const std::string& path) const;

    const CNfPbProcess& process_;
    const Setup setup_;
    std::mutex oneAtATime_;
};
