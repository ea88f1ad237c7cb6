#include "nftcp/protocol/vis/NfTcpVisCommon.h"

#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "nftcp/protocol/NfTcpProtocol.h"

using SimpleComm::CPackage;
using SimpleComm::CPackageReader;

namespace {

constexpr uint8_t kWideIndex = 255;
constexpr uint8_t kGraphVersion = 1;
constexpr int kMaxSlots = 100000, kMaxItemBytes = 65535, kItemHeadBytes = 16;
constexpr int64_t kMaxRingBytes = int64_t{256} << 20;

namespace RangeTag {
enum : int { First = 1257, End = 1258, Level = 1259, Codes = 1260, Trace = 1265 };
}
namespace StreamTag {
enum : int { Name = 11, Descriptor = 12, SlotCount = 13, DataKind = 14, MaxItemSize = 15, DataLength = 16 };
}
namespace CodecTag {
enum : int { Kind = 401, Threshold = 402, Options = 403 };
}

bool IsSound(const CNfVisDataConfig& config) {
    return config.slotCount > 0 && config.slotCount <= kMaxSlots && config.maxItemSize >= 0 &&
           config.maxItemSize <= kMaxItemBytes && config.dataLength >= 0 && config.dataLength <= kMaxItemBytes &&
           int64_t{config.slotCount} * (config.maxItemSize + kItemHeadBytes) <= kMaxRingBytes;
}

}  // namespace

void NfTcpAppendIndex(CPackage& package, int index, bool alwaysWide) {
    if (index < kWideIndex && !alwaysWide) return package.AppendByte(static_cast<uint8_t>(index));
    package.AppendByte(kWideIndex);
    package.AppendU16(static_cast<uint16_t>(index));
}

std::optional<int> NfTcpReadIndex(CPackageReader& reader) {
    if (reader.GetRemaining() < 1) return std::nullopt;
    const uint8_t first = reader.ReadByte();
    if (first != kWideIndex) return first;
    return reader.GetRemaining() >= 2 ? std::optional<int>(reader.ReadU16()) : std::nullopt;
}

std::vector<uint8_t> NfTcpWordsToBytes(std::span<const uint16_t> words) {
    std::vector<uint8_t> bytes;
    bytes.reserve(words.size_bytes());
    for (const uint16_t word : words) {
        bytes.push_back(static_cast<uint8_t>(word));
        bytes.push_back(static_cast<uint8_t>(word >> 8));
    }
    return bytes;
}

std::vector<uint16_t> NfTcpBytesToWords(std::span<const uint8_t> bytes) {
    std::vector<uint16_t> words;
    words.reserve(bytes.size() / 2);
    for (uint16_t word = 0; NfTakeRaw(bytes, word);) words.push_back(word);
    return words;
}

// --- Graphs ----------------------------------------------------------------------------------------------------------

NfTcpGraphHead NfTcpGraphHead::Read(CPackageReader& reader) {
    NfTcpGraphHead head;
    head.version = reader.ReadByte();
    head.command = reader.ReadByte();
    reader.ReadU16();
    head.visNumber = reader.ReadU32();
    return head;
}

CPackage NfTcpGraphPackage(NfTcpGraphCommand command, int visNumber, std::span<const uint8_t> rest) {
    CPackage package(eNfTcp_GraphData);
    package.AppendByte(kGraphVersion);
    package.AppendByte(command);
    package.AppendU16(0);
    package.AppendU32(static_cast<uint32_t>(visNumber));
    package.Append(rest);
    return package;
}

void NfTcpWriteGraphRange(CSerialize& out, const CNfVisGraph_DataRequest& range, std::span<const uint16_t> codes) {
    out.AddInteger(RangeTag::Trace, kSerializeUInt8, range.trace);
    out.AddInteger(RangeTag::Level, kSerializeUInt8, range.level);
    out.AddInt32(RangeTag::First, range.first);
    out.AddInt32(RangeTag::End, range.end);
    if (!codes.empty()) NfAddBytes(out, RangeTag::Codes, NfTcpWordsToBytes(codes));
}

bool NfTcpReadGraphRange(std::span<const uint8_t> run, CNfVisGraph_DataRequest& range, std::vector<uint16_t>& codes) {
    return NfForEachItem(run, [&](const CSerialize& in) {
        NfTakeItem(in, RangeTag::Trace, range.trace);
        NfTakeItem(in, RangeTag::Level, range.level);
        NfTakeItem(in, RangeTag::First, range.first);
        NfTakeItem(in, RangeTag::End, range.end);
        if (IsBlob(in, RangeTag::Codes)) codes = NfTcpBytesToWords(in.GetBlob());
        return true;
    });
}

// --- Data streams ----------------------------------------------------------------------------------------------------

CPackage CNfTcpVisDataCommon::BuildPackage(NfTcpVisDataCommand command, int stream, std::span<const uint8_t> run) {
    CPackage package(eNfTcp_VisData);
    NfTcpAppendIndex(package, stream);
    package.AppendByte(command);
    package.Append(run);
    return package;
}

void CNfTcpVisDataCommon::WriteDescription(const CNfVisData& stream, CSerialize& snapshot) {
    const CNfVisDataConfig& config = stream.GetConfig();
    CSerialize run;
    run.AddString(StreamTag::Name, stream.GetName());
    run.AddInt32(StreamTag::DataLength, config.dataLength);
    run.AddInt32(StreamTag::MaxItemSize, config.maxItemSize);
    run.AddInt32(StreamTag::SlotCount, config.slotCount);
    run.AddInt32(StreamTag::DataKind, config.dataKind);
    NfAddBytes(run, StreamTag::Descriptor, stream.GetDescriptor());
    snapshot.AddSerialize(NfTcpSnapshotTag::VisData, run);
}

std::optional<CNfTcpVisDataCommon::Description> CNfTcpVisDataCommon::ParseDescriptor(std::span<const uint8_t> run) {
    Description read;
    const bool isWhole = NfForEachItem(run, [&read](const CSerialize& in) {
        NfTakeItem(in, StreamTag::Name, read.name);
        NfTakeItem(in, StreamTag::DataLength, read.config.dataLength);
        NfTakeItem(in, StreamTag::MaxItemSize, read.config.maxItemSize);
        NfTakeItem(in, StreamTag::SlotCount, read.config.slotCount);
        NfTakeItem(in, StreamTag::DataKind, read.config.dataKind);
        if (IsBlob(in, StreamTag::Descriptor)) read.descriptor.assign(in.GetBlob().begin(), in.GetBlob().end());
        return true;
    });
    if (!isWhole || !IsSound(read.config)) return std::nullopt;
    read.config.descriptorSize = static_cast<int>(read.descriptor.size());
    return read;
}

void CNfTcpVisDataCommon::WriteCodecDescription(const CNfVisDataCodecConfig& codec, CSerialize& frame) {
    CSerialize run;
    run.AddInt32(CodecTag::Kind, codec.kind);
    run.AddInt32(CodecTag::Threshold, codec.threshold);
    run.AddString(CodecTag::Options, codec.options);
    frame.AddSerialize(NfTcpFrameTag::Codec, run);
}

bool CNfTcpVisDataCommon::ReadCodecDescription(std::span<const uint8_t> run, CNfVisDataCodecConfig& codec) {
    return NfForEachItem(run, [&codec](const CSerialize& in) {
        NfTakeItem(in, CodecTag::Kind, codec.kind);
        NfTakeItem(in, CodecTag::Threshold, codec.threshold);
        NfTakeItem(in, CodecTag::Options, codec.options);
        return true;
    });
}
