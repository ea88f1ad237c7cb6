#include "nftcp/protocol/NfTcpCompression.h"

#include "nfcommonlib/data/encodings/Compression.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"

namespace {

CNfTcpCompression::Bytes OutputOf(const ZlibUtility& zlib) {
    return {zlib.GetOutput(), zlib.GetOutput() + zlib.GetOutputLength()};
}

}  // namespace

std::optional<CNfTcpCompression::Bytes> CNfTcpCompression::Pack(std::span<const uint8_t> data) const {
    if (!isOn_) return Bytes(data.begin(), data.end());
    ZlibUtility zlib;
    zlib.SetLevel(serverThreadSettings.compressionLevel);
    if (!zlib.Compress(data.data(), static_cast<int>(data.size()))) return std::nullopt;
    return OutputOf(zlib);
}

std::optional<CNfTcpCompression::Bytes> CNfTcpCompression::Unpack(std::span<const uint8_t> data) const {
    if (!isOn_) return Bytes(data.begin(), data.end());
    ZlibUtility zlib;
    zlib.SetMaxOutput(maxUnpackedBytes_);
    if (!zlib.Decompress(data.data(), static_cast<int>(data.size()))) return std::nullopt;
    return OutputOf(zlib);
}
