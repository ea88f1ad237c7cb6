#pragma once

#include <string>

#include "platform/threads/Clock.h"
#include "quayserve/session/FtpDialogue.h"
#include "quayserve/session/FtpFileCommands.h"
#include "quayserve/session/FtpTransfers.h"

namespace quayserve {

// One control connection from its greeting to its end: the login, and the table of commands.
class CFtpSession {
public:
    CFtpSession(CFtpService& service, platform::CSocket socket, CSimpleThread& thread);
    ~CFtpSession();

    void Run();

private:
    struct Command;
    static const Command* FindCommand(std::string_view word);

    void Greet();
    int64_t GetTimeForCommandMs() const;
    void Execute(const std::string& line);
    void User(const std::string& name);
    void Pass(const std::string& password);
    void LogOut(int replyCode);

    CFtpDialogue dialogue_;
    CFtpFileCommands files_{dialogue_};
    CFtpTransfers transfers_{dialogue_};
    platform::TickMs anonymousSince_ = platform::TickCount();
    int wrongPasswords_ = 0;
    bool isOver_ = false;
};

}  // namespace quayserve
