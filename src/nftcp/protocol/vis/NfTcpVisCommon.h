#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "newframeworklib/vis/data/NfVisData.h"
#include "newframeworklib/vis/graph/NfGraphRequests.h"
#include "nfcommonlib/net/packages/PackageReader.h"

class CSerialize;

// The packages of meters, graphs and data streams, for both ends. C: sent by the client, E: by the engine.

// The number of a data stream, or of a graph in its time base: one byte, or 255 and 16 bits.
void NfTcpAppendIndex(SimpleComm::CPackage& package, int index, bool alwaysWide = false);
std::optional<int> NfTcpReadIndex(SimpleComm::CPackageReader& reader);

// 16-bit values inside a run are little-endian, like all its numbers.
std::vector<uint8_t> NfTcpWordsToBytes(std::span<const uint16_t> words);
std::vector<uint16_t> NfTcpBytesToWords(std::span<const uint8_t> bytes);

namespace NfTcpMeterTag {
enum : int { VisNumber = 19, Start = 400, Update = 401 };
}

// --- Graphs ----------------------------------------------------------------------------------------------------------

enum NfTcpGraphCommand : uint8_t {
    kNfTcpGraphStop,      // C
    kNfTcpGraphStart,     // C
    kNfTcpGraphRequest,   // C  run
    kNfTcpGraphHistory,   // E  the same run with the codes
    kNfTcpGraphGradient,  // E  its form
};

// The second byte of eNfTcp_GraphTimeBase. Without kNfTcpFullStamps the time goes on by one interval.
enum NfTcpStampForm : uint8_t { kNfTcpWithLocalTime = 2, kNfTcpFullStamps = 0x80 };

struct NfTcpGraphHead {
    static NfTcpGraphHead Read(SimpleComm::CPackageReader& reader);
    uint8_t version = 0, command = 0;
    uint32_t visNumber = 0;
};
SimpleComm::CPackage NfTcpGraphPackage(NfTcpGraphCommand command, int visNumber, std::span<const uint8_t> rest = {});

// A request has no codes.
void NfTcpWriteGraphRange(CSerialize& out, const CNfVisGraph_DataRequest& range, std::span<const uint16_t> codes = {});
[[nodiscard]] bool NfTcpReadGraphRange(std::span<const uint8_t> run, CNfVisGraph_DataRequest& range,
                                       std::vector<uint16_t>& codes);

// --- Data streams ----------------------------------------------------------------------------------------------------

enum NfTcpVisDataCommand : uint8_t {
    kNfTcpSubscribe = 11,  // C
    kNfTcpUnsubscribe,     // C
    kNfTcpWholeFrame,      // E  run: all that a client needs to begin with
    kNfTcpNextFrame,       // E  run: a frame, and how its metadata differs from that of the one before
};

namespace NfTcpFrameTag {
enum : int {
    Codec = 101,
    ItemTag = 102,
    Metadata = 103,
    ChangedMetadata = 104,
    RemovedMetadata = 105,
    Data = 200,
    CodecState = 201,
    CodedData = 202,
};
}

class CNfTcpVisDataCommon {
public:
    // A stream's number is the place of its description in the snapshot.
    static SimpleComm::CPackage BuildPackage(NfTcpVisDataCommand command, int stream,
                                             std::span<const uint8_t> run = {});

    struct Description {
        std::string name;
        CNfVisDataConfig config;
        std::vector<uint8_t> descriptor;
    };
    static void WriteDescription(const CNfVisData& stream, CSerialize& snapshot);
    static std::optional<Description> ParseDescriptor(std::span<const uint8_t> run);

    static void WriteCodecDescription(const CNfVisDataCodecConfig& codec, CSerialize& frame);
    [[nodiscard]] static bool ReadCodecDescription(std::span<const uint8_t> run, CNfVisDataCodecConfig& codec);
};
