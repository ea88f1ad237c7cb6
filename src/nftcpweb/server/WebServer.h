#pragma once

#include <cstdint>
#include <memory>

class CWebConnection;

class CWebRequestHandler {
public:
    virtual ~CWebRequestHandler() = default;
    // On one of the server's threads, several at a time. Answers the request, whatever it is.
    virtual void OnWebRequest(CWebConnection& connection) = 0;
    // False for a stranger, who will get no more than a refusal and may be cut off before that.
    virtual bool IsListed(uint32_t /*address*/) const { return true; }
};

// The embedded web server: reads requests from one TCP port and leaves every answer to its handler.
class CWebServer {
public:
    CWebServer();
    ~CWebServer();  // stops
    CWebServer(const CWebServer&) = delete;
    CWebServer& operator=(const CWebServer&) = delete;

    struct Setup {
        int port = 0;          // 0 lets the system choose
        uint32_t address = 0;  // host order; 0: all
        int threads = 0;       // 0: enough for browsers, and for strangers beside them
        const char* domain = "";
    };
    [[nodiscard]] bool Start(const Setup& setup, CWebRequestHandler& handler);  // the handler outlives the run
    int GetPort() const;                                                        // 0 while it does not run

    void SignalStop();  // accepts nothing new and does not wait; any thread, its own too
    void Stop();        // and waits for requests in progress

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};
