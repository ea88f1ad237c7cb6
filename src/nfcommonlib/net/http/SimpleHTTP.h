#pragma once

#include <cstdint>
#include <string>
#include <vector>

class CSimpleThread;
class CWebAddress;

struct CSimpleHTTP_Options {
    std::string sError;   // why the last request failed
    int iMaxSize = 1024;  // bytes of body; a longer one is a failure
    std::string sUserAgent = "CSimpleHTTP";
    std::vector<std::string> vHeaders;  // further request lines, "Name: value"
    bool bVerbose = false;              // prints the reply's headers through DebugPrintf
    int iReplyCode = 0;
    bool bKeepReplyLine = false;
    std::string sReplyLine;
    bool bHead = false;  // asks for the headers only
    bool bKeepHeaders = false;
    std::vector<std::string> vReplyHeaders;
    uint32_t iBindAddress = 0;        // to send from, host order; 0 is any
    int iTimeoutMs = 0;               // for the whole request; 0 is no limit
    int iPollMs = 100;                // longest pause between two looks at the connection
    CSimpleThread* thread = nullptr;  // that runs the request: it ends early when this thread is asked to stop
};

class CSimpleHTTP {
public:
    // Fetches a resource as text and blocks the calling thread meanwhile: not for audio threads. When it fails, the
    // body holds what was received until then.
    [[nodiscard]] static bool Request(const CWebAddress& address, std::string& body,
                                      CSimpleHTTP_Options* options = nullptr);
};
