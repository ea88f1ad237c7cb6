#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>

#include "serialcommdev/cards/VentrixQM424.h"

class CNfBuilder;
class CNfParameter;

namespace serialcommdev {

// The appliance's management card: sample clock, contacts, the relay that takes the programme past the computer, and
// monitors of the AES inputs and the power supply. Until Init has started it, nothing else does anything.
class CQM468Nf : private CVentrixQM424_Callback {
public:
    struct Setup {
        bool monitorsPower = false;
        bool pollsAesInputs = false;
        // Idle: no program sets these.
        std::string portOverride;        // a card is used there, whatever the settings say
        bool aesStateIsInputOk = false;  // IsInputOk tells of the AES input, not of the supply
    };
    using AesStatus = std::array<CNfParameter*, 3>;  // texts of the owner's; any may be null

    virtual ~CQM468Nf() { Stop(); }

    // --- While the trees are built ---
    void DeclareConfig(CNfBuilder& config);
    bool IsEnabled() const;
    void BuildStatus(CNfBuilder& tree, const Setup& setup);  // its page stays open for the owner
    void SetAesStatus(const AesStatus& parameters) { aesStatus_ = parameters; }

    // --- While the tree of the status exists ---
    // True also when no card is to be used.
    [[nodiscard]] bool Init(const Setup& setup, const QM468Values& values = {});
    const std::string& GetError() const { return error_; }
    void Stop();

    // --- Any thread ---
    void Maintain(platform::TickMs now);  // every 100 ms
    CVentrixQM424& GetManager() { return manager_; }
    bool IsRunning() const { return manager_.IsRunning(); }

    // Holds also for a card that is away just now: it is told again when it has come back.
    void SetBypass(bool on);
    void BypassNow() { manager_.GetHandler().BypassNow(); }  // waits for nothing
    // True when the card's FPGA answers again within ten seconds.
    bool ResetCard(const std::function<bool()>& keepWaiting = {});

    bool HasPowerFailed() const { return power_ == Power::Failed; }
    bool IsAesPresent(int input) const { return (aesPresent_ >> input & 1) != 0; }  // 0 to 2, and 3 for the reference

    static bool IsBridgeResetDue(int tryNumber);

    // --- Idle: no program switches these on ---
    void SetValues(const QM468Values& values);
    bool IsInputOk() const;

private:
    enum class Power { Unknown, Good, Failed };
    struct Settings {
        bool isEnabled = false, logsQueries = false;
        int32_t port = 1;
    };

    void OnReinit(int tryNumber) override;
    bool OnHandlerEvent(const CardEvent& event) override;
    void ShowPower(Power power);
    void ShowAesInputs(std::optional<int32_t> inputs);
    void SendBypass();
    void ResetUartBridge(int tryNumber);

    Settings settings_;
    Setup setup_;
    std::string portName_, error_;
    std::optional<std::string> bridge_;  // behind the port, when that was last there
    QM468Values values_;

    CNfParameter *fpgaVersion_ = nullptr, *powerStatus_ = nullptr;  // owned by the tree
    AesStatus aesStatus_{};
    std::atomic<Power> power_{Power::Unknown};
    std::atomic<int> aesPresent_{0};

    std::mutex bypassLock_;
    std::optional<bool> bypass_;

    CVentrixQM424 manager_;
};

}  // namespace serialcommdev
