#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "serialcommdev/link/CardPort.h"
#include "serialcommdev/link/QM432Parameters.h"
#include "serialcommdev/link/SerialComm.h"

namespace serialcommdev {

inline constexpr uint32_t kCardTimeoutMs = 1000;
// A response ends with the first; the second stands before it when the card had something to say.
inline constexpr std::string_view kCardOk = "Ok\n\r", kCardLineEnd = "\n\r";

struct CBackPanelMessage {
    std::string command;  // with its carriage return
    uint32_t timeoutMs = kCardTimeoutMs;
    std::string response;  // without the echo, with its closing "Ok"

    std::string_view GetAnswer() const;  // the response without that tail
};

// One transfer of words to or from a register.
struct CBackPanelSPIMessage {
    int device = kFpgaDevice;
    uint16_t address = 0;
    std::vector<uint32_t> data;  // none: the register is read
    bool expectsResponse = true;
    uint32_t timeoutMs = kCardTimeoutMs;
    std::vector<uint32_t> response;  // header, data, checksum
};

// One packet to the QM432.
struct CDolbySPIMessage {
    uint8_t type = 0;
    Bytes payload;
    uint32_t timeoutMs = kCardTimeoutMs;
    Bytes response;  // type, payload
};

enum class InitResult { Ready, NoLine /* no port, or never quiet */, NotABoard, FirmwareTooOld, NoFpga };
enum class SpiResult {
    Ok = 0,
    CommandFailed = -1,
    BadHeader = -2,
    ReadFailed = -3,
    NotHex = -4,
    TooShort = -5,
    BadChecksum = -6,
    DeselectFailed = -7,
    TooLong = -8
};
enum class DolbyResult { Ok = 0, CommandFailed = -1, NoResponse = -2 /* or too long a one */, BadCrc = -3 };
enum class QM432Result { Ok = 0, TransferFailed = -1, Refused = -2 };

// The line to one back-panel card. Its microcontroller echoes each command, answers, and closes with "Ok"; the command
// "s" clocks bytes through its SPI bus, to the FPGA and the QM432.
//
// One thread uses it. Every failure leaves its reason in GetError; only InitBoard closes the port then.
class CBackPanelComm : public CSerialComm {
public:
    static constexpr uint16_t kIdentityRegister = 0x8100;
    static constexpr uint32_t kFpgaIdentity = 0x514D3432;
    static constexpr size_t kMaxRegisterReplyWords = 63;

    ~CBackPanelComm() override { Close(); }

    // Opens the port, quietens and identifies the card, and looks for its FPGA. That may take many seconds; it gives up
    // as soon as keepGoing answers false.
    using KeepGoing = std::function<bool()>;
    [[nodiscard]] InitResult InitBoard(const std::string& portName, const std::string& mode, bool needsFpga,
                                       const KeepGoing& keepGoing = {});
    double GetFirmwareVersion() const { return firmwareVersion_; }
    bool HasFpga() const { return hasFpga_; }

    [[nodiscard]] bool SendMessage(CBackPanelMessage& message);
    [[nodiscard]] bool Send(const std::string& command);  // where the answer does not matter

    [[nodiscard]] SpiResult SendSPIMessage(CBackPanelSPIMessage& message, size_t maxResponseWords);
    [[nodiscard]] SpiResult ReadSPIWords(int device, size_t count, std::vector<uint32_t>& words);  // appends up to 16

    [[nodiscard]] DolbyResult SendDolbySPIMessage(CDolbySPIMessage& message, size_t maxResponseBytes);
    [[nodiscard]] QM432Result SendQM432Parameters(const CQM432_SetParameterHandler& batch);

    const std::string& GetError() const { return error_; }

private:
    void OnReceive(std::string_view bytes) override;
    void OnLost() override;
    std::string PeekReceived();
    std::string TakeReceived();
    // Until isDone accepts what has been received; false after the time, or when the wait has become pointless.
    bool AwaitReceived(uint32_t timeoutMs, const std::function<bool(std::string_view)>& isDone);
    void Pause(uint32_t ms);
    bool IsCancelled() const { return keepGoing_ && !keepGoing_(); }

    InitResult OpenAndIdentify(const std::string& portName, const std::string& mode);
    void Nudge(uint32_t betweenMs, uint32_t afterMs);
    bool RecogniseKnownBoard();
    bool AwaitQuiet();
    InitResult IdentifyOtherBoard();
    InitResult ReadVersion(std::string_view reply);
    bool PingFpga();

    bool Deselect() { return Send("s 0 0\r"); }
    SpiResult ReadSPIResponse(CBackPanelSPIMessage& message, size_t maxResponseWords);
    bool ClockThroughQM432(const std::string& hexBytes, CDolbySPIParser& parser);

    template <class Result>
    Result Fail(Result result, std::string text) {
        error_ = std::move(text);
        return result;
    }

    CTcpConsole console_;
    CSimpleMutex messageLock_{"CBackPanelComm::message_mutex"};
    std::mutex receivedLock_;
    std::condition_variable hasReceived_;
    std::string received_;

    KeepGoing keepGoing_;  // during InitBoard only
    double firmwareVersion_ = 0;
    bool hasFpga_ = false;
    uint8_t sequence_ = 0;  // of the next packet to the QM432
    std::string error_;
};

}  // namespace serialcommdev
