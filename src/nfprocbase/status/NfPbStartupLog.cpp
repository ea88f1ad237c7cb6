#include "nfprocbase/status/NfPbStartupLog.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace {

constexpr char kPath[] = "/startup_log";
constexpr size_t kLongestAnswer = 256 << 10;

}  // namespace

bool CNfPbStartupLog::NfHttp_HandleRequest(CNfHttpRequest& request) {
    if (!EqualNoCase(request.path, kPath)) return false;
    const std::string text = platform::ReadWholeFile(path_).value_or("");
    request.contentType = "text/plain";
    request.body = text.substr(text.size() - std::min(text.size(), kLongestAnswer));
    return true;
}

bool CNfPbStartupLog::NfHttp_GetMenuLink(std::string& title, std::string& path) {
    title = "Start-up Log";
    path = kPath;
    return true;
}
