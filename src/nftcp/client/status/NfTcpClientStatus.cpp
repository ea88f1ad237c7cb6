#include "nftcp/client/status/NfTcpClientStatus.h"

#include "nfcommonlib/threads/DebugPrintf.h"

void CNfTcpClientStatus::Begin(NfTcpLinkState state) {
    const std::lock_guard guard(errorLock_);
    error_ = NfTcpLinkError::None;
    errorText_.clear();
    for (auto& line : lines_) line = -1;
    state_ = state;
}

void CNfTcpClientStatus::Fail(NfTcpLinkError error, const std::string& text) {
    DebugPrintf("CNfTcpClient ERROR: %s\n", text.c_str());
    {
        const std::lock_guard guard(errorLock_);
        if (error_ == NfTcpLinkError::None) {
            error_ = error;
            errorText_ = text;
        }
        End();
    }
    Send({.text = text, .isError = true});
}

NfTcpLinkError CNfTcpClientStatus::GetError() const {
    const std::lock_guard guard(errorLock_);
    return error_;
}

std::string CNfTcpClientStatus::GetErrorText() const {
    const std::lock_guard guard(errorLock_);
    return errorText_;
}

void CNfTcpClientStatus::UpdateStatusLine(Line line, const std::string& text) {
    const CGrabSimpleMutex guard(&reportLock_, "UpdateStatusLine");
    std::atomic<int>& number = lines_[static_cast<int>(line)];
    if (number < 0) {
        number = Send({.text = text});
    } else {
        Send({.kind = CNfTcpStatusReport::Replace, .text = text, .line = number});
    }
}

int CNfTcpClientStatus::Send(const CNfTcpStatusReport& report) {
    const CGrabSimpleMutex guard(&reportLock_, "Send");
    return GetCallback().OnStatusReport(client_, report);
}
