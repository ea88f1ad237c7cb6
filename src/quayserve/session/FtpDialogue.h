#pragma once

#include <string>

#include "platform/text/TextCodec.h"
#include "quayserve/FtpService.h"
#include "quayserve/session/FtpStream.h"

namespace quayserve {

// What all commands of one control connection work with: who is logged in, where, and how to answer.
class CFtpDialogue {
public:
    CFtpDialogue(CFtpService& service, platform::CSocket socket, CSimpleThread& thread);

    void Reply(const std::string& line) { static_cast<void>(control.Send(platform::Utf8FromText(line) + "\r\n")); }
    void Reply(int code, const std::string& path, const char* text);  // 550 "/a": File not found.
    void Log(const std::string& text);
    void LogAct(const std::string& act);  // of the user

    std::string PathOf(const std::string& argument) const { return CombinePath(directory, argument); }
    std::string LocalPathOf(const std::string& path) const { return VfsLocalPath(user->mounts, path); }
    bool May(Permission permission, const std::string& path) const {
        return CheckPermission(user->permissions, path, permission);
    }
    // Both answer the client when they say no. The second asks the owner of the files as well.
    bool Require(Permission permission, const std::string& path);
    bool Require(Permission permission, const std::string& path, FtpEvent question);

    CFtpService& service;
    const FtpPatience patience;
    CFtpStream control;
    std::string userName;
    const CFtpUser* user = nullptr;  // null while nobody is logged in
    std::string directory = "/";

private:
    void Refuse(Permission permission, const std::string& path);
};

inline constexpr const char* kSyntaxError = "501 Syntax error in parameters or arguments.";

}  // namespace quayserve
