#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "serialcommdev/cards/CardStatus.h"
#include "serialcommdev/cards/ParameterHandlers.h"
#include "serialcommdev/cards/QM424_Handler.h"

namespace serialcommdev {

// By which the manager's queries are known when they come back.
namespace QueryTag {
enum : int32_t {
    Version = 0x7300,
    AesInputs = 0x7311,
    FrontPanel = 0x7312,
    Metadata = 0x7314,
    Device12 = 0x1167,
    Power = 0x110220,
    RoundTrip = 0x39802342,
};
}

// Whether the supply is good, when the event is the card's answer to the power query.
std::optional<bool> ReadPowerAnswer(const CardEvent& event);

// All on the card's thread.
class CVentrixQM424_Callback {
public:
    virtual void OnReinit(int /*tryNumber*/) {}
    virtual bool OnHandlerEvent(const CardEvent& /*event*/) { return false; }  // true: the manager is to ignore it
    virtual void OnFrontPanelBits(uint8_t /*bits*/) {}

protected:
    ~CVentrixQM424_Callback() = default;
};

// Manages one back-panel card: keeps its registers equal to the owner's values, and polls what it has to tell.
class CVentrixQM424 : private CQM424_Parent {
public:
    struct Configuration {
        CQM424_Handler::Settings link{.pollsGpio = false};  // the management card's contacts are always polled
        // The owner's, and null for what the card does not have.
        const QM424Values* qm424 = nullptr;
        const QM432Values* qm432 = nullptr;
        const QM468Values* qm468 = nullptr;
        CVentrixQM424_Callback* callback = nullptr;

        bool pollsButtons = false, pollsVolume = false;  // either makes the front panel's poll faster
        bool pollsPower = false, pollsAesInputs = false, pollsDevice12 = false;
        bool isVariant = false;
        bool logsQueries = false;  // every answer goes to the cards' log
        uint8_t registerConstant = 103;
    };

    virtual ~CVentrixQM424() { Stop(); }

    [[nodiscard]] bool Start(const Configuration& configuration, std::string& errorText);
    void Stop() { handler_.Stop(); }
    void Maintain(platform::TickMs now);  // every 100 ms, from one thread

    // --- Any thread ---
    CQM424_Handler& GetHandler() { return handler_; }  // queue, contacts, backlight
    bool IsRunning() const { return handler_.IsRunning(); }
    bool IsFpgaReady() const { return handler_.IsFpgaReady(); }
    int GetQueueLength() const { return handler_.GetQueueLength(); }
    std::optional<uint8_t> GetInputByte() const { return handler_.GetInputByte(); }
    void SetOutputByte(uint8_t byte) { handler_.SetOutputByte(byte); }
    void SetLcdOn(bool on) { handler_.SetLcdOn(on); }

    CardStatus GetStatus() const;
    int GetFirmwareVersion() const { return GetStatus().firmwareVersion; }
    int32_t GetFPGAVersion() const { return GetStatus().fpgaVersion; }
    int GetAesInputState() const { return GetStatus().GetAesInputState(); }
    bool HasProgramMetadata() const { return GetStatus().HasProgramMetadata(); }
    void SetFpgaLine(const std::string& text);

    void PropagateQM468(const std::function<void()>& change = {});  // the owner changes its values only in there
    void SendEverythingAgain();
    // True when all that was queued before is done and the FPGA has answered a read.
    [[nodiscard]] bool CheckFpgaRoundTrip(uint32_t timeoutMs, const std::function<bool()>& keepWaiting = {});

private:
    struct Schedule {
        platform::TickMs power, aesInputs, metadata, propagation;  // when each was last done
    };

    void MaintainProcessorCard(platform::TickMs now);
    void MaintainManagementCard(platform::TickMs now);
    void PropagateProcessorCard();
    void WatchClockSource(platform::TickMs now);
    void Enqueue(QueueItems items);
    void Read(uint16_t address, int32_t tag, int device = kFpgaDevice);
    void Ask(char letter, int32_t tag);

    void OnHandlerEvent(const CardEvent& event) override;
    void OnInitialising(int tryNumber);
    void OnBoardReady();
    void OnCardAnswer(const CQM424_Query& query);
    void OnFpgaAnswer(const CFPGA_Query& query);

    Configuration configuration_;
    CLogMgrClient log_;

    mutable std::mutex statusLock_;
    CardStatus status_;
    std::atomic<int32_t> lastCookieSent_{0}, lastCookieBack_{0};

    CSimpleMutex propagateLock_{"CVentrixQM424::propagate_mutex"};
    CQM424_ParameterHandler qm424_;
    CQM432_ParameterHandler qm432_;
    CQM468_ParameterHandler qm468_;

    Schedule schedule_{};
    uint8_t clockSource_ = 0;
    std::optional<platform::TickMs> clockChangeTime_;

    CQM424_Handler handler_{*this};
};

}  // namespace serialcommdev
