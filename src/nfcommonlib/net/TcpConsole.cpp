#include "nfcommonlib/net/TcpConsole.h"

#include <algorithm>
#include <array>
#include <utility>

#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/files/File.h"
#include "platform/text/Console.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kPortsTried = 100;
constexpr size_t kFormatBytes = 4096;
constexpr int kOutputPerPass = 2048;
constexpr int kReceiveRingBytes = 2048;
constexpr int kInputPerPass = 1024;
constexpr uint32_t kNoDescriptorsPauseMs = 100, kRetryMs = 1000;
constexpr uint32_t kAllAddresses = 0;
constexpr std::string_view kRefusal("Unauthorized connection, not on whitelist.\r\n\0", 45);  // with its zero

std::atomic<uint32_t> bindAddress{kAllAddresses};

struct ConsoleList {
    ConsoleList() { mutex.SetMonitored(false); }

    CSimpleMutex mutex{"CTcpConsoleList::mutexList"};
    std::vector<CTcpConsole*> consoles;
    std::vector<TcpConsoleEntry> external;
};

ConsoleList& GetList() {
    static CNeverDestroyed<ConsoleList> list;
    return list.Get();
}

// Guards the pointer and keeps the console alive while a thread prints.
struct GlobalConsole {
    CSimpleCritSec mutex{"CTcpConsoleGlobal::console"};
    CTcpConsole* console = nullptr;
};

GlobalConsole& GetGlobal() {
    static CNeverDestroyed<GlobalConsole> global;
    return global.Get();
}

void PrintToGlobal(const char* text, int length) {
    GlobalConsole& global = GetGlobal();
    const CGrabSimpleCritSec guard(&global.mutex, "PrintToGlobal");
    if (global.console) global.console->Write({text, static_cast<size_t>(length)});
}

std::string ToTelnet(std::string_view text) {
    std::string converted;
    converted.reserve(text.size() + text.size() / 16);
    for (const char c : text) {
        if (c == '\n') converted += '\r';
        if (c != '\r') converted += c;
    }
    return converted;
}

bool HasEnded(const CAsyncTcpConnection& connection) {
    return connection.GetState() == CAsyncTcpConnection::State::Error ||
           connection.GetState() == CAsyncTcpConnection::State::Closed;
}

}  // namespace

CTcpConsole::CTcpConsole() : thread_("CTcpConsole::thread", this) {}

CTcpConsole::~CTcpConsole() {
    Close();
}

void CTcpConsole::ListenLocallyOnly() {
    bindAddress = kLocalhost;
}

void CTcpConsole::Start(CTcpConsoleSettings& settings) {
    Close();
    settings_ = settings;
    if (!settings.nameFromPath.empty()) settings_.name = StripExtension(GetFileNamePart(settings.nameFromPath));
    int port = 0;
    for (int i = 0; i < kPortsTried && port == 0; ++i) {
        if (listener_.Listen(settings.basePort + i, bindAddress)) port = listener_.GetPort();
    }
    settings.basePort = port;
    if (port == 0) return;
    {
        const CGrabSimpleCritSec guard(&writeMutex_, "Start");
        fifo_ = std::make_unique<CFifo>(settings_.fifoBytes);
        port_ = port;
    }
    thread_.SetName(platform::FormatText("CTcpConsole::thread,%i,%s", port, settings_.name.c_str()));
    thread_.Start();
    const std::string line = std::string(79, '-') + "\n";
    Printf("%s%s TcpConsole (%i): %s\n%s", line.c_str(),
           StripExtension(GetFileNamePart(platform::ProgramPath())).c_str(), port, settings_.name.c_str(),
           line.c_str());
    ConsoleList& list = GetList();
    const CGrabSimpleMutex guard(&list.mutex, "Start");
    list.consoles.push_back(this);
}

