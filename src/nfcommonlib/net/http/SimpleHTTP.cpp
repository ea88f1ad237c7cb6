#include "nfcommonlib/net/http/SimpleHTTP.h"

#include <array>

#include "nfcommonlib/net/async/NetWait.h"
#include "nfcommonlib/net/http/HttpGet.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kReceiveRingBytes = 16384;

// False when the body is longer than allowed.
bool TakeBody(CHttpGet& client, int maxBytes, std::string& body) {
    std::array<uint8_t, 4096> buffer;
    while (const int count = client.GetBytes(buffer)) {
        body.append(buffer.begin(), buffer.begin() + count);
        if (body.size() > static_cast<size_t>(maxBytes)) return false;
    }
    return true;
}

// The reason when the request failed, else an empty text.
std::string Fetch(CHttpGet& client, CNetWait& wait, const CWebAddress& address, const CSimpleHTTP_Options& options,
                  std::string& body) {
    client.Connect(address, 0, options.bHead ? "HEAD" : "GET");
    const platform::TickMs start = platform::TickCount();
    for (;;) {
        const CHttpGet::Result result = client.Run();
        if (options.bHead && client.GetStatus() == CHttpGet::Status::Body) return "";
        const bool isProgress = client.GetAvailable() > 0;
        if (!TakeBody(client, options.iMaxSize, body)) return "CSimpleHTTP_Options::iMaxSize Length Exceeded!";
        if (result == CHttpGet::Result::Error) return client.GetErrorText();
        if (result == CHttpGet::Result::Complete) return "";
        if (options.iTimeoutMs != 0 && platform::TickCount() - start >= static_cast<uint32_t>(options.iTimeoutMs)) {
            return "- timed out";
        }
        if (!isProgress && !wait.Wait(static_cast<uint32_t>(options.iPollMs))) return "- stopped";
    }
}

void PrintReply(const CHttpGet& client, const std::string& error) {
    DebugPrintf("reply: %s (code:%d)\nheaders:\n", client.GetReplyLine().c_str(), client.GetReplyCode());
    for (const std::string& line : client.GetHeaders()) DebugPrintf("%s\n", line.c_str());
    if (!error.empty()) DebugPrintf("HTTPGet error: %s\n", error.c_str());
}

}  // namespace

bool CSimpleHTTP::Request(const CWebAddress& address, std::string& body, CSimpleHTTP_Options* options) {
    CSimpleHTTP_Options defaults;
    CSimpleHTTP_Options& used = options ? *options : defaults;
    body.clear();
    CNetWait wait(used.thread);
    CHttpGet client(kReceiveRingBytes);
    client.SetWakeEvent(&wait.GetEvent());
    client.SetBindAddress(used.iBindAddress);
    client.AddHeader("User-Agent:" + used.sUserAgent);
    client.AddHeader("Accept:*/*");
    for (const std::string& line : used.vHeaders) client.AddHeader(line);

    const std::string error = Fetch(client, wait, address, used, body);
    used.iReplyCode = client.GetReplyCode();
    if (used.bKeepReplyLine) used.sReplyLine = client.GetReplyLine();
    if (used.bKeepHeaders) used.vReplyHeaders = client.GetHeaders();
    if (used.bVerbose) PrintReply(client, error);
    if (!error.empty()) used.sError = error;
    return error.empty();
}
