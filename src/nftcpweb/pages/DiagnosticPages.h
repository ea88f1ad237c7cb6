#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "nftcpweb/NfHttpRequest.h"

// Adds a block of markup to the threads page; an empty one when it has nothing to tell.
using CNfHttpDataSource = std::function<std::string()>;

// What "/debug" shows, for a developer who needs a place to look at. Any thread.
void SetHttpDebugText(const std::string& text);

// The inner state of the process for a service engineer: "/threads", "/mutexes", "/utilitytimers", "/consoles" and
// "/debug". Made on the process's first thread.
class CDiagnosticPages final : public CNfHttpCustomHandler {
public:
    CDiagnosticPages(std::string productName, std::vector<CNfHttpDataSource> dataSources);

    bool NfHttp_HandleRequest(CNfHttpRequest& request) override;

private:
    void BuildThreadsPage(CNfHttpRequest& request) const;
    void AppendThreadTable(CNfHttpRequest& request) const;
    void AppendTimerThreadTable(CNfHttpRequest& request) const;
    void BuildConsolesPage(CNfHttpRequest& request) const;
    void StartTable(CNfHttpRequest& request, const char* subject, const std::string& note = {}) const;

    const std::string productName_;
    const std::vector<CNfHttpDataSource> dataSources_;
    const uint32_t ownerThreadId_;
};
