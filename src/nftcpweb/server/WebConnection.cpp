#include "nftcpweb/server/WebConnection.h"

#include <array>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/threads/Clock.h"

namespace {

struct StatusText {
    int status;
    const char* text;
};
constexpr StatusText kStatusTexts[] = {
    {200, "OK"},
    {307, "Temporary Redirect"},
    {400, "Bad Request"},
    {401, "Unauthorized"},
    {403, "Forbidden"},
    {404, "Not Found"},
    {405, "Method Not Allowed"},
    {411, "Length Required"},
    {413, "Content Too Large"},
    {500, "Internal Server Error"},
    {503, "Service Unavailable"},
};

// "Sat, 26 Dec 2026 06:22:32 GMT"
std::string DateText() {
    constexpr std::array kDays = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    constexpr std::array kMonths = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    const platform::SystemTime t = platform::UtcTimeNow();
    return FormatString("%s, %02i %s %04i %02i:%02i:%02i GMT", kDays[static_cast<size_t>(t.dayOfWeek)], t.day,
                        kMonths[static_cast<size_t>(t.month - 1)], t.year, t.hour, t.minute, t.second);
}

}  // namespace

const char* WebStatusText(int status) {
    for (const StatusText& entry : kStatusTexts) {
        if (entry.status == status) return entry.text;
    }
    return status < 400 ? "OK" : "Error";
}

void CWebConnection::SkipBody(int64_t mostBytes) {
    std::array<char, 1024> piece;
    for (int64_t total = 0; total <= mostBytes;) {
        const int read = Read(piece);
        if (read <= 0) return;
        total += read;
    }
}

void CWebConnection::SendHeaders(int status, std::string_view contentType, std::optional<uint64_t> length,
                                 std::string_view extra) {
    const std::string date = DateText();
    std::string out = FormatString("HTTP/1.1 %i %s\r\n", status, WebStatusText(status));
    out += "Date: " + date + "\r\nLast-Modified: " + date + "\r\n";
    out += "Cache-Control: no-cache, no-store, must-revalidate, private, max-age=0\r\nPragma: no-cache\r\n";
    out += "Expires: 0\r\nContent-Type: ";
    out += contentType;
    if (contentType.starts_with("text/") && contentType.find("charset") == contentType.npos) {
        out += "; charset=windows-1252";
    }
    out += "\r\n";
    if (length) out += "Content-Length: " + std::to_string(*length) + "\r\n";
    out += "Connection: close\r\n";
    out += extra;
    out += "\r\n";
    Write(out);
}

void CWebConnection::SendMemory(std::string_view contentType, std::string_view body, std::string_view extraHeaders,
                                int status) {
    SendHeaders(status, contentType, body.size(), extraHeaders);
    if (!GetRequest().IsHead()) Write(body);
}

void CWebConnection::SendStreamHeaders(std::string_view contentType) {
    SendHeaders(200, contentType, std::nullopt, {});
}

void CWebConnection::SendRedirect(std::string_view address, std::string_view extraHeaders) {
    SendHeaders(307, "text/plain", 0, "Location: " + std::string(address) + "\r\n" + std::string(extraHeaders));
}

void CWebConnection::SendError(int status, std::string_view text, std::string_view extraHeaders) {
    std::string body = FormatString("Error %i: %s\n", status, WebStatusText(status));
    body += text;
    SendMemory("text/plain", body, extraHeaders, status);
}
