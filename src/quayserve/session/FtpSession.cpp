#include "quayserve/session/FtpSession.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/text/TextCodec.h"

namespace quayserve {
namespace {

constexpr int64_t kLoginLimitMs = 60000;
constexpr uint32_t kWrongPasswordPauseMs = 1000;
constexpr int kMostWrongPasswords = 5;
constexpr size_t kMaxHostLength = 63;
constexpr const char* kAlreadyLoggedIn = "503 Already logged in. Use REIN to change users.";

enum Needs : unsigned { kNothing = 0, kArgument = 1, kLogin = 2, kBoth = kArgument | kLogin };

}  // namespace

struct CFtpSession::Command {
    std::string_view word, oldWord;
    Needs needs;
    void (*run)(CFtpSession& session, const std::string& argument);
};

const CFtpSession::Command* CFtpSession::FindCommand(std::string_view word) {
    using S = CFtpSession;
    using Text = const std::string;
    static constexpr Command kCommands[] = {
        {"USER", "", kArgument, [](S& s, Text& name) { s.User(name); }},
        {"PASS", "", kNothing, [](S& s, Text& password) { s.Pass(password); }},
        {"REIN", "", kNothing,
         [](S& s, Text&) {
             s.LogOut(220);
             s.dialogue_.Reply("220 REIN command successful.");
         }},
        {"QUIT", "", kNothing,
         [](S& s, Text&) {
             s.LogOut(221);
             s.dialogue_.Reply("221 Goodbye!");
             s.isOver_ = true;
         }},
        {"HELP", "", kNothing,
         [](S& s, Text&) {
             s.dialogue_.Reply("214 For help, please visit " + s.dialogue_.service.config.helpAddress + ".");
         }},
        {"FEAT", "", kNothing,
         [](S& s, Text&) {
             s.dialogue_.Reply(
                 "211-Extensions supported:\r\n SIZE\r\n REST STREAM\r\n MDTM\r\n TVFS\r\n UTF8\r\n211 END");
         }},
        {"SYST", "", kNothing, [](S& s, Text&) { s.dialogue_.Reply("215 " + s.dialogue_.service.config.banner); }},
        {"NOOP", "", kNothing, [](S& s, Text&) { s.dialogue_.Reply("200 NOOP command successful."); }},
        {"ABOR", "", kNothing,
         [](S& s, Text&) {
             s.transfers_.Forget();
             s.dialogue_.Reply("200 ABOR command successful.");
         }},
        {"PWD", "XPWD", kLogin,
         [](S& s, Text&) { s.dialogue_.Reply("257 " + Quoted(s.dialogue_.directory) + " is current directory."); }},
        {"TYPE", "", kBoth, [](S& s, Text&) { s.dialogue_.Reply("200 TYPE command successful."); }},
        {"CWD", "XCWD", kBoth, [](S& s, Text& path) { s.files_.ChangeDirectory(path); }},
        {"CDUP", "XCUP", kLogin, [](S& s, Text&) { s.files_.ChangeDirectory(".."); }},
        {"SIZE", "", kBoth, [](S& s, Text& path) { s.files_.Size(path); }},
        {"MDTM", "", kBoth, [](S& s, Text& path) { s.files_.ModificationTime(path); }},
        {"DELE", "", kBoth, [](S& s, Text& path) { s.files_.Delete(path); }},
        {"RNFR", "", kBoth, [](S& s, Text& path) { s.files_.RenameFrom(path); }},
        {"RNTO", "", kBoth, [](S& s, Text& path) { s.files_.RenameTo(path); }},
        {"MKD", "XMKD", kBoth, [](S& s, Text& path) { s.files_.MakeDirectory(path); }},
        {"RMD", "XRMD", kBoth, [](S& s, Text& path) { s.files_.RemoveDirectory(path); }},
        {"REST", "", kBoth, [](S& s, Text& offset) { s.transfers_.Restart(offset); }},
        {"PORT", "", kBoth, [](S& s, Text& address) { s.transfers_.Port(address); }},
        {"PASV", "", kLogin, [](S& s, Text&) { s.transfers_.Passive(); }},
        {"LIST", "", kLogin, [](S& s, Text& path) { s.transfers_.List(path, false); }},
        {"NLST", "", kLogin, [](S& s, Text& path) { s.transfers_.List(path, true); }},
        {"STAT", "", kLogin, [](S& s, Text& path) { s.transfers_.Status(path); }},
        {"RETR", "", kBoth, [](S& s, Text& path) { s.transfers_.Retrieve(path); }},
        {"STOR", "", kBoth, [](S& s, Text& path) { s.transfers_.Store(path, false); }},
        {"APPE", "", kBoth, [](S& s, Text& path) { s.transfers_.Store(path, true); }},
    };
    for (const Command& command : kCommands) {
        if (!word.empty() && (EqualNoCase(word, command.word) || EqualNoCase(word, command.oldWord))) return &command;
    }
    return nullptr;
}

CFtpSession::CFtpSession(CFtpService& service, platform::CSocket socket, CSimpleThread& thread)
    : dialogue_(service, std::move(socket), thread) {
    dialogue_.control.CheckLines({kFtp, dialogue_.control.GetSocket().GetPeerAddress().ip});
}

CFtpSession::~CFtpSession() {
    if (dialogue_.user) dialogue_.service.GiveBackLogin();
    dialogue_.Log("Connection closed.");
}

void CFtpSession::Run() {
    Greet();
    while (!isOver_) {
        const int64_t limitMs = GetTimeForCommandMs();
        const std::optional<std::string> line = limitMs > 0 ? dialogue_.control.ReadLine(limitMs) : std::nullopt;
        if (!line || dialogue_.control.HasEnded()) return dialogue_.Reply("421 Connection timed out.");
        Execute(*line);
    }
}

void CFtpSession::Greet() {
    const CFtpService& service = dialogue_.service;
    const platform::NetAddress peer = dialogue_.control.GetSocket().GetPeerAddress();
    std::string host = service.settings.looksUpHosts ? platform::LookUpHostName(peer.ip).substr(0, kMaxHostLength) : "";
    if (host.empty()) host = FormatIpAddress(peer.ip);
    const std::string from = host + ":" + std::to_string(peer.port);
    dialogue_.Log("Incoming connection from " + from + ".");
    dialogue_.Reply("220-" + service.config.banner + "\r\n220-You are connecting from " + from + ".\r\n220 " +
                    service.config.greeting);
}

// Talking does not prolong the time for the login.
int64_t CFtpSession::GetTimeForCommandMs() const {
    if (dialogue_.user) return dialogue_.patience.silenceMs;
    return std::min(dialogue_.patience.silenceMs, kLoginLimitMs - (platform::TickCount() - anonymousSince_));
}

void CFtpSession::Execute(const std::string& line) {
    if (line.size() > kMaxLineLength) return dialogue_.Reply("500 Command line too long.");
    const std::string word = line.substr(0, line.find(' '));
    // Old clients speak Windows-1252. All are answered in UTF-8.
    const std::string argument = platform::TextFromOutside(line.substr(std::min(word.size() + 1, line.size())));
    const Command* const command = FindCommand(word);
    if (!command) return dialogue_.Reply("500 Syntax error, command " + Quoted(word) + " unrecognized.");
    if (command->needs & kArgument && argument.empty()) return dialogue_.Reply(kSyntaxError);
    if (command->needs & kLogin && !dialogue_.user) return dialogue_.Reply("530 Not logged in.");
    command->run(*this, argument);
}

void CFtpSession::User(const std::string& name) {
    if (dialogue_.user) return dialogue_.Reply(kAlreadyLoggedIn);
    dialogue_.userName = name;
    dialogue_.Reply("331 Need password for user " + Quoted(name) + ".");
}

void CFtpSession::Pass(const std::string& password) {
    if (dialogue_.user) return dialogue_.Reply(kAlreadyLoggedIn);
    if (dialogue_.userName.empty()) return dialogue_.Reply("503 Bad sequence of commands. Send USER first.");
    const CFtpUser* const user =
        dialogue_.service.settings.users.CheckPassword(dialogue_.userName, platform::TextInWindows1252(password));
    if (!user) {
        dialogue_.service.ReportWrongPassword(dialogue_.control.GetSocket().GetPeerAddress().ip);
        isOver_ =
            !dialogue_.patience.thread.WaitForStop(kWrongPasswordPauseMs) || ++wrongPasswords_ >= kMostWrongPasswords;
        return dialogue_.Reply("530 Incorrect password.");
    }
    if (!dialogue_.service.TakeLogin()) {
        isOver_ = true;
        dialogue_.Log("Login for user " + Quoted(dialogue_.userName) + " refused due to connection limit.");
        return dialogue_.Reply("421 Your login was refused due to a server connection limit.");
    }
    dialogue_.user = user;
    dialogue_.directory = "/";
    dialogue_.Reply("230 User " + Quoted(dialogue_.userName) + " logged in.");
    dialogue_.LogAct("logged in");
}

// What a user has prepared is of no use to the next one.
void CFtpSession::LogOut(int replyCode) {
    if (!std::exchange(dialogue_.user, nullptr)) return;
    dialogue_.service.GiveBackLogin();
    dialogue_.Reply(std::to_string(replyCode) + "-User " + Quoted(dialogue_.userName) + " logged out.");
    dialogue_.LogAct("logged out");
    dialogue_.userName.clear();
    files_.Forget();
    transfers_.Forget();
    anonymousSince_ = platform::TickCount();
}

}  // namespace quayserve
