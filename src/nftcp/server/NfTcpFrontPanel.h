#pragma once

#include <array>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "nftcp/protocol/NfTcpProtocol.h"

// Questions to the client that drives the appliance's front panel, whose settings belong into a backup.
class CNfTcpFrontPanel {
public:
    // The function puts the question; false when no front panel is connected.
    using Ask = std::function<bool(NfTcpFrontPanelCode)>;
    explicit CNfTcpFrontPanel(Ask ask) : ask_(std::move(ask)) {}

    // These wait for the answer.
    [[nodiscard]] bool GetSettings(uint32_t timeoutMs, std::vector<std::string>& settings);
    [[nodiscard]] bool Reload(uint32_t timeoutMs) { return AskAndWait(kNfTcpReloadSettings, timeoutMs); }

    // On the receive thread of the front panel.
    void OnFrontPanelSettings(std::vector<std::string> settings);
    void OnFrontPanelReloaded();

private:
    bool AskAndWait(NfTcpFrontPanelCode code, uint32_t timeoutMs);

    const Ask ask_;
    std::mutex lock_;
    std::condition_variable answered_;
    std::array<bool, 2> isAnswered_{};  // by code
    std::vector<std::string> settings_;
};