void CTcpConsole::Close() {
    {
        ConsoleList& list = GetList();
        const CGrabSimpleMutex guard(&list.mutex, "Close");
        std::erase(list.consoles, this);
    }
    thread_.Stop();
    listener_.Close();
    {
        const CGrabSimpleCritSec guard(&writeMutex_, "Close");
        port_ = 0;
        fifo_.reset();
    }
    const CGrabSimpleCritSec guard(&backBufferMutex_, "Close");
    backBuffer_.clear();
}

std::string CTcpConsole::GetName() const {
    const CGrabSimpleCritSec guard(&writeMutex_, "GetName");
    return settings_.name;
}

void CTcpConsole::SetName(const std::string& name) {
    const CGrabSimpleCritSec guard(&writeMutex_, "SetName");
    settings_.name = name;
}

void CTcpConsole::Printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Printv(format, arguments);
    va_end(arguments);
}

void CTcpConsole::Printv(const char* format, va_list arguments) {
    if (port_ == 0) return;
    std::array<char, kFormatBytes> buffer;
    platform::FormatBufferV(buffer.data(), buffer.size(), format, arguments);
    Write(buffer.data());
}

void CTcpConsole::Write(std::string_view text) {
    if (text.empty() || port_ == 0) return;
    if (settings_.echoStdout) platform::WriteConsole(text, platform::ConsoleStream::Output);
    WriteRaw(text);
}

void CTcpConsole::WriteRaw(std::string_view text) {
    {
        const CGrabSimpleCritSec guard(&writeMutex_, "WriteRaw");
        if (!fifo_) return;
        fifo_->Put(text.data(), std::min(static_cast<int>(text.size()), fifo_->GetFree()));
    }
    thread_.Wake();
}

std::string CTcpConsole::GetBackBuffer() const {
    const CGrabSimpleCritSec guard(&backBufferMutex_, "GetBackBuffer");
    const size_t limit = static_cast<size_t>(settings_.backBufferBytes);
    return backBuffer_.substr(backBuffer_.size() - std::min(backBuffer_.size(), limit));
}

void CTcpConsole::ThreadProc(CSimpleThread& thread) {
    const auto isHeard = [&] { return listener_.SetWakeEvent(&thread.GetStopEvent()); };
    bool isMoreToDo = false;
    while (isMoreToDo ? thread.IsRunning() : thread.WaitForStop(isHeard() ? platform::kForever : kRetryMs)) {
        const std::string output = TakeOutput();
        isMoreToDo = output.size() == static_cast<size_t>(kOutputPerPass);
        AppendToBackBuffer(output);
        isMoreToDo |= ServeClients(ToTelnet(output));
        isMoreToDo |= AcceptClient(thread.GetStopEvent());
    }
    clients_.clear();
    refused_.clear();
    listener_.SetWakeEvent(nullptr);
}

std::string CTcpConsole::TakeOutput() {
    std::array<char, kOutputPerPass> buffer;
    const int length = fifo_->Get(buffer.data(), std::min(fifo_->GetUsed(), kOutputPerPass));
    return {buffer.data(), static_cast<size_t>(length)};
}

// Cut back only now and then: the text may grow to twice its limit.
void CTcpConsole::AppendToBackBuffer(std::string_view output) {
    const CGrabSimpleCritSec guard(&backBufferMutex_, "AppendToBackBuffer");
    const size_t limit = static_cast<size_t>(settings_.backBufferBytes);
    backBuffer_ += output;
    if (backBuffer_.size() > 2 * limit) backBuffer_.erase(0, backBuffer_.size() - limit);
}

