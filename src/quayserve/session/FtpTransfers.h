#pragma once

#include <cstdint>
#include <string>

#include "quayserve/session/FtpDataLink.h"
#include "quayserve/session/FtpDialogue.h"

namespace quayserve {

// The commands that prepare a data connection or use one. Each takes the command's argument and answers the client.
// All transfers are binary.
class CFtpTransfers {
public:
    explicit CFtpTransfers(CFtpDialogue& dialogue);

    void Port(const std::string& argument);
    void Passive();
    void Restart(const std::string& argument);
    void Forget();  // the passive port and the restart offset

    void Retrieve(const std::string& argument);
    void Store(const std::string& argument, bool appends);
    void List(const std::string& argument, bool namesOnly);
    void Status(const std::string& argument);  // the names, on the control connection

private:
    std::optional<CFtpStream> Open(const std::string& subject);
    bool IsAborted() { return isAborted_ = isAborted_ || dialogue_.control.TakeAbort(); }
    bool Download(platform::CFile& file, CFtpStream& data);
    bool Upload(CFtpStream& data, platform::CFile& file, const std::string& localPath);
    void Report(bool isComplete, const std::string& path, const char* direction);
    void ReplyAborted();
    bool IsDiskFull(const std::string& localPath) const;
    std::optional<std::string> FindListing(const std::string& path, bool namesOnly);
    std::string PathToList(const std::string& argument) const;

    CFtpDialogue& dialogue_;
    CFtpDataLink link_;
    uint64_t restartOffset_ = 0;
    bool isAborted_ = false;  // the running transfer, by the client
};

}  // namespace quayserve
