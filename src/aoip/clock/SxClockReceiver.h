#pragma once

#include <array>
#include <string>
#include <vector>

#include "aoip/wire/MulticastSocket.h"
#include "aoip/wire/SxLog.h"
#include "nfcommonlib/text/StringAbbr.h"

namespace aoip {

// The time as a master has told it.
struct SxMasterTime {
    uint16_t sequence = 0;
    uint32_t timestamp = 0;  // samples of the media clock
    uint32_t sourceIp = 0;
    std::optional<int> logInterval;  // PTP only: the next one comes in 2^n seconds
};

struct SxClockLine {
    CStringAbbr text;
    bool isActive = false;  // it tells of the master
};

class CSxClockListener {
public:
    virtual void OnMasterTime(const SxMasterTime& time) = 0;
    virtual void OnNewMaster() = 0;  // its sequence numbers have nothing to do with those before

protected:
    ~CSxClockListener() = default;
};

// The networks on which masters are heard, by our address there; 0: none. The engine has one.
using SxClockNetworks = std::array<uint32_t, 2>;

// Listens to the masters of one protocol. Its owner serialises all calls.
class CSxClockReceiver {
public:
    virtual ~CSxClockReceiver() = default;

    // The event wakes whoever calls Poll; it may be null.
    [[nodiscard]] virtual bool Open(std::string& errorText, const SxClockNetworks& networks,
                                    platform::CEvent* wake) = 0;
    virtual void Close() = 0;
    virtual void Poll() = 0;  // at most one datagram from each socket
    virtual std::vector<SxClockLine> GetStatusLines() const = 0;
    virtual bool IsReceiving() const = 0;
    // Every few seconds: opens again what has failed, or everything when forced.
    virtual void Retake(bool force) = 0;

protected:
    static constexpr int kSilentAfterMs = 1000;
};

// A multicast socket that can open itself again.
class CSxClockSocket {
public:
    bool Open(const std::string& name, const CSxMulticastSocket::Setup& setup);
    void Close();
    void Heal(bool force = false);

    std::optional<Bytes> Receive() { return socket_.Receive(); }
    Endpoint GetSender() const { return socket_.GetSender(); }
    const std::string& GetErrorText() const { return errorText_; }  // of the last Open

private:
    CSxMulticastSocket socket_;
    CSxMulticastSocket::Setup setup_;
    std::string name_, errorText_;
};

// Logs where the sequence numbers of a master begin and where they break.
class CSxSequenceLog {
public:
    // The words that begin the two messages.
    CSxSequenceLog(const char* begun, const char* broken) : begun_(begun), broken_(broken) {}

    void Reset() { expected_.reset(), errors_ = 0; }
    void Note(uint16_t sequence);

private:
    const char *const begun_, *const broken_;
    CSxLog log_;
    CLogThrottle throttle_{"SxClock sequence", 5, 5000};  // two masters at once would fill the disk
    std::optional<uint16_t> expected_;
    int errors_ = 0;
};

}  // namespace aoip
