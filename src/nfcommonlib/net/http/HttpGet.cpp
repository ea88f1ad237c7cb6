#include "nfcommonlib/net/http/HttpGet.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <utility>

#include "nfcommonlib/text/Base64.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/net/NetworkInterfaces.h"
#include "platform/text/Format.h"

namespace {

constexpr int kMinRingBytes = 4096;
constexpr int kMaxLine = 4095;
constexpr int kMaxHeaderBytes = 65536;
constexpr int kMaxRedirects = 10;

// Header lines that say who is asking; they are for the server that the caller named, not for where it sends us.
constexpr std::array<std::string_view, 3> kPersonalHeaders = {"Authorization:", "Cookie:", "Proxy-Authorization:"};

bool StartsWithNoCase(std::string_view text, std::string_view start) {
    return EqualNoCase(text.substr(0, start.size()), start);
}

// Blanks and control characters could add header lines to the request.
bool IsCleanUrl(std::string_view url) {
    return std::none_of(url.begin(), url.end(), [](char c) { return static_cast<uint8_t>(c) <= ' ' || c == 0x7F; });
}

// The value of "Name: value", or none.
bool GetHeaderValue(std::string_view line, std::string_view name, std::string& value) {
    if (!StartsWithNoCase(line, name)) return false;
    value = TrimmedCopy(line.substr(name.size()));
    return true;
}

std::string BasicCredentials(const std::string& user) {
    std::string text = EncodeBase64({reinterpret_cast<const uint8_t*>(user.data()), user.size()}, '=');
    std::replace(text.begin(), text.end(), '*', '+');
    std::replace(text.begin(), text.end(), '-', '/');
    return "Basic " + text;
}

int CodeOf(const std::string& replyLine) {
    const size_t blank = replyLine.find(' ');
    int code = 0;
    if (blank != std::string::npos) {
        std::from_chars(replyLine.data() + blank + 1, replyLine.data() + replyLine.size(), code);
    }
    return code;
}

}  // namespace

CHttpGet::CHttpGet(int receiveRingBytes, std::string_view proxyUrl)
    : receiveRingBytes_(std::max(receiveRingBytes, kMinRingBytes)),
      proxy_(SplitUrl(proxyUrl)),
      body_(receiveRingBytes_) {}

void CHttpGet::AddHeader(std::string_view line) {
    if (line.find_first_of("\r\n") == std::string_view::npos) extraHeaders_.emplace_back(line);
}

void CHttpGet::Connect(const CWebAddress& address, int minorVersion, const std::string& method) {
    redirects_ = 0;
    Open(address, minorVersion, method);
}

void CHttpGet::Open(const CWebAddress& address, int minorVersion, const std::string& method) {
    connection_.reset();
    replyLine_.clear();
    headers_.clear();
    headerBytes_ = 0;
    errorText_.clear();
    body_.Reset();
    isServerHere_ = false;
    address_ = address;
    method_ = method;
    const UrlParts& target = address_.GetParts();
    if (target.host.empty() || target.port == 0 || !IsCleanUrl(address_.GetUrl())) return Fail("invalid URL");
    const bool useProxy = !proxy_.host.empty();
    if (useProxy && target.isSecure) return Fail("no https through a proxy");

    const std::string request = MakeRequest(minorVersion, method);
    connection_ = std::make_unique<CAsyncTcpConnection>(CAsyncTcpConnection::RingSizes{
        .sendBytes = static_cast<int>(request.size()) + 4, .receiveBytes = receiveRingBytes_});
    connection_->SetBindAddress(bindAddress_);
    connection_->SetWakeEvent(wakeEvent_);
    connection_->SetTls(target.isSecure);
    // A proxy looks names up by itself; there the "Referer" alone protects us.
    connection_->SetRefusesThisMachine(address_.IsFromElsewhere() && !useProxy);
    const UrlParts& server = useProxy ? proxy_ : target;
    connection_->Connect(server.host, server.port);
    state_ = connection_->SendString(request) ? State::StatusLine : State::Error;
}

