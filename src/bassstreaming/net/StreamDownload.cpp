#include "bassstreaming/net/StreamDownload.h"

#include <algorithm>
#include <array>
#include <utility>

#include "bassstreaming/net/StreamUrls.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace bassstreaming {
namespace {

constexpr int kReceiveRingBytes = 32768, kPollMs = 250;
constexpr int kMostNestedPlaylists = 3;
constexpr size_t kLongestPlaylistBytes = 65536, kMetadataUnitBytes = 16;

}  // namespace

CStreamDownload::CStreamDownload(CSimpleThread& thread, const StreamRequest& request, TitleHandler onTitle)
    : thread_(thread), request_(request), onTitle_(std::move(onTitle)), http_(kReceiveRingBytes) {
    http_.SetWakeEvent(&thread.GetStopEvent());
    http_.SetBindAddress(request.bindAddress);
    http_.AddHeader("User-Agent: " + request.userAgent);
    http_.AddHeader("Accept: */*");
    http_.AddHeader("Icy-MetaData: 1");
}

bool CStreamDownload::FindServer() {
    http_.Connect(request_.address, 0, "GET");
    return RunUntil([this] { return !http_.IsResolving(); });
}

bool CStreamDownload::Open() {
    CWebAddress address = request_.address;
    for (int depth = 0; depth <= kMostNestedPlaylists; ++depth) {
        if (depth > 0) http_.Connect(address, 0, "GET");
        if (!AwaitReply()) return false;
        if (!IsPlaylist(address)) return true;
        const std::string playlist = ReadText(kLongestPlaylistBytes);
        const bool isSegmented = playlist.find("#EXT-X-") != std::string::npos;  // HLS: its entries last seconds
        const std::string entry = isSegmented ? "" : FindPlaylistEntry(playlist, request_.playlistTurn);
        if (entry.empty()) break;
        address = http_.NamedByReply(entry);
    }
    error_ = "No stream in the playlist";
    return false;
}

bool CStreamDownload::AwaitReply() {
    if (!RunUntil([this] { return http_.GetStatus() == CHttpGet::Status::Body; })) return false;
    headers_ = ReadStreamHeaders(http_.GetHeaders());
    bytesToMetadata_ = headers_.metadataInterval;
    return true;
}

// Web servers often do not know the types of playlists, and stream servers may answer any name with audio.
bool CStreamDownload::IsPlaylist(const CWebAddress& address) const {
    const std::string& type = headers_.contentType;
    if (FindNoCase(type, "mpegurl") >= 0 || FindNoCase(type, "pls") >= 0) return true;
    const std::string path = ToLowerString(CutAtChar(address.GetParts().path, '?'));
    return !type.starts_with("audio/") && (path.ends_with(".m3u") || path.ends_with(".m3u8") || path.ends_with(".pls"));
}

int CStreamDownload::Read(std::span<uint8_t> buffer) {
    if (headers_.metadataInterval == 0) return ReadRaw(buffer);
    if (bytesToMetadata_ == 0 && !ReadMetadata()) return 0;
    const int count = ReadRaw(buffer.first(std::min(buffer.size(), bytesToMetadata_)));
    bytesToMetadata_ -= count;
    return count;
}

bool CStreamDownload::ReadMetadata() {
    std::array<uint8_t, 1> units{};
    if (ReadRaw(units) == 0) return false;
    const size_t length = units[0] * kMetadataUnitBytes;
    const std::string metadata = ReadText(length);
    if (const auto title = TitleFromIcyMetadata(metadata)) onTitle_(*title);
    bytesToMetadata_ = headers_.metadataInterval;
    return metadata.size() == length;
}

std::string CStreamDownload::ReadText(size_t maxBytes) {
    std::string text;
    std::array<uint8_t, 1024> piece;
    while (text.size() < maxBytes) {
        const int count = ReadRaw(std::span(piece).first(std::min(piece.size(), maxBytes - text.size())));
        if (count == 0) break;
        text.append(piece.begin(), piece.begin() + count);
    }
    return text;
}

int CStreamDownload::ReadRaw(std::span<uint8_t> buffer) {
    return RunUntil([this] { return http_.GetAvailable() > 0; }) ? http_.GetBytes(buffer) : 0;
}

bool CStreamDownload::RunUntil(const std::function<bool()>& isDone) {
    if (!thread_.IsRunning()) return false;
    while (!isDone()) {
        const CHttpGet::Result result = http_.Run();
        if (isDone()) break;
        if (result == CHttpGet::Result::Error) error_ = CleanServerText(http_.GetErrorText());
        if (result != CHttpGet::Result::Busy || !thread_.WaitForStop(kPollMs)) return false;
    }
    return true;
}

}  // namespace bassstreaming
