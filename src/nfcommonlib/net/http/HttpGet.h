#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/net/async/AsyncTcpConnection.h"
#include "nfcommonlib/net/http/WebAddress.h"

// Fetches one HTTP or HTTPS resource without blocking, following redirects: call Run until it no longer says Busy and
// take the body as it comes. A server on another machine cannot send it to this one. For one polling thread.
class CHttpGet {
public:
    enum class Result { Error, Busy, Complete };
    enum class Status { Error, Waiting, Headers, Body };

    // Without a proxy unless its URL is given; https doesn't go through one.
    explicit CHttpGet(int receiveRingBytes, std::string_view proxyUrl = {});

    void SetBindAddress(uint32_t address) { bindAddress_ = address; }   // host order, 0 is any
    void SetWakeEvent(platform::CEvent* event) { wakeEvent_ = event; }  // see CAsyncTcpConnection
    void AddHeader(std::string_view line);                              // one that holds a line end is ignored

    void Connect(const CWebAddress& address, int minorVersion, const std::string& method);

    // Complete once all of the body was handed out or waits in GetAvailable.
    Result Run();
    Status GetStatus() const;
    bool IsResolving() const { return connection_ && connection_->GetState() == CAsyncTcpConnection::State::Resolving; }

    int GetReplyCode() const;  // 0 without one
    const std::string& GetReplyLine() const { return replyLine_; }
    const std::vector<std::string>& GetHeaders() const { return headers_; }
    const std::string& GetErrorText() const { return errorText_; }

    // What the present reply names, such as an entry of a playlist.
    CWebAddress NamedByReply(std::string_view location) const;

    int GetAvailable() const { return body_.GetUsed(); }
    int GetBytes(std::span<uint8_t> buffer);

private:
    enum class State { Error, StatusLine, RedirectHeaders, Headers, Body, Complete };

    void Open(const CWebAddress& address, int minorVersion, const std::string& method);
    std::string MakeRequest(int minorVersion, const std::string& method) const;
    void Fail(std::string text);
    bool Step();  // false when more has to arrive
    bool ReadLine(std::string& line);
    void ReadStatusLine(const std::string& line);
    void ReadHeader(const std::string& line);
    void Redirect(std::string_view location);
    void BeginBody();
    bool ReadBody();
    bool ReadChunkLine();
    void FinishClosed();

    const int receiveRingBytes_;
    uint32_t bindAddress_ = 0;
    platform::CEvent* wakeEvent_ = nullptr;
    const UrlParts proxy_;
    std::vector<std::string> extraHeaders_;

    CWebAddress address_;
    std::string method_;
    int redirects_ = 0;
    std::unique_ptr<CAsyncTcpConnection> connection_;
    bool isServerHere_ = false;  // the present reply came from this machine
    State state_ = State::Error;
    std::string replyLine_;
    std::vector<std::string> headers_;
    int headerBytes_ = 0;
    std::string errorText_;

    // What is left of the body or, when it comes in chunks, of the current one; -1 is until the server closes.
    int64_t remaining_ = -1;
    bool isChunked_ = false;
    enum class ChunkPart { Size, DataEnd, Trailer } chunkPart_ = ChunkPart::Size;
    CFifo body_;
};
