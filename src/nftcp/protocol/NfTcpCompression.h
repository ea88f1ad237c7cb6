#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

// Whether a link compresses its large payloads, which the two ends settle in the handshake. Any thread may use it.
class CNfTcpCompression {
public:
    using Bytes = std::vector<uint8_t>;

    explicit CNfTcpCompression(int maxUnpackedBytes) : maxUnpackedBytes_(maxUnpackedBytes) {}

    void SetOn(bool on) { isOn_ = on; }
    bool IsOn() const { return isOn_; }

    // A copy while it is off. None when zlib fails, or the data is damaged or unpacks to more than the limit.
    std::optional<Bytes> Pack(std::span<const uint8_t> data) const;
    std::optional<Bytes> Unpack(std::span<const uint8_t> data) const;

private:
    const int maxUnpackedBytes_;
    std::atomic<bool> isOn_{false};
};