// True when a client has typed more than was read.
bool CTcpConsole::ServeClients(std::string_view output) {
    bool isMoreToDo = false;
    for (const auto& client : clients_) {
        // A client that doesn't keep up loses text.
        if (!output.empty()) static_cast<void>(client->SendString(output));
        client->Run();
        std::array<uint8_t, kInputPerPass> ignored;
        const int length = std::max(client->Receive(ignored), 0);
        isMoreToDo |= client->GetAvailable() > 0;
        // A browser would wait for the end of the page.
        const std::string_view said(reinterpret_cast<const char*>(ignored.data()), static_cast<size_t>(length));
        if (said.find(" HTTP/") != said.npos || said.starts_with("\x16\x03")) client->Close(true);
    }
    for (const auto& client : refused_) client->Run();
    const auto hasEnded = [](const auto& client) { return HasEnded(*client); };
    std::erase_if(clients_, hasEnded);
    std::erase_if(refused_, hasEnded);
    return isMoreToDo;
}

bool CTcpConsole::AcceptClient(platform::CEvent& wakeEvent) {
    auto client = listener_.Accept(
        {.sendBytes = settings_.fifoBytes + 2 * settings_.backBufferBytes, .receiveBytes = kReceiveRingBytes});
    if (!client) {
        if (listener_.HasFailed()) platform::SleepMs(kNoDescriptorsPauseMs);
        return false;
    }
    client->SetThrottle(false);
    if (GetIpWhitelist().IsAllowed(client->GetRemoteAddress().ip)) {
        static_cast<void>(client->SendString(ToTelnet(GetBackBuffer())));
        client->SetWakeEvent(&wakeEvent);
        clients_.push_back(std::move(client));
        constexpr size_t kMostClients = 10;  // each keeps 80 KB; the oldest gives way
        if (clients_.size() > kMostClients) clients_.pop_front();
    } else {
        static_cast<void>(client->SendString(kRefusal));
        client->Run();
        client->Close(false);
        client->SetWakeEvent(&wakeEvent);
        refused_.push_back(std::move(client));
    }
    return true;
}

CTcpConsoleGlobal::~CTcpConsoleGlobal() {
    GlobalConsole& global = GetGlobal();
    const CGrabSimpleCritSec guard(&global.mutex, "~CTcpConsoleGlobal");
    if (global.console == &console_) global.console = nullptr;
}

void CTcpConsoleGlobal::Start(int basePort, const char* name) {
    CTcpConsoleSettings settings;
    settings.name = name;
    settings.basePort = basePort;
    console_.Start(settings);
    {
        GlobalConsole& global = GetGlobal();
        const CGrabSimpleCritSec guard(&global.mutex, "Start");
        global.console = &console_;
    }
    SetDebugPrintCallback(PrintToGlobal);
}

void RegisterExternalTcpConsole(const char* name, int port) {
    ConsoleList& list = GetList();
    const CGrabSimpleMutex guard(&list.mutex, "RegisterExternalTcpConsole");
    list.external.push_back({name, port, nullptr});
}

void UnregisterExternalTcpConsole(int port) {
    ConsoleList& list = GetList();
    const CGrabSimpleMutex guard(&list.mutex, "UnregisterExternalTcpConsole");
    std::erase_if(list.external, [port](const TcpConsoleEntry& entry) { return entry.port == port; });
}

std::vector<TcpConsoleEntry> GetTcpConsoleList() {
    ConsoleList& list = GetList();
    const CGrabSimpleMutex guard(&list.mutex, "GetTcpConsoleList");
    std::vector<TcpConsoleEntry> entries;
    for (CTcpConsole* const console : list.consoles) {
        entries.push_back({console->GetName(), console->GetPort(), console});
    }
    entries.insert(entries.end(), list.external.begin(), list.external.end());
    return entries;
}

void LockConsoleList() {
    GetList().mutex.Lock("LockConsoleList");
}

void UnlockConsoleList() {
    GetList().mutex.Unlock();
}

bool FlushAllConsoles() {
    ConsoleList& list = GetList();
    if (!list.mutex.TryLock("FlushAllConsoles")) return false;
    for (CTcpConsole* const console : list.consoles) console->Wake();
    const bool hasConsoles = !list.consoles.empty();
    list.mutex.Unlock();
    return hasConsoles;
}
