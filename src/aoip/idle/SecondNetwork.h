#pragma once

#include "aoip/SxRecvNf.h"
#include "aoip/SxSendNf.h"

// Idle: no program switches this on. Redundant pairs: each stream has a twin with the same audio on a second network,
// so that either network alone keeps the programme running.

namespace aoip {

// The sockets of a receiver and its twin. Both fill the same slots of the jitter buffer.
class CSxRecvPair final : public CSxRecvSocket {
public:
    explicit CSxRecvPair(const std::atomic<uint32_t>& twinInterface) : twinInterface_(twinInterface) {}

    void Configure(const Setup& setup) override;
    void SetPacketBuffers(int packets) override;
    void SetIgnoreRtpTimestamps(bool on) override;
    bool OpenRecv(const SxStreamPair& address, std::string& errorText) override;
    void CloseRecv() override;
    void Maintain(bool force) override;
    void RestartMeter() override;
    std::optional<SxPacketInfo> DoRecv(TickMs now) override;
    bool IsReceiving(int withinMs) const override;
    bool HasMalformedPackets() const override;
    void ClearWarnings() override;
    std::optional<SxTwinStatus> GetTwinStatus() override;

private:
    bool IsUnlike(const SxPacketInfo& packet) const;

    const std::atomic<uint32_t>& twinInterface_;
    CSxRecvSocket twin_;
    Endpoint twinEndpoint_;
    std::optional<SxPacketInfo> nextOfMain_, nextOfTwin_;
    int samples_ = 0, sampleRate_ = 0;  // of the last packet that was used
    CMeasureSamplerate unlikeRate_;
    CEventStamp mainSilence_, twinSilence_;
    CSxRecvRetake supervisor_{"Secondary"};
};

// The sockets of a sender and its twin.
class CSxSendPair final : public CSxSendSocket {
public:
    explicit CSxSendPair(const std::atomic<uint32_t>& twinInterface) : twinInterface_(twinInterface) {}

    void Configure(const SxSendSocketSetup& setup) override;
    bool OpenSocket(uint32_t interfaceIp, std::string& errorText, int bufferBytes) override;
    void Reopen(bool force) override;
    void Close() override;
    void SetDestination(const EndpointPair& destination) override;
    bool Send(std::span<uint8_t> datagram, uint16_t sequence) override;
    Status GetStatus() const override;
    void ResetCounters() override;
    void RestartMeter() override;
    void SetTwinPayloadType(int type) override { twinPayloadType_ = type; }
    std::optional<SxSdpOffer::Media> GetTwinMedia(int payloadType) const override;
    CSxSendSocket& GetTwin() { return twin_; }

private:
    void OpenTwin();

    const std::atomic<uint32_t>& twinInterface_;
    CSxSendSocket twin_;
    uint32_t openInterface_ = 0;
    int bufferBytes_ = 0;
    Endpoint twinDestination_;
    std::atomic<int> twinPayloadType_{0};
};

// The second network. It outlives both managers.
class CSxSecondNetwork {
public:
    void Equip(CSxRecvNfSettings& inputs, CSxSendNfSettings& outputs);  // before the managers' Init
    void OnNewIp(uint32_t address, CSxSendNf& senders);                 // the streams follow with the next maintenance

private:
    std::atomic<uint32_t> address_{0};
};

}  // namespace aoip
