#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "nfcommonlib/net/packages/Package.h"

// The messages of the KWL link: packages with the fixed header, whose payloads are little-endian.
namespace tamberlink2 {

enum KwlMessageId : int32_t {
    kKwlAudio = 73001,  // byte count, then interleaved 16-bit samples
    kKwlName,
    kKwlMultichannelBlock,
    kKwlControl,
    kKwlDescription,
    kKwlChannelDescription,
    kKwlDescriptionRequest,
    kKwlStatistics,
};

struct KwlControl {
    enum Kind : int32_t { kReportInterval = 0, kFifoStatus = 1, kBufferSize = 2, kCommand = 7, kKeepAlive = 9 };
    enum Command : int32_t {  // in a
        kClear,
        kSetGains,
        kPause,
        kResetBlockCounts,
        kResetFifoCounts,
        kSetChannelMode,
        kFlush,
        kEndOfDescription,
    };

    int32_t kind = 0, a = 0, b = 0, c = 0, d = 0;

    static std::optional<KwlControl> Read(std::span<const uint8_t> payload);
    SimpleComm::CPackage ToPackage() const;
    bool operator==(const KwlControl&) const = default;
};

// Buffer sizes in samples. The three hints are only passed on to senders.
struct KwlBuffers {
    int32_t minimum = 512;
    std::array<int32_t, 3> hints{512, 2048, 1536};
    int32_t usual = 8192, maximum = 65536;
};

struct KwlDescription {
    std::string name;
    int32_t inputChannels = 2, outputChannels = 0;
    KwlBuffers input{}, output{};
    int32_t sampleRate = 48000;

    SimpleComm::CPackage ToPackage() const;
};

struct KwlChannelDescription {
    enum Direction : int32_t { kInput, kOutput };

    int32_t index = 0, direction = kInput;
    std::array<uint8_t, 32> details{};  // the owner's

    SimpleComm::CPackage ToPackage() const;
};

struct KwlStatistics {
    int32_t rejectedBlocks = 0, underruns = 0, droppedMessages = 0, averageFillPercent = 0;

    SimpleComm::CPackage ToPackage() const;
    bool operator==(const KwlStatistics&) const = default;
};

}  // namespace tamberlink2
