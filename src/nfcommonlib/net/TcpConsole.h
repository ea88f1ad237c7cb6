#pragma once

#include <atomic>
#include <cstdarg>
#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/net/async/AsyncListener.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"

struct CTcpConsoleSettings {
    std::string name;
    std::string nameFromPath;  // when given, the name is that of this file
    int basePort = 3270;       // the first one tried; Start puts the port in use here, or 0
    bool echoStdout = false;
    int fifoBytes = 8192;         // room for output until the console's thread takes it; more is lost
    int backBufferBytes = 32768;  // recent output that a new client sees first
};

// Serves a stream of text to telnet clients whose addresses are on the process's whitelist. What they type is ignored.
// Any thread may write, and no writer ever waits for a client.
class CTcpConsole : public CSimpleThreadHandler {
public:
    CTcpConsole();
    ~CTcpConsole() override;

    // For a program that serves nobody else: its consoles that start from now on listen on 127.0.0.1 alone.
    static void ListenLocallyOnly();

    // Takes the first free port from the base port on; the console stays silent when there is none.
    void Start(CTcpConsoleSettings& settings);
    void Close();
    int GetPort() const { return port_; }  // 0 while it does not run
    std::string GetName() const;
    void SetName(const std::string& name);

    void Printf(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void Printv(const char* format, va_list arguments) __attribute__((format(printf, 2, 0)));
    void Write(std::string_view text);
    void WriteRaw(std::string_view text);  // never to the standard output
    void Wake() { thread_.Wake(); }

    std::string GetBackBuffer() const;

private:
    using ClientList = std::list<std::unique_ptr<CAsyncTcpConnection>>;

    void ThreadProc(CSimpleThread& thread) override;
    std::string TakeOutput();
    bool ServeClients(std::string_view output);
    bool AcceptClient(platform::CEvent& wakeEvent);
    void AppendToBackBuffer(std::string_view output);

    CTcpConsoleSettings settings_;
    std::atomic<int> port_{0};
    CSimpleThread thread_;

    mutable CSimpleCritSec writeMutex_{"CTcpConsole::write"};
    std::unique_ptr<CFifo> fifo_;  // only while it runs

    mutable CSimpleCritSec backBufferMutex_{"CTcpConsole::backbuffer"};
    std::string backBuffer_;

    CAsyncListener listener_;
    ClientList clients_;
    ClientList refused_;
};

// The console for everything that DebugPrintf prints. A process has one.
class CTcpConsoleGlobal {
public:
    ~CTcpConsoleGlobal();
    void Start(int basePort, const char* name);
    bool IsRunning() const { return console_.GetPort() != 0; }

private:
    CTcpConsole console_;
};

// Consoles served by other programs, to be shown with our own.
void RegisterExternalTcpConsole(const char* name, int port);
void UnregisterExternalTcpConsole(int port);

struct TcpConsoleEntry {
    std::string title;
    int port;
    CTcpConsole* console;  // null for external ones
};
// The running ones in the order of their start, then the external ones. Hold the list's lock while you use the
// pointers.
std::vector<TcpConsoleEntry> GetTcpConsoleList();
void LockConsoleList();
void UnlockConsoleList();

// Lets the last output of a process that is about to end leave quickly; give it a moment. Never waits: false when there
// is no console or the list is in use.
bool FlushAllConsoles();
