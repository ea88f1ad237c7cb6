#include "quayserve/session/FtpDialogue.h"

namespace quayserve {

CFtpDialogue::CFtpDialogue(CFtpService& shared, platform::CSocket socket, CSimpleThread& thread)
    : service(shared),
      patience{thread, std::max(shared.config.pollMs, 1U), shared.settings.connectTimeoutSeconds * int64_t{1000},
               shared.settings.commandTimeoutSeconds * int64_t{1000}},
      control(std::move(socket), patience) {}

void CFtpDialogue::Reply(int code, const std::string& path, const char* text) {
    Reply(std::to_string(code) + " " + Quoted(path) + ": " + text);
}

void CFtpDialogue::Log(const std::string& text) {
    service.log.Write(FormatString("[%i] %s", control.GetSocket().GetDescriptor(), text.c_str()));
}

void CFtpDialogue::LogAct(const std::string& act) {
    Log("User " + Quoted(userName) + " " + act + ".");
}

bool CFtpDialogue::Require(Permission permission, const std::string& path) {
    if (May(permission, path)) return true;
    Refuse(permission, path);
    return false;
}

bool CFtpDialogue::Require(Permission permission, const std::string& path, FtpEvent question) {
    if (May(permission, path) && service.Ask(question, LocalPathOf(path))) return true;
    Refuse(permission, path);
    return false;
}

void CFtpDialogue::Refuse(Permission permission, const std::string& path) {
    constexpr const char* kTexts[] = {"Read permission denied.", "Write permission denied.", "List permission denied.",
                                      "Admin permission denied."};
    Reply(550, path, kTexts[static_cast<size_t>(permission)]);
}

}  // namespace quayserve
