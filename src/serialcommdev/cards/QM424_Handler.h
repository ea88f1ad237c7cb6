#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <string>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"
#include "serialcommdev/cards/CommandQueue.h"
#include "serialcommdev/link/BackPanelComm.h"

namespace serialcommdev {

inline constexpr char kCardLog[] = "Daughterboard";

struct CardEvent {
    enum Kind { Qm432Answered, QueryFinished, Initialising, BoardReady };

    Kind kind;
    int tryNumber = 0;     // Initialising: of the try that comes next, from 1
    int earlierInits = 0;  // Initialising, with the first try: how often the card has been ready before
    const CQM424_Query* cardQuery = nullptr;  // QueryFinished: one of the two
    const CFPGA_Query* fpgaQuery = nullptr;
};

class CQM424_Parent {
public:
    virtual void OnHandlerEvent(const CardEvent& event) = 0;  // on the card's thread, which has a watchdog to feed

protected:
    ~CQM424_Parent() = default;
};

// The one thread that talks to a back-panel card of either kind. It opens the card, again and for ever whenever that
// fails, feeds its watchdog, exchanges its contacts, brings up its QM432, and works off what other threads queue.
// The queue is emptied whenever the card is lost.
class CQM424_Handler : private CSimpleThreadHandler {
public:
    struct Settings {
        std::string portName, mode = kCardMode;
        std::string displayName = "QM424";
        std::string bypassCommand = "b 0c";  // the state in which the card is left; empty: as it is
        bool hasQm432 = false, needsFpga = false;
        bool pollsGpio = true;
        bool reversesBacklight = false;
    };

    explicit CQM424_Handler(CQM424_Parent& parent) : parent_(parent) {}
    ~CQM424_Handler() override { Stop(); }

    [[nodiscard]] bool Start(const Settings& settings);  // not while it runs
    void Stop();
    bool IsRunning() const { return thread_.IsActive(); }

    // --- Any thread ---
    void Enqueue(CCommandQueueItem item);
    int GetQueueLength() const { return queue_.GetCount(); }
    void BypassNow();  // past the queue and without any wait, for a process that will not get to Stop

    void SetOutputByte(uint8_t byte) { outputByte_ = byte; }
    std::optional<uint8_t> GetInputByte() const;  // none before the card has told it once
    void SetLcdOn(bool on) { isLcdOn_ = on; }
    void SetKeepLcdOn(bool keep) { keepsLcdOn_ = keep; }  // beyond the thread's end
    void RequestSimmReset() { wantsSimmReset_ = true; }
    bool IsFpgaReady() const { return isFpgaReady_; }
    bool IsQm432Ready() const { return isQm432Ready_; }

private:
    static constexpr int kFirstQueueLimit = 100;

    // What holds from one initialisation of the card to the next.
    struct Session {
        platform::TickMs start = 0, lastPet = 0, lastGpio = 0, lastPing = 0;
        std::optional<platform::TickMs> qm432ResetTime;
        std::optional<uint8_t> sentOutputs;
        bool isLcdOn = true;
        bool isSetUp = false;
        int queueLimit = kFirstQueueLimit;
    };

    void ThreadProc(CSimpleThread& thread) override;
    bool Initialise(int earlierInits);
    void LogFailedTry(int tryNumber);
    bool Pause(uint32_t ms);
    bool Serve();
    void Shutdown();

    // Steps of a pass. Those with a result answer false when the card must be initialised anew.
    bool PetWatchdog();
    bool ExchangeGpio();
    bool SendBacklight(bool on);
    void SuperviseQm432();
    bool PingQm432();
    void ResetQM432();
    void ResetSIMM();
    bool SetUpDevices();
    bool WorkQueue();
    bool MustYield();
    bool IsQueueTooLong();

    bool Execute(CQM432_SetParameter& parameter);
    bool Execute(CQM424_Command& command);
    bool Execute(CQM424_Query& query);
    bool Execute(CFPGA_Command& command);
    bool Execute(CFPGA_Query& query);
    std::optional<std::string> SendCommand(const CQM424_Command& command);
    void SendBatch();
    std::optional<uint32_t> GetFPGA_Parameter(uint16_t address, int device = kFpgaDevice);
    bool SetFPGA_Parameter(uint16_t address, uint32_t value);

    void LogToBoth(int level, const std::string& text);
    void LogLinkError(int level, const char* what);
    bool GiveUp(const char* what);

    CQM424_Parent& parent_;
    Settings settings_;
    CLogMgrClient eventLog_, log_;
    CCommandQueue queue_;
    CBackPanelComm link_;
    Session session_;
    CQM432_SetParameterHandler batch_;

    std::atomic<uint8_t> outputByte_{0};
    std::atomic<int> inputByte_{-1};
    std::atomic<bool> isLcdOn_{true}, keepsLcdOn_{false}, wantsSimmReset_{false};
    std::atomic<bool> isFpgaReady_{false}, isQm432Ready_{false};
    std::atomic<bool> isStarted_{false};
    CSimpleThread thread_{"CQM424_Handler::thread", this};
};

}  // namespace serialcommdev
