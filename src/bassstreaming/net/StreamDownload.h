#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>

#include "bassstreaming/net/StreamTags.h"
#include "nfcommonlib/net/http/HttpGet.h"

class CSimpleThread;

namespace bassstreaming {

struct StreamRequest {
    CWebAddress address;
    std::string userAgent;
    uint32_t bindAddress = 0;
    size_t playlistTurn = 0;  // chooses among the servers of a playlist
};

// The bytes of an HTTP, HTTPS or ICY stream, with playlists followed and the metadata between them taken out. It speaks
// no other protocol, so no address, redirect or playlist can name a local file.
// It blocks the thread that it is given, and gives up as soon as that is asked to stop.
class CStreamDownload {
public:
    using TitleHandler = std::function<void(const std::string&)>;
    CStreamDownload(CSimpleThread& thread, const StreamRequest& request, TitleHandler onTitle);

    [[nodiscard]] bool FindServer();  // by its name; comes first
    [[nodiscard]] bool Open();
    const StreamHeaders& GetHeaders() const { return headers_; }

    // Waits for at least one byte; 0 at the end.
    int Read(std::span<uint8_t> buffer);

    const std::string& GetError() const { return error_; }  // empty after an orderly end

private:
    bool AwaitReply();
    bool IsPlaylist(const CWebAddress& address) const;
    std::string ReadText(size_t maxBytes);
    bool ReadMetadata();
    int ReadRaw(std::span<uint8_t> buffer);
    bool RunUntil(const std::function<bool()>& isDone);

    CSimpleThread& thread_;
    const StreamRequest request_;
    const TitleHandler onTitle_;
    CHttpGet http_;
    StreamHeaders headers_;
    size_t bytesToMetadata_ = 0;
    std::string error_;
};

}  // namespace bassstreaming