std::string CHttpGet::MakeRequest(int minorVersion, const std::string& method) const {
    const UrlParts& target = address_.GetParts();
    std::string resource;  // with letters as browsers send them: "%c5%82"
    for (const char c : proxy_.host.empty() ? target.path : address_.GetUrl()) {
        resource += static_cast<uint8_t>(c) < 0x80 ? std::string(1, c) : UrlEncode({&c, 1});
    }
    std::string request =
        platform::FormatText("%s %s HTTP/1.%d\r\n", method.c_str(), resource.c_str(), minorVersion % 10);
    const auto add = [&request](const std::string& line) { request += line + "\r\n"; };
    add("Host:" + target.GetHostAndPort());
    if (!target.user.empty()) add("Authorization: " + BasicCredentials(target.user));
    if (!proxy_.user.empty()) add("Proxy-Authorization: " + BasicCredentials(proxy_.user));
    if (!address_.GetReferer().empty()) {
        // As browsers say it. The web pages of engines and of other devices then take no orders from that server, which
        // may well have the same address as they: another port of this machine, or the end of a tunnel.
        add("Referer: " + address_.GetReferer());
        add("Sec-Fetch-Site: cross-site");
    }
    for (const std::string& line : extraHeaders_) add(line);
    add("");
    return request;
}

void CHttpGet::Fail(std::string text) {
    state_ = State::Error;
    errorText_ = std::move(text);
    connection_.reset();
}

CHttpGet::Result CHttpGet::Run() {
    if (connection_ && state_ != State::Complete) {
        connection_->Run();
        // What arrived counts first, also when the server has closed since.
        while (connection_ && Step()) {
        }
        if (connection_ && state_ != State::Complete) FinishClosed();
    }
    if (state_ == State::Error) return Result::Error;
    return state_ == State::Complete ? Result::Complete : Result::Busy;
}

void CHttpGet::FinishClosed() {
    using ConnectionState = CAsyncTcpConnection::State;
    if (connection_->GetState() == ConnectionState::Error) return Fail(connection_->GetErrorText());
    if (connection_->GetState() != ConnectionState::Closed) return;
    if (state_ != State::Body) return Fail("connection closed before the reply");
    const bool isAllRead = connection_->GetAvailable() == 0;
    if (remaining_ < 0 && !isChunked_ && connection_->GetErrorNumber() == 0) {
        if (isAllRead) state_ = State::Complete;
    } else if (isAllRead || body_.GetFree() > 0) {
        Fail("connection closed before the end of the reply");
    }
}

bool CHttpGet::ReadLine(std::string& line) {
    if (connection_->CountLines() == 0) {
        if (connection_->IsReceiveFull()) Fail("reply line too long");
        return false;
    }
    if (connection_->ReceiveLine(line, kMaxLine)) return true;
    Fail("reply line too long");
    return false;
}

bool CHttpGet::Step() {
    std::string line;
    switch (state_) {
        case State::StatusLine:
            if (!ReadLine(line)) return false;
            ReadStatusLine(line);
            return true;
        case State::RedirectHeaders:
        case State::Headers:
            if (!ReadLine(line)) return false;
            ReadHeader(line);
            return true;
        case State::Body:
            return ReadBody();
        case State::Error:
        case State::Complete:
            break;
    }
    return false;
}

void CHttpGet::ReadStatusLine(const std::string& line) {
    replyLine_ = line;
    isServerHere_ = proxy_.host.empty() && platform::IsOwnAddress(connection_->GetRemoteAddress().ip);
    const int code = CodeOf(line);
    if (code == 200 || code == 206) {
        state_ = State::Headers;
    } else if (code == 301 || code == 302 || code == 303 || code == 307 || code == 308) {
        state_ = State::RedirectHeaders;
    } else {
        Fail(line);
    }
}

