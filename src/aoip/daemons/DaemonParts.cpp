#include "aoip/daemons/DaemonParts.h"

#include <array>
#include <cstdarg>

#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"

namespace aoip {

namespace {

std::string Format(const char* format, va_list arguments) {
    std::array<char, 4096> text;
    SafeVsnprintf(text.data(), text.size(), format, arguments);
    return text.data();
}

}  // namespace

void CDaemonConsole::Print(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Write(Format(format, arguments));
    va_end(arguments);
}

void CDaemonConsole::Alert(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = Format(format, arguments);
    va_end(arguments);
    Write(text);
    DebugPrintf("%s", text.c_str());
}

void CDaemonConsole::Write(const std::string& text) {
    platform::CFile file;
    if (file_.empty() || !file.Open(file_, platform::CFile::Mode::Append) || !file.Write(text)) console_.Write(text);
}

std::string TimeText() {
    return FormatSystemTimeMs(platform::LocalTimeNow());
}

int CDatagramSender::Send(platform::CSocket& socket, const CTaggedWriter& message, Endpoint to, int copies) {
    if (message.HasFailed()) return platform::socket_error::kMessageSize;
    if (++sequence_ == 0) sequence_ = 1;
    const std::vector<uint8_t> datagram = message.MakeDatagram(sequence_);
    int error = 0;
    for (int i = 0; i < copies; ++i) {
        if (socket.SendTo(datagram, to) < 0) error = socket.GetLastError();
    }
    return error;
}

}  // namespace aoip