void CHttpGet::ReadHeader(const std::string& line) {
    headerBytes_ += static_cast<int>(line.size()) + 2;
    if (headerBytes_ > kMaxHeaderBytes) return Fail("reply headers too long");
    if (state_ == State::Headers) {
        if (line.empty()) return BeginBody();
        headers_.push_back(line);
        return;
    }
    std::string location;
    if (line.empty()) return Fail("redirect without a location");
    if (GetHeaderValue(line, "Location:", location) && !location.empty()) Redirect(location);
}

void CHttpGet::Redirect(std::string_view location) {
    if (++redirects_ > kMaxRedirects) return Fail("too many redirects");
    const CWebAddress next = NamedByReply(location);
    if (!next.GetParts().IsSameServer(address_.GetParts())) {
        std::erase_if(extraHeaders_, [](const std::string& line) {
            return std::any_of(kPersonalHeaders.begin(), kPersonalHeaders.end(),
                               [&line](std::string_view name) { return StartsWithNoCase(line, name); });
        });
    }
    Open(next, 0, "GET");
}

CWebAddress CHttpGet::NamedByReply(std::string_view location) const {
    return address_.Named(location, isServerHere_);
}

void CHttpGet::BeginBody() {
    state_ = State::Body;
    remaining_ = -1;
    isChunked_ = false;
    chunkPart_ = ChunkPart::Size;
    std::string value;
    for (const std::string& line : headers_) {
        if (GetHeaderValue(line, "Content-Length:", value)) {
            const auto [end, error] = std::from_chars(value.data(), value.data() + value.size(), remaining_);
            if (error != std::errc() || end != value.data() + value.size() || remaining_ < 0) {
                return Fail("invalid length of the reply");
            }
        }
        if (GetHeaderValue(line, "Transfer-Encoding:", value) && EqualNoCase(value, "chunked")) isChunked_ = true;
    }
    if (isChunked_) remaining_ = 0;
    if (method_ == "HEAD" || (remaining_ == 0 && !isChunked_)) state_ = State::Complete;
}

bool CHttpGet::ReadBody() {
    if (isChunked_ && remaining_ == 0) return ReadChunkLine();
    std::array<uint8_t, 4096> buffer;
    int count = std::min({connection_->GetAvailable(), body_.GetFree(), static_cast<int>(buffer.size())});
    if (remaining_ >= 0) count = static_cast<int>(std::min<int64_t>(count, remaining_));
    if (count == 0) return false;
    connection_->Receive({buffer.data(), static_cast<size_t>(count)});
    body_.Put(buffer.data(), count);
    if (remaining_ < 0) return true;
    remaining_ -= count;
    if (remaining_ == 0 && !isChunked_) state_ = State::Complete;
    return true;
}

// Each chunk is its size in hexadecimal on a line, the data and an empty line; size 0 and trailing headers end it.
bool CHttpGet::ReadChunkLine() {
    std::string line;
    if (!ReadLine(line)) return false;
    switch (chunkPart_) {
        case ChunkPart::Size: {
            const auto [end, error] = std::from_chars(line.data(), line.data() + line.size(), remaining_, 16);
            if (error != std::errc() || remaining_ < 0) {
                Fail("invalid length of the reply");
                return false;
            }
            chunkPart_ = remaining_ > 0 ? ChunkPart::DataEnd : ChunkPart::Trailer;
            break;
        }
        case ChunkPart::DataEnd:
            chunkPart_ = ChunkPart::Size;
            break;
        case ChunkPart::Trailer:
            if (line.empty()) state_ = State::Complete;
            break;
    }
    return true;
}

CHttpGet::Status CHttpGet::GetStatus() const {
    switch (state_) {
        case State::Error:
            return Status::Error;
        case State::StatusLine:
        case State::RedirectHeaders:
            return Status::Waiting;
        case State::Headers:
            return Status::Headers;
        case State::Body:
        case State::Complete:
            break;
    }
    return Status::Body;
}

int CHttpGet::GetReplyCode() const {
    return CodeOf(replyLine_);
}

int CHttpGet::GetBytes(std::span<uint8_t> buffer) {
    return body_.Get(buffer.data(), std::min(GetAvailable(), static_cast<int>(buffer.size())));
}
